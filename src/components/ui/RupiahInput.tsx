import { useLayoutEffect, useRef, useState, type InputHTMLAttributes } from 'react';
import {
  caretIndexAfterDigits,
  caretSkipOverDot,
  formatRupiahInput,
  interpretRupiahEdit,
  parsePastedRupiah,
  pastePositionRefusal,
  readTypedRupiah,
  RUPIAH_INPUT_MESSAGES,
  type Before,
  type RupiahEdit,
  type RupiahRefusal,
} from '@/lib/money/rupiah-input';
import { FIELD_CONTROL, FieldFrame, type FieldProps } from './Field';
import { showToast, withdrawToast } from './Toast';

const RUPIAH_MESSAGE_MS = 4000;

/** However large the letters are, a phone has room for the millions of a drawer. */
const LARGE_DIGITS =
  'text-[length:min(var(--text-uang),15vw)] font-tebal tracking-tight tegak:text-uang-besar tegak:max-lebar:pendek:text-uang';

type InputProps = Omit<InputHTMLAttributes<HTMLInputElement>, 'value' | 'onChange' | 'className' | 'size'>;

interface RupiahInputProps extends FieldProps, InputProps {
  value: number | string;
  /** Called with the digits alone, empty when the field was emptied. */
  onChange: (digits: string) => void;
  /** The number is what the screen is about. */
  large?: boolean;
}

/** The one field for money. It shows dots, keeps the caret at its digit, and refuses what is unclear. */
export function RupiahInput({
  value,
  onChange,
  large,
  placeholder = '0',
  label,
  error,
  hint,
  example,
  lockedBy,
  hideLabel,
  className,
  onPaste,
  onKeyDown,
  onBlur,
  ...input
}: RupiahInputProps) {
  const field = useRef<HTMLInputElement>(null);
  const before = useRef<Before>({ text: '', start: 0, end: 0 });
  const caretAfter = useRef<number | null>(null);
  /** Until another key or place is touched, digits belong to the amount that was refused for its comma. */
  const withComma = useRef<string>(undefined);
  const [composing, setComposing] = useState<{ text: string; from: string } | null>(null);
  const [, rerender] = useState(0);
  const shown = formatRupiahInput(value);
  const text = composing?.text ?? shown;

  useLayoutEffect(() => {
    const element = field.current;
    if (caretAfter.current === null || !element || document.activeElement !== element) return;
    const at = caretIndexAfterDigits(element.value, caretAfter.current);
    element.setSelectionRange(at, at);
    caretAfter.current = null;
  });

  // Another amount begins anew, also one that the third digit behind a comma has made.
  useLayoutEffect(() => {
    if (withComma.current === undefined) return;
    withComma.current = undefined;
    withdrawToast(RUPIAH_INPUT_MESSAGES.pecahan);
  }, [shown]);

  const refuse = (refusal: RupiahRefusal) => {
    const message = RUPIAH_INPUT_MESSAGES[refusal];
    field.current?.setCustomValidity(message);
    showToast(message, { failed: true, ms: RUPIAH_MESSAGE_MS });
  };

  const apply = (edit: RupiahEdit) => {
    if ('refused' in edit) return refuse(edit.refused);
    caretAfter.current = edit.caret;
    // Also when nothing is reported: the letter or the fourteenth digit must leave the field again.
    rerender((count) => count + 1);
    if ('digits' in edit) onChange(edit.digits);
  };

  const typed = (edit: RupiahEdit) => {
    if ('refused' in edit) withComma.current = edit.withComma;
    apply(edit);
  };

  const finishComposing = ({ value: text, selectionStart }: HTMLInputElement) => {
    if (!composing) return;
    setComposing(null);
    typed(
      readTypedRupiah(text, selectionStart ?? text.length, composing.from, {
        current: shown,
        withComma: withComma.current,
      }),
    );
  };

  return (
    <FieldFrame
      {...{ label, error, hint, example, lockedBy, hideLabel, className }}
      tall={large}
      before={!large && <span className="text-tinta-2">Rp</span>}
    >
      {(control) => (
        <div className="relative flex min-w-0 flex-1 items-center self-stretch">
          <input
            {...control}
            {...input}
            ref={field}
            type="text"
            inputMode="numeric"
            data-rupiah
            autoComplete="off"
            disabled={input.disabled || Boolean(lockedBy)}
            placeholder={control.placeholder ?? placeholder}
            className={`${FIELD_CONTROL} w-full ${large ? `h-[max(72px,1.3em)] text-right ceper:h-14 ${LARGE_DIGITS}` : 'font-tegas'}`}
            value={text}
            onBeforeInput={({ currentTarget: element }) => {
              const { value: text, selectionStart, selectionEnd } = element;
              before.current = {
                text,
                start: selectionStart ?? text.length,
                end: selectionEnd ?? text.length,
              };
            }}
            onChange={(event) => {
              const { value: text, selectionStart } = event.target;
              event.target.setCustomValidity('');
              const caret = selectionStart ?? text.length;
              if ((event.nativeEvent as InputEvent).isComposing) {
                const from = composing?.from ?? shown;
                setComposing({ text, from });
                const read = readTypedRupiah(text, caret, from, {
                  current: shown,
                  withComma: withComma.current,
                });
                if ('digits' in read) onChange(read.digits);
                return;
              }
              if (composing) return finishComposing(event.target);
              const known =
                before.current.text === shown ? before.current : { text: shown, start: -1, end: -1 };
              typed(interpretRupiahEdit(known, text, caret, withComma.current));
            }}
            onPointerDown={() => {
              withComma.current = undefined;
            }}
            onCompositionEnd={(event) => finishComposing(event.currentTarget)}
            onPaste={(event) => {
              onPaste?.(event);
              const element = event.currentTarget;
              if (event.defaultPrevented || element.readOnly) return;
              event.preventDefault();
              const { value: text, selectionStart, selectionEnd } = element;
              const refused = pastePositionRefusal({
                text,
                start: selectionStart ?? 0,
                end: selectionEnd ?? 0,
              });
              if (refused) return refuse(refused);
              const pasted = parsePastedRupiah(event.clipboardData.getData('text/plain'));
              if ('refused' in pasted) return refuse(pasted.refused);
              element.setCustomValidity('');
              apply({ digits: pasted.digits, caret: pasted.digits.length });
            }}
            onKeyDown={(event) => {
              onKeyDown?.(event);
              const element = event.currentTarget;
              const { selectionStart: start, selectionEnd: end } = element;
              element.setCustomValidity('');
              if (/^(Backspace|Delete|Arrow|Home|End)/.test(event.key)) withComma.current = undefined;
              const modified = event.ctrlKey || event.altKey || event.metaKey || event.shiftKey;
              if (event.defaultPrevented || modified || start === null || start !== end) return;
              const at = caretSkipOverDot(event.key, element.value, start);
              if (at !== start) element.setSelectionRange(at, at);
            }}
            onBlur={(event) => {
              finishComposing(event.currentTarget);
              event.currentTarget.setCustomValidity('');
              withComma.current = undefined;
              onBlur?.(event);
            }}
          />
          {large && <SignBefore text={text || placeholder} />}
        </div>
      )}
    </FieldFrame>
  );
}

/** Directly before the digits, wherever they begin: the same digits, unseen, keep it there. */
function SignBefore({ text }: { text: string }) {
  return (
    <span
      aria-hidden
      className="pointer-events-none absolute inset-x-0 flex items-baseline justify-end gap-2 overflow-hidden"
    >
      <span className="text-judul text-tinta-2 tegak:text-layar">Rp</span>
      <span className={`invisible ${LARGE_DIGITS}`}>{text}</span>
    </span>
  );
}
