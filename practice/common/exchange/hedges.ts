import { add } from '../../../base/core/common/decimal';
import { isFtMarket } from '../../../base/core/common/trade/markets';
import { isRecord, numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import {
  hedgeBasisSymbol,
  hedgeMode,
  hedgeRulesPriority,
  hedgeRulesStkUnit,
  hedgeStrategyStatus,
} from '../../../base/core/common/vocabulary/codes';
import { PBDicts as F } from '../../../base/core/common/vocabulary/pbdicts';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import type { Admission } from './admission';
import { dealOf } from './deals';
import type { InstrLine } from './rows';

// Shares and futures that are ordered as one: what the firm asks of both legs and of the terms that tie them together.

/** The terms as they are stored, or nothing when they can't be read. */
export function hedgeTermsOf(text: unknown): TradeRow | undefined {
  try {
    const terms: unknown = JSON.parse(textOf(text));
    return isRecord(terms) ? terms : undefined;
  } catch {
    return undefined;
  }
}

/** Why a hedge can't be taken, or ''. It is taken whole, or not at all. */
export function hedgeRefusal(
  { hedgeuuid, hedgeparams }: TradeRow,
  lines: readonly InstrLine[],
  admission: Admission,
): string {
  if (!textOf(hedgeuuid)) return '期现单缺少编号';
  const terms = hedgeTermsOf(hedgeparams);
  if (!terms) return '期现参数不正确';
  const futures = lines.filter(({ market }) => isFtMarket(market));
  const shares = lines.filter(({ market }) => !isFtMarket(market));
  if (!futures.length || !shares.length) return '期现单须同时包含现货与期货';
  for (const leg of [futures, shares]) {
    if (
      leg.some(({ projectid, bsflag }) => projectid !== leg[0]!.projectid || sideOf(bsflag) !== sideOf(leg[0]!.bsflag))
    ) {
      return '期现单每一腿只能有一个账户和一个方向';
    }
  }
  const isOpening = sideOf(shares[0]!.bsflag) === 'buy';
  const wanted = isOpening ? bsFlagConst.MCKC : bsFlagConst.MRPC;
  if (futures.some(({ bsflag }) => bsflag !== wanted)) return '现货与期货的方向不对冲';
  const unfit = termsRefusal(terms, { shares: shares.length, futures, isOpening });
  if (unfit) return unfit;
  const costs = new Map<number, number>();
  for (const line of lines) {
    const found = admission.examine(line);
    if (found.error !== undefined) return `${line.stkcode}：${found.error}`;
    const { account, security, deal, qty, price } = found;
    const cost = add(costs.get(line.projectid) ?? 0, account.costOf(deal, security, qty, price));
    costs.set(line.projectid, cost);
    if (cost > account.available) return '可用资金不足';
  }
  return '';
}

const sideOf = (bsflag: string) => dealOf(bsflag)?.side;
const among = (codes: object, value: unknown) => Object.values(codes).includes(value);

interface Legs {
  shares: number;
  futures: readonly InstrLine[];
  isOpening: boolean;
}

/** Each of the terms that would let the legs come apart is named. */
function termsRefusal(terms: TradeRow, { shares, futures, isOpening }: Legs): string {
  const { priority, stkUnit, monitor, status } = terms;
  const [stkQty, ftQty, ftOrderQty] = [terms['stkQty'], terms['ftQty'], terms['ftOrderQty']].map(numberOf) as [
    number,
    number,
    number,
  ];
  const wrong = (name: string) => `期现参数不正确：${name}`;
  if (Number(status ?? 0) !== hedgeStrategyStatus.invalid) return wrong('status');
  if (!among(hedgeRulesPriority, priority)) return wrong('priority');
  if (ftOrderQty !== futures[0]!.qty) return wrong('ftOrderQty');
  if (numberOf(terms['basketDetailQty']) !== shares) return wrong('basketDetailQty');
  if (numberOf(terms['ftDetailQty']) !== futures.length) return wrong('ftDetailQty');
  if (priority !== hedgeRulesPriority.Meanwhile) {
    const { basket, rate, money } = hedgeRulesStkUnit;
    // what goes second is told in the unit of what goes first
    const units = priority === hedgeRulesPriority.Stock ? [rate, money] : [rate, basket];
    if (!units.includes(stkUnit as never)) return wrong('stkUnit');
    if (!(stkQty > 0) || (stkUnit === rate && stkQty > 1)) return wrong('stkQty');
    if (!(ftQty > 0) || ftQty > ftOrderQty) return wrong('ftQty');
  }
  if (terms['isBasis'] && (!Number.isFinite(numberOf(terms['basis'])) || textOf(terms['basis']) === '')) {
    return wrong('basis');
  }
  if (terms['isBasis'] && !among(hedgeBasisSymbol, terms['symbol'])) return wrong('symbol');
  const mode = isOpening ? hedgeMode.LongShortOpen : hedgeMode.LongShortClose;
  const isTold = isRecord(monitor) && isRecord(monitor['stock']) && isRecord(monitor['futures']);
  return isTold && monitor[F.FN_EX_HEDGE_MONITOR_HEDGEMODE] === mode ? '' : wrong('monitor');
}

/** Why a hedge can't be told this, or ''. It goes on step by step, and what has ended stays so. */
export function hedgeChangeRefusal(before: unknown, after: unknown): string {
  const [known, told] = [hedgeTermsOf(before), hedgeTermsOf(after)];
  if (!known) return '不是期现指令';
  if (!told) return '期现参数不正确';
  const [from, to] = [Number(known['status'] ?? 0), Number(told['status'])];
  if (!(to in hedgeStrategyStatus)) return '期现参数不正确：status';
  if (from === hedgeStrategyStatus.end) return '期现单已结束';
  return to < from ? '期现单状态不能回退' : '';
}
