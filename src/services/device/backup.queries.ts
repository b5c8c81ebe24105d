import { queryOptions } from '@tanstack/react-query';
import {
  isBackupDoneToday,
  lastSuccessfulBackup,
  listBackupFiles,
  readAutoBackupSchedule,
} from './backup-files';
import { readBackupStatus } from './backup-keys';

const TOO_OLD_MS = 3 * 86_400_000;

/** The password itself lies beside the database: whoever sets it says so. */
export const backupStatusQuery = queryOptions({
  queryKey: ['status-cadangan'],
  queryFn: readBackupStatus,
  meta: { outside: true },
});

export const backupFilesQuery = queryOptions({
  queryKey: ['backup-files'],
  queryFn: listBackupFiles,
  meta: { outside: true },
});

export const lastBackupQuery = queryOptions({
  queryKey: ['last-backup-info'],
  queryFn: async () => {
    const last = await lastSuccessfulBackup();
    return { last, isOld: !last || Date.now() - Date.parse(last.created_at) > TOO_OLD_MS };
  },
});

export const backupTodayQuery = queryOptions({
  queryKey: ['backup-today'],
  queryFn: isBackupDoneToday,
  // The day changes without anything being written.
  staleTime: 0,
});

export const autoBackupQuery = queryOptions({
  queryKey: ['auto-backup'],
  queryFn: readAutoBackupSchedule,
});
