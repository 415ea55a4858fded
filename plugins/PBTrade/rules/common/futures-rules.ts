import {
  type Account,
  bsFlagConst,
  calcMinUtil,
  div,
  PBDicts as F,
  ftBuySellFlag,
  ftHedgeFlag,
  ftPositionType,
  futures_sub_type_val,
  getAvlQty,
  getFtBuySellAndDirection,
  getFtMarginRate,
  isBlankValue,
  type LbmAnswer,
  marketFt,
  mul,
  numberOf,
  numTypeConst,
  opTypeConst,
  PB_GSDT_BUSIN_CLASS,
  PriceMode,
  PriceType,
  risk_precalc,
  round,
  successOf,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { InstrOrderRequest } from './instr-requests';
import { InstrRules } from './instr-rules';
import type { Availability, OrderInput, OrderRow } from './order-form';
import { numbersOf } from './order-quantities';
import { accountRemark, costRemark, unknownLimit } from './order-remarks';
import { OrderRulesBase, type RulesHost } from './order-rules-base';
import type { Check } from './stock-checks';

/** The value of a form for futures. */
export interface FuturesOrderInput extends OrderInput {
  readonly qty?: number;
  readonly hedgeFlag?: string;
  readonly schemeid?: unknown;
  readonly schemename?: string;
  /** How the form looks. */
  readonly FtPageType?: unknown;
  /** Whether today's lots are closed first. */
  readonly td_close?: string;
}

const TEN_THOUSAND = 10_000;

/** Whose lots a flag opens or closes. */
const positions: Readonly<Record<string, { side: string; opens: boolean }>> = {
  [bsFlagConst.MRKC]: { side: ftPositionType.Long, opens: true },
  [bsFlagConst.MCPC]: { side: ftPositionType.Long, opens: false },
  [bsFlagConst.MCKC]: { side: ftPositionType.Short, opens: true },
  [bsFlagConst.MRPC]: { side: ftPositionType.Short, opens: false },
};

/** Futures: lots are opened on margin, and closed on the side on which they are held. */
export class FuturesRules {
  /** What an order form asks. */
  readonly form: OrderRulesBase;
  /** What is done with instructions that are there. */
  private readonly instrs: InstrRules;

  constructor(private readonly host: RulesHost) {
    this.instrs = new InstrRules(host);
    this.form = new FuturesFormRules(host, this);
  }

  /** The lots that an account can open, or close, as the flag says. */
  available(input: FuturesOrderInput, asset: Account): number {
    return this.mostOf(input, asset, positions[input.bsflag ?? ''] ?? positions[bsFlagConst.MRKC]!);
  }

  /** One row an account. */
  calcOrderData(input: FuturesOrderInput): { datas: TradeRow[]; market: string; hedgeFlag: string } {
    const { market = '', stkcode = '', hedgeFlag = '0', funds = [] } = input;
    if (!stkcode) return { datas: [], market, hedgeFlag };
    const { cache } = this.host;
    const lots = numbersOf({ input: { ...input, num: input.num ?? input.qty }, cache, security: undefined });
    const datas = funds.map(({ asset }, index) => this.rowOf(input, asset, this.lotsOf(input, asset, lots[index]!)));
    return { datas, market, hedgeFlag };
  }

  /** What was typed may be the value of the contracts, in 万元, or a part of what the account can open or close. */
  private lotsOf(input: FuturesOrderInput, asset: Account, num: number): number {
    const { numType = numTypeConst.NUM_TYPE, market = '', stkcode = '', price } = input;
    if (numType === numTypeConst.NUM_TYPE) return num;
    if (numType !== numTypeConst.MONEY_TYPE) return calcMinUtil(div(mul(this.available(input, asset), num), 100), 1);
    const { cache } = this.host;
    const last = numberOf(cache.quote(market, stkcode)?.lastprice) || numberOf(price as number) || 0;
    // nobody knows what a lot is worth before its contract has been loaded
    const lot = mul(last, cache.futures(market, stkcode)?.convertunit || 0);
    return lot > 0 ? calcMinUtil(div(mul(num, TEN_THOUSAND), lot), 1) : 0;
  }

  private rowOf(input: FuturesOrderInput, asset: Account, qty: number): TradeRow {
    const { market = '', stkcode = '', bsflag = bsFlagConst.MRKC, hedgeFlag = '0' } = input;
    const { side, opens } = positions[bsflag] ?? positions[bsFlagConst.MRKC]!;
    const { buysell, direction } = getFtBuySellAndDirection(bsflag);
    const { cache } = this.host;
    const price = numberOf(input.price as number) || 0;
    const contrVal = round(mul(price, qty, cache.futures(market, stkcode)?.convertunit || 1), 2);
    const rate = opens ? (getFtMarginRate(cache, asset.projectid, market, stkcode, hedgeFlag, side) ?? 0) : 0;
    const most = this.mostOf(input, asset, { side, opens });
    return {
      ...{ fund: asset.detail ?? { projectid: asset.projectid }, projectid: asset.projectid, market, stkcode },
      ...{ stktype: input.stkType, opType: buysell === ftBuySellFlag.Sell ? opTypeConst.Sale : opTypeConst.Buy },
      ...{ stkName: input.stkName, bsflag, buysell, direction, hedgeFlag, price, qty, calcQty: most, contrVal },
      ...{ pricemode: input.priceMode ?? PriceMode.LIMIT_PRICE, pricetype: input.priceType || PriceType.LAST_PRICE },
      ...{ schemeid: input.schemeid || 0, schemename: input.schemename ?? '', td_close: input.td_close },
      money: round(mul(contrVal, rate), 2),
      remark: accountRemark(asset) || this.remarkOf({ ...input, hedgeFlag }, asset, { opens, rate, qty, most }),
    };
  }

  private remarkOf(
    { market, priceMode, price, td_close }: FuturesOrderInput,
    { projectid }: Account,
    { opens, rate, qty, most }: { opens: boolean; rate: number; qty: number; most: number },
  ): string {
    if (priceMode === PriceMode.MARKET_PRICE && market === marketFt.SHFE) return '上期所不支持市价委托';
    if (opens && qty > 0 && !rate) return '未设置保证金率信息，请检查合约保证金率设置';
    // without a price it can't be told how many can be opened
    if (qty <= most || (opens && !(numberOf(price as number) > 0))) return '';
    const unknown = unknownLimit(this.host.cache, projectid);
    if (unknown) return unknown;
    const lots = market !== marketFt.SHFE ? '' : td_close === futures_sub_type_val.YESTER ? '昨仓' : '今仓';
    return `指令数量超出账户最大可${opens ? '开' : `平${lots}`}数量${most}手，请确认核实`;
  }

  private mostOf(input: FuturesOrderInput, asset: Account, { side, opens }: { side: string; opens: boolean }): number {
    const { market = '', stkcode = '', hedgeFlag, price, priceMode = '' } = input;
    const { cache } = this.host;
    if (opens) return getAvlQty(cache, { market, stkcode, hedgeFlag, price, priceMode }, asset, side);
    return closableLots(cache.holdingsOf(asset.projectid, market, stkcode), side, input);
  }

  instrOrderMulti({ params, ...request }: InstrOrderRequest): Promise<LbmAnswer[]> {
    return this.instrs.instrOrderMulti({
      ...request,
      params: { businclass: PB_GSDT_BUSIN_CLASS.FUTURE, ...params },
    });
  }

  /** Tries rows against the risk rules. */
  tryCheckRisk(rows: readonly TradeRow[]): Promise<LbmAnswer[]> {
    const datas = rows.map(({ projectid, market, stkcode, bsflag, price, num, hedgeflag }) => ({
      ...{ projectid, combid: 0, market, stkcode, bsflag, price, qty: num, hedgeflag },
      ...{ pricemode: PriceMode.LIMIT_PRICE, pricetype: PriceType.LAST_PRICE },
    }));
    return this.instrOrderMulti({ datas, params: { risk_precalc } });
  }

  /** Opens, renames or ends a scheme. A refusal rejects. */
  managerSchemeInfo({ action, schemeInfo }: { action: unknown; schemeInfo: TradeRow }): Promise<LbmAnswer> {
    return successOf((callback) => this.host.requests.managerSchemeInfo(action, schemeInfo, callback));
  }

  calcApproveData: InstrRules['calcApproveData'] = (selected) => this.instrs.calcApproveData(selected);
  approveOrder: InstrRules['approveOrder'] = (approval) => this.instrs.approveOrder(approval);
  calcCancelData: InstrRules['calcCancelData'] = (selected) => this.instrs.calcCancelData(selected);
  cancelOrder: InstrRules['cancelOrder'] = (selected) => this.instrs.cancelOrder(selected);
}

/** What can be closed of a holding. `earlier`: of Shanghai's lots, which are closed apart from today's, where that is told. */
export function closableOf(holding: TradeRow | undefined): { all: number; earlier: number | undefined } {
  const all = numberOf(holding?.[F.FN_T0STKAVL]) || 0;
  const told = holding?.[F.FN_T0STKAVL_FT_YD_QTY];
  const isSplit = textOf(holding?.[F.FN_MARKET]) === marketFt.SHFE && !isBlankValue(told);
  return { all, earlier: isSplit ? Math.min(numberOf(told), all) : undefined };
}

/** Of an account's holdings in a contract. Shanghai closes either today's lots or the earlier ones: the order says which. */
export function closableLots(
  holdings: readonly TradeRow[],
  side: string,
  { hedgeFlag = ftHedgeFlag.spec, td_close }: Pick<FuturesOrderInput, 'hedgeFlag' | 'td_close'>,
): number {
  const held = holdings.find(
    (row) =>
      textOf(row[F.FN_DIRECTION]) === side &&
      (textOf(row[F.FN_HEDGEFLAG]) || ftHedgeFlag.spec) === hedgeFlag &&
      !numberOf(row[F.FN_SCHEMEID]),
  );
  const { all, earlier } = closableOf(held);
  if (td_close === undefined || earlier === undefined) return all;
  return td_close === futures_sub_type_val.TODAY ? all - earlier : earlier;
}

const checks: Check = ({ cache, input }) => {
  const { market = '', stkcode = '', priceMode, price } = input;
  const contract = cache.futures(market, stkcode);
  const { maxrisevalue = 0, maxdownvalue = 0 } = cache.quote(market, stkcode) ?? {};
  const isLimit = priceMode === PriceMode.LIMIT_PRICE && numberOf(price as number) > 0;
  const isOver = isLimit && maxrisevalue > 0 && numberOf(price as number) > maxrisevalue;
  const isBelow = isLimit && numberOf(price as number) < maxdownvalue;
  return [
    { isError: !contract, errorField: 'stkcode', errorMsg: '请输入正确的期货合约代码' },
    { isError: isOver || isBelow, errorField: 'price', errorMsg: '指定价格超过涨跌停', shouldDoOrder: true },
  ];
};

/** The same rules, as all order forms ask them. */
class FuturesFormRules extends OrderRulesBase {
  constructor(
    host: RulesHost,
    private readonly futures: FuturesRules,
  ) {
    super(host, { sides: {}, checks: [checks] });
  }

  override calcOrderData(input: FuturesOrderInput): OrderRow[] {
    const { datas } = this.futures.calcOrderData(input);
    return (datas as OrderRow[]).map((row) => {
      const refusal = accountRemark(this.host.cache.asset(row.projectid)) || costRemark(row);
      return refusal ? { ...row, remark: refusal, isHasError: true } : row;
    });
  }

  /** Of one account: what several can do together says nothing of each. Four buttons have four answers, and show none. */
  override calcNumMoneyAvail(input: FuturesOrderInput): Availability {
    const { funds = [], bsflag = '', stkcode, numType } = input;
    const [fund] = funds;
    const isLots = (numType ?? numTypeConst.NUM_TYPE) === numTypeConst.NUM_TYPE;
    if (!isLots || funds.length !== 1 || input.FtPageType === futures_sub_type_val.Fourkey)
      return { numAvail: -1, placeholder: '' };
    const numAvail = stkcode ? this.futures.available(input, fund!.asset) : 0;
    return { numAvail, placeholder: `${positions[bsflag]?.opens === false ? '可平' : '可开'} ${numAvail}` };
  }
}
