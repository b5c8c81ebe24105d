import { statSync } from 'node:fs';
import type { TestSequencer } from 'vitest/node';

type Files = Parameters<TestSequencer['sort']>[0];

/** These files are small and take long. Whatever begins last is waited for. */
const LONG = [
  /simulation\/simulation/,
  /simulation\//,
  /browser\/(entrance|start|offline|connect|data|damage|failed-reads|new-version)/,
  /broken-off-pulls/,
];

/** After them, the largest begin first. */
export class LongestFirst implements TestSequencer {
  sort(files: Files): Files {
    const rank = ({ moduleId }: Files[number]) => {
      const place = LONG.findIndex((name) => name.test(moduleId));
      return place < 0 ? LONG.length : place;
    };
    const size = ({ moduleId }: Files[number]) => statSync(moduleId).size;
    return files.toSorted((one, other) => rank(one) - rank(other) || size(other) - size(one));
  }

  shard(files: Files): Files {
    return files;
  }
}
