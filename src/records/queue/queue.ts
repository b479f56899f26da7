import { pendingSender, type SendOptions } from './sender';
import { type Body, pendingStore, type StoreOptions } from './store';

/** The changes of one kind of record that wait for the network, and the way to send them. */
export function pendingQueue<View extends object = Body>({
  key,
  tag,
  prepare,
  seal,
  open,
  ...sending
}: StoreOptions & SendOptions) {
  const store = pendingStore<View>({ key, tag, prepare, seal, open });
  return { ...store, flush: pendingSender(store, tag, sending) };
}
