/** Sign-in, registration and passwords: what other features may use. */
export { saveRealName } from './network/realNameStep';
export { getRealNameForPhone, setRealNameForPhone } from './offline/realNames';
export {
  credentialStorageAvailable,
  isSavePasswordEnabled,
  setSavePasswordEnabled,
} from './passwords/savedCredential';
