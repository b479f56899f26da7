import { useEffect, useEffectEvent, useImperativeHandle, useLayoutEffect, useRef } from 'react';

import { registerDevice } from '../web/device.web';
import type { WebViewProps } from './types';

export type { WebViewHandle } from './types';

type Trouble = 'failed' | 'gone';

const shown = new Set<(trouble: Trouble) => void>();
const raise = (trouble: Trouble) => [...shown].forEach((suffer) => suffer(trouble));

registerDevice('webView', { fail: () => raise('failed'), endProcess: () => raise('gone') });

/** Added to each page, since key events in a frame don't reach the app, where Escape is the back button. */
const ESCAPE_REPORTER = `<script>
addEventListener('keydown', ({ key, isComposing }) => {
  if (key === 'Escape' && !isComposing) parent.postMessage(key, '*');
});
</script>`;

const FILL = { flex: 1, width: '100%', minHeight: 0, border: 0 };

/**
 * Shows the page in a frame without the app's origin, so that it can't access the app's storage. Messages
 * therefore can't be restricted to an origin, and addresses can't be intercepted.
 */
export function WebView({ ref, html, title, onMessage, onLoad, onError, onProcessGone }: WebViewProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  useImperativeHandle(
    ref,
    () => ({ post: (text) => frame.current?.contentWindow?.postMessage(text, '*') }),
    [],
  );

  const hear = useEffectEvent(({ source, data }: MessageEvent<unknown>) => {
    if (!source || source !== frame.current?.contentWindow) return;
    if (data === 'Escape')
      document.dispatchEvent(new KeyboardEvent('keydown', { key: data, cancelable: true }));
    else if (typeof data === 'string') onMessage?.(data);
  });
  // A layout effect, so that it listens before the page can send its first message.
  useLayoutEffect(() => {
    const listener = (event: MessageEvent<unknown>) => hear(event);
    window.addEventListener('message', listener);
    return () => window.removeEventListener('message', listener);
  }, []);

  const suffer = useEffectEvent((trouble: Trouble) =>
    trouble === 'gone' ? onProcessGone?.() : onError?.('net::ERR_FAILED'),
  );
  useEffect(() => {
    const listener = (trouble: Trouble) => suffer(trouble);
    shown.add(listener);
    return () => void shown.delete(listener);
  }, []);

  // Each page gets a new frame: a change of `srcDoc` would add a step to the browser's history.
  return (
    <iframe
      key={html}
      ref={frame}
      title={title}
      srcDoc={html + ESCAPE_REPORTER}
      sandbox="allow-scripts"
      style={FILL}
      onLoad={() => onLoad?.()}
    />
  );
}
