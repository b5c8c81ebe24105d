export interface WorkerCall {
  id: number;
  operation: string;
  args: unknown[];
}

/** The end of a call, or how far it has come. */
export interface WorkerAnswer {
  id: number;
  result?: unknown;
  error?: { name: string; message: string };
  progress?: number;
}

interface Caller {
  resolve: (value: never) => void;
  reject: (error: Error) => void;
  onProgress?: (share: number) => void;
}

export interface WorkerCalls<Operation extends string> {
  call: <Result>(operation: Operation, ...args: unknown[]) => Promise<Result>;
  /** The same, handing over memory instead of copying it, and hearing how far the work has come. */
  callWith: <Result>(
    options: { transfer?: Transferable[]; onProgress?: (share: number) => void },
    operation: Operation,
    ...args: unknown[]
  ) => Promise<Result>;
  /** Nobody will answer any more: neither those who wait nor those still to come. */
  refuse: (message: string) => void;
}

/** Questions to a worker, each with its own answer. */
export function callsTo<Operation extends string>(worker: Worker): WorkerCalls<Operation> {
  let refusal: string | undefined;
  const waiting = new Map<number, Caller>();
  let lastId = 0;
  worker.onmessage = ({ data }: MessageEvent<WorkerAnswer>) => {
    const caller = waiting.get(data.id);
    if (data.progress !== undefined) return caller?.onProgress?.(data.progress);
    waiting.delete(data.id);
    if (data.error) caller?.reject(Object.assign(new Error(data.error.message), { name: data.error.name }));
    else caller?.resolve(data.result as never);
  };
  const callWith: WorkerCalls<Operation>['callWith'] = ({ transfer = [], onProgress }, operation, ...args) =>
    new Promise((resolve, reject) => {
      if (refusal) throw new Error(refusal);
      lastId += 1;
      waiting.set(lastId, { resolve, reject, onProgress });
      worker.postMessage({ id: lastId, operation, args } satisfies WorkerCall, transfer);
    });
  return {
    callWith,
    call: (operation, ...args) => callWith({}, operation, ...args),
    refuse(message) {
      refusal = message;
      for (const caller of waiting.values()) caller.reject(new Error(message));
      waiting.clear();
    },
  };
}

/** The memory of all bytes in a list or an object, and in those in it, to hand it over. */
export function buffersIn(value: unknown): Transferable[] {
  if (value instanceof Uint8Array) return [value.buffer];
  return value && typeof value === 'object' ? Object.values(value).flatMap(buffersIn) : [];
}

/** The worker's side of it: does what it is called for, and may say how far it has come. */
export function answerCalls(
  operations: Readonly<Record<string, (...args: never[]) => unknown>>,
  onBegun?: (tell: (share: number) => void) => void,
): void {
  const scope = globalThis as unknown as {
    onmessage: (message: MessageEvent<WorkerCall>) => Promise<void>;
    postMessage: (answer: WorkerAnswer, transfer?: Transferable[]) => void;
  };
  scope.onmessage = async ({ data: { id, operation, args } }) => {
    onBegun?.((progress) => scope.postMessage({ id, progress }));
    try {
      const result = await operations[operation]!(...(args as never[]));
      scope.postMessage({ id, result }, buffersIn(result));
    } catch (error) {
      const { name, message } = error instanceof Error ? error : new Error(String(error));
      scope.postMessage({ id, error: { name, message } });
    }
  };
}
