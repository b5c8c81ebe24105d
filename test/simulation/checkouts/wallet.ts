import { formatRupiah } from '@/lib/money/money';

/** A sentence that tells what becomes of money which the guest has given already. */
const ABOUT_MONEY = /kembali|simpan/i;

/** What a guest has given for a bill that isn't paid yet, and what the cashier was told to do with it. */
export class Wallet {
  readonly faults: string[] = [];
  given = 0;
  /** Whoever can't store the payment may give it up. */
  #mayGoBack = false;

  /** What the screen asks for, less what was given before. */
  pay(toPay: number): number {
    const amount = toPay - this.given;
    this.given = Math.max(this.given, toPay);
    return Math.max(0, amount);
  }

  /** Whoever holds the guest's money needs to know what to do with it. */
  hear(sentence: string): void {
    if (this.given === 0) return;
    if (!ABOUT_MONEY.test(sentence)) {
      this.faults.push(
        `the guest has paid ${formatRupiah(this.given)}, and then the screen says: ${sentence}`,
      );
    }
    this.#mayGoBack ||= sentence.includes('atau kembalikan uangnya');
    const [back] = [/(Rp\s[\d.]+) kembali ke tamu/, /Kembalikan (Rp\s[\d.]+) ke tamu/].flatMap(
      (pattern) => pattern.exec(sentence)?.[1] ?? [],
    );
    if (back) this.given -= Number(back.replace(/\D/g, ''));
  }

  /** The bill is paid with it. */
  settle(toPay: number): void {
    if (this.given !== toPay) this.faults.push(`the guest has given ${this.given} for ${toPay}`);
    this.given = 0;
  }

  /** The sheet is closed. Whoever couldn't store the payment gives it back, if that was said, and begins anew. */
  giveUp(): void {
    if (this.#mayGoBack) this.given = 0;
    this.#mayGoBack = false;
  }

  /** Nobody does anything more about the bill. */
  close(): void {
    if (this.given > 0) this.faults.push(`the guest has given ${this.given}, and nothing has become of it`);
  }
}
