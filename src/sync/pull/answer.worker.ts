import { answerCalls } from '@/platform/worker-calls';
import { AnswerReader } from './answer-reader';

/** Years of orders are read beside the counter, not in front of it. */
const reader = new AnswerReader();

answerCalls({
  read: (piece: Uint8Array) => reader.read(piece),
  end: () => reader.end(),
});
