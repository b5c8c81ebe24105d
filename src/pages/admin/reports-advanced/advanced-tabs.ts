/*
 * Sets out the advanced report tabs as data: an entry ties an id and a label to the component that
 * draws the tab and to the permission flag it goes with.
 */
import type { ComponentType } from 'react';
import type { PermissionFlag } from '@/lib/people/hak-akses';
import type { AnalysisProps } from './Analysis';
import { ChannelTab } from './ChannelTab';
import { DiskonTab } from './DiskonTab';
import { HppHistorisTab } from './HppHistorisTab';
import { PeriodikTab } from './PeriodikTab';
import { ReturTab } from './ReturTab';

/**
 * A new tab needs its id here and an entry in the list below; the compiler rejects an entry with
 * an unknown id, but doesn't notice an id without an entry.
 */
export type AdvancedTab = 'diskon' | 'periodik' | 'channel' | 'retur' | 'hpp';

interface ListedTab {
  id: AdvancedTab;
  label: string;
  /**
   * Only hpp carries can_view_profit_report; the other four go with can_view_sales_report.
   */
  permission: PermissionFlag;
  /**
   * The shared props type lets whoever renders the list draw any entry the same way.
   */
  Content: ComponentType<AnalysisProps>;
}

/** In the order in which they stand. */
export const ADVANCED_REPORT_TABS: readonly ListedTab[] = [
  { id: 'diskon', label: 'Diskon', permission: 'can_view_sales_report', Content: DiskonTab },
  { id: 'periodik', label: 'Periodik', permission: 'can_view_sales_report', Content: PeriodikTab },
  { id: 'channel', label: 'Channel & Jam', permission: 'can_view_sales_report', Content: ChannelTab },
  { id: 'retur', label: 'Retur/Void', permission: 'can_view_sales_report', Content: ReturTab },
  { id: 'hpp', label: 'HPP Historis', permission: 'can_view_profit_report', Content: HppHistorisTab },
];
