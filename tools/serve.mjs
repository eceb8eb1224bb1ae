// A small static server for a finished build: what a web host does for a single-page app.
import { createReadStream, statSync } from 'node:fs';
import { createServer } from 'node:http';
import { extname, join, normalize } from 'node:path';
import { createGzip } from 'node:zlib';

const types = {
  '.css': 'text/css',
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.webmanifest': 'application/manifest+json',
  '.woff2': 'font/woff2',
};

function fileFor(folder, path) {
  const file = join(folder, normalize(decodeURIComponent(path)));
  return file.startsWith(folder) && statSync(file, { throwIfNoEntry: false })?.isFile() ? file : undefined;
}

/** Serves a folder, without the given file, on a free port (or the given one); answers its address and a way to stop. */
export async function serveFolder(folder, port = 0, left = '') {
  const ownHosts = () => {
    const { port } = server.address();
    return `http://localhost:${port} http://*.localhost:${port}`;
  };
  const server = createServer((request, response) => {
    const { pathname } = new URL(request.url, 'http://localhost');
    // Every address without a file is a screen of the app. Those may hold names with a dot.
    const isScreen = !extname(pathname) || request.headers['sec-fetch-mode'] === 'navigate';
    const file = fileFor(folder, pathname) ?? (isScreen ? join(folder, 'index.html') : undefined);
    if (!file || file === join(folder, left)) {
      response.writeHead(404).end();
      return;
    }
    const { mtimeMs, size } = statSync(file);
    const etag = `"${mtimeMs.toString(36)}-${size.toString(36)}"`;
    if (request.headers['if-none-match'] === etag) {
      response.writeHead(304, { etag }).end();
      return;
    }
    const type = types[extname(file)] ?? 'application/octet-stream';
    const zipped = /text|script|json|svg|wasm/.test(type) && /gzip/.test(request.headers['accept-encoding'] ?? '');
    response.writeHead(200, {
      'content-type': type,
      etag,
      'cache-control': /-[\w-]{8}\.(js|css)$/.test(file) ? 'max-age=31536000, immutable' : 'no-cache',
      ...(zipped && { 'content-encoding': 'gzip' }),
      // Only the pages of packages stand in frames, and only in the app's.
      'content-security-policy': `frame-ancestors ${pathname.startsWith('/content/') ? ownHosts() : "'none'"}`,
    });
    const content = createReadStream(file);
    (zipped ? content.pipe(createGzip({ level: 4 })) : content).pipe(response);
  });
  await new Promise((resolve, reject) => server.once('error', reject).listen(port, 'localhost', resolve));
  return {
    url: `http://localhost:${server.address().port}`,
    stop: () => {
      server.closeAllConnections();
      return new Promise((resolve) => server.close(resolve));
    },
  };
}
