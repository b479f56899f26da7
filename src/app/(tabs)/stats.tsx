import { plainPage } from '@/core/PlainPage';
import { FloatingFilterButton } from '@/records/creatorFilter/FloatingFilterButton';

export default plainPage('统计', <FloatingFilterButton pageType="stats" />);
