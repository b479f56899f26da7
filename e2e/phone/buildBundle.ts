import { ensurePhoneBundle } from '../../scripts/lib/builds.mjs';

/** Prepares the Android bundle that the tests run. It is exported again if the sources have changed. */
export default async function buildBundle(): Promise<void> {
  await ensurePhoneBundle();
}
