import { useImperativeHandle, useRef } from 'react';
import { StyleSheet } from 'react-native';
import { WebView as NativeWebView } from 'react-native-webview';

import type { WebViewProps } from './types';

export type { WebViewHandle } from './types';

/** With a shorter list, other addresses would be passed to the system before the app can intercept them. */
const ANY_ORIGIN = ['*'];

function postTo(view: NativeWebView | null, text: string): void {
  try {
    view?.postMessage(text);
  } catch {
    view?.injectJavaScript(
      `window.dispatchEvent(new MessageEvent('message', { data: ${JSON.stringify(text)} })); true;`,
    );
  }
}

export function WebView({
  ref,
  html,
  baseUrl,
  title,
  intercepted = [],
  takesFocus = false,
  onMessage,
  onIntercept,
  onLoad,
  onError,
  onHttpError,
  onProcessGone,
}: WebViewProps) {
  const view = useRef<NativeWebView>(null);
  useImperativeHandle(ref, () => ({ post: (text) => postTo(view.current, text) }), []);
  return (
    <NativeWebView
      ref={view}
      source={{ html, baseUrl }}
      accessibilityLabel={title}
      style={styles.fill}
      originWhitelist={ANY_ORIGIN}
      javaScriptEnabled
      domStorageEnabled
      focusable={takesFocus}
      setBuiltInZoomControls={false}
      setSupportMultipleWindows={false}
      onShouldStartLoadWithRequest={({ url }) => {
        const beginning = intercepted.find((known) => url.startsWith(known));
        if (beginning) onIntercept?.(url.slice(beginning.length));
        return !beginning;
      }}
      onMessage={({ nativeEvent }) => onMessage?.(nativeEvent.data)}
      onLoad={() => onLoad?.()}
      onError={({ nativeEvent }) => onError?.(nativeEvent.description)}
      onHttpError={({ nativeEvent }) => onHttpError?.(nativeEvent.url, nativeEvent.statusCode)}
      onContentProcessDidTerminate={() => view.current?.reload()}
      onRenderProcessGone={() => onProcessGone?.()}
    />
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
