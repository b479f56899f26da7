import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('今日路线');
