import { answerCalls } from '@/platform/worker-calls';
import type { PulledColumns } from '@/sync/ground/pulled-columns';
import { AnswerReader } from './answer-reader';

/* Years of orders are read beside the counter, not in front of it. */

let reader: AnswerReader;

const operations = {
  begin: (columns: PulledColumns) => void (reader = new AnswerReader(columns)),
  read: (pieces: readonly Uint8Array[]) => reader.read(pieces),
  end: () => reader.end(),
};

export type ReaderOperation = keyof typeof operations;

answerCalls(operations);
