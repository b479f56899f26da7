import { ensurePhoneBundle } from '../../scripts/lib/project.mjs';

/** The roads run the Android bundle, exported anew when its sources have changed. */
export default async function buildBundle(): Promise<void> {
  await ensurePhoneBundle();
}
