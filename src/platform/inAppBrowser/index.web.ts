/** Opens the page in a new tab, and records it among the opened links. */
export { openLink as openInAppBrowser } from '../linking/index.web';
