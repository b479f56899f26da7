import { isNetworkError } from '@/records/queue';

/** Notifications never trouble the user with their failures: one is logged under this text, and `otherwise` answered. */
export async function attempt<Result, Otherwise = undefined>(
  failure: string,
  work: () => Promise<Result>,
  otherwise?: Otherwise,
): Promise<Result | Otherwise> {
  try {
    return await work();
  } catch (error) {
    // To be without signal is nothing unusual on the road.
    console[isNetworkError(error) ? 'info' : 'error'](failure, error);
    return otherwise as Otherwise;
  }
}
