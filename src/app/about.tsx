import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('关于');
