/// <reference lib="webworker" />
import { compareSync, hashSync } from 'bcryptjs';

export type SecretCall =
  | { operation: 'hash'; text: string; cost: number }
  | { operation: 'compare'; text: string; hash: string };

export type SecretAnswer = { id: number; result: string | boolean } | { id: number; failed: true };

const scope = globalThis as unknown as DedicatedWorkerGlobalScope;

// The id travels back with the answer, as the sender keeps its waiting callers under it.
scope.onmessage = ({ data }: MessageEvent<SecretCall & { id: number }>) => {
  scope.postMessage(answer(data));
};

function answer(call: SecretCall & { id: number }): SecretAnswer {
  try {
    const result =
      call.operation === 'hash' ? hashSync(call.text, call.cost) : compareSync(call.text, call.hash);
    return { id: call.id, result };
  } catch {
    // A failure is sent as an answer and rejects this one call. Left uncaught, it would reach the
    // sender's onerror, which gives up the worker and redoes all its waiting calls.
    return { id: call.id, failed: true };
  }
}
