/** The floors and rooms of `src` as lint rules. `docs/architecture.md` tells what they are for. */
import { createTypeScriptImportResolver } from 'eslint-import-resolver-typescript';
import { importX } from 'eslint-plugin-import-x';

/** From the top: each may import only from those after it. */
const floors = ['app', 'features', 'records', 'core', 'ui', 'platform'];

/** The rooms of each floor, also from the top, so that imports can't be circular. Add each new room here. */
const rooms = {
  features:
    'root settings team backup driving statistics leads customers reminders photos maps lookup accounts',
  records:
    'upkeep older duplicates removal people activity photos driving reminders files leads customers queue vocabulary base',
  core: 'gallery start lock watermark guards update exchange fields location jobs navigation backend session storage lib',
  ui: 'gallery frame viewers pickers lists feedback dialogs overlay controls basics',
};
const roomsOf = (floor) => rooms[floor].split(' ').map((room) => `src/${floor}/${room}`);

const stores = ['customers', 'leads', 'driving', 'reminders', 'photos', 'queue'].map(
  (room) => `src/records/${room}`,
);

const oneWay = (folders, message) =>
  folders.slice(1).map((target, above) => ({ target, from: folders.slice(0, above + 1), message }));

const floorZones = oneWay(
  floors.map((floor) => `src/${floor}`),
  `Imports point one way: ${floors.join(' → ')}.`,
);

const roomZones = Object.keys(rooms).flatMap((floor) =>
  oneWay(roomsOf(floor), 'A room imports only from the rooms after it in config/rooms.mjs.'),
);

const behindDoor = (from, visitors, except, message) => ({
  target: visitors.filter((room) => room !== from),
  from,
  except,
  message,
});

const doorZones = [
  ...roomsOf('features').map((feature) =>
    behindDoor(
      feature,
      roomsOf('features'),
      ['index.ts', 'views.ts', 'pages.ts'],
      'Of another feature use its index.ts (rules and services), views.ts (components) or pages.ts (parts of web pages).',
    ),
  ),
  ...stores.map((store) =>
    behindDoor(store, ['src/features', ...roomsOf('records')], ['index.ts'], 'Use a store by its index.ts.'),
  ),
];

const devicePackages = [
  'expo',
  'expo-*',
  '!expo-router',
  'react-native-webview',
  'react-native-view-shot',
  'react-native-keyboard-controller',
  '@react-native-community/*',
  '@noble/*',
];

/** Rejects folders that aren't listed here: without a place, they could import anything. */
const unplaced = {
  files: ['src/*/**'],
  ignores: [
    'src/{app,platform}/**',
    `src/{${floors.join()}}/*`,
    ...Object.keys(rooms).flatMap((floor) => roomsOf(floor).map((room) => `${room}/**`)),
  ],
  rules: {
    'no-restricted-syntax': [
      'error',
      {
        selector: 'Program',
        message: 'config/rooms.mjs does not name this folder: give it its place there.',
      },
    ],
  },
};

export const roomRules = [
  {
    files: ['src/**/*.{ts,tsx}'],
    plugins: { 'import-x': importX },
    settings: { 'import-x/resolver-next': [createTypeScriptImportResolver()] },
    rules: {
      'import-x/no-restricted-paths': ['error', { zones: [...floorZones, ...roomZones, ...doorZones] }],
    },
  },
  {
    // Tests may import from all rooms of their floor, including internal modules.
    files: ['src/**/*.test.ts', 'src/**/testing.ts'],
    rules: { 'import-x/no-restricted-paths': ['error', { zones: floorZones }] },
  },
  {
    files: ['src/**/*.{ts,tsx}'],
    ignores: ['src/platform/**'],
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        { patterns: [{ group: devicePackages, message: 'Device packages are used in src/platform only.' }] },
      ],
    },
  },
  unplaced,
];
