import { switchOn } from '#test/simulation/linked-tablets';
import type { Tablet } from '#test/simulation/tablet';
import type { VirtualTime } from '#test/simulation/virtual-time';
import type { Kitchen } from './kitchen';

const TROUBLES = ['no trouble', 'no trouble', 'no trouble', 'no paper', 'an early end'] as const;
const LONGEST_MS = 60_000;

/**
 * In some pairs, one tablet that prints has no paper for a while, or its app ends before it has printed what was just
 * ordered. Somebody taps "Cetak" when all is well again, or only much later.
 */
export class LatePaper {
  readonly trouble: (typeof TROUBLES)[number];
  readonly #kitchen: Kitchen;
  readonly #time: VirtualTime;
  readonly #random: (below: number) => number;
  readonly #tablet: Tablet;

  constructor(kitchen: Kitchen, time: VirtualTime, random: (below: number) => number) {
    this.#kitchen = kitchen;
    this.#time = time;
    this.#random = random;
    this.trouble = TROUBLES[random(TROUBLES.length)]!;
    kitchen.isLate = this.trouble !== 'no trouble';
    const tablets = kitchen.printing;
    this.#tablet = tablets[random(tablets.length)]!;
    if (this.trouble === 'no paper') kitchen.setPaper(this.#tablet, false);
    if (this.trouble === 'an early end') kitchen.slowDown(this.#tablet, () => time.wait(1000));
  }

  /** While people act, and others only print. */
  async passes(inKitchen: readonly Tablet[]): Promise<void> {
    const isEnding = this.trouble === 'an early end' && inKitchen.includes(this.#tablet);
    if (this.trouble !== 'no paper' && !isEnding) return;
    await this.#time.wait(this.#random(LONGEST_MS));
    if (isEnding) return this.endEarly(this.#tablet);
    this.#kitchen.setPaper(this.#tablet, true);
    await this.#printOwed();
  }

  /** Once the tablet has stored something, and before its printer has answered. */
  async endEarly(tablet: Tablet): Promise<void> {
    if (this.trouble !== 'an early end' || tablet !== this.#tablet || this.#random(2) === 0) return;
    this.#kitchen.tell(tablet, 'ends');
    tablet.kill();
    await this.#time.wait(this.#random(LONGEST_MS / 2));
    await switchOn(tablet, (restarted) => this.#kitchen.plugIn(restarted));
    tablet.app.startAutoSync();
    this.#kitchen.tell(tablet, 'starts again');
    await this.#printOwed();
  }

  async #printOwed(): Promise<void> {
    if (this.#random(2) === 0) await this.#kitchen.printOwed(this.#tablet);
  }
}
