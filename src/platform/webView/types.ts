import type { Ref } from 'react';

export interface WebViewHandle {
  /** Sends the text to the page, which gets it as the data of a `message` event. */
  post(text: string): void;
}

/** Shows an HTML page that fills its parent. A change of `html` loads a new page. */
export interface WebViewProps {
  ref?: Ref<WebViewHandle>;
  html: string;
  /** Gives the page its origin on the phone, and with that storage and cookies. In the browser it has none. */
  baseUrl?: string;
  /** Label for screen readers. */
  title: string;
  /** Beginnings of addresses that are never loaded. The page sends messages with them. */
  intercepted?: readonly string[];
  /** Set for pages with a text field. Others don't take the focus from the app. */
  takesFocus?: boolean;
  onMessage?: (text: string) => void;
  /** Gets the rest of the address after the intercepted beginning, still encoded. */
  onIntercept?: (rest: string) => void;
  onLoad?: () => void;
  /** Called when the page itself couldn't be loaded. Only the page can detect a script that fails to load. */
  onError?: (reason: string) => void;
  onHttpError?: (address: string, status: number) => void;
  /** Called when the system has ended the process that draws the page. This web view can't be used again. */
  onProcessGone?: () => void;
}
