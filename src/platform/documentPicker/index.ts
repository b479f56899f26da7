import { getDocumentAsync } from 'expo-document-picker';

import { withSystemScreen } from '../appState/systemScreen';
import type { DocumentChoice, PickedFile } from './types';

/** Returns an empty list if the user picks nothing. */
export async function pickDocuments({ types, multiple = false }: DocumentChoice): Promise<PickedFile[]> {
  const choice = { type: types, multiple, copyToCacheDirectory: true };
  const { assets } = await withSystemScreen(() => getDocumentAsync(choice));
  return (assets ?? []).map(({ uri, name, mimeType = '', size = 0 }) => ({
    uri,
    name,
    type: mimeType,
    size,
  }));
}
