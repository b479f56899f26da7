import { plainPage } from '@/core/navigation/PlainPage';
export default plainPage('线索地图');
