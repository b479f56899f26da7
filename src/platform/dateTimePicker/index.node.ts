import type { DateChoice, TimeChoice } from './types';

/** Simulates a user who closes the dialog without a choice. */
export const pickDate = async (_choice: DateChoice): Promise<Date | null> => null;
export const pickTime = async (_choice: TimeChoice): Promise<Date | null> => null;
