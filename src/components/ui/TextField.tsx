import { Eye, EyeOff, Search, X } from 'lucide-react';
import {
  useState,
  type CSSProperties,
  type InputHTMLAttributes,
  type ReactNode,
  type TextareaHTMLAttributes,
} from 'react';
import { FIELD_CONTROL, FieldFrame, type FieldProps } from './Field';

type InputProps = Omit<InputHTMLAttributes<HTMLInputElement>, 'value' | 'onChange' | 'className'>;

interface TextFieldProps extends FieldProps, InputProps {
  value: string;
  onChange: (value: string) => void;
  tall?: boolean;
  before?: ReactNode;
  after?: ReactNode;
}

export function TextField({ value, onChange, tall, before, after, ...props }: TextFieldProps) {
  const [field, input] = splitFieldProps(props);
  return (
    <FieldFrame {...field} tall={tall} before={before} after={after}>
      {(control) => (
        <input
          {...control}
          {...input}
          placeholder={control.placeholder ?? input.placeholder}
          disabled={input.disabled || Boolean(field.lockedBy)}
          className={`${FIELD_CONTROL} text-ellipsis placeholder:text-label`}
          value={value}
          onChange={(event) => onChange(event.target.value)}
        />
      )}
    </FieldFrame>
  );
}

/**
 * What is typed here is neither shown nor kept. In a password field the browser would offer to keep it, whatever
 * `autoComplete` says, and type it by itself for whoever uses the shared tablet next.
 */
export function SecretField({ shown = false, ...props }: SecretFieldProps & { shown?: boolean }) {
  const hides = CSS.supports('-webkit-text-security', 'disc');
  return (
    <TextField
      {...props}
      type={shown || hides ? 'text' : 'password'}
      style={shown ? undefined : HIDDEN}
      autoComplete="off"
      autoCapitalize="none"
      autoCorrect="off"
      spellCheck={false}
    />
  );
}

type SecretFieldProps = Omit<TextFieldProps, 'type' | 'style' | 'autoComplete'>;

const HIDDEN = { WebkitTextSecurity: 'disc' } as CSSProperties;

export function PasswordField(props: Omit<SecretFieldProps, 'after'>) {
  const [shown, setShown] = useState(false);
  return (
    <SecretField
      {...props}
      shown={shown}
      after={
        <button
          type="button"
          className="-mr-3 grid size-12 place-items-center text-tinta-2"
          aria-label={shown ? 'Sembunyikan sandi' : 'Tampilkan sandi'}
          onClick={() => setShown(!shown)}
        >
          {shown ? <EyeOff className="size-5" /> : <Eye className="size-5" />}
        </button>
      }
    />
  );
}

export function SearchField({
  value,
  onChange,
  label = 'Cari',
  ...props
}: Omit<TextFieldProps, 'label' | 'before' | 'after'> & { label?: string }) {
  return (
    <TextField
      {...props}
      type="text"
      inputMode="search"
      enterKeyHint="search"
      autoComplete="off"
      label={label}
      hideLabel
      value={value}
      onChange={onChange}
      before={<Search className="size-5.5 shrink-0" aria-hidden />}
      after={
        value && (
          <button
            type="button"
            className="-mr-3 grid size-12 place-items-center text-tinta-2"
            aria-label="Hapus pencarian"
            onClick={() => onChange('')}
          >
            <X className="size-5" />
          </button>
        )
      }
    />
  );
}

type AreaProps = Omit<TextareaHTMLAttributes<HTMLTextAreaElement>, 'value' | 'onChange' | 'className'>;

export function TextArea({
  value,
  onChange,
  label,
  error,
  hint,
  example,
  lockedBy,
  hideLabel,
  className,
  rows = 3,
  ...area
}: FieldProps & AreaProps & { value: string; onChange: (value: string) => void }) {
  const field = { label, error, hint, example, lockedBy, hideLabel, className };
  return (
    <FieldFrame {...field}>
      {(control) => (
        <textarea
          {...control}
          {...area}
          placeholder={control.placeholder ?? area.placeholder}
          rows={rows}
          disabled={area.disabled || Boolean(lockedBy)}
          className={`${FIELD_CONTROL} resize-none py-3 placeholder:text-label`}
          value={value}
          onChange={(event) => onChange(event.target.value)}
        />
      )}
    </FieldFrame>
  );
}

function splitFieldProps({
  label,
  error,
  refused,
  hint,
  example,
  lockedBy,
  hideLabel,
  className,
  ...input
}: FieldProps & InputProps): [FieldProps, InputProps] {
  return [{ label, error, refused, hint, example, lockedBy, hideLabel, className }, input];
}
