/*
 * Checks rows of orders, turns them into instruction requests, sends these, and works out the
 * price and money that a confirmation shows. Whether a chosen algorithm or chase can have a row is
 * decided in isSupportAlgo, which validation, terms and shown price share so that they agree.
 * createOrderData doesn't validate: refused rows have to be left out before it is called, and its
 * requests then go to doOrderForInstrImport. The state kept between calls is the memory of which
 * accounts are barred from an algorithm.
 */
import type { CachedQuote } from '@ob/trade';
import {
  bsFlagConst,
  businessProps,
  CashType,
  errorOf,
  PBDicts as F,
  FTQXAlgoTypeList,
  followedPrice,
  formatDataset,
  HXQXAlgoTypeList,
  instr_sub_type_const,
  instrSource,
  isBondStkType,
  isBuyBackStkType,
  isGpStkType,
  isHKMarket,
  isRecord,
  KFQXAlgoTypeList,
  type LbmAnswer,
  lastPrice,
  limitPriceFlag,
  type Numeric,
  numberOf,
  numTypeConst,
  OriParamValue,
  opTypeConst,
  PB_GSDT_InstrType,
  PriceMode,
  processLog,
  type Security,
  summarizeValidation,
  type TradeRow,
  textOf,
  type ValidationSummary,
  type Validator,
} from '@ob/trade';
import { mustSignAgain } from './agreements';
import {
  algorithmChecks,
  algorithmFault,
  algoTypeOf,
  CheckReitsSupportAutoOrder,
  SelectType,
} from './algorithm-checks';
import { defaultInstrParams, type InstrOrderRequest } from './instr-requests';
import { type AlgoSelection, type InputResult, type OrderInput, rowResultOf } from './order-form';
import { orderMoney } from './order-money';
import { sharedConditions } from './order-remarks';
import { marketPriceType } from './order-rows';
import { OrderRulesBase } from './order-rules-base';
import { repoFlags } from './repos';
import { isMarketPrice, keepsProtectionPrice, newListing, protectionPrice } from './stock-checks';

// Instructions that come as rows: from spreadsheets, and from services that order by themselves.

export interface ImportRow extends TradeRow {
  readonly projectid?: unknown;
  readonly market?: string;
  readonly stkcode?: string;
  readonly bsflag?: string;
  readonly price_mode?: string;
  readonly price_type?: string;
  /**
   * May be text, a number or empty, so it is converted wherever it is calculated with.
   */
  readonly price?: unknown;
  readonly qty?: unknown;
  /** Rows of one group are one instruction. */
  readonly group_no?: unknown;
  readonly group_name?: unknown;
}

export interface ImportInput {
  readonly inputData: ImportRow;
  /**
   * Permissions are remembered by the selectStore object in here, so rows of one import should
   * share the same one: a copy for each row would ask the host again each time.
   */
  readonly paramStore?: AlgoSelection;
}

export interface ImportRequest {
  readonly datas?: readonly ImportRow[];
  /** The chase or algorithm that was chosen, where the rows can have it. */
  readonly orderParamSetting?: TradeRow;
  readonly investstrategy?: string;
  readonly risk_precalc?: unknown;
}

const { MQHQ, MQHK, RQMC, ZXRQMC } = bsFlagConst;
/**
 * Rows with these flags are sent with normal cash as their cashgroup_prop.
 */
const repayments = new Set<unknown>([MQHQ, MQHK]);
/**
 * These can't be sent at the market's price, be it the row's own or that of the chosen algorithm
 * or chase.
 */
const shortSales = new Set<unknown>([RQMC, ZXRQMC]);
/** What these don't trade goes out without them. */
const partial: readonly string[] = [FTQXAlgoTypeList, HXQXAlgoTypeList, KFQXAlgoTypeList].flat();

/** Whether the chosen algorithm or chase can have a row, and if not, whether the row goes out without it. */
export interface AlgoSupport {
  readonly isSupportAlgo: boolean;
  /**
   * Tells a row that goes out as a plain order from one that is held back. It matters when
   * isSupportAlgo is false.
   */
  readonly shouldDoOrder: boolean;
  readonly errorMsg: string;
}
const SUPPORTED: AlgoSupport = { isSupportAlgo: true, shouldDoOrder: true, errorMsg: '' };

export class ImportRules extends OrderRulesBase {
  /** Why accounts can't use the chosen algorithm: thousands of rows share a few of them. */
  private readonly barred = new WeakMap<object, Map<unknown, string>>();

  /** What is wrong with a row. */
  override validate(input: OrderInput & Partial<ImportInput>): InputResult & ValidationSummary {
    // A missing row is checked as an empty one, so the caller gets faults and no exception.
    const { inputData: row = {}, paramStore = {} } = input;
    const { market = '', stkcode = '' } = row;
    const { cache } = this.host;
    const asset = cache.asset(row.projectid);
    const security = cache.stock(market, stkcode);
    // Prices are checked as they will be sent, not as the row has them. A row at 12 under a limit
    // of 11 passes that check if its algorithm trades at any price.
    const terms = this.termsOf({ inputData: row, paramStore });
    const { price_mode: priceMode, price_type: priceType } = terms;
    const form = { input: { market, priceMode, priceType, price: terms.price as Numeric }, cache, security };
    const support = this.isSupportAlgo({ inputData: row, paramStore });
    const wrongSide = sideFault(row, security);
    // The order decides which fault is told, so the account and the security come first: later
    // checks mean little without them.
    const summary = summarizeValidation([
      { isError: !asset, errorField: 'projectid', errorMsg: '资产单元不存在' },
      { isError: !security, errorField: 'stkcode', errorMsg: '证券代码不存在' },
      { isError: wrongSide !== '', errorField: 'bsflag', errorMsg: wrongSide },
      { isError: !(numberOf(row.qty) > 0), errorField: 'qty', errorMsg: '指令数量必须大于0' },
      ...(security ? [...protectionPrice(form, {}), ...newListing(form, {})] : []),
      {
        // The terms are spread last so that they replace the row's own mode and price.
        isError: () => this.isBeyondLimits({ ...row, ...terms }),
        errorField: 'price',
        errorMsg: '指令价格超出涨跌停价格范围',
      },
      {
        isError: () => this.isUnsigned(row, paramStore),
        errorField: 'instrtype',
        errorMsg: '账户需重新签署该算法的增值服务协议',
      },
      { ...support, isError: !support.isSupportAlgo, errorField: 'instrtype' },
      ...this.getAutoOrderStrategies({ inputData: row, paramStore }),
      ...sharedConditions({ funds: asset ? [{ asset }] : [], paramStore }),
    ]);
    return rowResultOf(summary);
  }

  /** Only limit prices can lie beyond the day's limits, where the security has any. */
  private isBeyondLimits({ market = '', stkcode = '', price_mode, price }: ImportRow): boolean {
    const { cache } = this.host;
    const security = cache.stock(market, stkcode);
    // Without a quote both limits are undefined, and the row passes this check.
    const { maxrisevalue, maxdownvalue } = cache.quote(market, stkcode) ?? {};
    const stktype = security?.stktype ?? '';
    const isFree =
      textOf(security?.limitpriceflag) === limitPriceFlag.WXZ ||
      isBondStkType(stktype, stkcode) ||
      isBuyBackStkType(stktype);
    if (price_mode !== PriceMode.LIMIT_PRICE || isFree) return false;
    const value = numberOf(price);
    // A limit of zero or none doesn't bind. With limits of 11 and 9, prices of 11 and 9 pass,
    // while 11.01 and 8.99 don't.
    return Boolean((maxrisevalue && value > maxrisevalue) || (maxdownvalue && value < maxdownvalue));
  }

  /** The account has to sign an agreement again before its provider's algorithm may trade for it. */
  private isUnsigned({ projectid, market = '', stkcode = '' }: ImportRow, selection: AlgoSelection): boolean {
    const { cache } = this.host;
    const algoType = algoTypeOf(selection);
    const asset = cache.asset(projectid);
    // An unknown account has its own fault in validate, and shares need no agreement.
    if (!asset || !algoType || isGpStkType(cache.stock(market, stkcode)?.stktype ?? '')) return false;
    return mustSignAgain({ cache, providers: () => this.host.algorithmProviders?.() ?? [] }, asset, algoType);
  }

  isSupportAlgo({ inputData: row, paramStore = {} }: ImportInput): AlgoSupport {
    // Some selections name their type only in the store, so that is the second place to look.
    const selectType = paramStore.selectType || paramStore.selectStore?.type;
    if (!selectType) return SUPPORTED;
    const { market = '', stkcode = '', bsflag = '' } = row;
    const stktype = this.host.cache.stock(market, stkcode)?.stktype ?? '';
    const algoType = algoTypeOf(paramStore);
    // The name is for the messages: the one of the selection, else the host's, else the bare type.
    const nameOf = (type: string) =>
      paramStore.selectStore?.currentAlgoName || (this.host.algorithmName?.(type) ?? type);
    const selection = { ...paramStore, selectType };
    const fault = algorithmFault(algorithmChecks(nameOf), { selection, market, stktype, bsflag });
    // Permission is asked for only when the algorithm fits the row at all, so a fault of the row
    // is told before one of the account.
    const barred = fault ? '' : this.barredFrom(paramStore, algoType, row.projectid);
    if (!fault && !barred) return SUPPORTED;
    // Three cases can do without: an account with no permission, an algorithm of the partial
    // lists, and a chase in Hong Kong. Any other fault holds the row back.
    const goesWithout =
      barred !== '' || partial.includes(algoType) || (selectType === SelectType.AutoOrder && isHKMarket(market));
    // a basket is one instruction: all of it is left to somebody, or nothing
    return { isSupportAlgo: false, shouldDoOrder: goesWithout && !row.group_no, errorMsg: fault || barred };
  }

  private barredFrom({ selectStore }: AlgoSelection, algoType: string, projectid: unknown): string {
    // A chase has no algorithm type and so needs no permission, and a host that can't tell bars
    // nobody.
    if (!algoType || !selectStore || !this.host.algorithmAuth) return '';
    const known = this.barred.get(selectStore) ?? new Map<unknown, string>();
    this.barred.set(selectStore, known);
    // An empty answer means allowed and is remembered as well, which is why this is ?? and not ||:
    // with || each allowed row would ask again.
    const fault = known.get(projectid) ?? this.host.algorithmAuth(projectid, algoType);
    known.set(projectid, fault);
    return fault;
  }

  /** How a row is priced: by the algorithm that has it, which keeps to the row's price or to none, or as the row says. */
  termsOf({ inputData: row, paramStore = {} }: ImportInput): Pick<ImportRow, 'price_mode' | 'price_type' | 'price'> {
    const { price_mode = '', price_type = '', price } = row;
    // An algorithm that can't have the row has no say in its price, so the row's own terms stand.
    const isLeft = algoTypeOf(paramStore) && this.isSupportAlgo({ inputData: row, paramStore }).isSupportAlgo;
    if (!isLeft) return { price_mode, price_type, price };
    // Any price sends 0 and drops the row's price. Every other mode of the selection becomes a
    // limit at the row's price, and the row's price type is dropped either way.
    const isAny = paramStore.selectStore?.priceMode === PriceMode.ANY_PRICE;
    return isAny
      ? { price_mode: PriceMode.ANY_PRICE, price_type: '', price: 0 }
      : { price_mode: PriceMode.LIMIT_PRICE, price_type: '', price };
  }

  getAutoOrderStrategies({ inputData: row, paramStore = {} }: ImportInput): Validator[] {
    const { market = '', stkcode = '' } = row;
    const stktype = this.host.cache.stock(market, stkcode)?.stktype ?? '';
    const { selectType, selectStore } = paramStore;
    const isChase = selectType === SelectType.AutoOrder;
    // The mode of the store counts only while something is selected, so one left over from an
    // earlier choice refuses nothing.
    const isMarket = [row.price_mode, selectType && selectStore?.priceMode].includes(PriceMode.MARKET_PRICE);
    // Only the Hong Kong chase lets the row go out without it. The other two faults refuse the
    // row.
    return [
      {
        isError: CheckReitsSupportAutoOrder(selectType, stktype),
        errorField: 'instrtype',
        errorMsg: '自动追单暂不支持reits基金',
      },
      {
        isError: isChase && isHKMarket(market),
        ...{ errorField: 'instrtype', errorMsg: '自动追单暂不支持港股', shouldDoOrder: true },
      },
      { isError: isMarket && shortSales.has(row.bsflag), errorField: 'price', errorMsg: '融券卖出不支持市价' },
    ];
  }

  /** A request for each group, and one for each row without. Numbered groups come first, by their number. */
  createOrderData({
    datas = [],
    orderParamSetting,
    investstrategy = '',
    ...asked
  }: ImportRequest): InstrOrderRequest[] {
    // Accepts the number and the text 1 alike.
    const isTrial = numberOf(asked.risk_precalc) === 1;
    const requests: { group: string; datas: TradeRow[]; params: TradeRow }[] = [];
    const groups = new Map<string, TradeRow[]>();
    for (const row of datas) {
      // As text, so that 1 from one row and '1' from another are the same group.
      const group = textOf(row.group_no);
      const rows = groups.get(group) ?? [];
      rows.push(this.getData(row));
      // The array is already in a request, so a later row joins it just by the push above.
      // Everything in params therefore comes from the first row of a group.
      if (rows.length > 1) continue;
      // Rows without a group are never stored, so each of them finds no array and starts a request
      // of its own.
      if (group) groups.set(group, rows);
      // Later spreads win: the chosen setting comes last and can replace any field set before it,
      // such as instrsubtype.
      const params = defaultInstrParams({
        instrtype: group ? PB_GSDT_InstrType.Combine : PB_GSDT_InstrType.Single,
        ...{ instrsource: instrSource.instrImport, investstrategy, risk_precalc: isTrial ? 1 : '0' },
        risk_precalc_str: isTrial ? textOf(row['risk_precalc_str']) : '',
        // unless the row says otherwise the firm checks money and holdings
        ...(row['avlcheckflag'] === undefined ? {} : { avlcheckflag: row['avlcheckflag'] }),
        ...(group ? { local_group_no: group } : {}),
        ...(isChased(row, orderParamSetting) ? orderParamSetting : {}),
      });
      requests.push({ group, datas: rows, params });
    }
    // Only plain whole numbers count. '07' or a name goes with the others, which keep the order of
    // their arrival.
    const isNumbered = ({ group }: { group: string }) => /^(0|[1-9]\d*)$/.test(group);
    // Compared as numbers, so 10 follows 9 and not 1. Groups that arrive as 2, none, 1 leave as 1,
    // 2, none.
    const numbered = requests.filter(isNumbered).sort((one, other) => Number(one.group) - Number(other.group));
    const others = requests.filter((request) => !isNumbered(request));
    return [...numbered, ...others].map(({ datas: rows, params }) => ({ datas: rows, params }));
  }

  getData(row: ImportRow): TradeRow {
    const { projectid, market = '', stkcode = '', bsflag, price, qty } = row;
    const group = textOf(row.group_no);
    const { serialNum, pellmarStatus } = row;
    // Mode and price are copied as the row has them: the terms of an algorithm aren't applied
    // here.
    return {
      ...{ projectid, combid: 0, pricemode: row.price_mode, pricetype: row.price_type, price, qty },
      ...{ market, stkcode, bsflag, hedgeflag: '0' },
      ...(repayments.has(bsflag) ? { cashgroup_prop: CashType.NORMAL_CASH } : {}),
      ori_paramvalue: OriParamValue.setVal('{}', OriParamValue.Module.TradePanel, {
        ...{ inputNum: qty, stkType: this.host.cache.stock(market, stkcode)?.stktype, numType: numTypeConst.NUM_TYPE },
        zdzqSignId: textOf(row['monitorStockSignStr']),
        // what the compliance service said goes with the order
        ...(serialNum ? { pellmar: { status: pellmarStatus, serialNum } } : {}),
        ...(group ? { local_group_no: group, local_group_name: textOf(row.group_name) } : {}),
      }),
    };
  }

  /** An answer for each request, also for one that failed. Its rows tell the group that they belong to. */
  async doOrderForInstrImport(requests: readonly InstrOrderRequest[]): Promise<LbmAnswer[]> {
    // All requests start at once, and Promise.all keeps their order whichever answers first. A
    // failure has to come as an answer with an error: a rejected promise would reject the whole
    // call.
    const sent = requests.map(async (request) => {
      const answers = await this.instrOrderMulti(request);
      const local_group_no = request.params?.['local_group_no'];
      for (const answer of answers) {
        const error = errorOf(answer);
        if (error) processLog.error('[doOrderForInstrImport]', error.errmsg);
        // A request without a group has nothing to mark, but its error has been logged by now.
        if (!local_group_no) continue;
        // Written into the rows of the answer itself, so the caller finds the group there without
        // matching answers to requests.
        for (const row of rowsIn(answer)) row['local_group_no'] = local_group_no;
      }
      return answers;
    });
    return (await Promise.all(sent)).flat();
  }

  /** A row as its confirmation shows it. */
  toPopupData(input: ImportInput): TradeRow {
    const { price_mode: pricemode, price_type: pricetype = '', market, ...row } = input.inputData;
    const isMarket = pricemode === PriceMode.MARKET_PRICE;
    // The three strings are the candidates for the exchanges, and marketPriceType picks by market.
    // With the kind in one place and blanks in the others, it shows up only for its own exchange.
    const own = (of: [string, string, string]) => (isMarket ? marketPriceType(market, ...of) : '');
    // The raw row is spread first, so that the calculated price below replaces the one that was
    // imported.
    return {
      ...{ ...row, market, pricemode, pricetype, pricetypesz: own([pricetype, '', '']) },
      ...{ pricetypesh: own(['', pricetype, '']), pricetypeNT: own(['', '', pricetype]) },
      ...{ money: this.getMoney(input), price: this.getPrice(input) },
    };
  }

  getPrice({ inputData: row, paramStore = {} }: ImportInput): number {
    const { market = '', stkcode = '', price_mode: priceMode, price_type: priceType = '' } = row;
    const { cache } = this.host;
    // An empty price counts as 0 here, which lets the fallbacks below treat it as no price.
    const typed = numberOf(row.price) || 0;
    const quote = cache.quote(market, stkcode) as CachedQuote | undefined;
    const security = cache.stock(market, stkcode);
    if (algoTypeOf(paramStore) && this.isSupportAlgo({ inputData: row, paramStore }).isSupportAlgo) {
      const isAny = paramStore.selectStore?.priceMode === PriceMode.ANY_PRICE;
      // The algorithm sends no price of its own at any price, so the last one is shown, or the
      // row's when there is no quote.
      return (isAny && quote && lastPrice(quote)) || typed;
    }
    if (!security || !quote) return typed;
    // whoever finds the price begins at the last one: such an order isn't for nothing
    if (priceMode === PriceMode.ANY_PRICE) return lastPrice(quote) || typed;
    // Whatever isn't known as a sale is priced like a purchase.
    const isBuy = businessProps[row.bsflag ?? '']?.opType !== opTypeConst.Sale;
    if (isMarketPrice({ priceMode })) {
      // Here the row's price is the worst that the order accepts, so it already bounds the money.
      if (keepsProtectionPrice({ cache, security, input: { market, stkcode } })) return typed;
      // Otherwise the day's limit is the worst case: with limits of 11 and 9 a purchase is shown
      // at 11 and a sale at 9. A security without limits falls back to the last price.
      return numberOf(isBuy ? quote.maxrisevalue : quote.maxdownvalue) || lastPrice(quote);
    }
    // If the followed side of the quote gives no price, the row's own stands in.
    return (priceMode === PriceMode.FOLLOW_PRICE && followedPrice(quote, priceType, isBuy)) || typed;
  }

  /** In yuan, with the interest that comes with a bond. */
  getMoney(input: ImportInput): number {
    const { market = '', stkcode = '', bsflag = '', qty } = input.inputData;
    // Uses the shown price, so that money and price in a confirmation belong together, also for
    // market orders.
    const order = { market, stkcode, qty, price: this.getPrice(input) };
    return orderMoney(this.host.cache, order, { isSale: businessProps[bsflag]?.opType !== opTypeConst.Buy });
  }
}

/** Who buys a repo may mean to lend or to borrow: a row says which. */
function sideFault({ bsflag }: ImportRow, security: Security | undefined): string {
  // Right when both are repos or neither is. An unknown security is left to the fault that
  // validate has for it.
  if (!security || isBuyBackStkType(security.stktype) === repoFlags.has(bsflag)) return '';
  return repoFlags.has(bsflag) ? '该证券不是债券回购，不能正回购或逆回购' : '债券回购的业务类型须为正回购或逆回购';
}

/** Hong Kong's shares go out without the chase that was chosen for all. */
function isChased({ market = '' }: ImportRow, setting: TradeRow = {}): boolean {
  // A chase is known by either of two marks, the flag or the subtype, since a setting may carry
  // just one.
  const isChase = setting['$autoAddOrder'] || textOf(setting[F.FN_INSTRSUBTYPE]) === instr_sub_type_const.autoAddOrder;
  // True means that the setting applies to the row, also when it is an algorithm and no chase.
  return !(isHKMarket(market) && isChase);
}

function rowsIn(answer: LbmAnswer): TradeRow[] {
  // Answers come either as sets of rows already or in a raw form that has to be formatted first.
  const sets = Array.isArray(answer.results) ? answer.results : formatDataset(answer);
  // What isn't a record is dropped, since the caller writes a field into each row.
  return sets.flat().filter(isRecord);
}
