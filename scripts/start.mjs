// Serves the app as it is shipped: npm start, or npm start -- --port 8080
import './node-version.mjs';
import { parseArgs } from 'node:util';
import { installPackages } from './install.mjs';

const asked = askedPort();
installPackages();
const { preview } = await import('vite');
const { buildWhenChanged } = await import('./built-app.mjs');

// A machine without a screen has no browser to open, and would answer with an error.
const hasScreen = process.platform !== 'linux' || Boolean(process.env.DISPLAY ?? process.env.WAYLAND_DISPLAY);
console.info('Looking whether the app must be built anew …');
await buildWhenChanged('dist');
const server = await preview({
  preview: { open: hasScreen && !process.env.CI, ...(asked && { port: asked, strictPort: true }) },
}).catch((error) => {
  if (asked && /in use/.test(error.message)) refuse(`Port ${asked} is taken.`);
  throw error;
});
server.printUrls();
const wanted = server.config.preview.port;
const { port } = server.httpServer.address();
if (port !== wanted) {
  console.warn(
    `Port ${wanted} is taken. The browser keeps other data for ${port}: close the other one first.`,
  );
}

function askedPort() {
  try {
    const { port } = parseArgs({ options: { port: { type: 'string' } } }).values;
    if (port === undefined) return null;
    const number = Number(port);
    if (Number.isInteger(number) && number > 0 && number < 65_536) return number;
    refuse(`"${port}" is no port.`);
  } catch (error) {
    refuse(error.message);
  }
}

function refuse(reason) {
  console.error(reason);
  process.exit(1);
}
