/** Sign-in, registration and passwords: what other features may use. */
export { currentUser } from './network/networkSession';
