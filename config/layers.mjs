/** The layers and modules of `src` as lint rules. `docs/architecture.md` tells what they are for. */
import { createTypeScriptImportResolver } from 'eslint-import-resolver-typescript';
import { importX } from 'eslint-plugin-import-x';

/** From the top: each may import only from those after it. */
const layers = ['app', 'features', 'records', 'core', 'ui', 'platform'];

/** The modules of each layer, also from the top, so that imports can't be circular. Add each new module here. */
const modules = {
  features:
    'root settings team backup driving statistics leads customers reminders photos maps lookup accounts',
  records:
    'upkeep older duplicates removal people activity photos driving reminders files leads customers queue vocabulary base',
  core: 'gallery start lock watermark guards update exchange fields location jobs navigation backend session storage lib',
  ui: 'gallery frame viewers pickers lists feedback dialogs overlay controls basics',
};
const modulesOf = (layer) => modules[layer].split(' ').map((module) => `src/${layer}/${module}`);

const stores = ['customers', 'leads', 'driving', 'reminders', 'photos', 'queue'].map(
  (module) => `src/records/${module}`,
);

const oneWay = (folders, message) =>
  folders.slice(1).map((target, above) => ({ target, from: folders.slice(0, above + 1), message }));

const layerZones = oneWay(
  layers.map((layer) => `src/${layer}`),
  `Imports point one way: ${layers.join(' → ')}.`,
);

const moduleZones = Object.keys(modules).flatMap((layer) =>
  oneWay(modulesOf(layer), 'A module imports only from the modules after it in config/layers.mjs.'),
);

const throughInterface = (from, visitors, except, message) => ({
  target: visitors.filter((module) => module !== from),
  from,
  except,
  message,
});

const interfaceZones = [
  ...modulesOf('features').map((feature) =>
    throughInterface(
      feature,
      modulesOf('features'),
      ['index.ts', 'views.ts', 'pages.ts'],
      'Of another feature use its index.ts (rules and services), views.ts (components) or pages.ts (parts of web pages).',
    ),
  ),
  ...stores.map((store) =>
    throughInterface(
      store,
      ['src/features', ...modulesOf('records')],
      ['index.ts'],
      'Use a store by its index.ts.',
    ),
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
    `src/{${layers.join()}}/*`,
    ...Object.keys(modules).flatMap((layer) => modulesOf(layer).map((module) => `${module}/**`)),
  ],
  rules: {
    'no-restricted-syntax': [
      'error',
      {
        selector: 'Program',
        message: 'config/layers.mjs does not name this folder: give it its place there.',
      },
    ],
  },
};

export const layerRules = [
  {
    files: ['src/**/*.{ts,tsx}'],
    plugins: { 'import-x': importX },
    settings: { 'import-x/resolver-next': [createTypeScriptImportResolver()] },
    rules: {
      'import-x/no-restricted-paths': [
        'error',
        { zones: [...layerZones, ...moduleZones, ...interfaceZones] },
      ],
    },
  },
  {
    // Tests may import from all modules of their layer, including internal modules.
    files: ['src/**/*.test.ts', 'src/**/testing.ts'],
    rules: { 'import-x/no-restricted-paths': ['error', { zones: layerZones }] },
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
