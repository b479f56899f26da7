export { StartupAgreementScreen as default } from '@/core/start/StartupAgreementScreen';
