export { openLink as openInAppBrowser } from '../linking/index.node';
