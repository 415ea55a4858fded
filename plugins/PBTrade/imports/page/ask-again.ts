import { askAgain, systemClock, type TradeRow } from '@ob/trade';
import { confirm } from '@ob/ui';
import { recordsNote } from '../../data/page/records-note';
import { tradeCacheStore } from '../../data/page/trade-data';
import { doubtAbout } from '../common/placed-before';

/**
 * Why rows don't go out that the day has already, or may have: who comes back at once knows no records yet. '' when they go,
 * which the user is asked about.
 */
export async function heldAsPlaced(rows: readonly TradeRow[]): Promise<string> {
  const note = recordsNote(rows.map(({ projectid }) => projectid));
  const { known, ...doubt } = doubtAbout(() => tradeCacheStore.placedInstrs(), rows, note);
  const cameSince = await askAgain(doubt, (message) => confirm({ title: '重复提示', message }), systemClock);
  if (!cameSince) return known ? PLACED : '已取消';
  return cameSince(rows).length ? PLACED : '';
}

const PLACED = '今日已有相同的指令';
