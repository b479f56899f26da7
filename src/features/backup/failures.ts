/** Notes what goes wrong on the console, and passes it on. */
export async function logging<Result>(text: string, work: () => Promise<Result>): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    console.error(text, error);
    throw error;
  }
}

export const errorText = (error: unknown): string =>
  (error as Error | null)?.message || String(error ?? '') || '未知错误';
