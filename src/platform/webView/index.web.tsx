import { useEffect, useEffectEvent, useImperativeHandle, useLayoutEffect, useRef } from 'react';

import { registerDevice } from '../web/device.web';
import type { WebViewProps } from './types';

export type { WebViewHandle } from './types';

type Trouble = 'failed' | 'gone';

const shown = new Set<(trouble: Trouble) => void>();
const raise = (trouble: Trouble) => [...shown].forEach((suffer) => suffer(trouble));

registerDevice('webView', { fail: () => raise('failed'), endProcess: () => raise('gone') });

const FILL = { flex: 1, width: '100%', minHeight: 0, border: 0 };

/**
 * A frame without the app's origin: the page reaches none of its storage. Such a frame has no origin to post to or to
 * know it by, and its addresses cannot be intercepted.
 */
export function WebView({ ref, html, title, onMessage, onLoad, onError, onProcessGone }: WebViewProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  useImperativeHandle(
    ref,
    () => ({ post: (text) => frame.current?.contentWindow?.postMessage(text, '*') }),
    [],
  );

  const hear = useEffectEvent(({ source, data }: MessageEvent<unknown>) => {
    if (source && source === frame.current?.contentWindow && typeof data === 'string') onMessage?.(data);
  });
  // Before the page can run: its first message must not be lost.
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

  // A new frame for a new page: another text in the same frame would be a step in the browser's history.
  return (
    <iframe
      key={html}
      ref={frame}
      title={title}
      srcDoc={html}
      sandbox="allow-scripts"
      style={FILL}
      onLoad={() => onLoad?.()}
    />
  );
}
