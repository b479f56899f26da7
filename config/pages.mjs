/** Lint rules for `*.page.ts`, the scripts of web pages, which get only the text of the default function. */
import globals from 'globals';

const type = 'TSInterfaceDeclaration, TSTypeAliasDeclaration, ExportNamedDeclaration[exportKind="type"]';

export const pageRules = [
  {
    files: ['src/**/*.page.ts'],
    languageOptions: { globals: { ...globals.browser, AMap: 'readonly' } },
    rules: {
      'no-undef': 'error',
      'no-restricted-syntax': [
        'error',
        {
          selector: 'ImportDeclaration:not([importKind="type"])',
          message: 'A page script imports types only: in the page there are no modules.',
        },
        {
          selector: `Program > :not(ImportDeclaration, ExportDefaultDeclaration, ${type})`,
          message: 'Values belong inside the function: its text alone goes into the page.',
        },
        {
          selector: 'ExportDefaultDeclaration > :not(FunctionDeclaration)',
          message: 'The default export of a page script is its function.',
        },
      ],
    },
  },
];
