import { AMAP } from '@/config';
import { colors, fixed } from '@/ui/basics/theme';

import { ACTION_ADDRESS } from './bridge';
import makeKit, { type PageKit } from './kit.page';
import makeStorage from './storage.page';
import { KIT_STYLE } from './styles';

/**
 * Sets the map up, in the page. It is the default export of a `*.page.ts`. When it has run the page sends `mapReady`;
 * when it throws, or the library is not there, `mapFailed`.
 */
type PageScript<Initial> = (kit: PageKit, initial: Initial) => void;

interface MapPage<Initial> {
  title: string;
  webKey: string;
  /** The build's unless given; the empty text sets none. */
  securityCode?: string;
  /** A part of the library that is not named here is not there. */
  plugins?: readonly string[];
  /** Whether the page admits scaling, so that a pinch reaches the map; it does unless given. */
  isScalable?: boolean;
  style?: string;
  /** Follows the map's element, whose id is "container". */
  body?: string;
  script: PageScript<Initial>;
  /** Any JSON value. Nothing else from outside reaches the script, but for messages. */
  initial: NoInfer<Initial>;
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
export function mapPage<Initial>({
  title,
  webKey,
  securityCode = AMAP.securityCode,
  plugins = [],
  isScalable = true,
  style = '',
  body = '',
  script,
  initial,
  messageAddress = ACTION_ADDRESS,
}: MapPage<Initial>): string {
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
<style>${BASE_STYLE}${KIT_STYLE}${style}</style>
</head>
<body>
<div id="container"></div>${body}
<script>(${makeStorage})();</script>
${security}
<script src="${AMAP.libraryAddress}?v=2.0&key=${encodeURIComponent(webKey)}${plugin}"></script>
<script>
(function () {
  const kit = (${makeKit})(${embedded(messageAddress)}, ${embedded(fixed.route)});
  try {
    if (!window.AMap) throw new Error('no map library');
    (${script})(kit, ${embedded(initial)});
    kit.send({ type: 'mapReady' });
  } catch (error) {
    kit.send({ type: 'mapFailed', reason: String(error) });
  }
})();
</script>
</body>
</html>`;
}
