import { extensionOf, intoCache, pickFiles } from '../web/pickFiles.web';
import type { DocumentChoice, PickedFile } from './types';

export async function pickDocuments({ types, multiple }: DocumentChoice): Promise<PickedFile[]> {
  const accept = types.includes('*/*') ? '' : types.join(',');
  const files = await pickFiles({ accept, multiple });
  return Promise.all(
    files.map(async (file) => ({
      uri: await intoCache(file, extensionOf(file.name)),
      name: file.name,
      type: file.type,
      size: file.size,
    })),
  );
}
