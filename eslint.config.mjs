import tseslint from 'typescript-eslint';
import reactHooks from 'eslint-plugin-react-hooks';

import { engineRules } from './config/engine.mjs';
import { layerRules } from './config/layers.mjs';
import { pageRules } from './config/pages.mjs';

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
  {
    // These files are served as one script and use each other's declarations.
    files: ['server/outside/mapLibrary/browser/*.js'],
    languageOptions: { sourceType: 'script' },
    rules: { '@typescript-eslint/no-unused-vars': ['error', { vars: 'local', ignoreRestSiblings: true }] },
  },
  ...engineRules,
  ...pageRules,
  // Last, because a later `no-restricted-syntax` would replace the rule that reports unlisted folders.
  ...layerRules,
);
