import { plainPage } from '@/core/PlainPage';
export default plainPage('登录日志');
