/** What the screens of other features may use of the customer forms. */
export { useKeptInput } from './form/keptInput';
