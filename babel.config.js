const { transformSync } = require('esbuild');

/** Phones without an app store never update their web view. */
const OLDEST_WEB_VIEW = 'chrome69';

/**
 * Replaces the function of a `*.page.ts` by its text, because it runs in a web view. In Node.js a function
 * keeps its text, but not in the phone's engine, and the presets would add helpers that the page doesn't have.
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
