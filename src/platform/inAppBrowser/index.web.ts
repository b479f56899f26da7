/** A new tab, recorded among the opened links. */
export { openLink as openInAppBrowser } from '../linking/index.web';
