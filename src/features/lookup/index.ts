/** The business registry: what other features may use. */
export { getApiKeys } from './apiKeys';
