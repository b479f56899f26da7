import { readdirSync, readFileSync } from 'node:fs';
import { expect, it } from 'vitest';

const filesBelow = (folder: string) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((name) => /\.tsx?$/.test(name));

/** With and without the names of route groups such as "(tabs)", as both open the screen. */
const screens = new Set(
  filesBelow('src/app').flatMap((file) => {
    const route = `/${file.replace(/\.tsx$/, '')}`.replace(/\/index$/, '') || '/';
    return [route, route.replace(/\/\([^)]*\)/, '') || '/'];
  }),
);

/** Addresses at the backend and names of its folders, which look like routes. */
const NO_ROUTES = ['/cancel', '/complete', '/photos/', '/uploads', '/user/group-history', '/user/me'];

it('every route named in the code has a screen', () => {
  const unknown: string[] = [];
  for (const file of filesBelow('src').filter((name) => !/\.test\.|testing\.ts$/.test(name))) {
    const text = readFileSync(`src/${file}`, 'utf8');
    for (const [, , quoted, from] of text.matchAll(
      /(['"`])(\/(?!api\/|v\d)[\w(][\w()/-]*)(?=\1|\?)|from=(\/[\w/-]+)/g,
    )) {
      const route = (quoted ?? from)!;
      if (!screens.has(route) && !NO_ROUTES.includes(route)) unknown.push(`${file}: ${route}`);
    }
  }
  expect(unknown).toEqual([]);
});
