import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('请假进度');
