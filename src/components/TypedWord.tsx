import { TextField } from './ui/TextField';

/** Nobody deletes by a slip who has to write it. */
export function TypedWord({
  word,
  value,
  onChange,
}: {
  word: string;
  value: string;
  onChange: (value: string) => void;
}) {
  return (
    <>
      <p>
        Ketik <strong className="text-bahaya">{word}</strong> untuk mengkonfirmasi.
      </p>
      <TextField
        hideLabel
        label={`Ketik "${word}" di sini`}
        placeholder={`Ketik "${word}" di sini`}
        autoComplete="off"
        autoCapitalize="characters"
        autoFocus
        value={value}
        onChange={onChange}
      />
    </>
  );
}
