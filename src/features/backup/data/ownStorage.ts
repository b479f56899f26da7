import { documentFolder } from '@/platform/fileSystem';
import { KEPT_FILES_FOLDER } from '@/records/files/keptFiles';
import { PICTURE_FOLDERS } from '@/records/photos';

/** Files in records are shown, uploaded and shared: a backup must not name the app's databases or settings. */

function decoded(text: string): string {
  return text.replace(/%([0-7][0-9a-f])/gi, (_, code: string) => String.fromCharCode(parseInt(code, 16)));
}

/** Returns the parts of the path from the root, with "." and ".." resolved. */
function resolved(address: string): string[] {
  const names: string[] = [];
  for (const name of decoded(address.replace(/^file:(\/\/[^/]*)?/i, '')).split(/[/\\]/)) {
    if (name === '..') names.pop();
    else if (name !== '' && name !== '.') names.push(name);
  }
  return names;
}

const isWithin = (path: readonly string[], folder: readonly string[]) =>
  folder.every((name, index) => name === path[index]);

function leadsInto(path: readonly string[], documents: readonly string[]): boolean {
  // On the phone, the documents are in the app's own folder, which can be reached by several paths.
  const app = documents.at(-2);
  return isWithin(path, documents) || path[0] === 'proc' || (app !== undefined && path.includes(app));
}

export function isPrivateAddress(given: string, documents = documentFolder): boolean {
  const address = given.trim();
  if (/^(data|https?|blob):/i.test(address)) return false;
  const own = resolved(documents);
  if (/^content:/i.test(address)) return own.length > 1 && decoded(address).includes(own.at(-2)!);
  const open = [...PICTURE_FOLDERS, KEPT_FILES_FOLDER].map(resolved);
  // To some readers "?" and "#" end the path, to others they belong to it.
  return [address, address.split(/[?#]/)[0]!]
    .map(resolved)
    .some((path) => leadsInto(path, own) && !open.some((folder) => isWithin(path, folder)));
}
