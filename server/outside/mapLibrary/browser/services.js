/* Finds addresses and places by querying the service that this script was loaded from. */

const loader = new URL(document.currentScript.src);
const serviceBase = loader.origin + loader.pathname;

const positionIn = (text) => new LngLat(...text.split(',').map(Number));

/** Queries the service. `read` converts the response to the result, or to null if it is empty. */
function ask(service, query, read, callback) {
  fetch(`${serviceBase}/${service}?${new URLSearchParams(query)}`)
    .then((answer) => answer.json())
    .then(read)
    .then(
      (result) => callback(result ? 'complete' : 'no_data', result ?? {}),
      (error) => callback('error', String(error)),
    );
}

class Geocoder {
  constructor({ city = '', radius = 1000 } = {}) {
    Object.assign(this, { city, radius });
  }
  getLocation(address, callback) {
    const read = ({ geocodes }) =>
      geocodes ? { geocodes: geocodes.map(({ location }) => ({ location: positionIn(location) })) } : null;
    ask('geo', { address, city: this.city }, read, callback);
  }
  getAddress(position, callback) {
    const { lng, lat } = inward(position);
    const read = ({ regeocode }) => ({ regeocode: { formattedAddress: regeocode.formatted_address } });
    ask('regeo', { location: `${lng},${lat}`, radius: this.radius }, read, callback);
  }
}

class PlaceSearch {
  constructor({ pageSize = 10 } = {}) {
    this.pageSize = pageSize;
  }
  search(keywords, callback) {
    const read = ({ pois }) =>
      pois.length
        ? { poiList: { pois: pois.map((poi) => ({ ...poi, location: positionIn(poi.location) })) } }
        : null;
    ask('places', { keywords, offset: this.pageSize }, read, callback);
  }
}

/** Plug-ins are only available if the page requested them when loading the library. */
const plugins = { Geocoder, PlaceSearch };
const askedFor = Object.fromEntries(
  Object.entries(plugins).filter(([name]) =>
    loader.searchParams.get('plugin')?.split(',').includes(`AMap.${name}`),
  ),
);
