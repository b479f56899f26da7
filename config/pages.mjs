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
          message: 'Import only types: the web page has no modules.',
        },
        {
          selector: `Program > :not(ImportDeclaration, ExportDefaultDeclaration, ${type})`,
          message: 'Declare values inside the default function: the web page gets only its text.',
        },
        {
          selector: 'ExportDefaultDeclaration > :not(FunctionDeclaration)',
          message: 'The default export must be a function declaration.',
        },
      ],
    },
  },
];
