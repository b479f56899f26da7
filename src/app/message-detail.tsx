export { MessageDetailScreen as default } from '@/features/reminders/messages/MessageDetailScreen';
