export { default } from './network/public-sea';
