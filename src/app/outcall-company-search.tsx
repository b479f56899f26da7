import { plainPage } from '@/core/PlainPage';
export default plainPage('企业查询');
