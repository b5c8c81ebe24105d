import { tablesWith } from '@/db/tables';

/** What a backup holds, in the order in which a restore fills it. */
export const BACKUP_TABLES = tablesWith('backup');

/** Of the audit log, only the newest entries. */
export const AUDIT_ROWS = 1000;
