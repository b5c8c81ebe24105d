import { benchBackup } from './bench/backup';
import { compareBuilds } from './bench/compare';
import { benchHalls } from './bench/halls';
import { benchLists } from './bench/lists';
import { benchSale } from './bench/sale';
import { benchSending } from './bench/sending';
import { benchTablet, TABLET_PARTS } from './bench/tablet';
import { benchYears } from './bench/years';

interface Bench {
  parts: readonly string[];
  play: (part?: string) => Promise<void>;
  /** It takes many minutes: only whoever names it plays it. */
  isLong?: true;
}

const BENCHES: readonly Bench[] = [
  { parts: ['sale'], play: benchSale },
  { parts: TABLET_PARTS, play: benchTablet },
  { parts: ['sending'], play: () => benchSending('sending') },
  { parts: ['lists'], play: benchLists },
  { parts: ['halls'], play: benchHalls },
  { parts: ['backup'], play: benchBackup },
  { parts: ['years'], play: benchYears, isLong: true },
  { parts: ['sending-years'], play: () => benchSending('sending-years'), isLong: true },
];

/**
 * Prints what people wait for, beside what it is measured against in the same run. A word plays one part only; a
 * commit before it has that build play in turn with this one.
 */
export default async function bench(): Promise<void> {
  const words = process.argv.slice(2);
  const known = BENCHES.flatMap(({ parts }) => parts);
  const part = known.includes(words.at(-1) ?? '') ? words.pop() : undefined;
  const [commit, ...unknown] = words;
  if (unknown.length > 0)
    throw new Error(`Nothing is called "${unknown.at(-1)}". Parts: ${known.join(', ')}`);
  if (commit) return compareBuilds(commit, part);
  const asked = BENCHES.filter(({ parts, isLong }) => (part ? parts.includes(part) : !isLong));
  for (const { play } of asked) await play(part);
}
