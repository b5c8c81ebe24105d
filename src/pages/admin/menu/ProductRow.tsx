import { IconButton } from '@/components/ui/IconButton';
import { StateTag } from '@/components/ui/StateTag';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import { TrashSign } from '@/components/ui/TrashSign';
import type { MenuItemRow } from '@/services/menu/menu.service';
import { MenuItemTitle } from './MenuItemTitle';

/** Drawn by the hundred while the list scrolls, so everything that isn't seen lives in the list. */
export function ProductRow({
  item,
  mayDelete,
  onOpen,
  onToggle,
  onDelete,
}: {
  item: MenuItemRow;
  mayDelete: boolean;
  onOpen: (product: { produk: string }) => void;
  onToggle: (item: MenuItemRow, available: boolean) => void;
  onDelete: (item: MenuItemRow) => void;
}) {
  const isAvailable = item.is_available === 1;
  return (
    <div className="flex h-full items-center gap-2 pr-3">
      <button
        type="button"
        onClick={() => onOpen({ produk: item.id })}
        className="flex h-full min-w-0 flex-1 items-center gap-3 pl-4 text-left active:bg-baki"
      >
        <span className="sr-only">Edit</span>
        <MenuItemTitle
          item={item}
          tag={
            !isAvailable && (
              <span className="contents tegak:hidden">
                <StateTag state="awas">Habis</StateTag>
              </span>
            )
          }
        />
      </button>
      <span
        className={`text-label max-tegak:hidden ${isAvailable ? 'text-tinta-2' : 'font-tebal text-awas'}`}
      >
        {isAvailable ? 'Tersedia' : 'Habis'}
      </span>
      <ToggleSwitch
        label={`${item.name} tersedia`}
        hideLabel
        checked={isAvailable}
        onChange={(available) => onToggle(item, available)}
      />
      {mayDelete && (
        <IconButton
          label={`Hapus ${item.name}`}
          icon={<TrashSign />}
          className="max-tegak:hidden"
          onClick={() => onDelete(item)}
        />
      )}
    </div>
  );
}
