import { userPhone } from '@/core/session/signedIn';

import type { FormChanges } from '../form/customerFormState';
import type { VisitParams } from './visitForm';

/**
 * What was entered when the sign-in took the form's place, as at the end of a session. It comes back as soon as the same
 * person opens the same form again.
 */
let interrupted: { form: string; writer: string | null; entered: FormChanges } | null = null;

const writer = () => userPhone.read();

export async function keepInterrupted(params: Partial<VisitParams>, entered: FormChanges): Promise<void> {
  interrupted = { form: JSON.stringify(params), writer: await writer(), entered };
}

export async function takeInterrupted(params: Partial<VisitParams>): Promise<FormChanges> {
  const kept = interrupted;
  if (kept?.form !== JSON.stringify(params) || kept.writer !== (await writer())) return {};
  interrupted = null;
  return kept.entered;
}

/** It was stored after all. */
export const forgetInterrupted = (): void => void (interrupted = null);
