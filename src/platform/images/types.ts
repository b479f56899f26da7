/** In pixels, as the picture is seen: a camera's note to turn it has been followed. */
export interface ImageSize {
  width: number;
  height: number;
}

export interface JpegOptions {
  /** One alone keeps the proportions, none the size. */
  width?: number;
  height?: number;
  /** From 0 to 1. */
  quality: number;
}

export type EncodedImage = ImageSize & { uri: string };
