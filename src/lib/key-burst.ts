import { isTextEntryElement } from './text-entry';

/** A wireless scanner sends some keys late. */
const NEXT_KEY_MS = 200;
/** No hand types a whole code that fast. */
const QUICK_KEY_MS = 50;
/** Nor so many digits, which slow scanners send like this. */
const DIGIT_KEY_MS = 100;
/** Slower than any scanner, a late key included. */
const HAND_KEY_MS = 130;
/** So long a hand stays known as one. */
const SAME_HAND_MS = 2000;

const SHORTEST_CODE = 3;
/** Shorter ones may be a part of a word, or a PIN, where no key ends them. */
const SHORTEST_ALONE = 6;
const PIN = /^\d{1,6}$/;

/** Keys that have followed one another without a pause. */
export interface KeyBurst {
  text: string;
  isScanned: boolean;
  /** What was typed into, as it was before. */
  into: { field: HTMLInputElement | HTMLTextAreaElement; text: string } | null;
  /** The key that ended them, such as a scanner's Enter. None: nothing has followed for a while. */
  end: KeyboardEvent | null;
}

type Listener = (burst: KeyBurst) => void;

const listeners = new Set<Listener>();
let text = '';
let into: KeyBurst['into'] = null;
let begunAt = -Infinity;
let lastAt = -Infinity;
let isTold = true;
let isHand = false;

/** Told when keys have ended that say something, before anybody else hears of the key that ended them. */
export function onKeysEnd(listener: Listener): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Whether somebody has begun to type or to scan after that time. */
export function hasTypedSince(time: number): boolean {
  return begunAt > time;
}

/** Whether the last key is known to be a hand's, though its next one may follow. */
export function isTypedByHand(): boolean {
  return isHand;
}

/** Listens to the keys of the whole window, before everybody else. */
export function followKeys(): void {
  let pause: ReturnType<typeof setTimeout> | undefined;
  const onKey = (event: KeyboardEvent) => {
    const { key, timeStamp: at } = event;
    // Capital letters come with a key of their own.
    if (key === 'Shift') return;
    clearTimeout(pause);
    if (at - lastAt > NEXT_KEY_MS || event.repeat) {
      tell(null);
      isHand &&= at - lastAt <= SAME_HAND_MS;
      text = '';
      begunAt = at;
    }
    lastAt = at;
    if (key.length !== 1 || event.ctrlKey || event.altKey || event.metaKey) {
      isTold = text === '';
      tell(event);
      text = '';
      return;
    }
    if (!text) {
      into = focusedField();
      begunAt = at;
    }
    text += key;
    isTold = false;
    const pace = (at - begunAt) / (text.length - 1);
    if (text.length > SHORTEST_CODE && pace > HAND_KEY_MS) isHand = true;
    else if (pace <= DIGIT_KEY_MS) isHand = false;
    // Where the tablet was busy, keys that have long come are heard of between the two.
    pause = setTimeout(() => (pause = setTimeout(() => tell(null))), NEXT_KEY_MS);
  };
  window.addEventListener('keydown', onKey, true);
  // A tap may be for what was just scanned.
  const onTap = ({ timeStamp: at }: PointerEvent) => at - lastAt > DIGIT_KEY_MS && tell(null);
  window.addEventListener('pointerdown', onTap, true);
}

/** On a busy tablet the next key may yet turn out to have followed in time: then what both say is told anew. */
function tell(end: KeyboardEvent | null): void {
  if (isTold) return;
  isTold = true;
  const burst = { text, into, end, isScanned: isScanned(text, lastAt - begunAt, end !== null) };
  isHand = !burst.isScanned;
  if (burst.isScanned) text = '';
  for (const listener of listeners) listener(burst);
}

/** Judges by the time from the first key to the last, with the one that ended them. */
export function isScanned(typed: string, ms: number, isEnded: boolean): boolean {
  // One key of a till's keyboard types all zeros of a thousand.
  const keys = typed.replace(/0{2,}$/, '0').length;
  const pace = ms / (isEnded ? keys : keys - 1);
  if (pace > QUICK_KEY_MS) return pace <= DIGIT_KEY_MS && /\d{7}/.test(typed);
  return isEnded ? typed.length >= SHORTEST_CODE : typed.length >= SHORTEST_ALONE && !PIN.test(typed);
}

function focusedField(): KeyBurst['into'] {
  const field = document.activeElement;
  const isField = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
  return isField && isTextEntryElement(field) ? { field, text: field.value } : null;
}
