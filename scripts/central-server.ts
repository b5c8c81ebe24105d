import { openCarWash } from '#test/central-server/arena/car-wash';
import { startCentralServer } from '#test/central-server/server';

const PORT = Number(process.env.PORT ?? 8787);
const PASSWORD = 'warung2026';

/** The stand-in for the central server, for trying a connected tablet while developing. */
export default async function centralServer(): Promise<void> {
  const server = await startCentralServer(PORT).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'EADDRINUSE') throw error;
  });
  if (!server) {
    console.error(`Port ${PORT} is taken. Choose another one: PORT=${PORT + 1} npm run central-server`);
    process.exitCode = 1;
    return;
  }
  const { url, business } = server;
  openCarWash(business);
  const owner = business.accounts[0]!;
  owner.password = PASSWORD;
  console.info(`The central server of ${business.name} answers at ${url}.
Start the app for it:   VITE_SERVER_ORIGIN=${url} npm start
The owner's account:    ${owner.email}, password ${PASSWORD}
A new tablet asks for it under Semua Menu → Koneksi Sync, once somebody has signed in there.`);
}
