/** Size in pixels as displayed, after any rotation from the EXIF data. */
export interface ImageSize {
  width: number;
  height: number;
}

export interface JpegOptions {
  /** With only one of width and height, the proportions are kept; with neither, the size. */
  width?: number;
  height?: number;
  /** JPEG quality from 0 to 1. */
  quality: number;
}

export type EncodedImage = ImageSize & { uri: string };
