import { onNewPhone } from '../node/newPhone';
import type { Fix, FixRequest, NativeLocation } from './types';

const HOME: Fix = { latitude: 39.4677, longitude: 75.9938, accuracy: 10 };

interface Receiver {
  /** Answers a request, or throws. */
  answer: (request: FixRequest) => Fix | Promise<Fix>;
  requests: FixRequest[];
}

const newReceiver = (): Receiver => ({ answer: () => HOME, requests: [] });

export const locationReceiver: Receiver = newReceiver();

const present: NativeLocation = {
  async getCurrentPosition(request) {
    locationReceiver.requests.push(request);
    return locationReceiver.answer(request);
  },
};

export let nativeLocation: NativeLocation | null = present;

/** Simulates a phone with or without the module. */
export function installNativeLocation(installed: boolean): void {
  nativeLocation = installed ? present : null;
}

onNewPhone(() => {
  Object.assign(locationReceiver, newReceiver());
  installNativeLocation(true);
});
