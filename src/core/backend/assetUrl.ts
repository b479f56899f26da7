import { ASSET_BASE } from '@/config';

/** Returns the address of a picture on the backend. Offered to screens; none calls it. */
export function buildAssetUrl(
  path: string | null | undefined,
  width?: number,
  height?: number,
): string | undefined {
  if (!path) return undefined;
  if (/^https?:\/\//i.test(path)) return path;
  const address = `${ASSET_BASE}/${path.replace(/^\//, '')}`;
  const size = [width ? `w=${Math.trunc(width)}` : '', height ? `h=${Math.trunc(height)}` : ''].filter(
    Boolean,
  );
  if (size.length === 0) return address;
  return `${address}${address.includes('?') ? '&' : '?'}${size.join('&')}`;
}
