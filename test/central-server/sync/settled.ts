import type { Row } from './records';

const SETTLED: readonly unknown[] = ['paid', 'void', 'voided', 'refunded'];

export const isSettled = (order: Row) => SETTLED.includes(order.status);
