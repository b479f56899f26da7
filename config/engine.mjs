/**
 * Lint rules against features that the phone's JavaScript engine lacks. The types can't exclude them, because
 * browser and Node.js code share them.
 */
import globals from 'globals';

/** Browser globals that React Native and Expo also provide. */
const onThePhone = `
  AbortController AbortSignal Blob FormData Headers Request Response URL URLSearchParams WebSocket XMLHttpRequest fetch
  Intl TextDecoder TextEncoder atob btoa structuredClone console performance queueMicrotask
  setTimeout clearTimeout setInterval clearInterval
  requestAnimationFrame cancelAnimationFrame requestIdleCallback cancelIdleCallback
`.split(/\s+/);

const missingGlobals = [
  ...Object.keys(globals.browser).filter((name) => !onThePhone.includes(name)),
  'Buffer',
  'FinalizationRegistry',
  'AMap',
];

const message =
  "The phone's JavaScript engine lacks this. Code for browsers belongs in a *.web.ts of src/platform or in a *.page.ts.";

export const engineRules = [
  {
    files: ['src/**/*.{ts,tsx}'],
    ignores: ['**/*.{web,node,test,page}.{ts,tsx}', '**/testing.ts', 'src/platform/node/**'],
    rules: {
      'no-restricted-globals': ['error', ...missingGlobals.map((name) => ({ name, message }))],
      'no-restricted-properties': [
        'error',
        ...missingGlobals.map((property) => ({ object: 'globalThis', property, message })),
        { object: 'AbortSignal', property: 'abort', message },
        { property: 'throwIfAborted', message },
      ],
      'no-restricted-syntax': [
        'error',
        {
          selector: 'NewExpression[callee.name="TextDecoder"] > Literal:not([value=/^utf-?8$/i])',
          message: 'The phone can decode only UTF-8.',
        },
      ],
    },
  },
];
