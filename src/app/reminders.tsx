export { RemindersPage as default } from '@/features/reminders/appointments/RemindersPage';
