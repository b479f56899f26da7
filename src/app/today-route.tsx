import { plainPage } from '@/core/PlainPage';
export default plainPage('今日路线');
