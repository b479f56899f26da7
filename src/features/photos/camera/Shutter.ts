import { delay, withTimeout } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { getNetUser } from '@/core/session/netToken';
import type { StillCamera } from '@/platform/camera/types';
import {
  deletePhotoFile,
  generatePhotoId,
  type PhotoRecord,
  saveMarkedPhotoFile,
  savePhotoFile,
  savePhotoRecord,
  sendPhoto,
} from '@/records/photos';

import type { CameraPlace, Place } from './CameraPlace';

/** Draws the picture with its watermark into a temporary file. */
type Capture = () => Promise<string>;

/** A picture to be rendered with its watermark. The view must call one of the two functions. */
export interface PendingImage {
  uri: string;
  onLoad: (capture: Capture) => void;
  onError: () => void;
}

const STILL_QUALITY = 0.7;
const LONGEST_LOAD_MS = 4_500;
/** A loaded picture isn't rendered immediately. */
const DRAWN_AFTER_MS = 350;
const SECOND_TRY_AFTER_MS = 600;

async function captureTwice(capture: Capture): Promise<string> {
  try {
    const file = await capture();
    if (file) return file;
  } catch (error) {
    console.warn('[Camera] 水印截图失败:', error);
  }
  await delay(SECOND_TRY_AFTER_MS);
  return capture();
}

async function recordOf(id: string, photoUri: string, place: Place | null): Promise<PhotoRecord> {
  const user = await getNetUser();
  const now = new Date().toISOString();
  return {
    id,
    photoUri,
    timestamp: now,
    createdAt: now,
    latitude: place?.latitude ?? null,
    longitude: place?.longitude ?? null,
    accuracy: place?.reach ?? place?.accuracy,
    address: place?.address ?? '',
    userId: String(user?.id ?? ''),
    uploaderName: user?.realName || user?.nickname || user?.phone || '',
  };
}

/** Takes pictures: everything from pressing the shutter to storing the record. */
export class Shutter extends Watched<{ isCapturing: boolean; pending: PendingImage | null }> {
  constructor(private readonly place: CameraPlace) {
    super({ isCapturing: false, pending: null });
  }

  /**
   * Resolves when the photo is stored on the phone; the upload continues in the background. Returns null when
   * the camera gave no picture. Throws when the phone couldn't store it, and leaves no file behind.
   */
  async takePhoto(camera: StillCamera, isMarked: boolean): Promise<PhotoRecord | null> {
    this.change({ isCapturing: true });
    let photoUri = '';
    try {
      const still = await camera.takePicture(STILL_QUALITY);
      if (!still) return null;
      const id = generatePhotoId();
      photoUri = await savePhotoFile(still, id).finally(() => deletePhotoFile(still));
      await this.place.whenFound();
      this.place.stamp();
      if (isMarked) photoUri = await this.burnIn(photoUri, id);
      const record = await savePhotoRecord(await recordOf(id, photoUri, this.place.current().stamped));
      void sendPhoto(record);
      return record;
    } catch (error) {
      await deletePhotoFile(photoUri);
      throw error;
    } finally {
      this.change({ isCapturing: false });
    }
  }

  /**
   * Returns the picture with its watermark, or the plain one after any failure. Never captures a view before
   * its picture has loaded.
   */
  private async burnIn(plain: string, id: string): Promise<string> {
    try {
      const loaded = new Promise<Capture>((onLoad, fail) =>
        this.change({ pending: { uri: plain, onLoad, onError: () => fail(new Error('照片加载失败')) } }),
      );
      const capture = await withTimeout(loaded, LONGEST_LOAD_MS, '照片加载超时');
      await delay(DRAWN_AFTER_MS);
      const captured = await captureTwice(capture);
      const marked = await saveMarkedPhotoFile(captured, id).finally(() => deletePhotoFile(captured));
      await deletePhotoFile(plain);
      return marked;
    } catch (error) {
      console.warn('[Camera] 水印合成失败，保留原图（无水印）', error);
      return plain;
    } finally {
      this.change({ pending: null });
    }
  }
}
