/** No screen calls this. */
interface UploadPart {
  uri: string;
  type: string;
  name: string;
}

export async function createFormDataFile(uri: string, name: string, type: string): Promise<UploadPart> {
  return { uri, type, name };
}
