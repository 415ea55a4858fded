import {
  type Account,
  add,
  bsFlagConst,
  calcBuyBackAmtAvl,
  calcMinUtil,
  Deci,
  div,
  PBDicts as F,
  getInterest,
  isBlankValue,
  mul,
  numberOf,
  numTypeConst,
  opTypeConst,
  processLog,
} from '@ob/trade';
import { BOND_FACE } from './bond-face';
import type { BondPledgeRules } from './bond-pledge';
import { wrongUnit } from './bond-trade';
import type { BondHost } from './declarations';
import { InstrRules } from './instr-rules';
import type { Availability, OrderForm, OrderInput, OrderRow } from './order-form';
import { orderRowsOf, type Sides } from './order-rows';
import type { Business } from './order-rules-base';
import type { Side } from './sides';
import type { Check } from './stock-checks';

// Repos pledged for standard bonds: who sells one borrows, who buys one lends. The rate goes out as it was typed.

const { BondSellRepo, BondAntiRepo } = opTypeConst;

function repo(name: '正回购' | '逆回购', quantity: Side['quantity']): Side {
  const whole: Side['whole'] = ({ security }, qty) => calcMinUtil(qty, security?.buyunit);
  const most: Side['quantity'] = (form, asset) => whole(form, quantity(form, asset), 0);
  return {
    label: `最大${name}`,
    quantity: most,
    amount: (form, asset) => mul(most(form, asset), BOND_FACE),
    ofMoney: (form, money) => whole(form, money / BOND_FACE, 0),
    whole,
    held: most,
    over: (limit, isCut) =>
      isCut
        ? `指令${name}数量超出账户最大可${name}数量，取账户最大可${name}数量${limit}张。`
        : `指令${name}数量超出账户最大可${name}数量${limit}张，请确认核实。`,
  };
}

type Pledged = Pick<BondPledgeRules, 'load' | 'getStandardHoldInfo'>;

/** Forms for many accounts have found out once what each has to borrow on. */
const borrowable =
  (pledge: Pledged): Side['quantity'] =>
  ({ input }, asset) => {
    const known = input.funds?.find((fund) => fund.asset === asset)?.maxNum;
    return Math.max(0, numberOf(known ?? pledge.getStandardHoldInfo(asset, input.market ?? '').availFinancing) || 0);
  };
const sidesOf = (pledge: Pledged): Sides => ({
  [BondSellRepo]: repo('正回购', borrowable(pledge)),
  [BondAntiRepo]: repo('逆回购', ({ security }, asset) => {
    // its fee has to be paid as well
    const money = numberOf(asset.detail?.[F.FN_T1INSASSETAVL]) || 0;
    return div(calcBuyBackAmtAvl(money, security?.buyunit), BOND_FACE);
  }),
});

/** Forms for any security buy and sell repos. */
const opTypes: Readonly<Record<string, string>> = { [bsFlagConst.ZHG]: BondSellRepo, [bsFlagConst.NHG]: BondAntiRepo };
const asRepo = (input: OrderInput): OrderInput => ({ ...input, opType: opTypes[input.bsflag ?? ''] ?? input.opType });

const typed =
  (sides: Sides): Check =>
  (form) => {
    const { input, security } = form;
    const { num, numType = numTypeConst.NUM_TYPE, price } = input;
    const [value, rate, unit] = [numberOf(num as number), numberOf(price as number), security?.buyunit || 1];
    const isSplit = numType === numTypeConst.NUM_TYPE && new Deci(value).mod(unit).toNumber() !== 0;
    const step = security?.priceunit;
    const isBetween = Boolean(step) && new Deci(rate).mod(step).toNumber() !== 0;
    const rows = isBlankValue(num) ? [] : orderRowsOf(form, sides);
    return [
      { isError: !(value > 0), errorMsg: '请输入正确的数量', errorField: 'num' },
      { isError: isSplit, errorMsg: wrongUnit(unit), errorField: 'num' },
      { isError: isBlankValue(price) || !(rate > 0), errorMsg: '请输入正确的年化率', errorField: 'price' },
      { isError: isBetween, errorMsg: '年化率非最小变动单位', errorField: 'price' },
      {
        isError: rows.length > 0 && rows.every(({ qty }) => !(qty > 0)),
        errorMsg: '有效指令数量为0',
        errorField: 'num',
      },
    ];
  };

function bondRepo(pledge: Pledged): Business {
  const sides = sidesOf(pledge);
  return { sides, checks: [typed(sides)] };
}

export interface RepoAvailability extends Availability {
  /** For how many days the money is away, and what that brings. Nothing while the days are not known. */
  takeUpDay: number | undefined;
  interest: number | undefined;
}

export class BondRepoRules extends InstrRules {
  private readonly days = new Map<string, number>();
  private isAsked = false;

  constructor(
    private readonly bonds: BondHost,
    private readonly pledge: Pledged,
  ) {
    super(bonds, bondRepo(pledge));
  }

  /** By market and code, as far as they are known: for how many days they take the money. */
  get listed(): ReadonlyMap<string, number> {
    return this.days;
  }

  /** For how many days each repo takes the money, and what bonds count as a pledge. Forms ask once by themselves. */
  async load(): Promise<void> {
    this.isAsked = true;
    await this.pledge.load();
    for (const { market, stkcode, cashholdingdays } of await this.bonds.queryBuybackList()) {
      this.days.set(`${market}:${stkcode}`, numberOf(cashholdingdays));
    }
  }

  /** Before a holiday the same repo takes the money for longer. */
  async renew(): Promise<void> {
    if (this.isAsked) await this.load();
  }

  getBSFlag(opType: string): string | undefined {
    return Object.keys(opTypes).find((bsflag) => opTypes[bsflag] === opType);
  }

  protected override formOf(input: OrderInput): OrderForm {
    return super.formOf(asRepo(input));
  }

  override calcNumMoneyAvail(input: OrderInput): RepoAvailability {
    if (!this.isAsked)
      this.load().catch((error) => processLog.warn('[BondRepoRules] the days of repos are not known', error));
    const takeUpDay = this.days.get(`${input.market}:${input.stkcode}`);
    const rate = numberOf(input.price as number) || 0;
    // what can't go out brings none
    const ordered = this.calcOrderData(input).filter(({ isHasError }) => !isHasError);
    const interests = ordered.map(({ money }) => getInterest(money, takeUpDay, rate));
    const interest = takeUpDay ? add(0, ...interests) : undefined;
    return { ...super.calcNumMoneyAvail(asRepo(input)), takeUpDay, interest };
  }

  override calcOrderData(input: OrderInput): OrderRow[] {
    return super.calcOrderData({ ...input, bsflag: input.bsflag || this.getBSFlag(input.opType ?? '') || '' });
  }
}
