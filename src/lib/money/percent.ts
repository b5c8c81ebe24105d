import { formatQty } from './quantity';

/** With a comma, as all other numbers. */
export const formatPercent = (value: number) => `${formatQty(value)}%`;
