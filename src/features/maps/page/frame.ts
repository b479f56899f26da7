import { AMAP } from '@/config';
import { colors } from '@/ui/basics/theme';

import { ACTION_ADDRESS } from './bridge';
import { TOOLKIT, TOOLKIT_STYLE } from './toolkit';

/**
 * Scripts of pages are written as text: the phone's bundle keeps no source of its functions. Nothing from outside
 * goes into such a text; it reaches the script as `initial`, or in a message.
 */
export interface MapPage {
  title: string;
  webKey: string;
  /** The build's unless given; the empty text sets none. */
  securityCode?: string;
  plugins?: readonly string[];
  /** Whether the page admits scaling, so that a pinch reaches the map; it does unless given. */
  isScalable?: boolean;
  style?: string;
  /** Follows the map's element, whose id is "container". */
  body?: string;
  /** Any JSON value. */
  initial?: unknown;
  /**
   * Sets the map up, with `initial` and the functions of `TOOLKIT`. When it has run the page sends `mapReady`; when it
   * throws, or the library is not there, `mapFailed`.
   */
  script: string;
  /** Where messages go when the page has no channel to the app. */
  messageAddress?: string;
}

const CONTENT_POLICY =
  "default-src * data: blob:; script-src * 'unsafe-inline' 'unsafe-eval'; style-src * 'unsafe-inline'; img-src * data: blob:; connect-src *; frame-src *; worker-src * data: blob:;";

const SCALABLE =
  'width=device-width, initial-scale=1.0, minimum-scale=1.0, maximum-scale=10.0, user-scalable=yes';
const FIXED_SCALE = 'initial-scale=1.0, user-scalable=0';

const BASE_STYLE = `
* { margin: 0; padding: 0; }
html, body, #container { width: 100%; height: 100%; }
body { overflow: hidden; font-family: sans-serif; color: ${colors.text}; }
button { border: 0; font: inherit; cursor: pointer; }
[hidden] { display: none !important; }`;

/** JSON that cannot end the script it stands in. */
const embedded = (value: unknown): string =>
  JSON.stringify(value).replace(
    /[<>\u2028\u2029]/g,
    (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );

/** The text of a page that draws with the map library. */
export function mapPage({
  title,
  webKey,
  securityCode = AMAP.securityCode,
  plugins = [],
  isScalable = true,
  style = '',
  body = '',
  initial = null,
  script,
  messageAddress = ACTION_ADDRESS,
}: MapPage): string {
  const plugin = plugins.length > 0 ? `&plugin=${plugins.join(',')}` : '';
  const security = securityCode
    ? `<script>window._AMapSecurityConfig = { securityJsCode: ${embedded(securityCode)} };</script>`
    : '';
  return `<!DOCTYPE html>
<html lang="zh-CN">
<head>
<meta charset="utf-8">
<meta name="viewport" content="${isScalable ? SCALABLE : FIXED_SCALE}">
<meta http-equiv="Content-Security-Policy" content="${CONTENT_POLICY}">
<title>${title}</title>
<style>${BASE_STYLE}${TOOLKIT_STYLE}${style}</style>
</head>
<body>
<div id="container"></div>${body}
${security}
<script src="${AMAP.libraryAddress}?v=2.0&key=${encodeURIComponent(webKey)}${plugin}"></script>
<script>
(function (initial, messageAddress) {
${TOOLKIT}
try {
  if (!window.AMap) throw new Error('no map library');
  (function () {${script}
  })();
  send({ type: 'mapReady' });
} catch (error) {
  send({ type: 'mapFailed', reason: String(error) });
}
})(${embedded(initial)}, ${embedded(messageAddress)});
</script>
</body>
</html>`;
}
