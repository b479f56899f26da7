import { AMAP } from '@/config';
import { colors, fixed } from '@/ui/basics/theme';

import { ACTION_ADDRESS } from './bridge';
import makeKit, { type PageKit } from './kit.page';
import makeStorage from './storage.page';
import { KIT_STYLE } from './styles';

/**
 * Sets up the map inside the page. This is the default export of a `*.page.ts` file. When it has run, the page
 * sends `mapReady`; if it throws or the map library is missing, `mapFailed`.
 */
type PageScript<Initial> = (kit: PageKit, initial: Initial) => void;

interface MapPage<Initial> {
  title: string;
  webKey: string;
  /** Defaults to that of the build; an empty text means none. */
  securityCode?: string;
  /** Parts of the map library to load. Others aren't available. */
  plugins?: readonly string[];
  /** Whether the page can be scaled, which lets a pinch reach the map. Default: true. */
  isScalable?: boolean;
  style?: string;
  /** HTML to add after the map's element, whose ID is "container". */
  body?: string;
  script: PageScript<Initial>;
  /** Any JSON value. Apart from messages, the script has no other data from outside. */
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

/** Returns JSON that can't end the script element around it. */
const embedded = (value: unknown): string =>
  JSON.stringify(value).replace(
    /[<>\u2028\u2029]/g,
    (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );

/** Returns the HTML of a map page. */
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
