import { resolve } from 'node:path';
import type { Rolldown } from 'vite';

/** In the order in which people open them. */
const FIRST_SCREENS = [
  'src/pages/masuk/LoginPage.tsx',
  'src/pages/HomePage.tsx',
  'src/pages/kasir/counter/CashierPage.tsx',
  'src/pages/kasir/checkout/CheckoutPage.tsx',
];

/** In bytes: what other screens share is joined until it has as many. */
const WORTH_A_FILE = 10_000;

/**
 * Fetching and starting a small file costs a tablet more than its code. So the start and each of the first screens find
 * what they share with others, beyond what is there already, in one file; the rest stands in a few.
 */
export const FEW_FILES: Rolldown.CodeSplittingOptions = {
  groups: [
    partsOf('src/app/main.tsx', FIRST_SCREENS.length + 1),
    ...FIRST_SCREENS.map((file, index) => ({
      ...partsOf(file, FIRST_SCREENS.length - index),
      // Its own code stays apart: others can do without that.
      minShareCount: 2,
    })),
    { name: 'shared', minShareCount: 2, entriesAware: true, entriesAwareMergeThreshold: WORTH_A_FILE },
  ],
};

function partsOf(file: string, priority: number): Rolldown.CodeSplittingGroup {
  const name = `for-${file.replace(/^.*\/|\.tsx$/g, '')}`;
  let parts: Set<string> | undefined;
  return {
    debugName: name,
    priority,
    name(module, context) {
      parts ??= reachedFrom(resolve(file), context);
      return parts.has(module) ? name : null;
    },
  };
}

function reachedFrom(start: string, context: Rolldown.ChunkingContext): Set<string> {
  const reached = new Set([start]);
  // A set also goes through what is added meanwhile.
  for (const module of reached) {
    for (const imported of context.getModuleInfo(module)?.importedIds ?? []) reached.add(imported);
  }
  return reached;
}
