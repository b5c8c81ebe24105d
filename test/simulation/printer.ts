import { FakePrinter } from '#test/printer/fake-bluetooth';

const CUT = '\x1dV\x01';

/** A printer that shows each sheet as it comes out. */
export class Printer extends FakePrinter {
  /** How long it takes to answer. */
  thinks: () => Promise<unknown> = async () => undefined;

  #ending = '';

  constructor(readonly onSheet: (text: string) => unknown) {
    super();
  }

  override async answer(): Promise<void> {
    await this.thinks();
    await super.answer();
  }

  override async take(data: Uint8Array, confirmed: boolean): Promise<void> {
    await super.take(data, confirmed);
    // It may come in two parts.
    this.#ending = (this.#ending + String.fromCharCode(...data.slice(-CUT.length))).slice(-CUT.length);
    if (this.#ending === CUT) this.takeTexts().forEach(this.onSheet);
  }
}
