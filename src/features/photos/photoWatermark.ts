import { convertToLocalTimeStr } from '@/core/lib/dateText';

import type { PhotoWatermarkSettings } from './photoSwitches';

/** The texts of a watermark. */
export interface WatermarkInfo {
  time: string;
  address: string;
  /** Latitude and longitude. */
  coords: string;
  region: string;
}

/** Returns the photo unchanged. Only pictures taken with the app's own camera get a watermark. */
export const addWatermarkToPhoto = async (
  uri: string,
  _settings: PhotoWatermarkSettings,
  _info: WatermarkInfo,
): Promise<string> => uri;

/** Returns the current time as "2024-03-07 09:05:02". */
export const getCurrentTimeString = (): string => convertToLocalTimeStr(new Date().toISOString());

/** Formats a position as "39.100000, 75.987654". */
export const formatCoords = (latitude: number | null, longitude: number | null): string =>
  latitude == null || longitude == null ? '' : `${latitude.toFixed(6)}, ${longitude.toFixed(6)}`;

/** Returns false, since the browser build stands for the phone. Offered to screens; none calls it. */
export const isWebEnv = (): boolean => false;
