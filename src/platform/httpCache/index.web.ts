export const unstored: Readonly<Record<string, string>> = {};

export const removeStoredAnswers = async (): Promise<void> => undefined;
