import { Printer } from '#test/simulation/printer';
import type { Tablet } from '#test/simulation/tablet';
import type { VirtualTime } from '#test/simulation/virtual-time';

/** Who prints what a tablet orders, and what guests order by phone: the first tablet, or the one in the kitchen. */
export const ARRANGEMENTS = {
  'each prints its own': { allPrint: true, named: [] },
  'one prints for all': { allPrint: false, named: ['pusat', 'tablet'] },
  'one prints for the guests': { allPrint: true, named: ['pusat'] },
  'a tablet in the kitchen prints': { allPrint: false, named: ['pusat', 'tablet'], isInKitchen: true },
} as const;

export type Arrangement = keyof typeof ARRANGEMENTS;

const NAMES = Object.keys(ARRANGEMENTS) as Arrangement[];

/** Everything that people do comes up in each of them. */
export const arrangementOf = (seed: number, pairs: number) =>
  NAMES[(seed + Math.floor(seed / pairs)) % NAMES.length]!;

const DESTINATIONS = ['dapur', 'bar', 'label'] as const;
const LONG_AGO = '2026-01-01T00:00:00.000Z';

/** What the server says of the outlet, whose paper so many tablets sell for. */
export function outletOf(arrangement: Arrangement, tablets: number): Record<string, string | number> {
  const { named } = ARRANGEMENTS[arrangement];
  const holder = 'isInKitchen' in ARRANGEMENTS[arrangement] ? tablets : 1;
  return {
    cetak_label: 1,
    ...Object.fromEntries(named.map((group) => [`kot_pencetak_${group}`, `perangkat-${holder}`])),
  };
}

export interface PrintedSheet {
  tablet: number;
  destination: 'dapur' | 'bar' | 'label';
  text: string;
  at: number;
}

/** The printers of all tablets. */
export class Kitchen {
  /** All that came out anywhere. */
  readonly sheets: PrintedSheet[] = [];
  readonly #printers = new Map<Tablet, Record<string, Printer>>();

  constructor(
    readonly arrangement: Arrangement,
    readonly tablets: readonly Tablet[],
    readonly time: VirtualTime,
    readonly told: (what: string) => unknown,
  ) {
    const { allPrint, named } = ARRANGEMENTS[arrangement];
    const main = tablets['isInKitchen' in ARRANGEMENTS[arrangement] ? tablets.length - 1 : 0]!;
    for (const { database } of tablets) {
      database.exec('INSERT INTO category_label_map (category_id, pakai) SELECT id, 1 FROM menu_categories');
    }
    for (const group of named) {
      main.database.exec(`INSERT INTO app_settings (key, value) VALUES ('kot_cetak_pesanan_${group}', '1')`);
    }
    for (const tablet of allPrint ? tablets : [main]) this.#connect(tablet);
  }

  /** Whether anybody prints what guests order by phone. */
  get hearsGuests(): boolean {
    return (ARRANGEMENTS[this.arrangement].named as readonly string[]).includes('pusat');
  }

  /** Some of the paper comes only when people ask for it. */
  isLate = false;

  /** The tablets that print. */
  get printing(): readonly Tablet[] {
    return [...this.#printers.keys()];
  }

  /** What the app finds when it starts. */
  plugIn(tablet: Tablet): void {
    const printers = this.#printers.get(tablet);
    if (printers) tablet.app.plugInPrinters(printers);
  }

  setPaper(tablet: Tablet, hasPaper: boolean): void {
    this.tell(tablet, hasPaper ? 'has paper again' : 'has no paper');
    for (const printer of this.#printersOf(tablet)) printer.isOff = !hasPaper;
  }

  slowDown(tablet: Tablet, wait: () => Promise<unknown>): void {
    for (const printer of this.#printersOf(tablet)) printer.thinks = wait;
  }

  /** Somebody taps "Cetak" for all whose paper the tablet still owes. */
  async printOwed(tablet: Tablet): Promise<void> {
    const { useAppStore, useKitchenPrintStore } = tablet.app;
    const { muatTertunda, kirim } = useKitchenPrintStore.getState();
    await muatTertunda(useAppStore.getState().outlet!.id);
    for (const { orderId, nomor, kabar } of useKitchenPrintStore.getState().gagal) {
      if (kabar) continue;
      this.tell(tablet, `prints ${nomor} by "Cetak"`);
      await kirim(orderId);
    }
  }

  tell(tablet: Tablet, what: string): void {
    this.told(`K${this.tablets.indexOf(tablet) + 1} ${what}`);
  }

  #printersOf(tablet: Tablet): Printer[] {
    return Object.values(this.#printers.get(tablet)!);
  }

  #connect(tablet: Tablet): void {
    const index = this.tablets.indexOf(tablet);
    const printers = DESTINATIONS.map((destination) => {
      tablet.database.exec({
        sql: `INSERT INTO printer_configs (type, device_id, width_mm, chunk_send, created_at) VALUES (?, ?, 80, 0, ?)`,
        bind: [destination, destination, LONG_AGO],
      });
      const onSheet = (text: string) => {
        this.sheets.push({ tablet: index, destination, text, at: this.time.now });
        const lines = text.split('\n').map((line) => line.trim());
        this.tell(tablet, `${destination} prints: ${lines.filter((line) => /[^=-]/.test(line)).join(' | ')}`);
      };
      return [destination, new Printer(onSheet)] as const;
    });
    this.#printers.set(tablet, Object.fromEntries(printers));
  }
}
