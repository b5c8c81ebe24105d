import '@/app/main';
import { screenRoutes } from '@/app/routes';
import * as background from '@/db/background';
import * as database from '@/db/database';
import { insertRow } from '@/db/statements';
import { tellWritten } from '@/db/written-tables';
import { setPushMessages } from '@/platform/push';
import { approveWithPin } from '@/services/accounts/rights/approval';

/** Beside the app as it is shipped: its database, which a test may reach past the screens. */
const reach = {
  ...database,
  background,
  insertRow,
  tellWritten,
  approveWithPin,
  setPushMessages,
  /** As if somebody tapped a notification. Set by a test that brings notifications. */
  tapNotice: () => {},
  paths: screenRoutes.map(({ path }) => path),
  dataSafety: () => import('./data-safety'),
  savedBills: () => import('./saved-bills'),
  cafeDay: () => import('./cafe-day'),
  repeatedDay: () => import('./repeated-day'),
  sync: () => import('@/sync/sync.service'),
  openReports: () => import('./open-reports'),
};

declare global {
  var appDatabase: typeof reach;
}

globalThis.appDatabase = reach;
