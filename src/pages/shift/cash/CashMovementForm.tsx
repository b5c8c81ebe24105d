/*
 * Draws the entry fields of a cash movement and fits them to its direction and kind. The entries
 * live in the form object from useCashMovement: fields show its values and report back through
 * change, and nothing here records money. A drawer purchase adds a category and a receipt photo,
 * and a loan kind adds the employee. Rules tells beforehand whose approval the chosen kind will
 * need.
 */
import { useQuery } from '@tanstack/react-query';
import { useEffect, useMemo } from 'react';
import { QueryView } from '@/components/QueryView';
import { Notice } from '@/components/ui/Notice';
import { Panel } from '@/components/ui/Panel';
import { PhotoPicker } from '@/components/ui/PhotoPicker';
import { RupiahInput } from '@/components/ui/RupiahInput';
import { SelectField } from '@/components/ui/SelectField';
import { TextArea, TextField } from '@/components/ui/TextField';
import { useAct } from '@/components/use-act';
import { usePhotoCamera } from '@/components/use-photo-camera';
import { CASH_MOVEMENT_KINDS, DRAWER_PURCHASE_KIND, isTypedKind } from '@/lib/cash/cash-kinds';
import { formatRupiah } from '@/lib/money/money';
import { resizePhotoToJpeg } from '@/lib/resize-photo';
import { drawerPurchaseLimitQuery } from '@/services/cash/drawer-purchase';
import { expenseCategoriesQuery } from '@/services/cash/expense-categories';
import type { MovementForm } from './use-cash-movement';

const MAX_NAME_LENGTH = 60;

export function CashMovementForm({ form, outletId }: { form: MovementForm; outletId: string }) {
  // Read for whatever kind is chosen, since a hook can't be called conditionally. The categories
  // may thus already be there when the cashier turns to a purchase.
  const read = useQuery(expenseCategoriesQuery(outletId));
  // Undefined means not read, and only an empty array means that none exist. The notice below
  // therefore tests for a length of 0; until there is data, the field offers just 'Pilih
  // kategori'.
  const categories = read.data;
  const { direction, kind, entries, change } = form;
  // The purchase is put in front for money going out. It is also the usual kind for that direction
  // in useCashMovement, so the option that is selected at first is the first in the list.
  const kinds =
    direction === 'cash_out'
      ? [DRAWER_PURCHASE_KIND, ...CASH_MOVEMENT_KINDS.cash_out]
      : CASH_MOVEMENT_KINDS.cash_in;
  return (
    <Panel className="grid items-start gap-4 tegak:grid-cols-2">
      <SelectField
        label="Untuk apa"
        value={kind}
        onChange={(next) => change({ kind: next })}
        options={kinds.map(({ key, label }) => ({ value: key, label }))}
      />
      {form.isPurchase && <QueryView query={read} loading={null} />}
      {form.isPurchase &&
        (categories?.length === 0 ? (
          <Notice tone="awas">
            Belum ada kategori belanja. Minta owner menambahkannya di menu Biaya atau di dashboard.
          </Notice>
        ) : (
          <SelectField
            label="Kategori"
            value={entries.categoryId}
            onChange={(categoryId) => change({ categoryId })}
            options={[
              { value: '', label: 'Pilih kategori' },
              ...(categories ?? []).map(({ id, name }) => ({ value: id, label: name })),
            ]}
          />
        ))}
      {form.isLoan && <Employee form={form} />}
      <RupiahInput large label="Jumlah" value={entries.amount} onChange={(amount) => change({ amount })} />
      <TextArea
        label="Keterangan"
        // Where nothing stands beside it.
        className="tegak:odd:col-span-2"
        rows={2}
        placeholder={kinds.find(({ key }) => key === kind)?.example}
        value={entries.description}
        onChange={(description) => change({ description })}
      />
      {form.isPurchase && <ReceiptPhoto form={form} />}
      <Rules form={form} />
      {form.pinPad}
    </Panel>
  );
}

/**
 * Names the person either by an id from the list or by a typed name, not by both. Choosing from
 * the list clears the typed name; choosing 'Orang lain' sets the id to '', which brings up the
 * name field.
 */
function Employee({ form: { people, entries, change } }: { form: MovementForm }) {
  return (
    <>
      <QueryView query={people} loading={null} />
      <SelectField
        label="Karyawan"
        value={entries.partyUserId}
        onChange={(partyUserId) => change({ partyUserId, partyName: '' })}
        options={[
          { value: '', label: 'Orang lain, tulis namanya' },
          ...(people.data ?? []).map(({ id, name }) => ({ value: id, label: name })),
        ]}
      />
      {entries.partyUserId === '' && (
        <TextField
          label="Nama karyawan"
          placeholder="Nama karyawan"
          maxLength={MAX_NAME_LENGTH}
          value={entries.partyName}
          onChange={(partyName) => change({ partyName })}
        />
      )}
    </>
  );
}

function ReceiptPhoto({ form: { entries, change } }: { form: MovementForm }) {
  const { act, busy } = useAct();
  const { takePhoto, camera } = usePhotoCamera();
  const { photo } = entries;
  // Made once per photo and not on each render, because every object URL keeps its picture in
  // memory until it is revoked.
  const src = useMemo(() => photo && URL.createObjectURL(photo), [photo]);
  // The cleanup runs when src changes and when the component goes away, so the URL of a replaced
  // or removed photo is released. Without a photo there is nothing to revoke.
  useEffect(() => () => (src ? URL.revokeObjectURL(src) : undefined), [src]);
  return (
    <>
      <PhotoPicker
        label="Foto nota (boleh dilewati)"
        photos={src ? [{ id: 'nota', src }] : []}
        busy={busy}
        onAdd={() =>
          act(async () => {
            // When no photo comes back, the one chosen before stays as it was.
            const taken = await takePhoto();
            // Resized before it enters the entries, so the draft and the file saved later both
            // hold the resized JPEG.
            if (taken) change({ photo: await resizePhotoToJpeg(taken) });
          })
        }
        onRemove={() => change({ photo: null })}
      />
      {camera}
    </>
  );
}

/** Who will have to agree, said before anything is typed. */
function Rules({ form: { direction, kind, isPurchase, isSuperior } }: { form: MovementForm }) {
  const { data: limit } = useQuery(drawerPurchaseLimitQuery);
  // The first match wins, so the order of the tests matters. 'setor' and purchases come before the
  // test for a superior because an owner or manager has a text to read there too; for the other
  // kinds they get none.
  const text = (() => {
    if (kind === 'setor') {
      return isSuperior
        ? 'Dicatat diterima oleh Anda.'
        : 'Penerimanya manager atau owner yang memasukkan PIN. Kas keluar wajib disetujui PIN manager atau owner.';
    }
    if (isPurchase) {
      // Waits for the limit, because a missing one can't be treated as 0: that would leave out the
      // sentence about the PIN and show a rule that may not hold.
      if (limit === undefined) return null;
      const above = `Bila total belanja Anda hari ini melewati ${formatRupiah(limit)}, belanja berikutnya memerlukan PIN manager atau owner. `;
      // With a limit of 100,000 both sentences appear; with 0 only the last one does.
      return `${limit > 0 ? above : ''}Belanja tidak bisa diubah atau dibatalkan kasir.`;
    }
    if (isSuperior) return null;
    // Must stand before the test for money coming in, which would otherwise end a repayment in
    // that direction without a text.
    if (kind === 'kasbon_kembali') return 'Pengembalian kasbon wajib disetujui PIN manager atau owner.';
    if (direction === 'cash_in') return null;
    // Reached only for money going out, and only for someone who is neither owner nor manager.
    // Kinds that isTypedKind doesn't accept are also told to give a description.
    return isTypedKind(kind)
      ? 'Kas keluar wajib disetujui PIN manager atau owner.'
      : 'Kas keluar wajib diberi keterangan dan disetujui PIN manager atau owner.';
  })();
  return text && <p className={`text-label text-tinta-2 ${isPurchase ? '' : 'tegak:col-span-2'}`}>{text}</p>;
}
