import type { TradeRow } from '@ob/trade';
import { confirm } from '@ob/ui';
import { tradeCacheStore } from '../../data/page/trade-data';
import { placedBefore } from '../common/placed-before';

/** Whether rows go out although the day has instructions like them. */
export async function mayGoAgain(rows: readonly TradeRow[]): Promise<boolean> {
  const known = placedBefore(tradeCacheStore.placedInstrs(), rows);
  const message = `其中${known.length}行与今日已有的指令相同（账户、证券、方向和数量），可能已经下达过。是否仍要继续？`;
  return !known.length || confirm({ title: '重复提示', message });
}
