/** Components and hooks of the sign-in that other features may use. */
export { AuthProvider, useAuth } from './AuthProvider';
export { useSignOut } from './useSignOut';
