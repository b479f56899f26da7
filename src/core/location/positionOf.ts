function degrees(value: unknown): number {
  const number = typeof value === 'string' || typeof value === 'number' ? Number(value) : 0;
  return Number.isFinite(number) ? number : 0;
}

/** Of coordinates as records and messages hold them, numbers or texts. With a 0, or what is no number, there is none. */
export function positionOf(latitude: unknown, longitude: unknown): { lat: number; lng: number } | null {
  const [lat, lng] = [degrees(latitude), degrees(longitude)];
  return lat && lng ? { lat, lng } : null;
}
