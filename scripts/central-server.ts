import { openCarWash } from '#test/central-server/arena/car-wash';
import { startCentralServer } from '#test/central-server/server';

/** The stand-in for the central server, for trying a connected tablet while developing. */
export default async function centralServer(): Promise<void> {
  const { url, business } = await startCentralServer(Number(process.env.PORT ?? 8787));
  openCarWash(business);
  const [owner] = business.accounts;
  console.info(`The central server of ${business.name} answers at ${url}.
Start the app for it:   VITE_SERVER_ORIGIN=${url} npm start
The owner's account:    ${owner!.email}, password "${owner!.password}"`);
}
