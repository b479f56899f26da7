import { clearSessionForLogout, NETWORK_LOGIN_ROUTE } from '@/core/guards/signOut';
import { delay, newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { getAppMode } from '@/core/session/connectionMode';
import { onAppState } from '@/platform/appState';
import { hasOpenedSystemScreen } from '@/platform/appState/systemScreen';

import {
  authenticateWithBiometric,
  checkBiometric,
  DEFAULT_APP_LOCK,
  type EffectiveLock,
  hasAnySession,
  resolveEffectiveLockAtOnce,
} from './appLock';
import { onImmediateLock, setAppLocked } from './appLockState';

/** Lets the lock screen appear before the phone's own prompt covers it. */
const FIRST_CHECK_AFTER_MS = 260;
/** Gives the sign-in screen time to replace the current one before the lock screen goes. */
const SCREEN_CHANGE_MS = 400;
const MINUTE_MS = 60_000;

/** Why the app is locked: it was started, was in the background for a while, or was locked on request. */
type LockReason = 'cold' | 'timeout' | 'manual';

export interface LockCard {
  isLocked: boolean;
  reason: LockReason;
  /** Time in the background after which the app locks. */
  timeoutMinutes: number;
  isChecking: boolean;
  /** Why the last check failed; empty if it didn't. */
  error: string;
}

/** Decides when the app locks and unlocks. `AppLockGate` shows the lock screen. */
export class LockKeeper extends Watched<LockCard> {
  private isOnDuty = false;
  private leftAt = 0;
  /** The user has left for a permission dialog, the camera or a file picker that the app itself has opened. */
  private hasLeftForSystemScreen = false;
  private readonly questions = newestLoad();

  constructor() {
    super({
      isLocked: false,
      reason: 'cold',
      timeoutMinutes: DEFAULT_APP_LOCK.timeoutMinutes,
      isChecking: false,
      error: '',
    });
  }

  start(): () => void {
    this.isOnDuty = true;
    const endings = [
      onImmediateLock(() => void this.lockNow()),
      onAppState((state) => {
        if (state === 'background') this.leave();
        if (state === 'active') void this.comeBack();
      }),
    ];
    void this.findLock().then((lock) => lock && this.lock('cold', lock));
    return () => {
      this.isOnDuty = false;
      endings.forEach((end) => end());
    };
  }

  /** Asks for a fingerprint or face, with one prompt at a time. */
  async check(): Promise<void> {
    if (this.current().isChecking) return;
    this.change({ isChecking: true, error: '' });
    const isNewest = this.questions.start();
    const hasPassed = await authenticateWithBiometric('请验证指纹以继续使用Kelvane');
    if (isNewest()) this.change({ isChecking: false, error: hasPassed ? '' : '验证未通过，请重试' });
    if (hasPassed) this.unlock();
  }

  /** Signs out a user who can't pass the check. */
  async signOut(openRoute: (path: string) => void): Promise<void> {
    let route = NETWORK_LOGIN_ROUTE;
    try {
      route = (await clearSessionForLogout(await getAppMode())).nextRoute;
    } catch {
      // The network sign-in opens then.
    }
    openRoute(route);
    await delay(SCREEN_CHANGE_MS);
    this.unlock();
  }

  private leave(): void {
    // Typing the phone's PIN takes the app to the background, too.
    if (this.current().isLocked || this.current().isChecking) return;
    this.leftAt = Date.now();
    this.hasLeftForSystemScreen = hasOpenedSystemScreen();
  }

  private async comeBack(): Promise<void> {
    // Enables the button again, since Android drops a prompt that opens while the user leaves. A prompt that is
    // still there covers the button, and its result counts: a PIN typed on the phone's own screen may be
    // reported only after the return.
    this.change({ isChecking: false });
    const { leftAt, hasLeftForSystemScreen } = this;
    const awayMs = Date.now() - leftAt;
    this.leftAt = 0;
    const lock = await this.findLock();
    if (!lock) return this.unlock();
    const isLong = awayMs >= lock.timeoutMinutes * MINUTE_MS;
    if (leftAt && (isLong || (lock.requireOnOpen && !hasLeftForSystemScreen))) this.lock('timeout', lock);
  }

  private async lockNow(): Promise<void> {
    if (await canUnlock()) this.lock('manual');
  }

  /** Returns the lock settings, or null if the lock is off or couldn't be opened again. */
  private async findLock(): Promise<EffectiveLock | null> {
    const lock = await resolveEffectiveLockAtOnce();
    return lock.active && (await canUnlock()) ? lock : null;
  }

  private lock(reason: LockReason, { timeoutMinutes }: Partial<EffectiveLock> = {}): void {
    if (this.current().isLocked || !this.isOnDuty) return;
    this.change({ isLocked: true, reason, error: '', ...(timeoutMinutes && { timeoutMinutes }) });
    setAppLocked(true);
    setTimeout(() => this.current().isLocked && void this.check(), FIRST_CHECK_AFTER_MS);
  }

  private unlock(): void {
    if (!this.isOnDuty) return;
    this.change({ isLocked: false });
    setAppLocked(false);
  }
}

/** Returns whether somebody is signed in and could unlock the app. */
async function canUnlock(): Promise<boolean> {
  const { supported, enrolled } = await checkBiometric();
  return supported && enrolled && (await hasAnySession());
}
