import { readFile } from 'node:fs/promises';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname } from 'node:path';
import { fileURLToPath } from 'node:url';

const dist = fileURLToPath(new URL('../../dist/', import.meta.url));
const types: Record<string, string> = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css' };

/** Serves the built game like a plain web host; `instead` may answer a path in another way. */
export async function startHost(instead: (path: string, response: ServerResponse) => boolean) {
  const server = createServer(async ({ url = '/' }, response) => {
    const path = new URL(url, 'http://host').pathname;
    if (instead(path, response)) return;
    const file = path.endsWith('/') ? `${path}index.html` : path;
    try {
      const body = await readFile(dist + file.slice(1));
      response.writeHead(200, { 'Content-Type': types[extname(file)] ?? 'application/octet-stream', Vary: 'Origin' });
      response.end(body);
    } catch {
      response.writeHead(404).end();
    }
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    close: () => {
      server.closeAllConnections();
      server.close();
    },
  };
}
