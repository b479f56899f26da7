import type { Coordinates } from '@/core/location/gcj02';
import { colors, dim, hues, radius, shadow, space, TOUCH } from '@/ui/basics/theme';

import { PICK_ADDRESS } from '../page/bridge';
import { mapPage } from '../page/frame';
import { UNKNOWN_PLACE } from './pickedLocation';

const CARD = `background: ${colors.surface}; border-radius: ${radius.field}px; box-shadow: ${shadow.float.boxShadow};`;

const STYLE = `
#top { position: absolute; top: ${space.s}px; left: ${space.m}px; right: ${space.m}px; display: grid;
  grid-template-columns: 100%; gap: ${space.xs}px; pointer-events: none; }
#search { ${CARD} display: flex; height: ${TOUCH}px; overflow: hidden; pointer-events: auto; }
#keyword { flex: 1; min-width: 0; padding: 0 ${space.m}px; border: 0; outline: 0; font-size: 16px; }
#go { padding: 0 ${space.l}px; border-left: 1px solid ${colors.border}; background: none;
  color: ${hues.primary.strong}; font-weight: 600; }
#results { ${CARD} max-height: 45vh; overflow-y: auto; pointer-events: auto; }
#results > * { display: block; box-sizing: border-box; width: 100%; min-height: ${TOUCH}px;
  padding: ${space.s}px ${space.m}px; background: none; color: inherit; font-size: 15px; text-align: left; }
#results small { display: block; color: ${colors.textMuted}; font-size: 13px; }
#tip { justify-self: center; padding: ${space.xs}px ${space.m}px; border-radius: ${radius.pill}px;
  background: ${dim.dialog}; color: ${colors.onStrong}; font-size: 13px; }
#address { ${CARD} position: absolute; left: ${space.m}px; right: ${TOUCH + space.l + space.s}px;
  bottom: ${space.xxl}px; padding: ${space.s}px ${space.m}px; font-size: 13px; pointer-events: none; }
#pin { position: absolute; left: calc(50% - 14px); top: calc(50% - 38px); pointer-events: none; }
.anchor { box-sizing: border-box; width: 16px; height: 16px; border: 3px solid ${colors.surface}; border-radius: 50%;
  background: ${hues.primary.bright}; box-shadow: ${shadow.float.boxShadow}; }
#loading { position: absolute; top: 0; right: 0; bottom: 0; left: 0; z-index: 1; display: grid; place-content: center;
  justify-items: center; gap: ${space.m}px; background: ${colors.page}; color: ${colors.textMuted}; font-size: 13px; }
#loading i { width: 16px; height: 16px; border: 3px solid ${colors.border}; border-top-color: ${hues.primary.bright};
  border-radius: 50%; animation: turn 1s linear infinite; }
@keyframes turn { to { transform: rotate(360deg); } }`;

const BODY = `
<svg id="pin" width="28" height="38" viewBox="0 0 28 38">
  <path d="M14 38C9 29 0 23 0 14a14 14 0 0 1 28 0c0 9-9 15-14 24z" fill="${hues.danger.bright}"/>
  <circle cx="14" cy="14" r="5" fill="${colors.surface}"/>
</svg>
<div id="address">拖动地图选择位置</div>
<div id="top">
  <div id="search"><input id="keyword" type="search" placeholder="搜索地点..."><button id="go">搜索</button></div>
  <div id="results" hidden></div>
  <div id="tip" hidden>蓝点 = 定位点，红针 = 当前选点</div>
</div>
<div id="loading"><i></i>地图加载中...</div>`;

const SCRIPT = String.raw`
const TIP_MS = 4000;
const SETTLE_MS = 300;
const BACK_MS = 350;
const READY_ANYWAY_MS = 5000;
/** In degrees: about a metre. */
const SAME_PLACE = 0.00001;

const element = (id) => document.getElementById(id);
const say = (text) => (element('address').textContent = text);
const start = initial.start;

const map = new AMap.Map('container', { zoom: 15, center: pointOf(start), resizeEnable: true });
const geocoder = AMap.Geocoder && new AMap.Geocoder({ radius: 1000 });
const placeOf = (position) => ({ lat: position.getLat(), lng: position.getLng() });

/** Without what stands before the city or county; the four municipalities are their own cities. */
function tidy(address) {
  const inProvince = /^(北京|上海|天津|重庆)市/.test(address)
    ? address
    : address.replace(/^.*?(省|自治区|市)(?=[\u4e00-\u9fa5])/, '');
  return inProvince.replace(/^.*?(地区|自治州|盟)(?=[\u4e00-\u9fa5])/, '') || address;
}

/** The point under the pin. An address that comes for another one is late. */
let pinned = null;

const report = (type, place, address) => send({ type, latitude: place.lat, longitude: place.lng, address });

function updateAddress(place) {
  // Centring on a search result is a move too; the result keeps its own address.
  if (pinned && pinned.isResult && Math.hypot(place.lat - pinned.lat, place.lng - pinned.lng) < SAME_PLACE) return;
  const mine = (pinned = { lat: place.lat, lng: place.lng });
  report('pinMoved', mine);
  if (!geocoder) return say('地图服务加载中...');
  say('正在获取地址...');
  geocoder.getAddress(pointOf(mine), (status, result) => {
    if (pinned !== mine) return;
    const found = status === 'complete' && result.regeocode && result.regeocode.formattedAddress;
    say(found ? tidy(found) : '未能获取地址，请重新拖动地图');
    report('locationSelected', mine, found ? tidy(found) : initial.unknownPlace);
  });
}
const updateCentre = () => updateAddress(placeOf(map.getCenter()));

let isReady = false;
function becomeReady(settleMs) {
  if (isReady) return;
  isReady = true;
  element('loading').hidden = true;
  setTimeout(updateCentre, settleMs);
}
for (const event of ['moveend', 'zoomend']) map.on(event, () => isReady && updateCentre());
map.on('click', (event) => map.setCenter(pointOf(placeOf(event.lnglat))));
map.on('complete', () => becomeReady(SETTLE_MS));
setTimeout(() => becomeReady(0), READY_ANYWAY_MS);

let anchor = null;
let tipTimer;
function placeAnchor() {
  if (anchor) map.remove(anchor);
  const content = '<div class="anchor"></div>';
  anchor = new AMap.Marker({ position: pointOf(start), content, anchor: 'bottom-center', zIndex: 999 });
  map.add(anchor);
  element('tip').hidden = false;
  clearTimeout(tipTimer);
  tipTimer = setTimeout(() => (element('tip').hidden = true), TIP_MS);
}
placeAnchor();

function backToAnchor() {
  map.setZoomAndCenter(17, pointOf(start));
  placeAnchor();
  setTimeout(updateCentre, BACK_MS);
}
addButtons([['◎', '回到定位点', backToAnchor], satelliteButton(map)]);

const results = element('results');
const textOf = (field) => (typeof field === 'string' ? field : '');

function choose(poi) {
  if (!poi.location) return;
  const address = textOf(poi.address) || textOf(poi.name) || initial.unknownPlace;
  pinned = Object.assign(placeOf(poi.location), { isResult: true });
  map.setCenter(pointOf(pinned));
  say(address);
  results.hidden = true;
  report('locationSelected', pinned, address);
}

function list(pois) {
  results.innerHTML = pois.length ? '' : '<div>未找到相关地点，换个关键词试试</div>';
  for (const poi of pois) {
    const row = results.appendChild(document.createElement('button'));
    row.innerHTML = escapeHtml(textOf(poi.name) || '未命名') + '<small>' + escapeHtml(textOf(poi.address)) + '</small>';
    row.onclick = () => choose(poi);
  }
  results.hidden = false;
  say(pois.length ? '共 ' + pois.length + ' 条结果，点击选择' : '未找到该地点，请重新搜索');
}

let placeSearch = null;
let searches = 0;
function search() {
  const keyword = element('keyword').value.trim();
  const mine = ++searches;
  if (!keyword) return void (results.hidden = true);
  try {
    placeSearch = placeSearch || new AMap.PlaceSearch({ pageSize: 10 });
  } catch (error) {
    return say('搜索服务不可用');
  }
  element('keyword').blur();
  say('搜索中...');
  placeSearch.search(keyword, (status, result) => {
    if (mine === searches) list((status === 'complete' && result.poiList && result.poiList.pois) || []);
  });
}
element('go').onclick = search;
element('keyword').onkeydown = (event) => void (event.key === 'Enter' && search());
element('keyword').oninput = (event) => void (event.target.value.trim() || search());`;

/** The place that is picked is always the middle of the map. */
export const pickerPage = ({ latitude, longitude }: Coordinates, webKey: string): string =>
  mapPage({
    title: '选择位置',
    webKey,
    plugins: ['AMap.Geocoder', 'AMap.PlaceSearch'],
    isScalable: false,
    style: STYLE,
    body: BODY,
    initial: { start: { lat: latitude, lng: longitude }, unknownPlace: UNKNOWN_PLACE },
    script: SCRIPT,
    messageAddress: PICK_ADDRESS,
  });
