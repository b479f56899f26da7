import { onNewPhone } from '../node/newPhone';
import type { DocumentChoice, PickedFile } from './types';

/** Files that the simulated user picks next. A test also has to create them in the file system. */
export const documentDialog: { picks: PickedFile[]; asked: DocumentChoice[] } = { picks: [], asked: [] };
onNewPhone(() => void Object.assign(documentDialog, { picks: [], asked: [] }));

export async function pickDocuments(choice: DocumentChoice): Promise<PickedFile[]> {
  documentDialog.asked.push(choice);
  return documentDialog.picks;
}
