import { plainPage } from '@/core/PlainPage';
export default plainPage('查询记录');
