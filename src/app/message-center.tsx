export { MessageCenterScreen as default } from '@/features/reminders/messages/MessageCenterScreen';
