import tseslint from 'typescript-eslint';
import reactHooks from 'eslint-plugin-react-hooks';

/** Which rooms each room may import from; its own files are always allowed. `app` may use everything. */
const features = [
  'accounts',
  'lookup',
  'maps',
  'photos',
  'reminders',
  'customers',
  'leads',
  'statistics',
  'driving',
  'backup',
  'team',
  'settings',
];
const rooms = ['app', ...features, 'records', 'core', 'ui', 'platform'];
const mayUse = {
  platform: [],
  ui: ['platform'],
  core: ['platform', 'ui'],
  records: ['core', 'platform', 'ui'],
  ...Object.fromEntries(features.map((room) => [room, [...features, 'records', 'core', 'ui', 'platform']])),
};

const devicePackages = [
  'expo',
  'expo-*',
  '!expo-router',
  'react-native-webview',
  'react-native-keyboard-controller',
  '@react-native-community/*',
  '@noble/*',
];

const roomRules = Object.entries(mayUse).map(([room, allowed]) => ({
  files: [`src/${room}/**/*.{ts,tsx}`],
  rules: {
    '@typescript-eslint/no-restricted-imports': [
      'error',
      {
        patterns: [
          {
            group: rooms
              .filter((other) => other !== room && !allowed.includes(other))
              .flatMap((other) => [`@/${other}`, `@/${other}/*`, `**/../${other}/*`]),
            message: 'Imports point one way: app → features → records → core → platform; ui serves all.',
          },
          ...(room === 'platform'
            ? []
            : [{ group: devicePackages, message: 'Device packages are used in src/platform only.' }]),
        ],
      },
    ],
  },
}));

export default tseslint.config(
  { ignores: ['node_modules', 'dist', '.expo', 'android', '.data'] },
  ...tseslint.configs.recommended,
  {
    files: ['**/*.{ts,tsx}'],
    plugins: { 'react-hooks': reactHooks },
    rules: {
      ...reactHooks.configs.recommended.rules,
      '@typescript-eslint/no-unused-vars': [
        'error',
        { argsIgnorePattern: '^_', varsIgnorePattern: '^_', caughtErrors: 'none', ignoreRestSiblings: true },
      ],
      '@typescript-eslint/consistent-type-imports': ['error', { fixStyle: 'inline-type-imports' }],
      '@typescript-eslint/no-require-imports': 'off',
      eqeqeq: ['error', 'always', { null: 'ignore' }],
    },
  },
  { files: ['*.config.js'], rules: { '@typescript-eslint/no-require-imports': 'off' } },
  ...roomRules,
);
