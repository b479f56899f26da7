import { fileInfo } from '@/platform/fileSystem';
import { encodeJpeg, imageSize } from '@/platform/images';

/** Photos are sent and stored at a size at which a contract is still readable. */
const LONGEST_SIDE = 1600;
const QUALITY = 0.72;
/** File size below which decoding costs more than it saves. */
const SMALL_ENOUGH = 400 * 1024;

const REMOTE_OR_DATA = /^(https?:|data:)|^\/uploads/i;
const DOCUMENT = /\.(pdf|docx?|xlsx?|pptx?|txt|csv|zip|rar|json|xml)$/i;
const IMAGE_TYPES = ['png', 'webp', 'heic', 'heif', 'gif'];

export interface CompressedImage {
  uri: string;
  /** Whether `uri` is a new file. */
  changed: boolean;
  mime: string;
}

const pathOf = (uri: string): string => uri.split('?')[0] ?? '';

export function guessImageMime(uri: string): string {
  const ending = pathOf(uri).toLowerCase().split('.').pop() ?? '';
  return `image/${IMAGE_TYPES.includes(ending) ? ending : 'jpeg'}`;
}

const isLocalImage = (uri: string, mime: string | undefined): boolean =>
  uri !== '' && !REMOTE_OR_DATA.test(uri) && !DOCUMENT.test(pathOf(uri)) && (!mime || /^image\//i.test(mime));

/** Returns the address of a smaller copy, or null if the image is small enough or can't be read. */
async function shrink(uri: string): Promise<string | null> {
  const { exists, size } = await fileInfo(uri);
  if (exists && size > 0 && size <= SMALL_ENOUGH) return null;

  const { width, height } = await imageSize(uri);
  if (!(width > 0 && height > 0)) return null;
  const factor = Math.min(1, LONGEST_SIDE / Math.max(width, height));
  const scaled = (side: number) => Math.max(1, Math.round(side * factor));
  const smaller = await encodeJpeg(uri, { width: scaled(width), height: scaled(height), quality: QUALITY });
  return smaller.uri && smaller.uri !== uri ? smaller.uri : null;
}

/**
 * Shrinks a large image on the phone into a new file. Anything else is returned unchanged, and so is an image
 * that can't be shrunk: no photo should be lost because of that.
 */
export async function compressImageResult(uri: string, mime?: string): Promise<CompressedImage> {
  const unchanged = { uri, changed: false, mime: mime || guessImageMime(uri) };
  if (!isLocalImage(uri, mime)) return unchanged;
  try {
    const smaller = await shrink(uri);
    return smaller ? { uri: smaller, changed: true, mime: 'image/jpeg' } : unchanged;
  } catch (error) {
    console.warn('[imageCompress] 跳过压缩（不影响拍照/保存/上传）:', error);
    return unchanged;
  }
}

export const compressImage = async (uri: string, mime?: string): Promise<string> =>
  (await compressImageResult(uri, mime)).uri;
