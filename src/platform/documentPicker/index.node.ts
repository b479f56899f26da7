import { onNewPhone } from '../node/newPhone';
import type { DocumentChoice, PickedFile } from './types';

/** What the user picks next; a test puts the files themselves into the file system. */
export const documentDialog: { picks: PickedFile[]; asked: DocumentChoice[] } = { picks: [], asked: [] };
onNewPhone(() => void Object.assign(documentDialog, { picks: [], asked: [] }));

export async function pickDocuments(choice: DocumentChoice): Promise<PickedFile[]> {
  documentDialog.asked.push(choice);
  return documentDialog.picks;
}
