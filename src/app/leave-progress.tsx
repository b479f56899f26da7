import { plainPage } from '@/core/PlainPage';
export default plainPage('请假进度');
