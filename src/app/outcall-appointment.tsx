export { OutcallAppointmentScreen as default } from '@/features/leads/appointments/OutcallAppointmentScreen';
