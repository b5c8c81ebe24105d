import { setBluetooth, type Bluetooth } from '@/platform/bluetooth';
import { readPaper, textsOf, type Paper } from './paper';

const SERVICE = 'ffe0';
const CUT = '\x1dV';
const CHARACTERISTIC = '0000FFE1-0000-1000-8000-00805F9B34FB';

/** A printer that can misbehave in all the ways that real ones do. */
export class FakePrinter {
  name: string | null = 'POS-58';
  isOff = false;
  /** It is there, but never answers. */
  isSilent = false;
  /** It goes off after so many more bytes. */
  breaksAfter = Infinity;
  /** It prints whole documents, but nobody hears of it. */
  losesAnswers = false;
  /** What a write takes. */
  writeMs = 0;
  hasService = true;
  hasCharacteristic = true;
  confirms = true;
  /** What one write carries; the rest of a larger one is lost without a word. */
  carries = 512;
  /** Whether the platform tells how much that is. */
  tellsSize = true;
  readonly received: number[] = [];
  readonly writes: { size: number; confirmed: boolean; at: number }[] = [];
  readonly links: ('connected' | 'disconnected')[] = [];

  /** Where it went off: what it was told before means nothing afterwards. */
  readonly #breaks: { at: number; isWhole: boolean }[] = [];

  get paper(): Paper {
    const starts = [0, ...this.#breaks.map(({ at }) => at)];
    const papers = starts.map((start, index) => readPaper(this.received.slice(start, starts[index + 1])));
    this.#breaks.forEach(({ isWhole }, index) => {
      const last = papers[index]!.documents.at(-1);
      if (last && isWhole) last.isUnanswered = true;
    });
    return {
      documents: papers.flatMap(({ documents }) => documents),
      pulses: papers.reduce((sum, { pulses }) => sum + pulses, 0),
    };
  }

  /** What it has printed since it was last asked, a text for each document. */
  takeTexts(): string[] {
    return textsOf(readPaper(this.received.splice(0)));
  }

  /** As a device that doesn't answer lets its caller wait. */
  async answer(): Promise<void> {
    if (this.isSilent) await new Promise(() => undefined);
    if (this.isOff) throw new Error('device unreachable');
  }

  async take(data: Uint8Array, confirmed: boolean): Promise<void> {
    await this.answer();
    this.writes.push({ size: data.length, confirmed, at: Date.now() });
    if (this.writeMs > 0) await new Promise((resolve) => setTimeout(resolve, this.writeMs));
    const kept = data.slice(0, Math.min(this.carries, this.breaksAfter));
    this.received.push(...kept);
    this.breaksAfter -= data.length;
    const isLost = this.losesAnswers && String.fromCharCode(...data.slice(-3, -1)) === CUT;
    if (this.breaksAfter >= 0 && !isLost) return;
    const end = String.fromCharCode(...this.received.slice(-CUT.length - 1));
    this.#breaks.push({ at: this.received.length, isWhole: kept.length > 0 && end.includes(CUT) });
    this.isOff = true;
    this.breaksAfter = Infinity;
    throw new Error('link lost');
  }
}

/**
 * Printers behind `platform/bluetooth`, by the ids under which the app keeps them: "spp:" marks the classic
 * ones, of which one can be linked at a time.
 */
export function plugInPrinters(printers: Record<string, FakePrinter>): void {
  const linked = new Set<string>();
  const get = (id: string) => {
    const printer = printers[id];
    if (!printer) throw new Error('device unreachable');
    return printer;
  };
  const link = async (id: string) => {
    await get(id).answer();
    if (linked.has(id)) return;
    linked.add(id);
    get(id).links.push('connected');
  };
  const unlink = (id: string) => {
    if (linked.delete(id)) get(id).links.push('disconnected');
  };
  const classicId = () => [...linked].find((id) => id.startsWith('spp:'));
  const ids = (classic: boolean) => Object.keys(printers).filter((id) => id.startsWith('spp:') === classic);

  const devices: Bluetooth = {
    inBrowser: false,
    le: {
      tersedia: true,
      scan: async (_service, _ms, onHeard) => {
        for (const id of ids(false)) onHeard({ id, name: get(id).name, rssi: -50, uuids: [] });
      },
      isKnown: async () => true,
      chooseAgain: null,
      forget: () => undefined,
      connect: link,
      disconnect: async (id) => unlink(id),
      services: async (id) => {
        const { hasService, hasCharacteristic, confirms } = get(id);
        const characteristics = hasCharacteristic ? [{ uuid: CHARACTERISTIC, confirms }] : [];
        return hasService ? [{ uuid: SERVICE, characteristics }] : [];
      },
      writeSize: async (id) => (get(id).tellsSize ? get(id).carries : null),
      write: ({ id }, data, confirmed) => get(id).take(data, confirmed),
    },
    classic: {
      tersedia: true,
      choose: null,
      isOn: async () => true,
      switchOn: async () => undefined,
      paired: async () =>
        ids(true).map((id) => ({ id: id.slice(4).toLowerCase(), name: get(id).name, deviceClass: null })),
      connect: (address) => link(`spp:${address}`),
      isConnected: async () => {
        const id = classicId();
        return Boolean(id && !get(id).isOff);
      },
      write: async (data) => {
        const id = classicId();
        if (!id) throw new Error('not connected');
        await get(id).take(data, true);
      },
      disconnect: async () => {
        const id = classicId();
        if (id) unlink(id);
      },
    },
  };
  setBluetooth(devices);
}
