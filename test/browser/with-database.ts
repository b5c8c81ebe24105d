import '@/app/main';
import * as database from '@/db/database';
import { insertRow } from '@/db/statements';

/** Beside the app as it is shipped: its database, which a test may reach past the screens. */
const reach = { ...database, insertRow };

declare global {
  var appDatabase: typeof reach;
}

globalThis.appDatabase = reach;
