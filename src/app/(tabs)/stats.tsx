import { plainPage } from '@/core/navigation/PlainPage';
import { FloatingFilterButton } from '@/records/people/FloatingFilterButton';

export default plainPage('统计', <FloatingFilterButton pageType="stats" />);
