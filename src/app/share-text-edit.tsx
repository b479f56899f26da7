import { plainPage } from '@/core/PlainPage';
export default plainPage('编辑分享文案');
