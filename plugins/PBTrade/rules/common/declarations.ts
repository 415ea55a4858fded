import {
  type Account,
  add,
  div,
  entrustProp,
  PBDicts as F,
  fbg,
  formatDate,
  isBlankValue,
  type LbmAnswer,
  mul,
  numberOf,
  OriParamValue,
  PledgedMode,
  parseStkid,
  summarizeValidation,
  type TradeRow,
  textOf,
  toFixed,
  type ValidationSummary,
  type Validator,
} from '@ob/trade';
import type { DeclarationLimits, Range } from './declaration-limits';
import { defaultInstrParams } from './instr-requests';
import type { OrderRulesBase, RulesHost } from './order-rules-base';

// Repos and bond loans are agreed between two sides: one declares, the other confirms or refuses. What is declared is
// checked by lists of conditions, whose order, words and fields screens rely on. Rates come as fractions.

export interface BondHost extends RulesHost {
  /** The user places such instructions, and nobody before him. */
  isFirst(projectid: unknown, bsflag: string, market: string): boolean;
  /** The business date as yyyyMMdd. */
  today(): string;
  isFreeAccountUser(): boolean;
  readonly limits: DeclarationLimits;
  /** At which a bond counts as standard bonds. */
  exchangeRate(market: string, stkcode: string): number | undefined;
  loadExchangeRates(): Promise<void>;
  /** For how many days each repo takes the money. */
  queryBuybackList(): Promise<readonly TradeRow[]>;
  /** How bonds are traded on their platform, by market, code and trading type joined by ":". */
  tradingInfo(market: string, codes: readonly string[], tradingtype: string): Promise<ReadonlyMap<string, TradeRow>>;
  /** What the orders of an instruction have matched. */
  matchesOf(instrkid: unknown): readonly TradeRow[];
  queryTradePartner(): Promise<readonly TradeRow[]>;
  /** The smallest deal of a declaration is told to the exchange. */
  hasMinimumDeals(): boolean;
}

export interface Operation {
  checks(form: Declaration): readonly Validator[];
  /** What is checked when the other side's declaration is answered, where it differs. */
  confirm?(form: Declaration): readonly Validator[];
  /** The check of answers, where it has a name of its own. */
  readonly confirmName?: string;
  /** Answers that go out whatever was found: the other side waits for them. */
  isAlwaysSent?(form: Declaration): boolean;
  params(form: Declaration, isConfirm: boolean): TradeRow;
}

export interface DeclarationBusiness<Name extends string> {
  readonly operations: Readonly<Record<Name, Operation>>;
  /** Under which the terms are stored with the instruction. */
  readonly module: 'Repurchase' | 'SZBondLending';
  /** What belongs to the other side, with its caption. */
  readonly counterparty: readonly (readonly [field: string, caption: string])[];
}

interface Option {
  /** To check one field while it is typed. */
  filter?: (validator: Validator) => boolean;
}

export type Validate = (input: TradeRow, option?: Option) => ValidationSummary;
type Checks<Name extends string> = Readonly<
  Record<Name | `${Name}Confirm` | 'transactionDeclarationConfirm', Validate>
>;
type Order = (input: TradeRow, confirm?: boolean) => Promise<LbmAnswer[]>;

/** `order` rejects with what was found when that forbids it. Nothing is sent then. */
export function declarationRules<Name extends string>(
  host: BondHost,
  orders: Pick<OrderRulesBase, 'instrOrderMulti'>,
  { operations, module, counterparty }: DeclarationBusiness<Name>,
) {
  const validate: Record<string, Validate> = {};
  const order: Record<string, Order> = {};
  for (const [name, operation] of Object.entries<Operation>(operations)) {
    const { checks, confirm = checks, confirmName = `${name}Confirm`, isAlwaysSent, params } = operation;
    validate[name] = (input, option) => summarizeValidation(checks(new Declaration(host, input)), option);
    validate[confirmName] = (input, option) => summarizeValidation(confirm(new Declaration(host, input)), option);
    order[name] = async (input, isConfirm = false) => {
      const found = validate[isConfirm ? confirmName : name]!(input);
      const form = new Declaration(host, input);
      if (!found.shouldDoOrder && !isAlwaysSent?.(form)) throw found;
      return orders.instrOrderMulti({
        datas: [rowOf(input, module)],
        params: defaultInstrParams({ entrust_prop: input['entrustProp'], ...params(form, isConfirm) }),
      });
    };
  }
  return {
    validate: validate as Checks<Name>,
    order: order as Readonly<Record<Name, Order>>,
    validateOptionParam: (input: TradeRow) => missingOf(input, counterparty),
  };
}

/** Names what was not filled in. The user is told, and may go on. */
export function missingOf(
  input: TradeRow,
  fields: readonly (readonly [field: string, caption: string])[],
): ValidationSummary {
  const missing = fields.filter(([field]) => isBlankValue(input[field]));
  const captions = missing.map(([, caption]) => caption).join('、');
  const errorMsg = `申报信息未录入${captions}信息，请确认`;
  return summarizeValidation([
    { isError: missing.length > 0, errorMsg, errorField: missing[0]?.[0] ?? '', shouldDoOrder: true },
  ]);
}

function rowOf(input: TradeRow, module: DeclarationBusiness<string>['module']): TradeRow {
  const { projectid, market, stkcode, bsFlag: bsflag, instrqty, price, matchamt, oriParam = {} } = input;
  return {
    ...{ projectid, market, stkcode, bsflag, instrqty: amountOf(instrqty), price: amountOf(price) },
    ...(module === 'Repurchase' ? { instramt: amountOf(matchamt) } : {}),
    ori_paramvalue: OriParamValue.setVal('{}', module, oriParam),
  };
}

/** Forms hand numbers over as texts. Of what is empty the firm hears nothing. */
export function amountOf(value: unknown): number | undefined {
  return isBlankValue(value) ? undefined : numberOf(value);
}

/** The columns that the firm takes as numbers, as numbers. A code isn't one of them: it has to leave as the letter that it is. */
export function withNumbers(row: TradeRow, names: ReadonlySet<string>): TradeRow {
  const entries = Object.entries(row).map(([name, value]) => [name, names.has(name) ? amountOf(value) : textOf(value)]);
  return Object.fromEntries(entries);
}

const pledged = ['stkid', 'impawnqty', 'impawnamt', 'exchrate', 'stock_property', 'impawn_bs'];
const pledgedNumbers = new Set(['impawnqty', 'impawnamt', 'exchrate']);

export function pledgedBonds({ impawn_list }: TradeRow): TradeRow[] {
  const list = Array.isArray(impawn_list) ? (impawn_list as TradeRow[]) : [];
  return list.map((bond) =>
    withNumbers(
      Object.fromEntries(pledged.filter((name) => name in bond).map((name) => [name, bond[name]])),
      pledgedNumbers,
    ),
  );
}

const {
  XYHGCQSBQR,
  XYHGCQSBJJ,
  XYHGDQXZQR,
  XYHGDQXZJJ,
  XYHGTQZZQR,
  XYHGTQZZJJ,
  XYHGHQSBQR,
  XYHGHQSBJJ,
  XYHGJCZYQR,
  XYHGJCZYJJ,
} = entrustProp;
const answers = new Set<string>([
  ...[XYHGCQSBQR, XYHGCQSBJJ, XYHGDQXZQR, XYHGDQXZJJ, XYHGTQZZQR, XYHGTQZZJJ],
  ...[XYHGHQSBQR, XYHGHQSBJJ, XYHGJCZYQR, XYHGJCZYJJ],
]);

/** A declaration with what is known of its account and bonds. */
export class Declaration {
  readonly asset: (Account & TradeRow) | undefined;
  readonly kind: string;

  constructor(
    readonly host: BondHost,
    readonly input: TradeRow,
  ) {
    this.asset = host.cache.asset(input['projectid']) as (Account & TradeRow) | undefined;
    this.kind = textOf(input['entrustProp']);
  }

  number(field: string): number {
    return numberOf(this.input[field]) || 0;
  }

  isOneOf(field: string, values: readonly unknown[]): boolean {
    return values.includes(textOf(this.input[field]));
  }

  /** It confirms or refuses what the other side has declared. */
  get isAnswer(): boolean {
    return answers.has(this.kind);
  }

  get isMultiple(): boolean {
    return numberOf(this.input['pledgedMode']) === PledgedMode.multiple;
  }

  get money(): number {
    return numberOf(this.asset?.detail?.[F.FN_T1INSASSETAVL]) || 0;
  }

  /** In multiple mode it is what all bonds bring together. */
  get amount(): number {
    return this.isMultiple
      ? add(0, ...pledgedBonds(this.input).map((bond) => numberOf(bond['impawnamt']) || 0))
      : this.number('matchamt');
  }

  get trader(): TradeRow {
    return this.asset?.getTraderInfo?.() ?? {};
  }

  /** What of a bond can be pledged. */
  pledgeable(stkcode = textOf(this.input['stkcode'])): number {
    const held = this.host.cache.holding(this.input['projectid'], textOf(this.input['market']), stkcode);
    return numberOf(held?.[F.FN_T0STKAVL]) || 0;
  }

  /** Days until the first of the pledged bonds ends. */
  get shortestTerm(): number | undefined {
    const terms = pledgedBonds(this.input).map(({ stkid }) => {
      const bond = parseStkid(textOf(stkid));
      return bond && this.termOf(bond.market, bond.stkcode);
    });
    const known = terms.filter((term) => term !== undefined);
    return known.length ? Math.min(...known) : undefined;
  }

  /** Days until a bond ends; undefined when nobody knows. */
  termOf(market: string, stkcode: string): number | undefined {
    const term = this.host.cache.bond(market, stkcode)?.leftterm;
    return isBlankValue(term) || Number.isNaN(numberOf(term)) ? undefined : numberOf(term);
  }

  /** Whoever trades what he places fills in the other side later. */
  get needsCounterparty(): boolean {
    const [projectid, bsflag, market] = [
      this.input['projectid'],
      textOf(this.input['bsFlag']),
      textOf(this.input['market']),
    ];
    return !(this.host.isTrader(projectid, bsflag, market) && this.host.isFirst(projectid, bsflag, market));
  }

  // Conditions that all declarations share

  /** Nothing stands in the field. */
  empty(field: string, errorMsg: string, errorField = field): Validator {
    return { isError: isBlankValue(this.input[field]), errorMsg, errorField };
  }

  account(): Validator[] {
    return [this.empty('projectid', '请选择【产品/账户】'), this.inactive()];
  }

  inactive(): Validator {
    const { fundacctstatus, mm_status, mm_flag }: TradeRow = this.asset ?? {};
    const isFreeIdle = textOf(mm_status) === '1' || textOf(mm_flag) === '0';
    const isIdle = this.host.isFreeAccountUser() ? isFreeIdle : textOf(fundacctstatus) === '1';
    return { isError: this.asset !== undefined && isIdle, errorMsg: '【产品/账户】未激活', errorField: 'projectid' };
  }

  allowed(flags: readonly string[], kinds: readonly string[]): Validator[] {
    return [
      { isError: !this.isOneOf('bsFlag', flags), errorMsg: '请填写正确的【回购方向】', errorField: 'bsFlag' },
      { isError: !kinds.includes(this.kind), errorMsg: '请填写正确的【报价类型】', errorField: 'entrustProp' },
    ];
  }

  outside(field: string, [least, most]: Range): boolean {
    const value = this.number(field);
    return !fbg(value, least) || fbg(value, most);
  }

  /** The day of maturity is one, and lies ahead. The business date itself will do. */
  maturity(texts: { wrong: string; past: string }, isPastAllowed = false): Validator[] {
    const field = 'buybackMatchdate';
    const value = this.input[field];
    const day = value instanceof Date ? formatDate('yyyyMMdd', value) : textOf(value);
    return [
      { isError: !isDay(day), errorMsg: texts.wrong, errorField: field },
      { isError: !isPastAllowed && this.host.today() > day, errorMsg: texts.past, errorField: field },
    ];
  }

  moneyWarning(text: (money: string, amount: string) => string, amount = this.amount): Validator {
    const { money } = this;
    return {
      isError: fbg(amount, money),
      errorMsg: text(toFixed(money, 2), toFixed(amount, 2)),
      errorField: 'matchamt',
      shouldDoOrder: true,
    };
  }
}

function isDay(text: string): boolean {
  const [, year, month, day] = /^(\d{4})(\d\d)(\d\d)$/.exec(text) ?? [];
  return year !== undefined && formatDate('yyyyMMdd', new Date(+year, +month! - 1, +day!)) === text;
}

/** A rate as it is shown: 0.08 is 8. */
export const percentOf = (rate: number): number => mul(rate, 100);
export const fractionOf = (percent: number): number => div(percent, 100);
