import type { CachedQuote } from '@ob/trade';
import {
  type Account,
  bsFlagConst,
  PBDicts as F,
  isBondStkType,
  isFundStkType,
  isGpStkType,
  isSuspended,
  marketType,
  numberOf,
  PriceMode,
  replaceflagConst,
  right_type_val,
  type TradeRow,
  textOf,
  uderlying,
} from '@ob/trade';
import { isBaseKnown } from '../../rules/common/basket-money';
import { amountOf, flagOf, sideOf } from '../../rules/common/basket-quantities';
import { creditListsRemark } from '../../rules/common/order-remarks';
import { type BasketValues, isTransfer, rightTypeOf } from './basket-choice';

// Which rows of a basket go out. What the user excludes he may tick again by hand; what can't be ordered stays out.

/** The switches, under the names by which they are stored. */
export interface PreviewFilter {
  /** Hides what is suspended. */
  readonly filterStopCheckBox: boolean;
  readonly excludeDailyLimit: boolean;
  readonly excludeDownLimit: boolean;
  readonly excludMustCashReplace: boolean;
  /** On margin alone: what can't be financed or lent is left out, or bought with the account's own money. */
  readonly excludeTarget: boolean;
  readonly uncltrlInputCheckBox: boolean;
}

export const noFilter: PreviewFilter = {
  ...{ filterStopCheckBox: false, excludeDailyLimit: false, excludeDownLimit: false },
  ...{ excludMustCashReplace: false, excludeTarget: false, uncltrlInputCheckBox: false },
};

export interface Judged {
  readonly row: TradeRow;
  readonly stktype: string;
  readonly asset: Account;
  readonly quote: CachedQuote | undefined;
  /** Available of it for a sale. */
  readonly available: number;
  /** The firm keeps some of it for this account alone to borrow. */
  readonly isReserved?: boolean;
}

const { RZMR, RQMC, ZXRQMC } = bsFlagConst;
const { BanCashRepl, AllowCashRepl } = replaceflagConst;
/** How a fund is bought from its issuer, and given back. */
const CASH = '1';
const borrowed = new Set<string>([RQMC, ZXRQMC]);

/** At a limit of the day: 1 the upper one, -1 the lower one. */
export function limitOf(quote: CachedQuote | undefined): -1 | 0 | 1 {
  const last = numberOf(quote?.lastprice) || 0;
  if (!(last > 0)) return 0;
  if (last === numberOf(quote?.maxdownvalue)) return -1;
  return last === numberOf(quote?.maxrisevalue) ? 1 : 0;
}

/** Credit accounts: what may be financed, and what lent. */
export function isTarget(
  { row, asset }: Pick<Judged, 'row' | 'asset'>,
  of: 'creditfundctrl' | 'creditstkctrl',
): boolean {
  const target = asset.getTargetStock?.(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]));
  return textOf(target?.[of]) === uderlying.yes;
}

/** In their order: the first that says something is told. */
const exclusions: readonly (readonly [keyof PreviewFilter, (judged: Judged) => string])[] = [
  ['excludeDailyLimit', ({ quote }) => (limitOf(quote) === 1 ? '剔除涨停证券' : '')],
  ['excludeDownLimit', ({ quote }) => (limitOf(quote) === -1 ? '剔除跌停证券' : '')],
  [
    'excludeTarget',
    (judged) => {
      const flag = flagOf(judged.row);
      if (flag === RZMR && !isTarget(judged, 'creditfundctrl')) return '剔除非融资标的';
      return flag === RQMC && !isTarget(judged, 'creditstkctrl') ? '剔除非融券标的' : '';
    },
  ],
  [
    'excludMustCashReplace',
    ({ row }) => {
      const flag = textOf(row['replaceflag']);
      const isMoney = flag !== '' && flag !== BanCashRepl && flag !== AllowCashRepl;
      // Shenzhen's funds that are paid in money alone have no shares of other exchanges to give
      const isAway = textOf(row['ETFChaneltype']) === CASH && row['ETFMarket'] === marketType.sz;
      return isMoney || (isAway && row[F.FN_MARKET] !== marketType.sz) ? '剔除必须现金替代' : '';
    },
  ],
];

/** Why the user's own switches leave a row out, or ''. */
export function exclusionOf(filter: PreviewFilter, judged: Judged): string {
  for (const [name, messageOf] of exclusions) {
    const message = filter[name] && messageOf(judged);
    if (message) return message;
  }
  return '';
}

/** Why nothing of a row can go out, whoever ticks it, or ''. `isTyped`: the user has set its price. */
export function faultOf(judged: Judged, isTyped: boolean): string {
  const { row, stktype, quote, available } = judged;
  const market = textOf(row[F.FN_MARKET]);
  const isHome = market === marketType.sh || market === marketType.sz || market === marketType.NT;
  const isTradeable = isFundStkType(stktype) || isBondStkType(stktype) || (isGpStkType(stktype) && isHome);
  if (!isTradeable) return '篮子指令不支持此证券类型';
  if (isSuspended(quote)) return '停牌，不下单';
  const barred = creditFault(judged);
  if (barred) return barred;
  const isMarket = textOf(row[F.FN_PRICEMODE]) === PriceMode.MARKET_PRICE;
  if (isMarket && isBondStkType(stktype)) return '债券没有市价委托，请改用限价或跟盘价';
  if (!(amountOf(row, F.FN_INSTRPRICE) > 0)) return '尚无行情，没有价格可下单';
  if (!isTyped && (!quote || quote.isOld)) return '行情中断，价格可能已过期';
  if (amountOf(row, F.FN_INSTRQTY) > 0) return '';
  if (row['soon']) return textOf(row['soon']);
  const isSale = sideOf(row) === 'Sale' && !borrowed.has(flagOf(row));
  if (isSale && !available) return '持仓可卖出数量为0，请确认核实';
  return isSale ? '指令下单数量为0，请确认核实' : '指令数量为0，请确认核实';
}

/**
 * A rebalancing sells what it doesn't aim at, so nothing known must not be taken for nothing wanted. `row`: at the price that
 * its aim was reckoned with.
 */
export function aimFault(values: BasketValues, row: TradeRow, fund: TradeRow | undefined): string {
  const kind = rightTypeOf(values.stock);
  if (!isTransfer(values) || kind === right_type_val.QUANTITY_MODE) return '';
  const isKnown = kind !== right_type_val.RIGHT_MODE || isBaseKnown(values.opType, values.numType, fund);
  if (!isKnown) return '账户资金未知，无法计算调仓目标';
  const hasAim = row[F.FN_EX_TRANSFER_ADD_INSTR] || amountOf(row, F.FN_INSTRPRICE) > 0;
  return hasAim ? '' : '尚无行情，无法计算调仓目标';
}

/** What a credit account can't finance, borrow, or count as collateral. */
function creditFault(judged: Judged): string {
  const { row, asset } = judged;
  const flag = flagOf(row);
  const unlisted = (text: string) => creditListsRemark(asset) || text;
  if (flag === RZMR && !isTarget(judged, 'creditfundctrl')) return unlisted('非融资标的，不能融资买入');
  if (flag === RQMC && !isTarget(judged, 'creditstkctrl')) return unlisted('非融券标的，不能融券卖出');
  if (flag === ZXRQMC && !judged.isReserved) return '请输入有效专项头寸代码';
  if (!asset.isCreditAsset() || flag === RZMR || sideOf(row) === 'Sale') return '';
  const isCollateral = asset.getCollateral?.(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])) !== undefined;
  return isCollateral ? '' : unlisted('该证券不属于担保证券范围');
}
