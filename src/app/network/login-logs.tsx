import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('登录日志');
