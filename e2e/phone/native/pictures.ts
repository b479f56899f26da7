import { sizeInHeader } from '@/platform/images/imageHeader';
import type { ImageSize } from '@/platform/images/types';

import { png } from '../../../server/shared/png';
import type { Engine } from '../engine/Engine';
import { SharedObject } from '../engine/expoGlobal';
import { frameOf, PIXEL_RATIO } from '../engine/ViewTree';
import { type Disk, SECOND_CACHE } from './Disk';

const twoBytes = (value: number) => [value >> 8, value & 0xff];
const segment = (marker: number, ...bytes: number[]) => [
  0xff,
  marker,
  ...twoBytes(bytes.length + 2),
  ...bytes,
];

/**
 * Creates a grey JPEG. Both its code tables hold one code of one bit, so a block of 8 × 8 pixels is two zero
 * bits.
 */
export function jpeg({ width, height }: ImageSize): Buffer {
  const codes = (table: number) => segment(0xc4, table, 1, ...Array<number>(16).fill(0));
  const head = [
    ...[0xff, 0xd8],
    ...segment(0xdb, 0, ...Array<number>(64).fill(1)),
    ...segment(0xc0, 8, ...twoBytes(height), ...twoBytes(width), 1, 1, 0x11, 0),
    ...codes(0x00),
    ...codes(0x10),
    ...segment(0xda, 1, 1, 0, 0, 63, 0),
  ];
  const blocks = Math.ceil(width / 8) * Math.ceil(height / 8);
  return Buffer.concat([Buffer.from(head), Buffer.alloc(Math.ceil(blocks / 4)), Buffer.from([0xff, 0xd9])]);
}

export function sizeOf(bytes: Uint8Array): ImageSize {
  const size = sizeInHeader(bytes);
  if (!size) throw new Error('Could not load the image');
  return size;
}

/**
 * Simulates showing, resizing and capturing pictures. The results have the right format and size, but are
 * grey.
 */
export function pictures(engine: Engine, disk: Disk) {
  const { views } = engine;
  function save(folder: string, size: ImageSize, format?: string, cache?: string): string {
    const [ending, bytes] =
      format === 'png'
        ? ['.png', png(size.width, size.height, () => [128, 128, 128, 255])]
        : ['.jpg', jpeg(size)];
    const uri = disk.cache(folder, ending, Buffer.alloc(0), cache);
    disk.writeOnce(uri, bytes);
    return uri;
  }

  function manipulate(uri: string) {
    let wanted: Partial<ImageSize> = {};
    return {
      resize(size: Partial<ImageSize>) {
        wanted = size;
        return this;
      },
      async renderAsync() {
        const { width, height } = sizeOf(disk.read(uri));
        const scale = wanted.width ? wanted.width / width : (wanted.height ?? height) / height;
        const size = {
          width: Math.round(width * scale),
          height: wanted.height ?? Math.round(height * scale),
        };
        return {
          ...size,
          saveAsync: async ({ format }: { format?: string }) => ({
            ...size,
            uri: save('ImageManipulator', size, format),
          }),
          release() {},
        };
      },
      release() {},
    };
  }
  engine.expoModule('ExpoImageManipulator', { manipulate, Context: SharedObject, Image: SharedObject });

  /** Returns the size of a picture. Those that aren't on the disk aren't fetched: they count as loaded. */
  const shownSize = (uri: string) =>
    uri.startsWith('file:') ? sizeOf(disk.read(uri)) : { width: 800, height: 600 };
  engine.nativeModule('ImageLoader', {
    getSize: async (uri: string) => shownSize(uri),
    prefetchImage: async () => true,
  });
  views.counterparts.set('RCTImageView', {
    shown(view, before) {
      const uri = view.imageUri;
      if (!uri || uri === before?.imageUri) return;
      const isMissing = uri.startsWith('file:') && !disk.isFile(uri);
      views.send(view, 'topLoadStart');
      if (isMissing) views.send(view, 'topError', { error: `${uri}: no such file` });
      else views.send(view, 'topLoad', { source: { uri, ...shownSize(uri) } });
      views.send(view, 'topLoadEnd');
    },
  });

  /** The views that were drawn into a file, oldest first, with all that was written in them. */
  const captured: { uri: string; text: string }[] = [];
  engine.nativeModule('RNViewShot', {
    async captureRef(tag: number, { format, ...wanted }: Partial<ImageSize> & { format: string }) {
      const view = views.byTag(tag);
      if (!view) throw new Error(`No view found with reactTag: ${tag}`);
      const frame = frameOf(view);
      const { width = frame.width * PIXEL_RATIO, height = frame.height * PIXEL_RATIO } = wanted;
      const size = { width: Math.round(width), height: Math.round(height) };
      const uri = save('ViewShot', size, format, SECOND_CACHE);
      captured.push({ uri, text: view.text });
      return uri;
    },
    releaseCapture: (uri: string) => disk.isFile(uri) && disk.remove(uri),
  });
  return { captured };
}
