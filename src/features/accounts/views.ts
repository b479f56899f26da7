/** What screens of other features use of the sign-in. */
export { AuthProvider, useAuth } from './AuthProvider';
export { useSignOut } from './useSignOut';
