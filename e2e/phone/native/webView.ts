import type { Engine } from '../engine/Engine';
import type { View } from '../engine/View';

const NAME = 'RNCWebView';

type Source = { html?: string; uri?: string; baseUrl?: string };

const sourceOf = (view?: View): Source => view?.props.newSource ?? {};
const addressOf = (view: View) => sourceOf(view).uri ?? sourceOf(view).baseUrl ?? 'about:blank';

/**
 * Simulates web views. Their pages don't run (the browser tests cover that); instead, the test acts as the page
 * of the newest one.
 */
export function webView(engine: Engine) {
  const { views } = engine;
  const received: string[] = [];

  function newest(): View {
    const view = views.named(NAME).at(-1);
    if (!view) throw new Error('No web view is shown.');
    return view;
  }

  function fromPage(method: string, event: object): void {
    const view = newest();
    const { messagingModuleName } = view.props;
    engine.call('RNCWebViewMessagingModule', method, {
      messagingModuleName,
      nativeEvent: { url: addressOf(view), ...event },
    });
  }

  function load(view: View): void {
    views.send(view, 'topLoadingStart', { url: addressOf(view), loading: true });
    views.send(view, 'topLoadingFinish', { url: addressOf(view), loading: false });
  }

  views.counterparts.set(NAME, {
    shown(view, before) {
      if (JSON.stringify(sourceOf(view)) !== JSON.stringify(sourceOf(before))) load(view);
    },
    command(view, name, [text]) {
      if (name === 'reload') engine.later(() => load(view));
      if (name === 'injectJavaScript' || name === 'postMessage') received.push(String(text));
    },
  });
  engine.nativeModule('RNCWebViewModule', { shouldStartLoadWithLockIdentifier() {} });

  return {
    source: () => sourceOf(newest()),
    /** The scripts and messages that the app has sent to its pages, oldest first. */
    received,
    /** The page posts a message. */
    post: (message: string | object) =>
      fromPage('onMessage', { data: typeof message === 'string' ? message : JSON.stringify(message) }),
    /** The page wants to go to an address. */
    navigate: (url: string) => fromPage('onShouldStartLoadWithRequest', { url, lockIdentifier: 1 }),
    /** The page could not be loaded. */
    fail: () =>
      views.send(newest(), 'topLoadingError', {
        url: addressOf(newest()),
        code: -2,
        description: 'net::ERR_NAME_NOT_RESOLVED',
      }),
  };
}
