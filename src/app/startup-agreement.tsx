export { StartupAgreementScreen as default } from '@/core/StartupAgreementScreen';
