import { BadgePercent } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { StateTag } from '@/components/ui/StateTag';
import { formatRupiah } from '@/lib/money/money';
import { SHORT_HEIGHT } from '@/lib/shell/counter-layout';
import { freePercent } from '@/services/customers/units-given';
import type { Promotion } from '@/services/customers/promo-period';
import { HEADER_CONTROL } from './HeaderSelect';
import { PromotionSign } from './MenuItemCard';
import { badgeOf } from './promotion-badges';

const SHOWN_MS = 6000;

/** Tells of promotions on the whole order: by itself when they change, later at the button's touch. */
export function usePromotionStrip(running: readonly Promotion[]) {
  const announced = running.filter(isOrderWide);
  const count = announced.length;
  const [knownCount, setKnownCount] = useState(0);
  const [isShown, setShown] = useState(false);
  if (count !== knownCount) {
    setKnownCount(count);
    setShown(count > 0 && window.innerHeight >= SHORT_HEIGHT);
  }
  useEffect(() => {
    const timer = setTimeout(() => setShown(false), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [count]);
  // The same until it looks different: the menu below it needn't be drawn with it.
  const promoButton = useMemo(
    () =>
      count > 0 && (
        <button
          type="button"
          aria-label={`${count} promo aktif`}
          aria-expanded={isShown}
          onClick={() => setShown(!isShown)}
          className={HEADER_CONTROL}
        >
          <BadgePercent aria-hidden />
          {count}
        </button>
      ),
    [count, isShown],
  );
  return {
    promoButton,
    promoStrip: isShown && <PromotionStrip promotions={announced} />,
  };
}

function PromotionStrip({ promotions }: { promotions: readonly Promotion[] }) {
  return (
    <section
      aria-label="Promo Aktif"
      className="flex h-10 shrink-0 items-center gap-3 border-t border-garis bg-kertas px-3 tegak:px-4 group-data-mengetik/kasir:hidden"
    >
      <h2 className="shrink-0 text-label font-tebal">Promo Aktif</h2>
      <ul className="tanpa-gulir flex gap-2 overflow-x-auto">
        {promotions.map((promotion) => (
          <li key={promotion.id} className="flex shrink-0 items-center gap-1">
            {/* Here a newcomer learns what the short sign on the cards means. */}
            {promotion.type === 'buy_x_get_y' && <PromotionSign badge={badgeOf(promotion)!} />}
            <StateTag state="baik" sign={false} large>
              {promotion.name} · {promotionLabel(promotion)}
            </StateTag>
          </li>
        ))}
      </ul>
    </section>
  );
}

function isOrderWide({ type, item_id, category_id }: Promotion): boolean {
  if (type === 'discount_order' || type === 'buy_x_get_y') return true;
  return (type === 'discount_item' || type === 'time_promo') && !item_id && !category_id;
}

function promotionLabel(promotion: Promotion): string {
  const { type, value_type, value, buy_qty, get_qty } = promotion;
  if (type === 'buy_x_get_y') {
    const percent = freePercent(promotion);
    return `Beli ${buy_qty}→${get_qty} ${percent === 100 ? 'Gratis' : `-${percent}%`}`;
  }
  const worth = value_type === 'percent' ? `-${value}%` : formatRupiah(value);
  return type === 'discount_order' ? `Diskon Order ${worth}` : `${worth} (semua item)`;
}
