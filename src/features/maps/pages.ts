/** What another feature builds its map page from. Apart from `index.ts`, so that the app starts without it. */
export { mapPage } from './page/frame';
export type { PageKit } from './page/kit.page';
export { nameTagStyle } from './page/styles';
