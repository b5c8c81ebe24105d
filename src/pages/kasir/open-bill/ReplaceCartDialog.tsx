import { ConfirmDialog } from '@/components/ui/ConfirmDialog';

/** Asked before a bill takes the place of what was rung up and never saved. */
export const REPLACE_CART = {
  title: 'Buka bill ini?',
  message:
    'Keranjang saat ini berisi item yang belum disimpan. Buka bill ini? Item di keranjang akan hilang.',
  confirmLabel: 'Ya, buka',
};

export function ReplaceCartDialog(answers: { onConfirm: () => void; onCancel: () => void }) {
  return <ConfirmDialog {...REPLACE_CART} {...answers} />;
}
