export { default } from '../customer-duplicate';
