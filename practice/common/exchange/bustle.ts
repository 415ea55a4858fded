import type { Clock } from '../../../base/core/common/clock';
import type { Disposable } from '../../../base/core/common/lifecycle';
import { marketType, PriceMode } from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import type { Random } from '../random';
import type { Exchange } from './exchange';

const STEP_MS = 20;
const crowd = { uid: 100_000, name: '仿真用户' };

/** Other people trade too: about so many instructions a second, and every tenth order is cancelled. */
export function bustle(
  exchange: Exchange,
  { clock, random, projects, perSecond }: { clock: Clock; random: Random; projects: number[]; perSecond: number },
): Disposable {
  let due = 0;
  return clock.every(STEP_MS, () => {
    for (due += (perSecond * STEP_MS) / 1000; due >= 1; due--) {
      buy(exchange, [projects[Math.floor(random() * projects.length)]!], [Math.floor(random() * 100)]);
      const last = exchange.orders.size;
      if (last % 10 === 0) exchange.cancelOrder(last);
    }
  });
}

/** A day on which so many orders were placed before anybody logs in, by all accounts that may. */
export function fillDay(exchange: Exchange, orders: number): void {
  const projects = [...exchange.accounts.keys()];
  // each account is valued once for so many
  const atOnce = Math.min(20, Math.ceil(orders / projects.length));
  for (let turn = 0; exchange.orders.size < orders; turn += atOnce) {
    const shares = Array.from({ length: atOnce }, (_, index) => (turn + index) % 101);
    buy(exchange, projects, shares);
  }
}

function buy(exchange: Exchange, projects: readonly number[], shares: readonly number[]): void {
  const how = { pricemode: PriceMode.MARKET_PRICE, bsflag: bsFlagConst.ZQMR, price: 0, qty: 100, amount: 0 };
  const lines = projects.flatMap((projectid) =>
    shares.map((share) => ({ projectid, market: marketType.sh, stkcode: String(600_000 + share), ...how, more: {} })),
  );
  exchange.place(lines, crowd);
}
