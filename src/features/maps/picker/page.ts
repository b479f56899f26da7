import type { Coordinates } from '@/core/location/gcj02';
import { colors, dim, hues, MIN_TOUCH_SIZE, radius, shadow, space } from '@/ui/basics/theme';

import { PICK_ADDRESS } from '../page/bridge';
import { mapPage } from '../page/frame';
import { UNKNOWN_PLACE } from './pickedLocation';
import drawPicker from './picker.page';

const CARD = `background: ${colors.surface}; border-radius: ${radius.field}px; box-shadow: ${shadow.float.boxShadow};`;

const STYLE = `
#top { position: absolute; top: ${space.s}px; left: ${space.m}px; right: ${space.m}px; display: grid;
  grid-template-columns: 100%; gap: ${space.xs}px; pointer-events: none; }
#search { ${CARD} display: flex; height: ${MIN_TOUCH_SIZE}px; overflow: hidden; pointer-events: auto; }
#keyword { flex: 1; min-width: 0; padding: 0 ${space.m}px; border: 0; outline: 0; font-size: 16px; }
#go { padding: 0 ${space.l}px; border-left: 1px solid ${colors.border}; background: none;
  color: ${hues.primary.strong}; font-weight: 600; }
#results { ${CARD} max-height: 45vh; overflow-y: auto; pointer-events: auto; }
#results > * { display: block; box-sizing: border-box; width: 100%; min-height: ${MIN_TOUCH_SIZE}px;
  padding: ${space.s}px ${space.m}px; background: none; color: inherit; font-size: 15px; text-align: left; }
#results small { display: block; color: ${colors.textMuted}; font-size: 13px; }
#tip { justify-self: center; padding: ${space.xs}px ${space.m}px; border-radius: ${radius.pill}px;
  background: ${dim.dialog}; color: ${colors.onStrong}; font-size: 13px; }
#address { ${CARD} position: absolute; left: ${space.m}px; right: ${MIN_TOUCH_SIZE + space.l + space.s}px;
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

/** Returns the page of the picker. The picked place is always the centre of the map. */
export const pickerPage = ({ latitude, longitude }: Coordinates, webKey: string): string =>
  mapPage({
    title: '选择位置',
    webKey,
    plugins: ['AMap.Geocoder', 'AMap.PlaceSearch'],
    isScalable: false,
    style: STYLE,
    body: BODY,
    script: drawPicker,
    initial: { start: { lat: latitude, lng: longitude }, unknownPlace: UNKNOWN_PLACE },
    messageAddress: PICK_ADDRESS,
  });
