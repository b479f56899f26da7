import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('导出图片设置');
