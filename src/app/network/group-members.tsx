import { plainPage } from '@/core/PlainPage';
export default plainPage('小组成员');
