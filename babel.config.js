const { transformSync } = require('esbuild');

/** Phones without an app store keep the web view that they came with. */
const OLDEST_WEB_VIEW = 'chrome69';

/**
 * A `*.page.ts` runs in a web view: what the app imports of it is not its function but the function's text. In Node.js
 * a function keeps its text by itself. The phone's engine drops it, and the presets would add helpers from outside.
 */
const pageScripts = ({ types }) => ({
  visitor: {
    Program(program, { filename, file }) {
      if (!filename?.endsWith('.page.ts')) return;
      const script = program.get('body').find((statement) => statement.isExportDefaultDeclaration());
      const { start, end } = script.node.declaration;
      const { code } = transformSync(`(${file.code.slice(start, end)})`, {
        loader: 'ts',
        target: OLDEST_WEB_VIEW,
        minifyWhitespace: true,
      });
      script.get('declaration').replaceWith(types.stringLiteral(code.trim().replace(/;$/, '')));
    },
  },
});

module.exports = function (api) {
  api.cache(true);
  return { presets: ['babel-preset-expo'], plugins: [pageScripts] };
};
