import { FRAME_MS } from '../engine/Clock';
import type { Engine } from '../engine/Engine';
import { frameOf, type Node, PIXEL_RATIO, WINDOW } from '../engine/ViewTree';

const INSETS = { top: 24, right: 0, bottom: 16, left: 0 };
const FRAME = { x: 0, y: 0, ...WINDOW };
const METRICS = { ...WINDOW, scale: PIXEL_RATIO, fontScale: 1 };

/** Modules that are requested at startup, but whose functions needn't do anything. */
const QUIET = [
  'SoundManager',
  'Vibration',
  'ToastAndroid',
  'RNSModule',
  'RNGestureHandlerModule',
  'WebSocketModule',
  'FileReaderModule',
];

const constants = (values: object) => ({ getConstants: () => values });

/** Simulates the modules that React Native and the packages for screens and safe areas need to render. */
export function reactNative(engine: Engine): void {
  const { clock, views } = engine;
  for (const name of QUIET) engine.quietModule(name);

  engine.quietModule(
    'PlatformConstants',
    constants({
      isTesting: false,
      reactNativeVersion: { major: 0, minor: 86, patch: 3 },
      Version: 34,
      Release: '14',
      uiMode: 'normal',
    }),
  );
  engine.quietModule('DeviceInfo', constants({ Dimensions: { window: METRICS, screen: METRICS } }));
  engine.quietModule('SourceCode', constants({ scriptURL: 'assets://index.android.bundle' }));
  engine.quietModule(
    'I18nManager',
    constants({ isRTL: false, doLeftAndRightSwapInRTL: true, localeIdentifier: 'zh_CN' }),
  );
  engine.quietModule('StatusBarManager', constants({ HEIGHT: INSETS.top, DEFAULT_BACKGROUND_COLOR: 0 }));
  engine.quietModule('Appearance', { getColorScheme: () => 'light' });
  engine.quietModule('AccessibilityInfo');
  engine.quietModule('KeyboardController', constants({ keyboardBorderRadius: 0 }));
  engine.quietModule('ExceptionsManager', {
    reportException: ({ isFatal, message }: { isFatal: boolean; message: string }) =>
      isFatal && engine.fail(`The app has crashed: ${message}`),
  });

  engine.nativeModule('NativeMicrotasksCxx', { queueMicrotask: (work: () => void) => queueMicrotask(work) });
  engine.nativeModule('NativeIdleCallbacksCxx', {
    requestIdleCallback: (work: (deadline: object) => void) =>
      clock.after(FRAME_MS, () => work({ didTimeout: false, timeRemaining: () => FRAME_MS })),
    cancelIdleCallback: clock.cancel,
  });

  const sizeOf = (node: Node) => {
    const { width, height } = frameOf(views.of(node));
    return [width, height];
  };
  type Measured = (...numbers: number[]) => void;
  engine.quietModule('NativeDOMCxx', {
    linkRootNode: () => ({}),
    isConnected: (node: Node) => views.isMounted(views.of(node)),
    getChildNodes: (node: Node) => views.of(node).children.map(({ family }) => family.handle),
    getBoundingClientRect: (node: Node) => [0, 0, ...sizeOf(node)],
    measure: (node: Node, answer: Measured) => answer(0, 0, ...sizeOf(node), 0, 0),
    measureInWindow: (node: Node, answer: Measured) => answer(0, 0, ...sizeOf(node)),
    measureLayout: (node: Node, _within: Node, _fail: unknown, answer: Measured) =>
      answer(0, 0, ...sizeOf(node)),
  });

  engine.quietModule(
    'RNCSafeAreaContext',
    constants({ initialWindowMetrics: { insets: INSETS, frame: FRAME } }),
  );
  views.counterparts.set('RNCSafeAreaProvider', {
    shown: (view, before) => before ?? views.send(view, 'topInsetsChange', { insets: INSETS, frame: FRAME }),
  });
}
