import { getCameraAutoOpen, setCameraAutoOpen } from '@/core/start/cameraAutoOpen';
import { jsonEntry } from '@/core/storage/jsonEntry';
import { userSwitch } from '@/core/storage/userSwitch';

/** The user's settings for photos, and which buttons the lists show. */
export { getCameraAutoOpen, setCameraAutoOpen };
export const { get: getAutoShare, set: setAutoShare } = userSwitch('auto_share_after_photo');
export const { get: getShowCameraButton, set: setShowCameraButton } = userSwitch('show_camera_button');
export const { get: getShowAddButton, set: setShowAddButton } = userSwitch('show_add_button');
export const { get: getShowFilterButton, set: setShowFilterButton } = userSwitch('show_filter_button');

/** What the watermark of a picture contains. */
export interface PhotoWatermarkSettings {
  enabled: boolean;
  address: boolean;
  time: boolean;
  coords: boolean;
  region: boolean;
}

export const FULL_WATERMARK: PhotoWatermarkSettings = {
  enabled: true,
  address: true,
  time: true,
  coords: true,
  region: true,
};

const watermark = jsonEntry<PhotoWatermarkSettings>('watermark_settings', {
  empty: () => ({ ...FULL_WATERMARK }),
  accepts: (value) => value !== null && typeof value === 'object',
});

/** Returned as stored, even when fields are missing. */
export const getWatermarkSettings = watermark.read;
export const setWatermarkSettings = watermark.write;
