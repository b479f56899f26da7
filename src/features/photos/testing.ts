import { writeBytes } from '@/platform/fileSystem';
import { generatePhotoId, type PhotoRecord, savePhotoRecord, sendPhoto } from '@/records/photos';
import type { AlertOperations } from '@/ui/dialogs/AlertProvider';

export const JPEG = new Uint8Array([
  0xff, 0xd8, 0xff, 0xe0, 0, 16, 0x4a, 0x46, 0x49, 0x46, 0, 1, 1, 0, 0, 1, 0, 1,
]);

export function photoRecord(fields: Partial<PhotoRecord> = {}): PhotoRecord {
  const id = generatePhotoId();
  const time = new Date().toISOString();
  const place = { latitude: 39.47, longitude: 75.99, address: '人民东路' };
  return {
    id,
    photoUri: `file:///documents/photos/${id}.jpg`,
    timestamp: time,
    createdAt: time,
    ...place,
    ...fields,
  };
}

/** Stores a photo with its file as the camera does, and uploads it if possible. */
export async function storedPhoto(fields?: Partial<PhotoRecord>): Promise<PhotoRecord> {
  const record = photoRecord(fields);
  await writeBytes(record.photoUri, JPEG);
  await sendPhoto(await savePhotoRecord(record));
  return record;
}

/** Records each dialog as "title: message". `answer` decides what the user answers. */
export function notedAlerts(answer: (title: string) => boolean | Promise<boolean> = () => true) {
  const said: string[] = [];
  const say = async (title: string, message = '') => {
    said.push(`${title}: ${message}`);
    return answer(title);
  };
  const alert: AlertOperations = {
    showAlert: ({ title, message }) => say(title, message),
    showSuccess: say,
    showError: say,
    showWarning: say,
    showInfo: say,
    showConfirm: say,
  };
  return { alert, said };
}
