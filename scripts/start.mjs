import { installPackages } from './install.mjs';

installPackages();
const { createServer } = await import('vite');
const server = await createServer({ server: { open: !process.env.CI } });
await server.listen();
server.printUrls();
