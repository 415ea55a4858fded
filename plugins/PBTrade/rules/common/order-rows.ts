import {
  type Account,
  bsFlagConst,
  PBDicts as F,
  isBlankValue,
  isBondStkType,
  marketType,
  numberOf,
  numTypeConst,
  opTypeConst,
  PriceMode,
  PriceType,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { lackingNames } from '../../data/common/missing-records';
import { heldQty } from './holdings';
import type { OrderForm, OrderInput, OrderRow, RulesCache } from './order-form';
import { orderMoney } from './order-money';
import { numbersOf, valuedForm, type Wanted, wantedOf } from './order-quantities';
import { overQuantityRemark, unitOf, unknownLimit } from './order-remarks';
import { isSelling, type Side } from './sides';
import { isMarketPrice, keepsProtectionPrice } from './stock-checks';
import {
  nothingUnderWay,
  OFF_TARGET_SOON,
  ON_TARGET,
  ON_TARGET_SOON,
  type UnderWay,
  underWayBy,
  untoldIn,
} from './under-way';

// One row for each ticked account: what the form comes to there.

export type Sides = Readonly<Partial<Record<string, Side>>>;

/** The selling flag of each buying one. */
const counterparts: Readonly<Record<string, string>> = {
  [bsFlagConst.ZQMR]: bsFlagConst.ZQMC,
  [bsFlagConst.BONDB]: bsFlagConst.BONDS,
  [bsFlagConst.SPGJMR]: bsFlagConst.SPGJMC,
};

/** Purchases on financing have one flag for bonds and shares, sales have two. */
function sellingFlag({ input, security }: OrderForm): string {
  const isBond = isBondStkType(security?.stktype ?? '');
  return counterparts[input.bsflag ?? ''] ?? (isBond ? bsFlagConst.BONDS : bsFlagConst.ZQMC);
}

/** A sale that repays a loan isn't among them: it has to bring enough at any price. */
const sellsForMoney = new Set<unknown>([opTypeConst.Sale, opTypeConst.MarginSale]);

/** By which the amount of a sale is reckoned, and told: who types all of it sells all. */
export function soldForm(form: OrderForm): OrderForm {
  const valued = sellsForMoney.has(form.input.opType) ? valuedForm(form) : form;
  return valued.input.price ? valued : form;
}

export function orderRowsOf(form: OrderForm, sides: Sides): OrderRow[] {
  const { input, security } = form;
  if (!input.market || !input.stkcode || !security || isBlankValue(input.num)) return [];
  const numbers = numbersOf(form);
  const buying = buyingTypes[input.opType ?? ''];
  const underWay = buying ? underWayOf(form) : undefined;
  const valued = buying ? valuedForm(form) : soldForm(form);
  return (input.funds ?? []).map(({ asset }, index) => {
    const num = numbers[index]!;
    if (buying)
      return rebalanced(form, sides, asset, {
        num,
        buying,
        valued,
        underWay: underWay?.get(textOf(asset.projectid)) ?? nothingUnderWay,
      });
    const side = sides[input.opType ?? ''];
    const wanted = side ? wantedOf(form, asset, side, num, valued) : { num, qty: num, isTyped: true };
    return rowOf(form, asset, { side, opType: input.opType ?? '', bsflag: input.bsflag ?? '', wanted });
  });
}

type Accounts = readonly { readonly projectid?: unknown }[];

/** Why nobody can say what leads to a target, or ''. What is held and hasn't been told would be bought once more. */
export function holdingFault(cache: Pick<RulesCache, 'lacksRecords' | 'asset'>, opType: string, of: Accounts): string {
  const unknown = buyingTypes[opType] ? unknownHoldings(cache, of) : '';
  return unknown && `${unknown}，暂不能调仓`;
}

/** Why it isn't known what these accounts hold, or ''. Who orders all of it would order a part. */
export function unknownHoldings(cache: Pick<RulesCache, 'lacksRecords' | 'asset'>, of: Accounts): string {
  const names = lackingNames(
    cache,
    of.map(({ projectid }) => projectid),
  );
  return names === undefined ? '' : `今日记录不全，${names}持仓未知`;
}

/** How rebalancing buys what is missing. It sells what is held. */
const buyingTypes: Readonly<Record<string, string>> = {
  [opTypeConst.Transfer]: opTypeConst.Buy,
  [opTypeConst.MarginTransfer]: opTypeConst.MarginBuy,
};

/** It buys something at any price. */
const MUCH = 1e12;

/** Why an amount, or a part of the assets, is no target yet, or ''. It would come to nothing, and all that is held be sold. */
function aimFault(form: OrderForm, asset: Account, side: Side): string {
  const { numType = numTypeConst.NUM_TYPE } = form.input;
  if (numType === numTypeConst.NUM_TYPE) return '';
  const isUnknown = numType === numTypeConst.NETASSET_TYPE && !(numberOf(asset.detail?.[F.FN_NETASSET]) > 0);
  if (isUnknown) return '账户净资产未知，无法计算调仓目标';
  return side.ofMoney(form, MUCH) > 0 ? '' : '尚无价格或汇率，无法计算调仓目标';
}

interface Order {
  side: Side | undefined;
  opType: string;
  bsflag: string;
  wanted: Wanted;
}

/** What is under way in the form's security, by account. */
function underWayOf({ cache, input }: OrderForm): ReadonlyMap<string, UnderWay> {
  const keyOf = (instr: TradeRow) =>
    instr[F.FN_STKCODE] === input.stkcode && textOf(instr[F.FN_MARKET]) === input.market
      ? textOf(instr[F.FN_PROJECTID])
      : undefined;
  return underWayBy(cache, keyOf);
}

/**
 * Brings the holding to what was typed: buys what it lacks, or sells what it has too much. A target that is sent again
 * isn't reached twice: what is under way on the same side is left out.
 */
function rebalanced(
  form: OrderForm,
  sides: Sides,
  asset: Account,
  { num, buying, valued, underWay }: { num: number; buying: string; valued: OrderForm; underWay: UnderWay },
): OrderRow {
  const { input } = form;
  const aimless = aimFault(valued, asset, sides[buying]!);
  if (aimless) {
    const nothing = { side: sides[buying], opType: buying, bsflag: input.bsflag ?? '' };
    const row = rowOf(form, asset, { ...nothing, wanted: { num, qty: 0, isTyped: false } });
    return { ...row, remark: aimless, isHasError: true };
  }
  const { projectid } = asset;
  const of = { projectid, market: input.market ?? '', stkcode: input.stkcode ?? '' };
  // what was sold to the last share may have no record any more
  const held = Math.max(0, heldQty(form.cache, of) + untoldIn(form.cache, of, underWay));
  const target = wantedOf(valued, asset, sides[buying]!, num).qty;
  const isBuy = target >= held;
  const opType = isBuy ? buying : opTypeConst.Sale;
  const side = sides[opType]!;
  const [open, leaving] = isBuy ? [underWay.bought, underWay.sold] : [underWay.sold, underWay.bought];
  const [missing, most] = [Math.max(0, Math.abs(target - held) - open), side.quantity(form, asset)];
  // what is beyond the account is cut below, and told
  const qty = missing > most ? missing : side.whole(form, missing, most);
  const bsflag = isBuy ? (input.bsflag ?? '') : sellingFlag(form);
  const row = rowOf(form, asset, { side, opType, bsflag, wanted: { num, qty, isTyped: false } });
  if (target !== held && !qty && open) row.remark = leaving ? OFF_TARGET_SOON : ON_TARGET_SOON;
  else if (target === held && (underWay.bought || underWay.sold)) row.remark = OFF_TARGET_SOON;
  else if (target === held && held) row.remark = ON_TARGET;
  // what else is wrong with it is told first
  else if (leaving) row['soon'] = OFF_TARGET_SOON;
  return row;
}

function rowOf(form: OrderForm, asset: Account, { side, opType, bsflag, wanted }: Order): OrderRow {
  const { input, security } = form;
  const most = side ? side.quantity(form, asset) : Number.POSITIVE_INFINITY;
  const isOver = wanted.qty > most;
  const isCut = isOver && !wanted.isTyped;
  const qty = isCut ? most : wanted.qty;
  const price = priceOf(form, opType);
  const isSale = isSelling(opType);
  const key = `${isSale ? 'overSaleNum' : 'overBuyNum'}${isCut ? 'Fix' : ''}`;
  const overRemark = () =>
    unknownLimit(form.cache, asset.projectid) ||
    (side?.over?.(most, isCut, form, asset) ?? overQuantityRemark(key, most, unitOf(stktype)));
  const stktype = security?.stktype ?? '';
  // one literal: rows are made by the hundred with every key, and spreading parts together takes ten times as long
  return {
    projectid: asset.projectid,
    fundid: asset.fundid,
    combid: 0,
    creditflag: asset.isCreditAsset() ? '1' : '0',
    market: input.market ?? '',
    stkcode: input.stkcode ?? '',
    stkName: input.stkName,
    stktype,
    stkType: stktype,
    bsflag,
    opType,
    pricemode: input.priceMode ?? PriceMode.LIMIT_PRICE,
    pricetype: realPriceType(input),
    pricetypesz: input.priceTypeSZ,
    pricetypesh: input.priceTypeSH,
    pricetypeNT: input.priceTypeNT,
    price,
    qty,
    money: orderMoney(form.cache, { ...input, price, qty }, { isSale, rate: side?.rate?.(form) }),
    inputNum: wanted.num,
    numType: input.numType,
    minbuyqty: security?.minbuyqty,
    buyunit: security?.buyunit,
    secuid: form.secuid,
    remark: isOver ? overRemark() : '',
  };
}

/**
 * Money is frozen for the worst price. At the market's price that is the day's limit, unless the order names its own or
 * there are no limits.
 */
function priceOf(form: OrderForm, opType: string): number {
  const { input } = form;
  const typed = numberOf(input.price) || 0;
  if (!isMarketPrice(input) || (typed && keepsProtectionPrice(form) && protects(form, typed, opType))) return typed;
  return numberOf(isSelling(opType) ? input.downLimitPrice : input.raiseLimitPrice) || typed;
}

/** A rebalancing buys and sells, and has one box for a price: above the last one it protects purchases, below it sales. */
function protects({ cache, input }: OrderForm, typed: number, opType: string): boolean {
  if (!buyingTypes[input.opType ?? '']) return true;
  const last = numberOf(cache.quote(input.market ?? '', input.stkcode ?? '')?.lastprice) || 0;
  return isSelling(opType) ? typed <= last : typed >= last;
}

/** The price type that the firm gets. */
export function realPriceType({ market, priceMode, priceType, ...input }: OrderInput): string {
  if (priceMode === PriceMode.FOLLOW_PRICE) return priceType ?? '';
  if (priceMode !== PriceMode.MARKET_PRICE) return PriceType.SUBPIRCETYPE;
  return marketPriceType(market, input.priceTypeSZ, input.priceTypeSH, input.priceTypeNT);
}

/** The kind of market order that was chosen for the security's exchange. */
export function marketPriceType(market: unknown, ofShenzhen = '', ofShanghai = '', ofBeijing = ''): string {
  if (market === marketType.sz) return ofShenzhen;
  if (market === marketType.sh) return ofShanghai;
  return market === marketType.NT ? ofBeijing : '';
}
