import { reasonOf } from '@/core/lib/errors';

/** Notes what goes wrong on the console, and passes it on. */
export async function logging<Result>(text: string, work: () => Promise<Result>): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    console.error(text, error);
    throw error;
  }
}

/** Users pass these on for help, so what has no message is shown as it was thrown. */
export const errorText = (error: unknown): string => reasonOf(error, String(error ?? '') || undefined);
