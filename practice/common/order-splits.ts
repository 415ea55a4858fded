import { sub } from '../../base/core/common/decimal';
import { numberOf, type TradeRow, textOf } from '../../base/core/common/trade/row';
import { stkType_const as kind, marketType } from '../../base/core/common/vocabulary/codes';
import type { Random } from './random';
import type { Security } from './securities';

// Users have their large orders split before these go to the exchange, for each kind of security as they have set it.

const funds = new Set<string>([kind.etf, kind.zqetf, kind.hjetf, kind.lof, kind.reits]);

function boardOf({ market, code, stktype }: Security): string {
  if (stktype === kind.zyhg) return 'Repo';
  if (funds.has(stktype)) return 'Fund';
  if (stktype !== kind.gp) return /^[128C]$/.test(stktype) ? 'Bond' : '';
  if (market === marketType.sh) return code.startsWith('68') ? 'StockKCB' : 'StockZB';
  return market === marketType.sz ? (code.startsWith('30') ? 'StockCYB' : 'StockZB') : '';
}

/** The quantities of the orders that one becomes. `set`: what the user has saved, a row for each value. */
export function splitOrder(security: Security, qty: number, set: readonly TradeRow[], random: Random): number[] {
  const board = boardOf(security);
  const own = set.filter(({ subfuncname }) => subfuncname === board);
  const of = (name: string) => textOf(own.find(({ paramname }) => paramname === name)?.['paramvalue']);
  if (of('isopen') !== '1' || qty <= numberOf(of('baseqty'))) return [qty];
  const [least, most] = [numberOf(of('minqty')), numberOf(of('maxqty'))];
  const next = () =>
    of('splitmode') === '1' ? numberOf(of('fixqty')) : least + Math.floor((random() * (most - least)) / 100) * 100;
  const parts: number[] = [];
  for (let left = qty; left > 0; left = sub(left, parts.at(-1)!)) parts.push(Math.min(left, next()));
  return parts;
}
