import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('用车修改记录');
