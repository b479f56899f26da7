import { getDocumentAsync } from 'expo-document-picker';

import type { DocumentChoice, PickedFile } from './types';

/** Nothing picked gives an empty list. */
export async function pickDocuments({ types, multiple = false }: DocumentChoice): Promise<PickedFile[]> {
  const { assets } = await getDocumentAsync({ type: types, multiple, copyToCacheDirectory: true });
  return (assets ?? []).map(({ uri, name, mimeType = '', size = 0 }) => ({
    uri,
    name,
    type: mimeType,
    size,
  }));
}
