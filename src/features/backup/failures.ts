import { reasonOf } from '@/core/lib/errors';

/** Logs an error and throws it again. */
export async function logErrors<Result>(text: string, work: () => Promise<Result>): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    console.error(text, error);
    throw error;
  }
}

/** Returns the message, or the thrown value as text, since users pass these texts on to get help. */
export const errorText = (error: unknown): string => reasonOf(error, String(error ?? '') || undefined);
