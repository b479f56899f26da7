/** What other features need to build a map page. Not in `index.ts`, so that the app starts without it. */
export { mapPage } from './page/frame';
export type { PageKit } from './page/kit.page';
export { nameTagStyle } from './page/styles';
