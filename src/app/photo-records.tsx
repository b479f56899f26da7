export { PhotoRecordsScreen as default } from '@/features/photos/records/PhotoRecordsScreen';
