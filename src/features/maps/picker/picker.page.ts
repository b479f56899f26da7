import type { MapPosition } from '../geocoding';
import type { PageKit } from '../page/kit.page';

interface Initial {
  start: MapPosition;
  /** Text for a place without an address. */
  unknownPlace: string;
}

export default function drawPicker(kit: PageKit, { start, unknownPlace }: Initial) {
  const { addButtons, escapeHtml, pointOf, satelliteButton, send } = kit;
  const TIP_MS = 4000;
  const SETTLE_MS = 300;
  const BACK_MS = 350;
  const READY_ANYWAY_MS = 5000;
  /** Points closer to each other than this count as one: in degrees, about a metre. */
  const SAME_PLACE = 0.00001;

  const element = (id: string) => document.getElementById(id)!;
  const say = (text: string) => void (element('address').textContent = text);

  const map = new AMap.Map('container', { zoom: 15, center: pointOf(start) });
  const geocoder = AMap.Geocoder && new AMap.Geocoder({ radius: 1000 });
  const placeOf = (position: AMap.LngLat): MapPosition => ({
    lat: position.getLat(),
    lng: position.getLng(),
  });

  /** Removes what precedes the city or county. The four municipalities are cities themselves. */
  function tidy(address: string): string {
    const inProvince = /^(北京|上海|天津|重庆)市/.test(address)
      ? address
      : address.replace(/^.*?(省|自治区|市)(?=[\u4e00-\u9fa5])/, '');
    return inProvince.replace(/^.*?(地区|自治州|盟)(?=[\u4e00-\u9fa5])/, '') || address;
  }

  /** The point under the pin. An address that arrives for an earlier point is ignored. */
  let pinned: (MapPosition & { isResult?: boolean }) | null = null;

  const report = (type: string, place: MapPosition, address?: string) =>
    send({ type, latitude: place.lat, longitude: place.lng, address });

  function updateAddress(place: MapPosition): void {
    // Centring the map on a search result also triggers this; the result keeps its own address.
    if (pinned?.isResult && Math.hypot(place.lat - pinned.lat, place.lng - pinned.lng) < SAME_PLACE) return;
    const mine = (pinned = { lat: place.lat, lng: place.lng });
    report('pinMoved', mine);
    if (!geocoder) return say('地图服务加载中...');
    say('正在获取地址...');
    geocoder.getAddress(pointOf(mine), (status, result) => {
      if (pinned !== mine) return;
      const found = status === 'complete' && result.regeocode?.formattedAddress;
      say(found ? tidy(found) : '未能获取地址，请重新拖动地图');
      report('locationSelected', mine, found ? tidy(found) : unknownPlace);
    });
  }
  const updateCentre = () => updateAddress(placeOf(map.getCenter()));

  let isReady = false;
  function becomeReady(settleMs: number): void {
    if (isReady) return;
    isReady = true;
    element('loading').hidden = true;
    setTimeout(updateCentre, settleMs);
  }
  for (const event of ['moveend', 'zoomend'] as const) map.on(event, () => isReady && updateCentre());
  map.on('click', ({ lnglat }: { lnglat: AMap.LngLat }) => map.setCenter(pointOf(placeOf(lnglat))));
  map.on('complete', () => becomeReady(SETTLE_MS));
  setTimeout(() => becomeReady(0), READY_ANYWAY_MS);

  let anchor: AMap.Marker | null = null;
  let tipTimer: ReturnType<typeof setTimeout>;
  function placeAnchor(): void {
    anchor?.setMap(null);
    const content = '<div class="anchor"></div>';
    anchor = new AMap.Marker({ position: pointOf(start), content, anchor: 'bottom-center', zIndex: 999 });
    anchor.setMap(map);
    element('tip').hidden = false;
    clearTimeout(tipTimer);
    tipTimer = setTimeout(() => (element('tip').hidden = true), TIP_MS);
  }
  placeAnchor();

  function backToAnchor(): void {
    map.setZoomAndCenter(17, pointOf(start));
    placeAnchor();
    setTimeout(updateCentre, BACK_MS);
  }
  addButtons([['◎', '回到定位点', backToAnchor], satelliteButton(map)]);

  const results = element('results');
  const textOf = (field: unknown) => (typeof field === 'string' ? field : '');

  function choose(poi: AMap.Poi): void {
    if (!poi.location) return;
    const address = textOf(poi.address) || textOf(poi.name) || unknownPlace;
    pinned = { ...placeOf(poi.location), isResult: true };
    map.setCenter(pointOf(pinned));
    say(address);
    results.hidden = true;
    report('locationSelected', pinned, address);
  }

  function list(pois: readonly AMap.Poi[]): void {
    results.innerHTML = pois.length > 0 ? '' : '<div>未找到相关地点，换个关键词试试</div>';
    for (const poi of pois) {
      const row = results.appendChild(document.createElement('button'));
      row.innerHTML = `${escapeHtml(textOf(poi.name) || '未命名')}<small>${escapeHtml(textOf(poi.address))}</small>`;
      row.onclick = () => choose(poi);
    }
    results.hidden = false;
    say(pois.length > 0 ? `共 ${pois.length} 条结果，点击选择` : '未找到该地点，请重新搜索');
  }

  const keyword = element('keyword') as HTMLInputElement;
  let placeSearch: AMap.PlaceSearch | null = null;
  let searches = 0;
  function search(): void {
    const wanted = keyword.value.trim();
    const mine = ++searches;
    if (!wanted) return void (results.hidden = true);
    try {
      placeSearch = placeSearch ?? new AMap.PlaceSearch({ pageSize: 10 });
    } catch {
      return say('搜索服务不可用');
    }
    keyword.blur();
    say('搜索中...');
    placeSearch.search(wanted, (status, result) => {
      if (mine === searches) list((status === 'complete' && result.poiList?.pois) || []);
    });
  }
  element('go').onclick = search;
  keyword.onkeydown = ({ key }) => void (key === 'Enter' && search());
  keyword.oninput = () => void (keyword.value.trim() || search());
}
