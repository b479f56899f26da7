/**
 * Draws the icons and the start picture into `assets/`. Run it after changing the mark or the colours below.
 */
import fs from 'node:fs';

import { chromium } from '@playwright/test';

import { findChromium } from './lib/chromium.mjs';
import { inProject } from './lib/project.mjs';

const BLUE = '#4494CB';

/** Draws a letter K whose two arms are the bends of a lightning bolt, in a field of 100 × 100. */
const mark = (color) => `
  <g fill="none" stroke="${color}" stroke-width="11" stroke-linecap="round" stroke-linejoin="round">
    <path d="M30 18V82"/>
    <path d="M70 18L44 50H60L72 82"/>
  </g>`;

const square = (size, ground, scale, color = '#fff') => `
  <svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 100 100">
    ${ground ? `<rect width="100" height="100" fill="${ground}"/>` : ''}
    <g transform="translate(50 50) scale(${scale}) translate(-51 -50)">${mark(color)}</g>
  </svg>`;

const startPicture = `
  <svg xmlns="http://www.w3.org/2000/svg" width="864" height="1920" viewBox="0 0 864 1920">
    <rect width="864" height="1920" fill="${BLUE}"/>
    <g transform="translate(332 690) scale(2)">${mark('#fff')}</g>
    <g fill="#fff" text-anchor="middle" font-family="Noto Sans CJK SC, Noto Sans SC, sans-serif">
      <text x="432" y="1010" font-size="84" font-weight="700" letter-spacing="2">Kelvane</text>
      <text x="432" y="1082" font-size="34" opacity="0.85" letter-spacing="6">客户管理</text>
    </g>
  </svg>`;

/** Android cuts its adaptive icons and the start icon to the inner two thirds. */
const pictures = {
  'icon.png': [1024, 1024, square(1024, BLUE, 0.72)],
  'icon-foreground.png': [1024, 1024, square(1024, null, 0.5)],
  'icon-notification.png': [96, 96, square(96, null, 0.95)],
  'splash-icon.png': [576, 576, square(576, null, 0.5)],
  'favicon.png': [48, 48, square(48, BLUE, 0.85)],
  'splash-window.png': [864, 1920, startPicture],
};

const browser = await chromium.launch({ executablePath: findChromium() });
const page = await browser.newPage();
for (const [name, [width, height, svg]] of Object.entries(pictures)) {
  await page.setViewportSize({ width, height });
  await page.setContent(`<style>body{margin:0}svg{display:block}</style>${svg}`);
  fs.writeFileSync(inProject('assets', name), await page.screenshot({ omitBackground: true }));
}
await browser.close();
