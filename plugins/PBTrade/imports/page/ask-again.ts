import { askReader, systemClock, type TradeRow } from '@ob/trade';
import { confirm } from '@ob/ui';
import { recordsNote } from '../../data/page/records-note';
import { tradeCacheStore } from '../../data/page/trade-data';
import { placedBefore } from '../common/placed-before';

/**
 * Why rows don't go out that the day has already, or may have: who comes back at once knows no records yet. '' when they go,
 * which the user is asked about.
 */
export async function heldAsPlaced(rows: readonly TradeRow[]): Promise<string> {
  const known = placedBefore(tradeCacheStore.placedInstrs(), rows);
  const note = recordsNote();
  if (!known.length && !note) return '';
  const doubts = [
    known.length && `其中${known.length}行与今日已有的指令相同（账户、证券、方向和数量），可能已经下达过。`,
    note && `${note}，无法核对全部${rows.length}行是否已经下达过。`,
  ];
  const message = `${doubts.filter(Boolean).join('')}是否仍要继续？`;
  if (await askReader(() => confirm({ title: '重复提示', message }), systemClock)) return '';
  return known.length ? '今日已有相同的指令' : '已取消';
}
