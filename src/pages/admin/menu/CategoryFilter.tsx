import { useQuery } from '@tanstack/react-query';
import { memo } from 'react';
import { SelectField } from '@/components/ui/SelectField';
import { allCategoriesQuery } from '@/services/menu/menu.queries';

/** Narrows a list of products; empty for all of them. A letter typed beside it doesn't draw it anew. */
export const CategoryFilter = memo(function CategoryFilter({
  value,
  onChange,
}: {
  value: string;
  onChange: (categoryId: string) => void;
}) {
  const { data: categories = [] } = useQuery(allCategoriesQuery);
  return (
    <SelectField
      className="w-[10.4em] tegak:w-60"
      label="Kategori"
      hideLabel
      options={[
        { value: '', label: 'Semua Kategori' },
        ...categories.map(({ id, name }) => ({ value: id, label: name })),
      ]}
      value={value}
      onChange={onChange}
    />
  );
});
