/*
 * Draws one outlet as a list item, with its address, its count of stocked materials and the
 * controls to enter it or switch it on and off. It keeps no state and calls no service: flags come
 * in from the caller, and onEnter and onToggle hand the action back.
 */
import { Button } from '@/components/ui/Button';
import { StateTag } from '@/components/ui/StateTag';
import { ToggleSwitch } from '@/components/ui/ToggleSwitch';
import type { OutletRow as Outlet } from '@/services/settings/outlets.service';

/**
 * The enter button shows only on an active outlet that isn't the current one and that this tablet
 * may use. The switch is on every row, but stays locked on the main outlet.
 */
export function OutletRow({
  outlet: { name, address, material_count: materials, is_active },
  isMain,
  isCurrent,
  isOpenToTablet,
  entering,
  disabled,
  onEnter,
  onToggle,
}: {
  outlet: Outlet;
  isMain: boolean;
  isCurrent: boolean;
  /** The central server may hold the tablet to another one. */
  isOpenToTablet: boolean;
  /**
   * Gives the enter button its busy text. It is separate from disabled so that other rows can be
   * locked without showing it.
   */
  entering: boolean;
  disabled: boolean;
  onEnter: () => void;
  onToggle: (active: boolean) => void;
}) {
  // Any value but 1 counts as off, which strikes the name through and hides the enter button.
  const isActive = is_active === 1;
  return (
    <li className="grid min-h-18 grid-cols-[minmax(0,1fr)_auto] items-center gap-x-4 gap-y-2 px-4 py-3 not-first:border-t not-first:border-garis tegak:grid-cols-[minmax(0,1fr)_auto_auto]">
      <div>
        <p className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <span className={`font-tegas wrap-anywhere ${isActive ? '' : 'text-tinta-2 line-through'}`}>
            {name}
          </span>
          {isMain && (
            <StateTag state="batal" sign={false}>
              Utama
            </StateTag>
          )}
          {isCurrent && <StateTag state="pilih">Sedang dipakai</StateTag>}
        </p>
        <p className="text-label text-tinta-2">
          {address || 'Tanpa alamat'} · {materials} bahan berstok
        </p>
      </div>
      {!isCurrent && isActive && isOpenToTablet && (
        <Button
          size="sedang"
          className="max-tegak:order-last max-tegak:col-span-full"
          disabled={disabled}
          busy={entering && 'Pindah...'}
          onClick={onEnter}
        >
          Pakai outlet ini
        </Button>
      )}
      <span className="flex items-center gap-2 text-label text-tinta-2 tegak:col-start-3">
        <span aria-hidden className="max-tegak:hidden">
          Aktif
        </span>
        <ToggleSwitch
          label={`${name} aktif`}
          hideLabel
          checked={isActive}
          disabled={disabled || isMain}
          onChange={onToggle}
        />
      </span>
    </li>
  );
}
