/** Values are empty strings where the platform doesn't provide them. */
export interface DeviceInfo {
  brand: string;
  model: string;
  deviceName: string;
  hardware: string;
  fingerprint: string;
  osRelease: string;
  osApiLevel: string;
}

/** The full screen in physical pixels. */
export interface ScreenMetrics {
  width: number;
  height: number;
  pixelRatio: number;
}
