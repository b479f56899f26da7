import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('批量查询企业');
