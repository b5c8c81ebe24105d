import { answerCalls } from '@/platform/worker-calls';
import { AnswerReader } from './answer-reader';

/* Years of orders are read beside the counter, not in front of it. */

let reader: AnswerReader;

const operations = {
  begin: () => void (reader = new AnswerReader()),
  read: (pieces: readonly Uint8Array[]) => reader.read(pieces),
  end: () => reader.end(),
};

export type ReaderOperation = keyof typeof operations;

answerCalls(operations);
