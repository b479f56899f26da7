import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('编辑分享文案');
