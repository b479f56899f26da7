import { plainPage } from '@/core/PlainPage';
export default plainPage('用车修改记录');
