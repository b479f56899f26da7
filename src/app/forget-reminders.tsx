export { ForgetRemindersScreen as default } from '@/features/reminders/forget/ForgetRemindersScreen';
