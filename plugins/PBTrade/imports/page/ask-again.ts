import { vaildNextFlow } from '@ob/renderer';
import { ALL_BSFLAG, ALL_MARKET, type Doubt, systemClock, type TradeRow } from '@ob/trade';
import { confirm } from '@ob/ui';
import { NEXT_DAY } from '../../confirm-popups/common/send-order';
import { orderHost } from '../../confirm-popups/page/send-order';
import { recordsNote } from '../../data/page/records-note';
import { tradeCacheStore } from '../../data/page/trade-data';
import { heldAsPlaced as held, type Placed, type PlacedHost } from '../common/placed-before';

const host: PlacedHost = {
  ...{ clock: systemClock, instrs: () => tradeCacheStore.placedInstrs(), note: recordsNote },
  confirm: (message) => confirm({ title: '重复提示', message }),
};

export const heldAsPlaced = (rows: readonly TradeRow[], other?: Doubt<TradeRow>): Promise<Placed> =>
  held(host, rows, other);

/** Why a sheet can't go out any more, or '': what is asked about it may stand there overnight, and its rows were checked for that day. */
export function sinceToday(): () => string {
  const begun = orderHost.day?.();
  return () => (orderHost.day?.() === begun ? '' : NEXT_DAY);
}

/** Whether all may go to whom they would go next. The user has been told why not. */
export function mayGoOn(rows: readonly TradeRow[]): Promise<boolean> {
  // a basket has no flag and market of its own
  const sent = rows.map(({ projectid, bsflag, market, group_no }) =>
    group_no ? { projectid, bsflag: ALL_BSFLAG, market: ALL_MARKET } : { projectid, bsflag, market },
  );
  const each = (field: 'bsflag' | 'market') => [...new Set(sent.map((row) => row[field]))];
  return vaildNextFlow(sent, each('bsflag'), each('market'));
}
