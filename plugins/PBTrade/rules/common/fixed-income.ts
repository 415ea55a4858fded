/*
 * Checks, sizes and sends bond deals for the exchanges' fixed-income platforms, and judges whether
 * an agreed trade can be released. A `Platform` holds what differs between the exchanges, the
 * fields of the other side and the shape of the parameters, while `FixedIncomeRules` treats
 * whichever it was given alike. One form row runs through it: `validate` turns it into conditions,
 * the quantity methods price it from the host's cache, and `instrOrder` makes the instruction.
 * `instrOrder` checks nothing itself, so the caller has to run `validate` first.
 */
import {
  type Account,
  Bond_Investor_Type,
  bsFlagConst,
  businessProps,
  dirtyPrice,
  PBDicts as F,
  FixedIncomeTradingType,
  formatNumWithUnit,
  getAvailableQuantity,
  instr_status_const,
  isBlankValue,
  type LbmAnswer,
  marketType,
  mul,
  netpriceflag,
  numberOf,
  OriParamValue,
  opTypeConst,
  summarizeValidation,
  type TradeRow,
  textOf,
  type ValidationSummary,
  type Validator,
} from '@ob/trade';
import { BOND_FACE } from './bond-face';
import { amountOf, type BondHost, missingOf } from './declarations';
import type { OrderRulesBase } from './order-rules-base';
import { seatOf } from './seats';

// Bonds on the exchanges' fixed-income platforms: agreed with a partner, or offered at a firm price.

export interface Platform {
  /** What belongs to the other side, with its caption. */
  readonly counterparty: readonly (readonly [field: string, caption: string])[];
  /** What of the declaration goes into the instruction. */
  params(input: TradeRow, host: BondHost): TradeRow;
}

/**
 * A name that the row lacks still gets its key, with undefined as the value.
 */
const pick = (row: TradeRow, ...names: string[]) => Object.fromEntries(names.map((name) => [name, row[name]]));
/**
 * For these two investor types the agreement number is compulsory in `otherSide` and asked for in
 * `validateOptionParam`, whatever the platform.
 */
const needsNumber = ({ trdrivalinvestorType }: TradeRow) =>
  [Bond_Investor_Type.JGJJ, Bond_Investor_Type.GRJJ].some((type) => type === textOf(trdrivalinvestorType));
const agreement = ['cbpconfer_id', '约定编号'] as const;
/**
 * The directions whose settlement period Shenzhen is told.
 */
const clicked: readonly unknown[] = [bsFlagConst.XQBDJQR, bsFlagConst.XQSDJQR];

/**
 * Shared by Shanghai and Beijing, which get the settlement period whatever the direction.
 */
const bondParam = (input: TradeRow): TradeRow => ({
  ...pick(input, 'trader_id', 'trdrivaltrader', 'trdrivalcompany', 'cbpconfer_id', 'settle_type', 'remark'),
  settle_period: input['settle_period'],
});

export const shenzhenPlatform: Platform = {
  counterparty: [
    ['trdrivaltrader', '对方交易员'],
    ['trdrivalinvestor', '对方交易主体'],
  ],
  // All that Shenzhen takes travels inside `bondparam`. For directions outside `clicked` a
  // settlement period left in the form is replaced by an empty text. The key `min_deal_amount`
  // exists just where the host has minimum deals, and a blank amount there becomes undefined, not
  // 0.
  params: (input, host) => ({
    bondparam: {
      ...pick(input, 'trader_id', 'bond_investor_id', 'trdrivaltrader', 'trdrivalinvestor', 'cbpconfer_id'),
      ...pick(input, 'quote_id', 'settle_type', 'exec_id', 'remark'),
      settle_period: clicked.includes(input['bsFlag']) ? input['settle_period'] : '',
      ...(host.hasMinimumDeals() ? { min_deal_amount: amountOf(input['min_deal_amount']) } : {}),
    },
  }),
};

export const shanghaiPlatform: Platform = {
  counterparty: [
    ['contactor', '对方交易员'],
    ['contractNo', '约定编号'],
  ],
  // The contact and the contract number stand beside `bondparam`, not in it, and go out as empty
  // texts when the form has none.
  params: (input) => ({
    fixincome_type: input['fixincomeType'],
    ...{ contractno: input['contractNo'] ?? '', contactor: input['contactor'] ?? '' },
    bondparam: bondParam(input),
  }),
};

/**
 * The agreement number is part of the list itself, so `otherSide` demands it here for any investor
 * type.
 */
export const beijingPlatform: Platform = {
  counterparty: [['trdrivaltrader', '对方交易员'], ['trdrivalcompany', '对方交易商'], agreement],
  params: (input) => ({ bondparam: bondParam(input) }),
};

/** Whose smallest quantity and unit a direction has. */
const unitNames: Readonly<Record<string, readonly [unit: string, minimum: string]>> = {
  [opTypeConst.Buy]: ['buyunit', 'minbuyqty'],
  [opTypeConst.Sale]: ['saleunit', 'minsaleqty'],
};

/**
 * `bsFlag` decides the direction that is reckoned, but unit and minimum follow `input.opType`.
 * Both have to mean the same side, or a sale is measured by the units of a purchase.
 */
interface QuantityQuery {
  asset: Account;
  input: TradeRow;
  bsFlag: string;
}

export class FixedIncomeRules {
  constructor(
    private readonly host: BondHost,
    private readonly orders: Pick<OrderRulesBase, 'instrOrderMulti'>,
    private readonly platform: Platform,
  ) {}

  /**
   * Both lists start with the blanks and go on to the quantities, and screens rely on that order.
   * They differ in wording and in that the other side matters to `matchDeclare` alone.
   */
  readonly validate = {
    /** `atTraderNode`: the other side is filled in later. */
    matchDeclare: (input: TradeRow, atTraderNode = false): ValidationSummary =>
      summarizeValidation([
        ...filledIn(input),
        ...quantities(input, {
          little: (face, bonds) => `交易面额需大于${face}元面额（${bonds}张）`,
          split: (face, bonds) => `债券交易面额需为${face}元面额（${bonds}张）整数倍`,
        }),
        ...(atTraderNode ? [] : this.otherSide(input)),
      ]),
    priceDeclare: (input: TradeRow): ValidationSummary =>
      summarizeValidation([
        ...filledIn(input),
        ...quantities(input, {
          little: (face, bonds) => `交易面额需大于等于${face}元面额（${bonds}张）`,
          split: (face, bonds) => `交易面额需为${face}元面额（${bonds}张）的整数倍`,
        }),
      ]),
  };

  /**
   * Captions get "代码" appended, except the agreement number, which is no code. The condition at
   * the end covers platforms whose own list lacks that number, such as Shenzhen, when the investor
   * type calls for it.
   */
  private otherSide(input: TradeRow): Validator[] {
    const codes = this.platform.counterparty.map(([field, caption]): Validator => {
      const name = field === agreement[0] || field === 'contractNo' ? caption : `${caption}代码`;
      return { isError: isBlankValue(input[field]), errorMsg: `请输入${name}`, errorField: field };
    });
    const isOpen = needsNumber(input) && isBlankValue(input[agreement[0]]);
    return [...codes, { isError: isOpen, errorMsg: '请输入约定编号', errorField: agreement[0] }];
  }

  /**
   * Unlike `otherSide` this doesn't stop the order: `missingOf` names the blanks in one message
   * and lets the user go on.
   */
  validateOptionParam(input: TradeRow): ValidationSummary {
    const { counterparty } = this.platform;
    return missingOf(input, needsNumber(input) ? [...counterparty, agreement] : counterparty);
  }

  getDirtyPrice(input: TradeRow): number {
    return this.getDirtyPriceByPrice({ price: input['price'], input });
  }

  /** A bond without a price is reckoned at its face value. */
  getDirtyPriceByPrice({ price, input }: { price: unknown; input: TradeRow }): number {
    // With `||` a price of 0 or NaN falls back to the face value too, not just a missing one.
    const value = numberOf(price) || BOND_FACE;
    return dirtyPrice(this.host.cache, textOf(input['market']), textOf(input['stkcode']), value);
  }

  getNamedCounterpartyMaxQty(query: QuantityQuery): number {
    return this.most(query, false);
  }

  /** At a firm price a sale comes in whole units too. */
  getFirmPriceMaxQty(query: QuantityQuery): number {
    return this.most(query, true);
  }

  /**
   * A bond that the cache doesn't know gives 0. Unit and minimum are handed on only when they are
   * above 0, because 0 from `unitsOf` means that none is known. The minimum is passed for
   * purchases alone; that of a sale is checked in `quantities`.
   */
  private most({ asset, input, bsFlag }: QuantityQuery, isToFixed: boolean): number {
    const stockInfo = this.host.cache.stock(textOf(input['market']), textOf(input['stkcode']));
    if (!stockInfo) return 0;
    const { unit, minimum } = unitsOf(input);
    return getAvailableQuantity(this.host.cache, {
      ...{ asset, stockInfo, price: this.getDirtyPrice(input), bsflag: bsFlag, isToFixed },
      ...(unit ? { unit } : {}),
      ...(minimum && input['opType'] === opTypeConst.Buy ? { minbuyqty: minimum } : {}),
    });
  }

  getNamedCounterpartyCalcInfo(input: TradeRow) {
    return this.calcInfo(input, false);
  }

  getFirmPriceCalcInfo(input: TradeRow) {
    return this.calcInfo(input, true);
  }

  /**
   * Without a code, a known account or a price the answer is `nothing`, so a blank price never
   * reaches the fallback to face value. Otherwise 500 available bonds on a buying flag give the
   * placeholder "可买500"; a flag that `businessProps` doesn't know reads as a sale.
   */
  private calcInfo(input: TradeRow, isToFixed: boolean) {
    const nothing = { numAvail: 0, placeholder: '', tradePriceType: netpriceflag.netprice, price: null };
    const asset = this.host.cache.asset(input['projectid']);
    if (!input['stkcode'] || !asset || isBlankValue(input['price'])) return nothing;
    const bsFlag = textOf(input['bsFlag']);
    const numAvail = this.most({ asset, input, bsFlag }, isToFixed) || 0;
    const side = businessProps[bsFlag]?.opType === opTypeConst.Buy ? '可买' : '可卖';
    return { ...nothing, numAvail, placeholder: `${side}${numAvail}` };
  }

  getSeat(projectid: unknown, market: string): string {
    return seatOf(this.host.cache, projectid, market);
  }

  /** `isTradeCancel`: releases a trade that both sides have agreed on already. */
  instrOrder(input: TradeRow, isTradeCancel = false): Promise<LbmAnswer[]> {
    const { projectid, price, num, market, stkcode, bsFlag, trdrivalinvestorType } = input;
    const { risk_precalc = 0, investstrategy = '' } = input;
    // what was signed for it
    const declared = textOf(input['ori_paramvalue']);
    // `bondparam` is taken out of the rest because the terms of a release have to be merged into
    // it. They are spread last and so replace the remark and agreement number that the platform
    // put there.
    const { bondparam, ...params } = this.platform.params(input, this.host);
    const release = {
      ...{ remark: input['tradeCancelReason'], cbpconfer_id: input['tradeCancelNo'] },
      orig_business_id: input['business_id'],
    };
    // Starts from the text that came with the input, and from an empty object only when there is
    // none, then adds the investor type under the fixed-income module.
    const kept = OriParamValue.setVal(declared || '{}', OriParamValue.Module.FixedIncome, { trdrivalinvestorType });
    return this.orders.instrOrderMulti({
      datas: [
        {
          ...{ projectid, combid: 0, price: amountOf(price), instrqty: amountOf(num), market, stkcode },
          ...{ bsflag: bsFlag, ori_paramvalue: kept },
        },
      ],
      params: {
        ...{ ...params, risk_precalc, investstrategy },
        bondparam: { ...(bondparam as TradeRow), ...(isTradeCancel ? release : {}) },
      },
    });
  }

  /** Marks which trades can be released, and what speaks against it. */
  async validateTradeCancel(rows: TradeRow[], needCancelInfo = false): Promise<TradeRow[]> {
    const { match } = FixedIncomeTradingType;
    // Several trades in one bond ask for its code once.
    const codes = [...new Set(rows.map((row) => textOf(row[F.FN_STKCODE])))];
    // Asked for Shenzhen whatever the rows say: a row of another market is refused by the first
    // condition of `release` anyway.
    const infos = await this.host.tradingInfo(marketType.sz, codes, match);
    for (const row of rows) {
      const info = infos.get(`${marketType.sz}:${textOf(row[F.FN_STKCODE])}:${match}`);
      // The types come as one text joined by commas. Splitting it keeps a longer code that merely
      // contains `match` from counting, and a bond without a record counts as not matched.
      const isMatched = textOf(info?.['tradingtype']).split(',').includes(match);
      const { errorMsg, shouldDoOrder } = summarizeValidation(this.release(row, needCancelInfo, isMatched));
      // The caller's own rows are changed, and the message replaces whatever remark the row had,
      // even when nothing was found.
      row['shouldDoOrder'] = shouldDoOrder;
      row[F.FN_REMARK] = errorMsg;
    }
    return rows;
  }

  /**
   * The first two conditions forbid the release: another market, or an instruction without any
   * match. The others are warnings. `needCancelInfo` expects number and reason on the row itself.
   */
  private release(row: TradeRow, needCancelInfo: boolean, isMatched: boolean): Validator[] {
    const isSettled = textOf(row[F.FN_EX_INSTRSTATUS]) === instr_status_const.settle;
    return [
      {
        isError: textOf(row[F.FN_MARKET]) !== marketType.sz,
        errorMsg: '目前仅深圳交易所支持交易解除功能，请您确认核实。',
      },
      {
        isError: !this.host.matchesOf(row[F.FN_KID]).length,
        errorMsg: '该指令未委托出去，如需撤销请使用指令撤销功能。',
      },
      ...(needCancelInfo ? releaseTermsMissing(row) : []),
      warn(isSettled, '该指令状态为【已交收】状态，交易解除可能失败，请确认核实。'),
      warn(isMatched, '该指令证券代码支持匹配成交，交易解除可能失败，请确认核实。'),
    ];
  }
}

const warn = (isError: boolean, errorMsg: string): Validator => ({ isError, errorMsg, shouldDoOrder: true });

/** Who releases a trade is told, and may go on. */
export const releaseTermsMissing = ({ tradeCancelNo, tradeCancelReason }: TradeRow): readonly Validator[] => [
  warn(isBlankValue(tradeCancelNo), '约定编号未填入，请您确认核实。'),
  warn(isBlankValue(tradeCancelReason), '解除原因未填入，请您确认核实'),
];

/**
 * 0 stands for "no rule": it comes out for a direction that is neither purchase nor sale, for a
 * missing record and for a text that is no number. Fractions are cut off, so "10.00" gives 10.
 */
function unitsOf({ priceUnitInfo, opType }: TradeRow): { unit: number; minimum: number } {
  const [unit, minimum] = unitNames[textOf(opType)] ?? [];
  const record = (priceUnitInfo ?? {}) as TradeRow;
  const whole = (name = '') => Number.parseInt(textOf(record[name]), 10) || 0;
  return { unit: whole(unit), minimum: whole(minimum) };
}

/**
 * `!(x > 0)` is also true for NaN, which `x <= 0` would let pass. A missing code is reported at
 * the field `stock`, not `stkcode`.
 */
export function filledIn({ projectid, stkcode, price, num }: TradeRow): Validator[] {
  return [
    { isError: isBlankValue(projectid), errorMsg: '请选择【产品/账户】', errorField: 'projectid' },
    { isError: isBlankValue(stkcode), errorMsg: '请输入证券代码', errorField: 'stock' },
    { isError: isBlankValue(price), errorMsg: '请输入证券价格', errorField: 'price' },
    { isError: !(numberOf(price) > 0), errorMsg: '请输入正确的证券价格', errorField: 'price' },
    { isError: isBlankValue(num), errorMsg: '请输入数量或面额', errorField: 'num' },
    { isError: !(numberOf(num) > 0), errorMsg: '请输入正确的数量或面额', errorField: 'num' },
    // part of a bond is none
    { isError: !Number.isInteger(numberOf(num)), errorMsg: '面额需为100元的整数倍', errorField: 'num' },
  ];
}

type QuantityText = (face: string | number, bonds: number) => string;

/**
 * Quantities count bonds, while the messages also give their face value. With a unit of 10, 25
 * bonds leave 5 and fail the second condition, 30 pass. A unit or minimum of 0 switches its
 * condition off.
 */
function quantities(input: TradeRow, { little, split }: Record<'little' | 'split', QuantityText>): Validator[] {
  const { unit, minimum } = unitsOf(input);
  const qty = numberOf(input['num']);
  const faceOf = (bonds: number) => formatNumWithUnit(mul(bonds, BOND_FACE));
  return [
    { isError: minimum > 0 && qty < minimum, errorMsg: little(faceOf(minimum), minimum), errorField: 'num' },
    { isError: unit > 0 && qty % unit !== 0, errorMsg: split(faceOf(unit), unit), errorField: 'num' },
  ];
}
