import { plainPage } from '@/core/PlainPage';
export default plainPage('统计');
