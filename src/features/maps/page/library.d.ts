/** What the pages use of their window that is missing in the map platform's typings. */

interface Window {
  /** Only in the phone's web view. */
  ReactNativeWebView?: { postMessage(text: string): void };
}

/** Plug-ins, which exist only in pages that name them in `plugins`. */
declare namespace AMap {
  interface Poi {
    name?: unknown;
    address?: unknown;
    location?: LngLat;
  }

  class Geocoder {
    constructor(options?: { city?: string; radius?: number });
    getLocation(
      address: string,
      answer: (status: string, result: { geocodes?: { location: LngLat }[] }) => void,
    ): void;
    getAddress(
      position: Vector2,
      answer: (status: string, result: { regeocode?: { formattedAddress?: string } }) => void,
    ): void;
  }

  class PlaceSearch {
    constructor(options?: { pageSize?: number });
    search(keyword: string, answer: (status: string, result: { poiList?: { pois?: Poi[] } }) => void): void;
  }
}
