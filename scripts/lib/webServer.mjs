/**
 * Serves the web build: the page for every route of the app, and the headers that SQLite needs in a browser.
 */
import fs from 'node:fs';
import http from 'node:http';
import path from 'node:path';

export const ISOLATION = {
  'Cross-Origin-Opener-Policy': 'same-origin',
  'Cross-Origin-Embedder-Policy': 'credentialless',
};

const TYPES = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.wasm': 'application/wasm',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.svg': 'image/svg+xml',
  '.ico': 'image/x-icon',
  '.ttf': 'font/ttf',
  '.woff2': 'font/woff2',
};

/**
 * Writes the addresses of the services into the page, so that one build serves any ports.
 *
 * @param {string} html
 * @param {{ apiBase?: string, outsideBase?: string, llmKey?: string }} addresses
 */
const withAddresses = (html, addresses) =>
  html.replace(
    '<head>',
    `<head><script>globalThis.__addresses=${JSON.stringify(addresses).replace(/</g, '\\u003c')}</script>`,
  );

/**
 * @param {{ folder: string, port: number, addresses: { apiBase?: string, outsideBase?: string, llmKey?: string } }} options
 * @returns {Promise<http.Server>}
 */
export function serveWebBuild({ folder, port, addresses }) {
  const server = http.createServer((request, response) => {
    for (const [name, value] of Object.entries(ISOLATION)) response.setHeader(name, value);
    response.setHeader('X-Content-Type-Options', 'nosniff');
    try {
      const file = path.join(folder, decodeURIComponent(new URL(request.url ?? '/', 'http://host').pathname));
      const type = path.extname(file);
      if (type === '' || type === '.html') {
        response.setHeader('Cache-Control', 'no-cache');
        response.setHeader('Content-Type', TYPES['.html']);
        response.end(withAddresses(fs.readFileSync(path.join(folder, 'index.html'), 'utf8'), addresses));
      } else if (
        file.startsWith(folder + path.sep) &&
        fs.statSync(file, { throwIfNoEntry: false })?.isFile()
      ) {
        // Names of built files carry a hash of their content.
        const lasting =
          file.includes(`${path.sep}_expo${path.sep}`) || file.includes(`${path.sep}assets${path.sep}`);
        response.setHeader('Cache-Control', lasting ? 'public, max-age=31536000, immutable' : 'no-cache');
        response.setHeader('Content-Type', TYPES[type] ?? 'application/octet-stream');
        fs.createReadStream(file)
          .on('error', () => response.destroy())
          .pipe(response);
      } else {
        response.statusCode = 404;
        response.end();
      }
    } catch {
      response.statusCode = 400;
      response.end();
    }
  });
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', () => resolve(server));
  });
}
