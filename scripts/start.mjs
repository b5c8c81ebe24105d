// Serves the app as it is shipped.
import './node-version.mjs';
import { installPackages } from './install.mjs';

installPackages();
const { preview } = await import('vite');
const { buildWhenChanged } = await import('./built-app.mjs');

console.info('Looking whether the app must be built anew …');
await buildWhenChanged('dist');
const server = await preview({ preview: { open: !process.env.CI } });
server.printUrls();
const wanted = server.config.preview.port;
const { port } = server.httpServer.address();
if (port !== wanted) {
  console.warn(
    `Port ${wanted} is taken. The browser keeps other data for ${port}: close the other one first.`,
  );
}
