import type { Ref } from 'react';

export interface WebViewHandle {
  /** The page gets the text, unchanged, as the data of a `message` event. */
  post(text: string): void;
}

/** A page given as text, filling its parent. Another text is another page. */
export interface WebViewProps {
  ref?: Ref<WebViewHandle>;
  html: string;
  /** Gives the page its origin on the phone, and with that storage and cookies. In the browser it has none. */
  baseUrl?: string;
  /** Read out. */
  title: string;
  /** Beginnings of addresses that are never loaded: what follows them is a message of the page. */
  intercepted?: readonly string[];
  /** For pages with a field to type in; the others leave the focus to the app's own. */
  takesFocus?: boolean;
  onMessage?: (text: string) => void;
  /** What followed the intercepted beginning, as it stood in the address. */
  onIntercept?: (rest: string) => void;
  onLoad?: () => void;
  /** The page itself did not load. A script of it that does not is no such failure: only the page can tell. */
  onError?: (reason: string) => void;
  onHttpError?: (address: string, status: number) => void;
  /** The system has ended the process that draws the page; this web view cannot be used again. */
  onProcessGone?: () => void;
}
