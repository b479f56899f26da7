export { ContractWarningSettings as default } from '@/features/reminders/warnings/ContractWarningSettings';
