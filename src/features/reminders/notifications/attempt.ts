import { isNetworkError } from '@/records/queue';

/**
 * Runs work for notifications, whose failures the user isn't told about: they are logged, and `otherwise` is
 * returned.
 */
export async function attempt<Result, Otherwise = undefined>(
  failure: string,
  work: () => Promise<Result>,
  otherwise?: Otherwise,
): Promise<Result | Otherwise> {
  try {
    return await work();
  } catch (error) {
    // Having no network is normal on the road.
    console[isNetworkError(error) ? 'info' : 'error'](failure, error);
    return otherwise as Otherwise;
  }
}
