/** `npm run dev`: the services and the app with live reload in the browser. */
import { spawn } from 'node:child_process';
import http from 'node:http';
import net from 'node:net';

import { ensurePackages, root, tool } from './lib/project.mjs';
import { freePort, liveTogether, startServices } from './lib/services.mjs';
import { ISOLATION } from './lib/webServer.mjs';

/** Starts a proxy for Expo's own server, which can't send the headers that SQLite needs. */
function serveIsolated(port, expoPort) {
  const server = http.createServer((request, response) => {
    const { method, url: path, headers } = request;
    const forwarded = http.request({ port: expoPort, method, path, headers }, (answer) => {
      response.writeHead(answer.statusCode, { ...answer.headers, ...ISOLATION });
      answer.pipe(response);
    });
    forwarded.on('error', () => response.writeHead(502).end('Expo is starting…'));
    request.pipe(forwarded);
  });
  server.on('upgrade', (request, socket) => {
    const line = net.connect(expoPort, 'localhost', () => {
      const headers = request.rawHeaders.map((part, index) => part + (index % 2 ? '\r\n' : ': ')).join('');
      line.write(`${request.method} ${request.url} HTTP/1.1\r\n${headers}\r\n`);
      line.pipe(socket).pipe(line);
    });
    line.on('error', () => socket.destroy());
    socket.on('error', () => line.destroy());
  });
  server.listen(port, '127.0.0.1');
}

await ensurePackages();
const { child, addresses } = await startServices();
const port = await freePort(Number(process.env.PORT) || 8080);
const expoPort = await freePort(8081, [port]);
serveIsolated(port, expoPort);
const expo = spawn(tool('expo'), ['start', '--port', String(expoPort)], {
  cwd: root,
  stdio: 'inherit',
  env: {
    ...process.env,
    // The QR code leads to Expo Go, which can't run the app.
    EXPO_NO_QR_CODE: '1',
    EXPO_PUBLIC_API_BASE: addresses.apiBase,
    EXPO_PUBLIC_OUTSIDE_BASE: addresses.outsideBase,
    EXPO_PUBLIC_LLM_KEY: process.env.EXPO_PUBLIC_LLM_KEY || addresses.llmKey,
  },
});
console.log(`\nThe browser app with live reload: http://localhost:${port}\n`);
liveTogether([child, expo]);
