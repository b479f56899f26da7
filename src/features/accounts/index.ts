/** Sign-in, registration and passwords: what other features may use. */
export { saveRealName } from './network/realNameStep';
export { setRealNameForPhone } from './offline/realNames';
