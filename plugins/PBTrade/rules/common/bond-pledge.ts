import {
  type Account,
  add,
  bsFlagConst,
  buildStkid,
  calcMinUtil,
  div,
  PBDicts as F,
  GSDT_DIRECTIONCTRL,
  isFundStkType,
  type LbmAnswer,
  marketType,
  mul,
  numberOf,
  numTypeConst,
  opTypeConst,
  PriceMode,
  PriceType,
  type Security,
  sub,
  summarizeValidation,
  type TradeRow,
  textOf,
  type ValidationSummary,
} from '@ob/trade';
import type { BondHost } from './declarations';
import type { InstrOrderRequest } from './instr-requests';
import { type Availability, type InputResult, type OrderInput, type OrderRow, rowResultOf } from './order-form';
import { numbersOf } from './order-quantities';
import { unknownLimit } from './order-remarks';
import type { OrderRulesBase } from './order-rules-base';

// Bonds are pledged to count as standard bonds, on which money can be borrowed.

interface Standard {
  code: string;
  name: string;
  /** What bonds come in, and funds of bonds. */
  unit: number;
  fundUnit: number;
  /** The most of a fund in one order. */
  fundMost: number;
}

const standards: Readonly<Record<string, Standard>> = {
  [marketType.sz]: { code: '131990', name: '深圳标准券', unit: 1, fundUnit: 1, fundMost: Number.POSITIVE_INFINITY },
  [marketType.sh]: { code: '888880', name: '上海标准券', unit: 10, fundUnit: 100, fundMost: 100_000 },
};

/** How much of the standard bonds money can be borrowed on. */
const USABLE = 0.9;
const { BondPledgeIn } = opTypeConst;

export interface StandardHoldInfo {
  name: string;
  stkcode: string;
  hasFinancing: number;
  availFinancing: number;
  financingRate: number;
  availPledgeout: number;
  total: number;
}

export interface PledgeAvailability extends Availability {
  /** The rate at which the bond counts, in per cent, and how many standard bonds the typed quantity makes. */
  exchrate: number;
  preview: number;
}

export class BondPledgeRules {
  constructor(
    private readonly host: BondHost,
    private readonly orders: Pick<OrderRulesBase, 'instrOrderMulti'>,
  ) {}

  /** The rates at which bonds count. Who reckons without waiting has called this before. */
  load(): Promise<void> {
    return this.host.loadExchangeRates();
  }

  getStandardExchangedNum(market: string, code: string, qty: number, divisor = 100): number {
    const security = this.host.cache.stock(market, code);
    if (!security) return 0;
    const equivalent = mul(qty, this.rateOf(market, code));
    const isByFace = market === marketType.sz && !isFundStkType(security.stktype);
    return isByFace ? div(mul(equivalent, security.ticketprice), divisor) : equivalent;
  }

  /** What an account's pledged bonds are good for, and what of that is taken. */
  getStandardHoldInfo({ projectid }: Account, market: string): StandardHoldInfo {
    const { code = '', name = '' } = standards[market] ?? {};
    let [total, used, promised] = [0, undefined as number | undefined, 0];
    const { cache } = this.host;
    for (const held of cache.holdingsIn(projectid)) {
      if (textOf(held[F.FN_MARKET]) !== market) continue;
      const stkcode = textOf(held[F.FN_STKCODE]);
      // what schemes have is a part of the whole, and another shareholder card has a pool of its own
      if (cache.holding(projectid, market, stkcode) !== held) continue;
      const amount = (field: string) => numberOf(held[field]) || 0;
      if (stkcode === code) {
        used = amount(F.FN_BZQ_RZ_QTY);
        promised = add(amount(F.FN_INSTRFROZEN_QTY), amount(F.FN_ORDERFROZEN_QTY));
      } else total = add(total, this.getStandardExchangedNum(market, stkcode, amount(F.FN_IMPAWN_QTY)));
    }
    const info = { name, stkcode: code, total };
    if (used === undefined) return { ...info, hasFinancing: 0, availFinancing: 0, financingRate: 0, availPledgeout: 0 };
    // who is about to borrow has taken his part already
    const availFinancing = sub(mul(total, USABLE), used, promised);
    return {
      ...{ ...info, hasFinancing: used, availFinancing, availPledgeout: div(availFinancing, USABLE) },
      financingRate: total ? div(used, total) : 0,
    };
  }

  /** The same once the rates are there. */
  async getSyncStandardHoldInfo(asset: Account, market: string): Promise<StandardHoldInfo> {
    await this.host.loadExchangeRates();
    return this.getStandardHoldInfo(asset, market);
  }

  /** `free` are the standard bonds on which nothing is borrowed, where the caller has promised some of them already. */
  getMaxNum(asset: Account, market: string, stkcode: string, opType: string, free?: number): number {
    const held = this.host.cache.holding(asset.projectid, market, stkcode);
    if (opType === BondPledgeIn) return numberOf(held?.[F.FN_T0STKAVL]) || 0;
    const rate = this.rateOf(market, stkcode);
    const left = free ?? this.getStandardHoldInfo(asset, market).availPledgeout;
    const most = rate ? Math.floor(div(left, rate)) : 0;
    return Math.max(0, Math.min(most, numberOf(held?.[F.FN_IMPAWN_OUT_AVL]) || 0));
  }

  /** Nothing is paid for a pledge. */
  calcOrderData(input: OrderInput): OrderRow[] {
    const { market = '', stkcode = '', opType = '', numType = numTypeConst.NUM_TYPE, funds = [] } = input;
    const { cache } = this.host;
    const security = cache.stock(market, stkcode);
    if (!security) return [];
    const isIn = opType === BondPledgeIn;
    const unit = unitOf(security);
    const numbers = numbersOf({ input, cache, security });
    return funds.map(({ asset }, index) => {
      const most = this.getMaxNum(asset, market, stkcode, opType);
      const inputNum = numbers[index]!;
      const wanted = numType === numTypeConst.NUM_TYPE ? inputNum : div(mul(most, inputNum), 100);
      const whole = calcMinUtil(wanted, unit);
      const row: OrderRow = {
        ...{ projectid: asset.projectid, stkId: buildStkid(market, stkcode), market, stkcode, stkName: input.stkName },
        ...{ pricemode: PriceMode.LIMIT_PRICE, pricetype: PriceType.SUBPIRCETYPE, price: 0, money: 0, remark: '' },
        ...{ stkType: security.stktype, inputNum, opType, numType, exchrate: this.rateOf(market, stkcode) },
        bsflag: isIn ? bsFlagConst.ZQRZ : bsFlagConst.ZQCZ,
        bsflagctrl: isIn ? GSDT_DIRECTIONCTRL.RZ : GSDT_DIRECTIONCTRL.CZ,
        qty: isIn ? Math.min(whole, calcMinUtil(most, unit)) : whole,
      };
      const unknown = whole > most ? unknownLimit(cache, asset.projectid) : '';
      row.remark = unknown || this.remarkOf(security, isIn, { wanted: whole, most });
      return row;
    });
  }

  private remarkOf(security: Security, isIn: boolean, { wanted, most }: { wanted: number; most: number }): string {
    const side = isIn ? '入库' : '出库';
    if (wanted > most) return `指令${side}数量超出账户最大可${side}数量${most}张，请确认核实。`;
    const { fundMost = Number.POSITIVE_INFINITY } = standards[security.market] ?? {};
    return isFundStkType(security.stktype) && wanted > fundMost ? `下达数量超过交易所单笔上限${fundMost}` : '';
  }

  validate(input: OrderInput): InputResult & ValidationSummary {
    const fault = this.numberFault(input);
    return rowResultOf(
      summarizeValidation([
        { isError: fault !== '', errorMsg: fault, errorField: 'num' },
        { isError: () => isEmpty(this.calcOrderData(input)), errorMsg: EMPTY, errorField: 'num' },
      ]),
    );
  }

  private numberFault({ market = '', stkcode = '', numType = numTypeConst.NUM_TYPE, num }: OrderInput): string {
    const security = this.host.cache.stock(market, stkcode);
    const unit = security ? unitOf(security) : 1;
    const value = numberOf(num as number);
    if (value > 0 && !(numType === numTypeConst.NUM_TYPE && value % unit !== 0)) return '';
    const isFund = isFundStkType(security?.stktype ?? '');
    return isFund ? `数量须为最小单位${unit}份的整数倍` : `请输入正确的数量（${unit}张的整数倍）`;
  }

  /** Of a row that is typed over in such a list: what forbids it, else what has to be known. The rates must be there. */
  examineRow(row: TradeRow, opType: string, asset: Account | undefined): { error: string; remark: string } {
    const { errorMsg } = this.validateMulti(row, opType);
    if (errorMsg || !asset) return { error: errorMsg || '没有该资产单元', remark: '' };
    const [market, stkcode, numType] = ['market', 'stkcode', 'numType'].map((name) => textOf(row[name]));
    const kind = numType ? { numType } : {};
    const funds = [{ asset, rate: 0 }];
    const input = { ...kind, market, stkcode, opType, funds, num: numberOf(row['qty']) } as OrderInput;
    const orders = this.calcOrderData(input);
    const error = this.numberFault(input) || (isEmpty(orders) ? EMPTY : '');
    return { error, remark: error ? '' : textOf(orders[0]?.['remark']) };
  }

  /** Of one row in a list of several bonds. */
  validateMulti(row: TradeRow, opType: string): ValidationSummary {
    const [market, stkcode] = [textOf(row['market']), textOf(row['stkcode'])];
    const qty = numberOf(row['qty']);
    const security = this.host.cache.stock(market, stkcode);
    const isFund = market === marketType.sh && isFundStkType(security?.stktype ?? '');
    const isSplit = opType === BondPledgeIn && isFund && qty % standards[market]!.fundUnit !== 0;
    const isBroken = qty % (standards[market]?.unit ?? 1) !== 0;
    return summarizeValidation([
      { isError: !(qty > 0), errorMsg: '请输入正确的数量。', errorField: 'qty' },
      { isError: isBroken, errorMsg: '债券数量非最小数量变动单位。', errorField: 'qty' },
      { isError: isSplit, errorMsg: '数量须为最小单位100份的整数倍。', errorField: 'qty' },
    ]);
  }

  calcNumMoneyAvail(input: OrderInput): PledgeAvailability {
    const { market = '', stkcode = '', opType = '', numType = numTypeConst.NUM_TYPE, funds = [] } = input;
    const security = this.host.cache.stock(market, stkcode);
    const rate = { exchrate: mul(this.rateOf(market, stkcode), 100), preview: 0 };
    if (!security || !funds.length) return { numAvail: 0, placeholder: '', ...rate };
    const most = add(0, ...funds.map(({ asset }) => this.getMaxNum(asset, market, stkcode, opType)));
    const isRatio = numType !== numTypeConst.NUM_TYPE;
    const numAvail = isRatio ? (most > 0 ? 100 : 0) : most;
    // each of several accounts has its own most, and a quantity is for each
    const isTold = isRatio || funds.length === 1;
    const typed = add(0, ...this.calcOrderData(input).map(({ qty }) => qty));
    const divisor = isFundStkType(security.stktype) ? 1 : 100;
    return {
      ...{ ...rate, numAvail },
      placeholder: isTold ? `${opType === BondPledgeIn ? '可入库' : '可出库'}${numAvail}${isRatio ? '%' : '张'}` : '',
      preview: Math.floor(this.getStandardExchangedNum(market, stkcode, typed, divisor)),
    };
  }

  /** `pledgeRequest` makes these. */
  instrOrderMulti(request: InstrOrderRequest): Promise<LbmAnswer[]> {
    return this.orders.instrOrderMulti(request);
  }

  rateOf(market: string, stkcode: string): number {
    return this.host.exchangeRate(market, stkcode) ?? 0;
  }
}

const EMPTY = '有效指令数量为0';
const isEmpty = (orders: readonly OrderRow[]) => !orders.some(({ qty }) => qty > 0);

function unitOf({ market, stktype }: Security): number {
  const { unit = 1, fundUnit = 1 } = standards[market] ?? {};
  return isFundStkType(stktype) ? fundUnit : unit;
}
