import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('查询记录');
