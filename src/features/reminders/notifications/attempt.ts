/** Notifications never trouble the user with their failures: one is logged under this text, and `otherwise` answered. */
export async function attempt<Result, Otherwise = undefined>(
  failure: string,
  work: () => Promise<Result>,
  otherwise?: Otherwise,
): Promise<Result | Otherwise> {
  try {
    return await work();
  } catch (error) {
    console.error(failure, error);
    return otherwise as Otherwise;
  }
}
