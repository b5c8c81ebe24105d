export type InSequence = <T>(keys: readonly string[], task: () => Promise<T>) => Promise<T>;

/** Tasks that share a key run one after the other, in the order of their calls; the others don't wait. */
export function createSequences(): InSequence {
  const tails = new Map<string, Promise<void>>();
  return (keys, task) => {
    const result = Promise.all(keys.flatMap((key) => tails.get(key) ?? [])).then(task);
    const tail = result.then(
      () => undefined,
      () => undefined,
    );
    for (const key of keys) tails.set(key, tail);
    void tail.then(() => {
      for (const key of keys) if (tails.get(key) === tail) tails.delete(key);
    });
    return result;
  };
}
