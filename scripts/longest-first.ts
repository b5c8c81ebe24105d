import { statSync } from 'node:fs';
import type { TestSequencer, TestSpecification } from 'vitest/node';

/** These files are small and take long. Whatever begins last is waited for. */
const LONG = [
  /simulation\/simulation/,
  /simulation\//,
  /browser\/(entrance|start|offline|connect|database|new-version)/,
  /broken-off-pulls/,
];

/** After them, the largest begin first. */
export class LongestFirst implements TestSequencer {
  sort(files: TestSpecification[]): TestSpecification[] {
    const rank = ({ moduleId }: TestSpecification) => {
      const place = LONG.findIndex((name) => name.test(moduleId));
      return place < 0 ? LONG.length : place;
    };
    const size = ({ moduleId }: TestSpecification) => statSync(moduleId).size;
    return files.toSorted((one, other) => rank(one) - rank(other) || size(other) - size(one));
  }

  shard(files: TestSpecification[]): TestSpecification[] {
    return files;
  }
}
