/*
 * Judges one hedge by its rows, its orders, its status and what its users were told, and returns a
 * line for each rule it breaks. It first works out which fraction of either leg is matched, then
 * tests the conditions against that; several of them are excused by certain words in the texts, so
 * callers must hand those over in full.
 */
import { instr_status_const, isFtMarket, type TradeRow } from '@ob/trade';
import type { InstrRow, OrderRow } from '../../../../practice/common/exchange/rows';

export const [HEDGE_STARTED, HEDGE_ENDED] = [3, 5];
const { valid } = instr_status_const;

interface HedgeStory {
  readonly name: string;
  /** What the firm has of it. */
  readonly rows: readonly InstrRow[];
  readonly orders: readonly OrderRow[];
  readonly status: number;
  /** All that its users have been told of it. */
  readonly texts: string;
  /** A window carries it out. */
  readonly isLookedAfter: boolean;
  readonly isRefused: boolean;
  /** Somebody has ordered a part of it himself. */
  readonly isByHand: boolean;
  /** More was ordered than there was left. */
  readonly isTwice: boolean;
}

/** What is wrong with a hedge at the end of a day. */
export function faultsOfHedge(story: HedgeStory, tell: (text: string) => void): string[] {
  const { name, rows, orders, status, texts, isLookedAfter, isByHand } = story;
  // Also keeps rows[0] below from being undefined.
  if (!rows.length) return [];
  const open = orders.filter(({ orderqty, matchqty, cancelqty }) => orderqty > matchqty + cancelqty);
  const sumOf = (isShare: boolean, field: 'instrqty' | 'matchqty') =>
    rows.filter(({ market }) => isFtMarket(market) !== isShare).reduce((all, row) => all + Number(row[field]), 0);
  // 600 matched of 1000 shares give 0.6. A leg without rows gives 0 / 0, which is NaN, and the
  // comparisons below are then false.
  const [shares, futures] = [true, false].map((one) => sumOf(one, 'matchqty') / sumOf(one, 'instrqty')) as [
    number,
    number,
  ];
  const lots = sumOf(false, 'instrqty');
  tell(`${name}: status ${status}, ${shares} of its shares, ${futures} of its futures, ${open.length} orders open`);
  const isUneven = Math.abs(shares - futures) > 0.34;
  // One order for each row is enough here, whatever its quantity and whether it was matched or
  // not.
  const isWhole = rows.every((row) => orders.some(({ instrkid }) => instrkid === row.kid));
  const isAwaited = rows.some(({ confirmstatus }) => confirmstatus === 'N');
  // Read from the first row alone, so the rows of a hedge are taken to share their terms.
  const { priority, stkQty, ftQty } = JSON.parse(String(rows[0]!.hedgeparams)) as TradeRow & {
    stkQty: number;
    ftQty: number;
  };
  // so much of the second leg for each step of the first one
  const steps = {
    '0': Math.floor(shares / stkQty) * (ftQty / lots),
    '1': Math.floor((futures * lots) / ftQty) * stkQty,
  };
  const isOver = rows.every((row) => row.instrstkstatus !== valid || row.confirmstatus === 'R');
  // With priority '0', stkQty 0.25, ftQty 1 and 4 lots, 0.6 of the shares make two full steps,
  // which call for 0.5 of the futures. The limit is the larger of 0.5 and 0.6, plus 0.17, so 3
  // lots (0.75) pass and 4 lots (1) are a fault.
  const faults = {
    'is there, and was told as refused': story.isRefused,
    'has more futures than its shares call for':
      priority === '0' && !isByHand && futures > Math.max(steps[0], shares) + 0.17,
    'has more shares than its futures call for':
      priority === '1' && !isByHand && shares > Math.max(steps[1], futures) + 0.17,
    'was ordered twice': story.isTwice,
    'ended with one leg, and nobody was told':
      status === HEDGE_ENDED && isUneven && !open.length && !/未成交|剩余/.test(texts),
    'ended before all was ordered, with orders in the market':
      status === HEDGE_ENDED && open.length > 0 && !isWhole && !isByHand && !/已下达的委托不撤单/.test(texts),
    'goes on with one leg, nothing in the market, and nobody was told':
      status < HEDGE_ENDED && isUneven && !open.length && !/剩余|尚未|结果未知/.test(texts),
    'goes on, and nobody looks after it':
      status < HEDGE_ENDED && !isAwaited && !isOver && !isWhole && !isLookedAfter && !/剩余|被后台拒绝/.test(texts),
    'goes on after its end was told':
      status < HEDGE_ENDED && !isWhole && /正在通知后台终止/.test(texts) && !/被后台拒绝|未能终止/.test(texts),
  };
  return Object.entries(faults).flatMap(([fault, isSo]) => (isSo ? `${name}: ${fault}` : []));
}
