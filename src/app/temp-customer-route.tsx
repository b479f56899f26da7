export { default } from './network/temp-customer-route';
