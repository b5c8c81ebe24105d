/*
 * Lets a product's category be chosen from a select, or created on the spot through a small form
 * below it. The `typed` state decides the mode: null shows the select alone, while a string, even
 * an empty one, opens the form. Both ways end in the same `onChange`, so the caller gets a
 * category id without knowing whether it is new. The product itself isn't saved here.
 */
import { useQuery } from '@tanstack/react-query';
import { X } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { ResultLine } from '@/components/ui/ResultLine';
import { SelectField } from '@/components/ui/SelectField';
import { TextField } from '@/components/ui/TextField';
import { useSave } from '@/components/use-save';
import { CATEGORY_NAME_MAX, findOrCreateCategory } from '@/services/menu/categories';
import { allCategoriesQuery } from '@/services/menu/menu.queries';

/**
 * Stands in the select for "make a new one". It is filtered out before `onChange`, so the caller
 * never receives it as an id.
 */
const NEW = 'baru';

/** The category of a product; one that is missing is made on the way. */
export function CategoryPicker({
  value,
  userId,
  onChange,
}: {
  value: string;
  userId: string | null;
  onChange: (categoryId: string) => void;
}) {
  const { data: categories = [] } = useQuery(allCategoriesQuery);
  const [typed, setTyped] = useState<string | null>(null);
  const creating = useSave(
    async () => {
      // `userId` may be null in the props, but a category is only looked up or made with a real
      // one.
      if (!userId) throw new Error('Masuk dulu dengan akun Anda, lalu coba lagi.');
      return findOrCreateCategory(typed ?? '', userId);
    },
    {
      fallback: 'Kategori belum tersimpan. Coba lagi.',
      // Runs for a found category as well as for a new one. Setting `typed` to null turns the
      // select back to `value`, which shows the new category once the caller has stored the id.
      onDone: ({ category }) => {
        onChange(category.id);
        setTyped(null);
      },
    },
  );
  // One that was switched off stays the product's own until another is chosen.
  const listed = categories.filter(({ id, is_active }) => is_active === 1 || id === value);
  const done = creating.result;
  return (
    <div className="flex flex-col gap-2">
      <SelectField
        label="Kategori"
        options={[
          { value: '', label: 'Tanpa Kategori' },
          ...listed.map(({ id, name, is_active }) => ({
            value: id,
            label: is_active === 1 ? name : `${name} (nonaktif)`,
          })),
          { value: NEW, label: '+ Kategori baru' },
        ]}
        value={typed === null ? value : NEW}
        onChange={(chosen) => {
          creating.forget();
          // Choosing the new entry leaves the caller's value alone, so after "Batal" the select
          // shows the earlier category again.
          setTyped(chosen === NEW ? '' : null);
          if (chosen !== NEW) onChange(chosen);
        }}
      />
      {typed !== null && (
        <form
          noValidate
          className="flex items-end gap-2"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and reload the page, losing
            // what was typed.
            event.preventDefault();
            creating.save();
          }}
        >
          <TextField
            className="flex-1"
            label="Nama kategori baru"
            autoFocus
            autoComplete="off"
            maxLength={CATEGORY_NAME_MAX}
            placeholder="Contoh: Minuman Dingin"
            value={typed}
            onChange={setTyped}
            after={<IconButton label="Batal" icon={<X />} className="-mr-3" onClick={() => setTyped(null)} />}
          />
          <Button size="sedang" type="submit" busy={creating.busy && 'Membuat…'} disabled={!typed.trim()}>
            Buat
          </Button>
        </form>
      )}
      <ResultLine
        error={creating.error}
        success={
          done &&
          (done.isNew
            ? `Kategori ${done.category.name} dibuat dan dipilih. Simpan produk seperti biasa.`
            : `Kategori ${done.category.name} sudah ada, langsung dipilih.`)
        }
      />
    </div>
  );
}
