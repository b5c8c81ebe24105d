import { Ban, CircleCheck, CircleDashed, CircleDot, Clock, TriangleAlert, Undo2 } from 'lucide-react';
import type { ReactNode } from 'react';

const STATES = {
  baik: { look: 'bg-baik-muda text-baik', Sign: CircleCheck },
  info: { look: 'bg-info-muda text-info', Sign: CircleDot },
  awas: { look: 'bg-awas-muda text-awas', Sign: Clock },
  bahaya: { look: 'bg-bahaya-muda text-bahaya', Sign: TriangleAlert },
  kembali: { look: 'bg-bahaya-muda text-bahaya', Sign: Undo2 },
  sebagian: { look: 'bg-awas-muda text-awas', Sign: Undo2 },
  batal: { look: 'text-tinta-2 inset-ring inset-ring-garis', Sign: Ban },
  kosong: { look: 'text-tinta-2 inset-ring inset-ring-garis', Sign: CircleDashed },
  pilih: { look: 'bg-pilih text-pada-pilih', Sign: undefined },
} as const;
export type TagState = keyof typeof STATES;

/** A state told by colour, shape and word together. */
export function StateTag({
  state,
  large,
  sign = true,
  wraps,
  children,
}: {
  state: TagState;
  large?: boolean;
  sign?: boolean;
  /** For a name that ends with what counts: cut, it would say nothing. */
  wraps?: boolean;
  children: ReactNode;
}) {
  const { look, Sign } = STATES[state];
  const size = large
    ? 'text-label px-3 py-1 rounded-tombol [&_svg]:size-4.5'
    : 'text-kecil px-2 py-[3px] rounded-tanda [&_svg]:size-4';
  return (
    <span
      className={`inline-flex max-w-full shrink-0 items-center gap-1 font-tebal [&_svg]:shrink-0 ${size} ${look}`}
    >
      {sign && Sign && <Sign strokeWidth={2.5} aria-hidden />}
      <span className={wraps ? 'min-w-0 wrap-anywhere' : 'truncate'}>{children}</span>
    </span>
  );
}
