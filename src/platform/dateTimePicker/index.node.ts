import { onNewPhone } from '../node/newPhone';
import type { DateChoice, TimeChoice } from './types';

/** What the user chooses next; null leaves the dialog without a choice. */
export const dateDialog: { chooses: Date | null } = { chooses: null };
onNewPhone(() => void (dateDialog.chooses = null));

export const pickDate = async (_choice: DateChoice): Promise<Date | null> => dateDialog.chooses;
export const pickTime = async (_choice: TimeChoice): Promise<Date | null> => dateDialog.chooses;
