const { PI, abs, cos, sin, sqrt } = Math;

/** Krasovsky 1940 ellipsoid: semi-major axis in metres, and eccentricity squared. */
const AXIS = 6_378_245;
const ECCENTRICITY = 0.006693421622965943;

/** Area in which maps use the shifted coordinates. */
const AREA = { west: 72.004, east: 137.8347, south: 0.8293, north: 55.8271 };

export interface Coordinates {
  latitude: number;
  longitude: number;
}

/** Converts satellite coordinates (WGS-84) to those of the map platform (GCJ-02). */
export function wgs84ToGcj02(longitude: number, latitude: number): Coordinates {
  const isInside =
    longitude >= AREA.west && longitude <= AREA.east && latitude >= AREA.south && latitude <= AREA.north;
  if (!isInside) return { latitude, longitude };

  const x = longitude - 105;
  const y = latitude - 35;
  const common = 20 * sin(6 * PI * x) + 20 * sin(2 * PI * x);
  const north =
    -100 +
    2 * x +
    3 * y +
    0.2 * y * y +
    0.1 * x * y +
    0.2 * sqrt(abs(x)) +
    ((common +
      20 * sin(PI * y) +
      40 * sin((PI * y) / 3) +
      160 * sin((PI * y) / 12) +
      320 * sin((PI * y) / 30)) *
      2) /
      3;
  const east =
    300 +
    x +
    2 * y +
    0.1 * x * x +
    0.1 * x * y +
    0.1 * sqrt(abs(x)) +
    ((common +
      20 * sin(PI * x) +
      40 * sin((PI * x) / 3) +
      150 * sin((PI * x) / 12) +
      300 * sin((PI * x) / 30)) *
      2) /
      3;

  const angle = (latitude / 180) * PI;
  const bend = 1 - ECCENTRICITY * sin(angle) ** 2;
  return {
    latitude: latitude + (north * 180) / (((AXIS * (1 - ECCENTRICITY)) / (bend * sqrt(bend))) * PI),
    longitude: longitude + (east * 180) / ((AXIS / sqrt(bend)) * cos(angle) * PI),
  };
}
