import { create } from 'zustand';
import type { AlertType } from '@/reports/alerts';

export type DismissedAlert = AlertType | 'low-stock-warning';

/** What somebody has read on the dashboard and put aside, until the app starts again. */
export const useDismissedAlerts = create<{
  dismissed: ReadonlySet<DismissedAlert>;
  dismiss: (alert: DismissedAlert) => void;
}>((set) => ({
  dismissed: new Set(),
  dismiss: (alert) => set(({ dismissed }) => ({ dismissed: new Set([...dismissed, alert]) })),
}));
