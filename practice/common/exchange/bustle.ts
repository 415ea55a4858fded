import type { Clock } from '../../../base/core/common/clock';
import type { Disposable } from '../../../base/core/common/lifecycle';
import { marketType, PriceMode } from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import type { Random } from '../random';
import type { Exchange } from './exchange';

const STEP_MS = 20;

/** Other people trade too: about so many instructions a second, and every tenth order is cancelled. */
export function bustle(
  exchange: Exchange,
  { clock, random, projects, perSecond }: { clock: Clock; random: Random; projects: number[]; perSecond: number },
): Disposable {
  const crowd = { uid: 100_000, name: '仿真用户' };
  let due = 0;
  return clock.every(STEP_MS, () => {
    for (due += (perSecond * STEP_MS) / 1000; due >= 1; due--) {
      const projectid = projects[Math.floor(random() * projects.length)]!;
      const stkcode = String(600_000 + Math.floor(random() * 100));
      const common = { projectid, market: marketType.sh, stkcode, pricemode: PriceMode.MARKET_PRICE };
      const line = { ...common, bsflag: bsFlagConst.ZQMR, price: 0, qty: 100, amount: 0, more: {} };
      exchange.place([line], crowd);
      const last = exchange.orders.size;
      if (last % 10 === 0) exchange.cancelOrder(last);
    }
  });
}
