/** A message between a screen and its map page, sent as JSON. */
export interface PageMessage {
  type: string;
  /** A page may have sent anything. */
  [field: string]: unknown;
}

/** Sends a message to the page; does nothing once the page is gone. */
export type SendToPage = (message: PageMessage) => void;

/** Without a message channel, a page navigates to one of these, followed by its percent-encoded message. */
export const ACTION_ADDRESS = 'app://action?';
export const PICK_ADDRESS = 'maploc://pick?data=';

function parse(text: string): PageMessage | null {
  const message = JSON.parse(text) as Partial<PageMessage> | null;
  return typeof message?.type === 'string' ? (message as PageMessage) : null;
}

/** Returns null if the text isn't a message. */
export function postedMessage(text: string): PageMessage | null {
  try {
    return parse(text);
  } catch {
    return null;
  }
}

/** Reads the message after such an address; null if there is none. */
export function addressedMessage(rest: string): PageMessage | null {
  try {
    return parse(decodeURIComponent(rest));
  } catch (error) {
    console.warn('Failed to parse action URL:', error);
    return null;
  }
}
