import { plainPage } from '@/core/PlainPage';
export default plainPage('导出图片设置');
