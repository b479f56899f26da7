function degrees(value: unknown): number {
  const number = typeof value === 'string' || typeof value === 'number' ? Number(value) : 0;
  return Number.isFinite(number) ? number : 0;
}

/** Converts stored coordinates, numbers or numeric strings, to a position; null if one is 0 or not a number. */
export function positionOf(latitude: unknown, longitude: unknown): { lat: number; lng: number } | null {
  const [lat, lng] = [degrees(latitude), degrees(longitude)];
  return lat && lng ? { lat, lng } : null;
}
