/*
 * Checks option orders, works out what they freeze or can close, and sends them. Forms go through
 * conditions handed to the base class, while single rows go through a private check against the
 * account's money and holdings; both look the contract up in the host's cache by market and code.
 * The same money and quantity methods feed the row check, the rows of a form and the most an
 * account can do, so a change in one shows in all three. The small lookups at the top are exported
 * for the exercising rules as well.
 */
import {
  add,
  bsFlagConst,
  Constants,
  DEPOSIT_RATE,
  div,
  PBDicts as F,
  formatDate,
  isBlankValue,
  type LbmAnswer,
  marketType,
  moneyForBuying,
  mul,
  numberOf,
  type OptionContract,
  PriceMode,
  round,
  StockOptionDirection,
  summarizeValidation,
  type TradeRow,
  textOf,
  type ValidationSummary,
} from '@ob/trade';
import { findRelatedAccount, parseMarketCode } from './holdings';
import { instrRowOf } from './instr-requests';
import type {
  AlgoSelection,
  Availability,
  OrderInput,
  OrderRow,
  PriceSetting,
  RulesCache,
  SelectedAccount,
} from './order-form';
import { accountRemark, costRemark, sharedConditions, unknownLimit } from './order-remarks';
import { realPriceType } from './order-rows';
import { type Business, OrderRulesBase, type RulesHost } from './order-rules-base';

// Options on funds and shares. An account's contracts stand on three sides: bought, sold, and sold against what its
// client's account for shares holds.

const { GGQQMK, GGQQMP, GGQQSK, GGQQSP, GGQQBK, GGQQBP, ZQSD, ZQJS } = bsFlagConst;
const { right, duty, cover } = Constants.StockOptionHoldDirection;
const DECIMALS = 4;
const ALGORITHMS = 'Quorvex算法';

/** One line of a list of orders. */
export interface OptionRow extends TradeRow {
  readonly projectid?: unknown;
  readonly market?: string;
  readonly stkcode?: string;
  readonly bsflag?: string;
  readonly price?: unknown;
  readonly qty?: unknown;
}

/**
 * The order as the option screens name it: `assets` and `qty` are the form's `funds` and `num`,
 * and are renamed before the check.
 */
export interface OptionOrder {
  readonly assets?: readonly SelectedAccount[];
  readonly stkcode?: string;
  readonly market?: string;
  readonly price?: OrderInput['price'];
  readonly qty?: OrderInput['num'];
}

export interface OptionRequest {
  readonly datas?: readonly OptionRow[];
  readonly orderParamSetting?: TradeRow;
  readonly investstrategy?: string;
  readonly algoParam?: TradeRow;
  readonly risk_precalc?: unknown;
}

export function optionOf(cache: RulesCache, { market, stkcode }: OptionRow | OrderInput): OptionContract | undefined {
  // A blank market or code gives undefined without asking the cache.
  return market && stkcode ? cache.getStockOption(market, stkcode) : undefined;
}

/** yyyyMMdd */
export function todayOf({ clock }: Pick<RulesHost, 'clock'>): string {
  // The day comes from the host's clock, so a test can set it and all rules agree on it.
  return formatDate('yyyyMMdd', new Date(clock.now()));
}

/** The account's contracts on one side. */
export function optionHolding(cache: RulesCache, row: OptionRow, direction: string): TradeRow | undefined {
  return cache.holding(row.projectid, row.market ?? '', row.stkcode ?? '', { direction });
}

const optionTrade = (host: RulesHost): Business => ({
  sides: {},
  checks: [
    ({ input }) => {
      const { funds = [], stkcode, price, num, bsflag } = input;
      const contract = optionOf(host.cache, input);
      // On its exercise date a contract still trades; the day after it is refused. Both are
      // yyyyMMdd text, which sorts by date.
      const isOver = !contract || todayOf(host) > textOf(contract.exercisedate);
      const value = numberOf(price);
      // '1.x' isn't blank but turns into NaN, so both conditions are needed.
      const isPriced = !isBlankValue(price) && !Number.isNaN(value);
      // A contract that isn't found counts as a put here, too, but its own message stands earlier
      // in the list and is told instead.
      const isCoveredPut = bsflag === GGQQBK && contract?.callorput !== StockOptionDirection.call;
      const isLeft = input.paramStore?.isQXAlgo === true;
      // The first condition that fails gives the message, so what a later one relies on has to be
      // asked before it.
      return [
        {
          isError: isLeft && input.isSplit === true,
          errorField: 'instrtype',
          errorMsg: `${ALGORITHMS}、限价拆单暂不支持同时使用`,
        },
        {
          isError: isLeft && input.isFOK === true && input.priceMode === PriceMode.LIMIT_PRICE,
          errorField: 'instrtype',
          errorMsg: `${ALGORITHMS}、FOK价格类型暂不支持同时使用`,
        },
        { isError: !funds.length, errorField: 'assets', errorMsg: '请选择交易账户' },
        { isError: !stkcode, errorField: 'stkcode', errorMsg: '请输入期权合约代码' },
        { isError: isOver, errorField: 'stkcode', errorMsg: '请输入正确的期权合约代码' },
        {
          isError: !isPriced,
          errorField: 'price',
          errorMsg: costRemark({ pricemode: input.priceMode ?? '', price: value }) || '请输入期权合约价格',
        },
        {
          // 0.1234 stays the same when rounded to 4 places, 0.12345 doesn't. NaN would fail here
          // as well, which is why the check for a readable price comes first.
          isError: () => round(value, DECIMALS) !== value,
          errorField: 'price',
          errorMsg: '期权合约价格不能超过4位小数',
        },
        { isError: !numberOf(num), errorField: 'qty', errorMsg: '请输入期权合约数量' },
        { isError: isCoveredPut, errorField: 'stkcode', errorMsg: '备兑开仓不能交易认沽合约' },
      ];
    },
  ],
});

function availabilityOf(label: string, quantity: number): Availability {
  // Part of a contract can't be traded: 1.99 becomes 1.
  const numAvail = Math.floor(quantity);
  return { numAvail, placeholder: `${label}${numAvail}` };
}

/** How the firm is told to price it: all at once or not at all is a kind of limit order. */
export function optionPriceType(input: OrderInput): string {
  const isLimit = input.priceMode === PriceMode.LIMIT_PRICE;
  return isLimit && input.isFOK ? FILL_OR_KILL : realPriceType(input);
}
const FILL_OR_KILL = 'k';

/** Which side an order closes. */
const closes: Readonly<Record<string, string>> = { [GGQQMP]: duty, [GGQQSP]: right, [GGQQBP]: cover };

export class StockOptionRules extends OrderRulesBase {
  constructor(host: RulesHost) {
    super(host, optionTrade(host));
  }

  /** A form; and under the names of the option screens, an order or one line of several. */
  override readonly validate = Object.assign(
    (input: OrderInput, setting?: PriceSetting) => super.validate(input, setting),
    {
      // Renames the fields and uses the form's conditions, so money and holdings aren't looked at
      // here.
      doOrderData: (
        { orderData: { assets: funds, qty: num, ...order } }: { orderData: OptionOrder },
        bsflag: string,
        paramStore?: AlgoSelection,
      ): ValidationSummary => this.examine({ ...order, funds, num, bsflag, paramStore }),
      instrData: ({ rowData }: { rowData: OptionRow }): ValidationSummary => this.examineRow(rowData),
    },
  );

  /** What the account lacks is a warning: the firm has the last word. */
  private examineRow(row: OptionRow): ValidationSummary {
    const { bsflag = '' } = row;
    const qty = numberOf(row.qty) || 0;
    const asset = this.host.cache.asset(row.projectid);
    // Covered calls aren't among these: they tie up the underlying instead of money and have their
    // own condition below.
    const opens = bsflag === GGQQMK || bsflag === GGQQSK;
    // In units of the underlying, as the holding is: 2 contracts of 10,000 need 20,000.
    const covered = mul(qty, optionOf(this.host.cache, row)?.multiplierunit ?? 0);
    // If there are words for a limit that isn't known, they replace all three messages about a
    // shortage, which would claim too much.
    const unknown = unknownLimit(this.host.cache, row.projectid);
    // The three shortages let the order go on; the shared conditions can block it, as a frozen
    // account does, and such an error is told although it stands last.
    return summarizeValidation([
      {
        isError: opens && this.costOf(row) > this.getAvailMoneyByBSflag(row),
        ...{ errorField: 'money', errorMsg: unknown || '指令所需冻结权利金超过账户资金可用', shouldDoOrder: true },
      },
      {
        isError: bsflag === GGQQBK && covered > this.getCompareQtyForBK(row),
        ...{ errorField: 'stkhold', errorMsg: unknown || '备兑开仓可用不足', shouldDoOrder: true },
      },
      {
        isError: bsflag in closes && qty > this.getAvailQtyByBsflag(row),
        ...{ errorField: 'stkhold', errorMsg: unknown || '期权持仓可用数量不足', shouldDoOrder: true },
      },
      ...sharedConditions({ funds: asset ? [{ asset }] : [] }),
    ]);
  }

  /** One row an account, with what it lacks for the order. */
  override calcOrderData(input: OrderInput): OrderRow[] {
    const contract = optionOf(this.host.cache, input) as (OptionContract & TradeRow) | undefined;
    const { market = '', stkcode = '', bsflag = '', priceMode: pricemode = '', num } = input;
    const qty = numberOf(num) || 0;
    // Without a contract or with a blank quantity there are no rows; a quantity of 0 still makes
    // them.
    if (!contract || isBlankValue(num)) return [];
    const price = numberOf(input.price) || 0;
    return (input.funds ?? []).map(({ asset }) => {
      const { projectid, fundid } = asset;
      const row = { projectid, market, stkcode, bsflag, price, qty };
      // What is wrong with the account itself marks the row as an error and hides a shortage; a
      // shortage alone gives a remark without the mark.
      const refusal = accountRemark(asset);
      return {
        ...row,
        ...{ fundid, combid: 0, stkName: input.stkName, stktype: contract['stktype'], pricemode },
        pricetype: optionPriceType(input),
        ...{ pricetypesz: input.priceTypeSZ, pricetypesh: input.priceTypeSH, inputNum: qty },
        isFOK: optionPriceType(input) === FILL_OR_KILL,
        money: this.getMoneyByBSflag(row),
        ...(refusal && { isHasError: true }),
        remark: refusal || this.examineRow(row).errorMsg,
      };
    });
  }

  /** What the only account can open with its money, or close of what it has. */
  override calcNumMoneyAvail(input: OrderInput): Availability {
    const [account, ...others] = input.funds ?? [];
    const { market, stkcode, bsflag = '', price } = input;
    const contract = optionOf(this.host.cache, input);
    // -1 with no placeholder means there is no figure, as for several accounts, whose limits would
    // differ.
    if (!account || others.length || !contract || !bsflag) return { numAvail: -1, placeholder: '' };
    // Quantity 1 makes the cost below that of one contract, by which the money is then divided.
    const row = { projectid: account.asset.projectid, market, stkcode, bsflag, price, qty: 1 } as OptionRow;
    if (bsflag in closes) return availabilityOf('可平', this.getAvailQtyByBsflag(row));
    // 20,000 units that can cover, at 10,000 a contract, give 2.
    if (bsflag === GGQQBK) return availabilityOf('可开', div(this.getCompareQtyForBK(row), contract.multiplierunit));
    const cost = this.costOf(row);
    // Without a price a purchase costs 0, and dividing by it would give no usable number. Written
    // as a negation, the test catches NaN as well.
    if (!(cost > 0)) return { numAvail: -1, placeholder: '' };
    // An overdrawn account can open 0; a negative figure could be taken for the -1 above.
    return availabilityOf('可开', div(Math.max(0, this.getAvailMoneyByBSflag(row)), cost));
  }

  /** What an order freezes: the premium of what is bought, the margin of what is sold. */
  getMoneyByBSflag(row: OptionRow): number {
    const { cache } = this.host;
    const contract = optionOf(cache, row);
    const qty = numberOf(row.qty) || 0;
    if (!contract) return 0;
    // 2 contracts at 0.5 with 10,000 units each freeze 10,000.
    if (row.bsflag === GGQQMK) return mul(numberOf(row.price) || 0, qty, contract.multiplierunit);
    const margin = numberOf(contract.marginunit) || 0;
    // The account's rate raises the margin: 3000 × 1.25 × 2 = 7500. Covered and closing orders
    // freeze nothing.
    return row.bsflag === GGQQSK ? mul(margin, cache.getOptionMarginRate(), qty) : 0;
  }

  /** The same with what is kept back for the fee of its premium. */
  private costOf(row: OptionRow): number {
    const frozen = this.getMoneyByBSflag(row);
    const unit = optionOf(this.host.cache, row)?.multiplierunit ?? 0;
    // An order that freezes nothing costs nothing, so no fee is added. For a sale the fee is still
    // reckoned on the premium, not on the margin it is added to.
    return frozen && add(frozen, mul(numberOf(row.price) || 0, numberOf(row.qty) || 0, unit, DEPOSIT_RATE));
  }

  getAvailMoneyByBSflag({ projectid, bsflag }: OptionRow): number {
    const asset = this.host.cache.asset(projectid);
    if (!asset) return 0;
    // Buying and selling draw on different amounts of the same account: free money for the
    // premium, free margin for what is sold. Any other flag gets 0.
    if (bsflag === GGQQMK) return moneyForBuying(asset);
    return (bsflag === GGQQSK && numberOf(asset.detail?.[F.FN_CREDIT_ENABLE_MARGIN])) || 0;
  }

  /** How many contracts an order can close. */
  getAvailQtyByBsflag(row: OptionRow): number {
    const side = closes[row.bsflag ?? ''];
    // The side of bought contracts is the text '0', which counts as true; as a number it would be
    // dropped here. An order that closes nothing gets 0.
    return (side && numberOf(optionHolding(this.host.cache, row, side)?.[F.FN_T0STKAVL])) || 0;
  }

  /** How much of the underlying is there to cover calls. */
  getCompareQtyForBK(row: OptionRow): number {
    const { cache } = this.host;
    // The underlying comes as code and market in one text, such as 510050SS, and is split to find
    // its holding.
    const { market, stkcode } = parseMarketCode(textOf(optionOf(cache, row)?.securityid));
    // The shares lie in another account of the same client; if there is none, nothing can be
    // covered.
    const account = findRelatedAccount(cache, row.projectid);
    const holding = account && cache.holding(account.projectid, market, stkcode);
    // Shanghai counts what is locked already, Shenzhen what can still be locked. An unknown market
    // finds no field and comes to 0.
    const fields: Readonly<Record<string, string>> = {
      [marketType.sh]: F.FN_QQ_ENABLE_UNLOCK_AMOUNT,
      [marketType.sz]: F.FN_QQ_ENABLE_LOCK_AMOUNT,
    };
    return numberOf(holding?.[fields[row.market ?? ''] ?? '']) || 0;
  }

  /** A request for each row. */
  doOrderForStockOptionTrade({ datas = [], ...request }: OptionRequest): Promise<LbmAnswer[]>[] {
    const { investstrategy = '', risk_precalc = '0', algoParam, orderParamSetting } = request;
    // The requests start together and their promises are handed back unawaited, so the caller has
    // to wait for them and handle a failure of each.
    return datas.map((row) => {
      const isCovered = row.bsflag === GGQQBK || row.bsflag === GGQQBP;
      const inssubparam_opt = isCovered ? { covered_flag: '1' } : {};
      // Later entries win: the algorithm's and the order's settings may replace the first two, but
      // the covered flag stands last, so neither can overwrite it.
      const params = { investstrategy, risk_precalc, ...algoParam, ...orderParamSetting, inssubparam_opt };
      return this.instrOrderMulti({ datas: [this.sentRow(row)], params });
    });
  }

  /** What covers calls is locked and set free in the account for shares. */
  private sentRow(row: OptionRow): TradeRow {
    const sent = instrRowOf(row, row['ori_paramvalue'] ?? {});
    // These two flags move the underlying and not contracts, so they alone change the account that
    // sends.
    if (row.bsflag !== ZQSD && row.bsflag !== ZQJS) return sent;
    const account = findRelatedAccount(this.host.cache, row.projectid);
    // The accounts swap places: the one for shares sends, and the row's own options account
    // becomes the target, as in 1 for 5.
    return { ...sent, projectid: account?.projectid, targetprojectid: row.projectid };
  }
}
