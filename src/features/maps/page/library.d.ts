/** What a page's window has beside the platform's typings, as far as the pages use it. */

interface Window {
  /** In the phone's web view alone. */
  ReactNativeWebView?: { postMessage(text: string): void };
}

/** Plug-ins: there for the pages whose loader names them. */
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
