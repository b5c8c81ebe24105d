import type { PushRecord, Result, Verdict } from './push';
import type { Decision, Proposal } from './proposals';
import type { Refusal } from './reconciliation';
import { Records, type Row } from './records';

interface Notice {
  tabel: string;
  baris_id: string;
  device: string;
  at: string;
}

/** What the server knows of the tablets' data. */
export interface SyncState {
  records: Records;
  /** By idempotency key. */
  answers: Map<string, Result[]>;
  /** By the state of a tablet's data after a backup was restored, the one before. */
  replacedBy: Map<string, string>;
  orderCount: number;
  /** The emptied outlet was filled again from an archive. */
  isRestored: boolean;
  /** Up to where each tablet has everything. */
  seen: Map<string, string>;
  proposals: Map<string, Proposal>;
  decisions: Decision[];
  wantedAgain: Notice[];
  /** By tablet, table and id. */
  refusals: Map<string, Refusal>;
  settledByOwner: (Notice & { versi_diputuskan: number; catatan?: string; kode?: string })[];
  /** By the id that a tablet has given a member, the one that stays. */
  sameMembers: Map<unknown, unknown>;
  /** What each tablet couldn't take in, as it reports it. */
  heldRows: Map<string, unknown>;
  pictures: Map<string, Blob>;
  pendingMoney: Map<string, { count: number; since: string; at: string }>;
  /** Stores whatever tablets send, without a look at what stands here. */
  believesTablets: boolean;
  /** Decides on a row before the server does, where a test wants another answer. An order comes with what belongs to it. */
  overrule?: (table: string, row: Row, children?: readonly PushRecord[]) => Verdict | undefined;
}

/** The server begins with what the dashboard has: the outlets and their people. */
export function newSyncState(
  rows: Readonly<Record<string, readonly Row[]>> = {},
  records = new Records(),
): SyncState {
  for (const [table, list] of Object.entries(rows)) for (const row of list) records.store(table, row);
  return {
    records,
    answers: new Map(),
    replacedBy: new Map(),
    orderCount: 0,
    isRestored: false,
    seen: new Map(),
    proposals: new Map(),
    decisions: [],
    wantedAgain: [],
    refusals: new Map(),
    settledByOwner: [],
    sameMembers: new Map(),
    heldRows: new Map(),
    pictures: new Map(),
    pendingMoney: new Map(),
    believesTablets: false,
  };
}
