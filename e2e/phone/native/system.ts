import type { Engine } from '../engine/Engine';

const moveTo = (engine: Engine, state: string) =>
  engine.emitDeviceEvent('appStateDidChange', { app_state: state });

/** Simulates a system screen, for which Android leaves the app. Resolves before the app is active again. */
export async function leaveApp<Answer>(engine: Engine, answer: Answer, ms = 0): Promise<Answer> {
  moveTo(engine, 'background');
  await new Promise<void>((resolve) => void engine.clock.after(ms, resolve));
  engine.later(() => moveTo(engine, 'active'));
  return answer;
}

/**
 * Simulates the app's place in Android: foreground and background, the back button, the clipboard, the
 * fingerprint.
 */
export function system(engine: Engine) {
  const state = {
    /** Whether the back button has led out of the app. */
    hasLeftApp: false,
    clipboard: '',
    /** What the fingerprint dialog ends with; "none" is a phone without a sensor. */
    fingerprint: 'none' as 'none' | 'accepted' | 'cancelled',
    toBackground: () => move('background'),
    toForeground: () => move('active'),
  };

  let appState = 'active';
  function move(to: string): void {
    appState = to;
    moveTo(engine, to);
  }
  // The user starts the app, which brings it to the foreground.
  engine.quietModule('AppState', { getConstants: () => ({ initialAppState: (appState = 'active') }) });
  engine.nativeModule('DeviceEventManager', {
    invokeDefaultBackPressHandler: () => void (state.hasLeftApp = true),
  });

  engine.expoModule('ExpoClipboard', {
    getStringAsync: async () => state.clipboard,
    async setStringAsync(text: string) {
      state.clipboard = text;
      return true;
    },
  });

  const cancelled = { success: false, error: 'user_cancel' };
  let endQuestion: ((answer: object) => void) | null = null;
  engine.expoModule('ExpoLocalAuthentication', {
    hasHardwareAsync: async () => state.fingerprint !== 'none',
    isEnrolledAsync: async () => state.fingerprint !== 'none',
    /** In the background the dialog isn't shown: the first request stays pending, and further ones fail. */
    async authenticateAsync() {
      if (endQuestion) return { success: false, error: 'app_cancel' };
      if (appState !== 'active') return new Promise((resolve) => (endQuestion = resolve));
      return state.fingerprint === 'accepted' ? { success: true } : cancelled;
    },
    async cancelAuthenticate() {
      endQuestion?.(cancelled);
      endQuestion = null;
    },
  });
  return state;
}
