import {
  add,
  BusinessCatalog,
  bsFlagConst,
  Constants,
  calcMinUtil,
  PBDicts as F,
  getStkid,
  isBondStkType,
  isFundStkType,
  isGpStkType,
  isSuspended,
  type LbmAnswer,
  marketType,
  mul,
  numberOf,
  opTypeConst,
  PB_GSDT_InstrType,
  risk_precalc,
  round,
  standardBonds,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import {
  amountOf,
  type BasketInput,
  BasketQuantities,
  cutTo,
  flagOf,
  type Overflow,
  sideOf,
} from './basket-quantities';
import { defaultInstrParams, type InstrOrderRequest } from './instr-requests';
import type { AlgoSelection, OrderRow, RulesCache } from './order-form';
import { orderQtyRemark, rateRemark } from './order-remarks';
import { OrderRulesBase, type RulesHost } from './order-rules-base';
import { soldPart } from './sides';
import { OLD_QUOTE } from './stock-checks';
import {
  NO_SCHEME,
  nothingUnderWay,
  OFF_TARGET_SOON,
  ON_TARGET_SOON,
  partOf,
  schemeOf,
  type UnderWay,
  underWayBy,
  untoldIn,
  wholeUnderWay,
} from './under-way';

export interface BasketOrder {
  /** Of the tab that the rows belong to. */
  key: string;
  vals: { minstrInput: BasketInput; asset: { readonly projectid?: unknown; readonly detail?: TradeRow } };
  datas: TradeRow[];
  paramStore?: AlgoSelection;
}

export interface BasketResult {
  datas: TradeRow[];
  overflowAsset: { isOverFlowAsset: boolean; datas: Overflow[] };
  /** By tab: sales that a rebalancing adds to the basket's own rows. */
  index: Record<string, TradeRow[]>;
}

interface BasketForm {
  readonly opType?: string;
  readonly schemeName?: string;
}

interface BasketRequest {
  datas: readonly TradeRow[];
  form?: BasketForm | undefined;
  /** The algorithm of the whole basket: one parameter of its instructions. */
  paramStore?: { readonly error?: unknown; readonly orderName?: string; readonly value?: unknown } | undefined;
}

const { Buy, Sale, Transfer, MarginBuy, MarginTransfer } = opTypeConst;

/** Baskets: many securities of an account in one instruction. */
export class BasketRules {
  private readonly quantities: BasketQuantities;
  private readonly orders: OrderRulesBase;
  /** By whether it is of whole accounts. */
  private readonly known = new Map<boolean, ReadonlyMap<string, UnderWay>>();

  constructor(private readonly host: RulesHost) {
    this.quantities = new BasketQuantities(host.cache);
    this.orders = new OrderRulesBase(host);
  }

  instrOrderMulti(request: InstrOrderRequest): Promise<LbmAnswer[]> {
    return this.orders.instrOrderMulti(request);
  }

  getCurTransComBitType(): string {
    return Constants.COMBINATION_TYPE.COMBINATION_INSTR;
  }

  /** Works out the rows of one account: they are filled in where they are. */
  calcOrderData({ key, vals: { minstrInput, asset }, datas, paramStore }: BasketOrder): BasketResult {
    for (const row of datas) row[F.FN_EX_INSTRM_SDK_FILTER_FLAG] = false;
    const over = this.quantities.fill(datas, minstrInput, asset.detail);
    const { opType } = minstrInput;
    const added = opType === Transfer || opType === MarginTransfer ? this.rebalance(datas, asset.projectid) : [];
    const rows = [...datas, ...added];
    for (const row of rows) row[F.FN_REMARK] ||= this.basketRemark(row, paramStore);
    return {
      datas: rows,
      overflowAsset: { isOverFlowAsset: over.length > 0, datas: over },
      index: added.length ? { [key]: added } : {},
    };
  }

  /**
   * The rows say what is to be held: each becomes the purchase or sale that leads there. A scheme holds its basket and
   * nothing else, so what it has beside the basket is sold. Without a scheme nobody can tell what the account's other
   * holdings are for, and they stay: a sale that is missing is made up by hand, one too many is not. What instructions are
   * still going to buy or to sell isn't ordered once more.
   */
  private rebalance(rows: readonly TradeRow[], projectid: unknown): TradeRow[] {
    const { quantities } = this;
    const wanted = new Set(rows.map(getStkid));
    const schemes = new Set(rows.map(schemeOf).filter((scheme) => scheme !== NO_SCHEME));
    for (const row of rows) {
      const held = quantities.heldIn(row) ?? {};
      const underWay = this.underWay(row);
      const { bought, sold: leaving } = underWay;
      const untold = untoldIn(this.host.cache, row, underWay);
      // what was sold to the last share may have no record any more
      const has = Math.max(0, add(quantities.heldQty(row), untold));
      const wished = sub(amountOf(row, F.FN_INSTRQTY), has);
      const missing = wished < 0 ? Math.min(0, add(wished, leaving)) : Math.max(0, sub(wished, bought));
      const { unit, minimum } = quantities.unitsOf(row);
      if (wished < 0) row[F.FN_BSFLAG] = this.sellingFlag(row);
      const available = amountOf(held, F.FN_T0STKAVL);
      const sold = soldPart(Math.min(-missing, available), available, { unit, minimum });
      quantities.order(row, missing < 0 ? sold : calcMinUtil(missing, unit, minimum));
      const leadsAway = wished > 0 ? leaving : wished < 0 ? bought : add(bought, leaving);
      const leadsThere = !row[F.FN_INSTRQTY] && missing !== wished;
      row['soon'] = leadsAway ? OFF_TARGET_SOON : leadsThere ? ON_TARGET_SOON : '';
      // what was bought today stays until tomorrow
      const isCut = -missing > available;
      if (isCut) row[F.FN_REMARK] = cutTo(available);
      row[F.FN_EX_INSTRM_SDK_FILTER_FLAG] = !row[F.FN_INSTRQTY] && !row['soon'] && !isCut;
    }
    const added: TradeRow[] = [];
    for (const held of this.host.cache.holdingsIn(projectid)) {
      const isOther = !wanted.has(getStkid(held)) && schemes.has(schemeOf(held));
      // a basket names no shareholder card: its orders deal with the main one
      if (!isOther || quantities.heldIn(held) !== held || !this.isSold(held)) continue;
      // what waits to be sold, or was sold just now, may still be counted as available
      const underWay = this.underWay(held);
      const untold = untoldIn(this.host.cache, held, underWay);
      const left = sub(add(amountOf(held, F.FN_STKHOLDQTY), untold), underWay.sold);
      const available = Math.min(amountOf(held, F.FN_T0STKAVL), left);
      if (available > 0) added.push(this.saleOf(held, available));
    }
    return added;
  }

  /**
   * For a row's scheme, or for the whole account: what its schemes are going to have is the account's, too. Read once for all accounts
   * that are worked out in one go: there may be a hundred thousand instructions.
   */
  private underWay(row: TradeRow): UnderWay {
    const { known, host } = this;
    const isWhole = schemeOf(row) === NO_SCHEME;
    if (!known.size) void Promise.resolve().then(() => known.clear());
    if (!known.has(isWhole)) known.set(isWhole, isWhole ? wholeUnderWay(host.cache) : underWayBy(host.cache, partOf));
    return known.get(isWhole)!.get(partOf(row)) ?? nothingUnderWay;
  }

  /** On an exchange, for money: standard bonds and funds over the counter are not. */
  private isSold(held: TradeRow): boolean {
    const [market, stkcode] = [textOf(held[F.FN_MARKET]), textOf(held[F.FN_STKCODE])];
    const stktype = this.host.cache.stock(market, stkcode)?.stktype ?? '';
    const isKind = isGpStkType(stktype) || isFundStkType(stktype) || isBondStkType(stktype);
    return isKind && market !== marketType.CW && !standardBonds.has(stkcode);
  }

  private saleOf(held: TradeRow, available: number): TradeRow {
    const { cache } = this.host;
    const quote = cache.quote(textOf(held[F.FN_MARKET]), textOf(held[F.FN_STKCODE]));
    const row: TradeRow = {
      ...held,
      [F.FN_BSFLAG]: this.sellingFlag(held),
      [F.FN_INSTRPRICE]: quote?.lastprice ?? 0,
      [F.FN_EX_TRANSFER_ADD_INSTR]: true,
      [F.FN_EX_INSTRM_SDK_FILTER_FLAG]: false,
      [F.FN_REMARK]: '',
    };
    this.quantities.order(row, available);
    return row;
  }

  private sellingFlag(row: TradeRow): string {
    const security = this.host.cache.stock(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]));
    return isBondStkType(security?.stktype ?? '') ? bsFlagConst.BONDS : bsFlagConst.ZQMC;
  }

  private basketRemark(row: TradeRow, paramStore?: AlgoSelection): string {
    const { cache } = this.host;
    const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
    const order = { market, stkcode, qty: amountOf(row, F.FN_INSTRQTY), pricemode: textOf(row[F.FN_PRICEMODE]) };
    const projectid = row[F.FN_PROJECTID];
    const isPrivate = flagOf(row) === bsFlagConst.ZXRQMC;
    return (
      orderQtyRemark(cache, order as OrderRow, paramStore?.isQXAlgo) ||
      (isPrivate && !cache.getCreditPrivate(projectid, market, stkcode) ? '请输入有效专项头寸代码' : '') ||
      this.orders.accountCatalogRemark(projectid, BusinessCatalog.minstr) ||
      rateRemark(cache, market) ||
      (cache.quote(market, stkcode)?.isOld ? OLD_QUOTE : '')
    );
  }

  calcMarginQtyModeMinstr(row: TradeRow, amount: number): number {
    return this.quantities.marginFor(row, amount);
  }

  /** A purchase may open a scheme; a sale belongs to that of its holding. */
  getSchemeParam(opType: string, schemeName = '', row: TradeRow = {}) {
    const opens = (opType === Buy || opType === MarginBuy) && schemeName !== '';
    if (opens) return { newscheme: '1', schemeName, schemeid: '0' };
    return { newscheme: '0', schemeName: '', schemeid: textOf(row[F.FN_SCHEMEID]) || '0' };
  }

  /**
   * What the rows of a basket have in common, and the rows of each account and scheme: one instruction each. `rows` are those
   * that were given.
   */
  createOrderDataMulti({ datas, form = {}, paramStore }: BasketRequest) {
    const { newscheme, schemeName } = this.getSchemeParam(form.opType ?? '', form.schemeName);
    const params = defaultInstrParams({
      instrtype: PB_GSDT_InstrType.Combine,
      ...(newscheme === '1' ? { newscheme, schemename: schemeName } : {}),
      ...(paramStore?.orderName && !paramStore.error ? { [paramStore.orderName]: paramStore.value } : {}),
    });
    const groups = new Map<string, { data: TradeRow[]; rows: TradeRow[]; schemeid: string }>();
    for (const row of datas) {
      const { schemeid } = this.getSchemeParam(form.opType ?? '', form.schemeName, row);
      const key = `${row[F.FN_PROJECTID]}_${schemeid}`;
      const group = groups.get(key) ?? { data: [], rows: [], schemeid };
      groups.set(key, group);
      group.data.push(basketRowOf(row));
      group.rows.push(row);
    }
    return { params, multiAccount: [...groups.values()] };
  }

  /** Tries the rows against the risk rules. */
  async tryCheckRisk(request: BasketRequest): Promise<LbmAnswer[]> {
    const { params, multiAccount } = this.createOrderDataMulti(request);
    const tried = multiAccount.map(({ data, schemeid }) =>
      this.instrOrderMulti({ datas: data, params: { ...params, schemeid, risk_precalc } }),
    );
    return (await Promise.all(tried)).flat();
  }

  /** `selectedRows`: those that are ticked, and go out. */
  calculateSummary(allRows: readonly TradeRow[], selectedRows: readonly TradeRow[]) {
    const summary = {
      ...{ stkNum: allRows.length, selectedStkNum: selectedRows.length, stopStkNum: 0 },
      ...{ notSecurities: 0, notFinancingTarget: 0, dailyLimit: 0, dailyLimitMoney: 0, downLimit: 0 },
      ...{ downLimitMoney: 0, exclusionMoney: 0, buyMoney: 0, saleMoney: 0, money: 0, totalQty: 0 },
      totalPreMargin: 0,
    };
    for (const row of allRows) {
      const { last, isRaised, isDown } = limitsOf(this.host.cache, row);
      const value = mul(amountOf(row, F.FN_INSTRQTY), last);
      const [isCollateral, isTarget] = [row[F.FN_EX_CLTRL] !== false, row[F.FN_EX_FILTER_FINANCING] !== false];
      if (isSuspended(row)) summary.stopStkNum++;
      if (!isCollateral) summary.notSecurities++;
      if (!isTarget) summary.notFinancingTarget++;
      if (!isCollateral || !isTarget) summary.exclusionMoney = add(summary.exclusionMoney, value);
      if (isRaised) summary.dailyLimit++;
      if (isRaised) summary.dailyLimitMoney = add(summary.dailyLimitMoney, value);
      if (isDown) summary.downLimit++;
      if (isDown) summary.downLimitMoney = add(summary.downLimitMoney, value);
    }
    for (const row of selectedRows) {
      const amount = round(amountOf(row, F.FN_INSTRAMT), 2);
      const side = sideOf(row) === Sale ? 'saleMoney' : 'buyMoney';
      summary[side] = add(summary[side], amount);
      summary.totalQty = add(summary.totalQty, amountOf(row, F.FN_INSTRQTY));
      summary.totalPreMargin = add(summary.totalPreMargin, this.marginIn(row));
    }
    summary.money = sub(summary.buyMoney, summary.saleMoney);
    return summary;
  }

  private marginIn(row: TradeRow): number {
    if (flagOf(row) !== bsFlagConst.RZMR) return 0;
    const told = numberOf(row[F.FN_PREMARGIN] ?? Number.NaN);
    if (!Number.isNaN(told)) return told;
    return this.quantities.marginFor(row, mul(amountOf(row, F.FN_INSTRPRICE), amountOf(row, F.FN_INSTRQTY)));
  }

  /** The same in short, for the orders of a scheme. */
  getCountInfo(rows: readonly TradeRow[]) {
    const selected = rows.filter((row) => amountOf(row, F.FN_INSTRQTY) > 0);
    const signed = (row: TradeRow) => amountOf(row, F.FN_INSTRAMT) * (sideOf(row) === Sale ? -1 : 1);
    return {
      ...{ stkNum: rows.length, selectedStkNum: selected.length, stopStkNum: rows.filter(isSuspended).length },
      money: add(0, ...selected.map(signed)),
      stName: rows.length ? textOf(rows.at(-1)![F.FN_SCHEMENAME]) : '-',
      totalQty: add(0, ...selected.map((row) => amountOf(row, F.FN_INSTRQTY))),
    };
  }
}

function limitsOf(cache: RulesCache, row: TradeRow) {
  const quote = cache.quote(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]));
  const last = numberOf(quote?.lastprice) || 0;
  const isAt = (limit: unknown) => last > 0 && last === numberOf(limit);
  return { last, isRaised: isAt(quote?.maxrisevalue), isDown: isAt(quote?.maxdownvalue) };
}

/** The part of a basket's row that goes into its instruction. */
function basketRowOf(row: TradeRow): TradeRow {
  return {
    ...{ projectid: row[F.FN_PROJECTID], combid: 0, market: row[F.FN_MARKET], stkcode: row[F.FN_STKCODE] },
    ...{ pricemode: row[F.FN_PRICEMODE], pricetype: row[F.FN_PRICETYPE], price: amountOf(row, F.FN_INSTRPRICE) },
    ...{ qty: amountOf(row, F.FN_INSTRQTY), bsflag: flagOf(row), hedgeflag: '0' },
    ...(row['cashgroup_prop'] ? { cashgroup_prop: row['cashgroup_prop'] } : {}),
    ori_paramvalue: row['ori_paramvalue'] ?? '{}',
  };
}
