interface UploadPart {
  uri: string;
  type: string;
  name: string;
}

/** Offered to features; none calls it. */
export async function createFormDataFile(uri: string, name: string, type: string): Promise<UploadPart> {
  return { uri, type, name };
}
