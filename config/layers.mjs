/** Lint rules for the layers and modules of `src`, which `docs/architecture.md` describes. */
import { createTypeScriptImportResolver } from 'eslint-import-resolver-typescript';
import { importX } from 'eslint-plugin-import-x';

/** From top to bottom. Each layer may import only from those below it. */
const layers = ['app', 'features', 'records', 'core', 'ui', 'platform'];

/**
 * The modules of each layer, also from top to bottom, which rules out circular imports. Add new modules here.
 */
const modules = {
  features:
    'root settings team backup driving statistics leads customers reminders photos maps lookup accounts',
  records:
    'upkeep older duplicates removal people activity photos driving reminders files leads forms customers queue vocabulary base',
  core: 'gallery start lock watermark guards update exchange fields location jobs navigation backend session storage lib',
  ui: 'gallery frame viewers pickers lists feedback dialogs overlay controls basics',
};
const modulesOf = (layer) => modules[layer].split(' ').map((module) => `src/${layer}/${module}`);

/** Features and other modules of `records` may import only the `index.ts` of these. */
const stores = ['customers', 'leads', 'driving', 'reminders', 'photos', 'queue'].map(
  (module) => `src/records/${module}`,
);

/** Forbids each folder to import from the folders before it. */
const oneWay = (folders, message) =>
  folders.slice(1).map((target, above) => ({ target, from: folders.slice(0, above + 1), message }));

const layerZones = oneWay(
  layers.map((layer) => `src/${layer}`),
  `A layer may import only from the layers below it: ${layers.join(' → ')}.`,
);

const moduleZones = Object.keys(modules).flatMap((layer) =>
  oneWay(modulesOf(layer), 'A module may import only from the modules after it in config/layers.mjs.'),
);

/** Lets the `importers` use only the `except` files of the module `from`. */
const throughInterface = (from, importers, except, message) => ({
  target: importers.filter((module) => module !== from),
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
      'Import another feature only through its index.ts (logic), views.ts (components) or pages.ts (parts of map pages).',
    ),
  ),
  ...stores.map((store) =>
    throughInterface(
      store,
      ['src/features', ...modulesOf('records')],
      ['index.ts'],
      'Import a store only through its index.ts.',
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

/** Reports folders that aren't listed above, since no import rule would apply to them. */
const unlistedFolders = {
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
        message: 'This folder is missing from config/layers.mjs: add it there as a module.',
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
    // Tests may import every file of their own layer and of the layers below it.
    files: ['src/**/*.test.ts', 'src/**/testing.ts'],
    rules: { 'import-x/no-restricted-paths': ['error', { zones: layerZones }] },
  },
  {
    files: ['src/**/*.{ts,tsx}'],
    ignores: ['src/platform/**'],
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        { patterns: [{ group: devicePackages, message: 'Import device packages only in src/platform.' }] },
      ],
    },
  },
  unlistedFolders,
];
