import { createContext, type ReactNode, use, useEffect, useState } from 'react';

import { offlineSignIn } from '@/core/session/signedIn';

import {
  type AuthUser,
  enterOffline,
  FIRST_NAME_MISSING,
  restoreOfflineUser,
  signInOffline,
} from './offline/offlineSession';

export type { AuthUser } from './offline/offlineSession';

/** Only marks that a user is signed in; it isn't a credential. */
const TOKEN = 'offline-token';

export interface Auth {
  /** The user of the offline edition. The network edition's user is part of its session. */
  user: AuthUser | null;
  token: string | null;
  isAuthenticated: boolean;
  /** Whether the user of the last run is still being restored. */
  isLoading: boolean;
  /** Signs in to the offline edition. Never fails, and ignores the password. */
  login(phone: string, password: string): Promise<{ success: boolean; error?: string }>;
  logout(): Promise<void>;
  /** Throws when this phone knows no name for its user. */
  enterOfflineMode(): Promise<void>;
  updateUser(changes: Partial<AuthUser>): void;
}

const AuthContext = createContext<Auth | null>(null);

export function useAuth(): Auth {
  const auth = use(AuthContext);
  if (!auth) throw new Error('useAuth must be used within an AuthProvider');
  return auth;
}

export function AuthProvider({ children }: { children: ReactNode }) {
  const [user, setUser] = useState<AuthUser | null>(null);
  const [isLoading, setLoading] = useState(true);

  useEffect(() => {
    void restoreOfflineUser()
      .catch(() => null)
      .then((restored) => {
        // Keeps a user who has signed in meanwhile.
        setUser((present) => present ?? restored);
        setLoading(false);
      });
  }, []);

  const token = user ? TOKEN : null;
  const auth: Auth = {
    user,
    token,
    isAuthenticated: token !== null,
    isLoading,
    async login(phone) {
      try {
        const signedIn = await signInOffline(phone);
        if (!signedIn) return { success: false, error: FIRST_NAME_MISSING };
        setUser(signedIn);
        return { success: true };
      } catch {
        return { success: false, error: '登录失败，请重试' };
      }
    },
    async logout() {
      await offlineSignIn.remove().catch(() => undefined);
      setUser(null);
    },
    async enterOfflineMode() {
      setUser(await enterOffline());
    },
    updateUser: (changes) => setUser((present) => present && { ...present, ...changes }),
  };
  return <AuthContext value={auth}>{children}</AuthContext>;
}
