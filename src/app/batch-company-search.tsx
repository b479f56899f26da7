import { plainPage } from '@/core/PlainPage';
export default plainPage('批量查询企业');
