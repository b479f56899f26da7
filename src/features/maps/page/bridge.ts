/** Screens and their map pages talk in JSON texts of objects with a `type`. */
export interface PageMessage {
  type: string;
  /** A page may have sent anything. */
  [field: string]: unknown;
}

/** Goes nowhere once the page is gone. */
export type SendToPage = (message: PageMessage) => void;

/** A page without any channel to the app goes to one of these, followed by its percent-encoded message. */
export const ACTION_ADDRESS = 'app://action?';
export const PICK_ADDRESS = 'maploc://pick?data=';

function parse(text: string): PageMessage | null {
  const message = JSON.parse(text) as Partial<PageMessage> | null;
  return typeof message?.type === 'string' ? (message as PageMessage) : null;
}

/** Null for what is no message. */
export function postedMessage(text: string): PageMessage | null {
  try {
    return parse(text);
  } catch {
    return null;
  }
}

/** Of what follows such an address; null for what is no message. */
export function addressedMessage(rest: string): PageMessage | null {
  try {
    return parse(decodeURIComponent(rest));
  } catch (error) {
    console.warn('Failed to parse action URL:', error);
    return null;
  }
}
