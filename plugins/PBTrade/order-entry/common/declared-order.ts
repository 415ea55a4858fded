import {
  type Account,
  type BusinessType,
  fundMode,
  isBlankValue,
  isBondStkType,
  type LbmAnswer,
  numberOf,
  numTypeConst,
  opTypeConst,
  PriceMode,
  PriceType,
  processLog,
  type Security,
  type TradeRow,
  textOf,
  toDisposable,
  type ValidationSummary,
} from '@ob/trade';
import { action, computed, makeObservable, observableRef, reaction, runInAction } from 'mobx';
import type { createBondRules } from '../../rules/common/bond-registry';
import { unitOf } from '../../rules/common/order-remarks';
import type { RowOutcome } from './contracts';
import type { ChosenSecurity, OrderField, OrderSide } from './order-business';
import { type PricedBusiness, PricedOrder, type PriceHost } from './order-price';

// What two sides agree on and each declares to the exchange: one account, a typed price, who the other side is. The
// machine beside `OrderModel`, for block trades, platforms, repos and loans. A business is a description of it.

export type BondRules = ReturnType<typeof createBondRules>;

/** The rules of such a business, however their class calls them. `input` is the order's `value`. */
export interface DeclaredRules {
  /** `isTrader`: the user carries it out himself, so that what belongs to the other side may be filled in later. */
  validate(input: TradeRow, isTrader: boolean): ValidationSummary;
  /** What was left open. The user is told, and may go on. */
  missing?(input: TradeRow): { readonly hasError: boolean; readonly errorMsg: string };
  available(input: TradeRow): { readonly numAvail: number; readonly placeholder: string };
  send(input: TradeRow): Promise<readonly LbmAnswer[]>;
}

/** A line of the question before it goes out. An empty value has none. */
export interface Detail {
  readonly title: string;
  value(input: TradeRow): string;
  /** Beside the value: the same in another unit. */
  note?(input: TradeRow): string;
}

/** What the form comes to, told below one of its lines. */
export interface Figure {
  readonly label: string;
  readonly value: string;
  readonly unit?: string;
}

export interface DeclaredBusiness extends PricedBusiness {
  readonly type: BusinessType;
  /** Of its tab, and above the question, unless that has a title of its own. */
  readonly name: string;
  readonly question?: string;
  /** Under which it is signed for and counted. */
  readonly menuid: number;
  /** Of all its securities, where they have one in common: the other side is looked up there. */
  readonly market?: string;
  /** What is counted, where that isn't a matter of the security. */
  readonly unit?: string;
  /** What the question calls security, price and quantity, where they have names of their own. */
  readonly titles?: Readonly<Record<'stkcode' | 'price' | 'num', string>>;
  /** The question tells a quantity as its face value. */
  readonly isFace?: boolean;
  /** Is told for a moment whenever another price stands there, instead of what bonds cost with their interest. */
  readonly priceTip?: string;
  /** The firm takes no note on why it was done. */
  readonly hasNoRemark?: boolean;
  fields(order: DeclaredOrder): readonly OrderField[];
  /** Its lines stand in two columns. */
  readonly isLong?: boolean;
  /** The form's lines from top to bottom, and where Enter goes on to. */
  readonly lines: readonly (string | readonly string[])[];
  readonly steps: readonly string[];
  admits(security: Security): boolean;
  /** Whether an account can declare this. */
  serves(account: Account, order: DeclaredOrder): boolean;
  bsflagOf(opType: string): string;
  rules(bond: BondRules): DeclaredRules;
  /** Fields that somebody from the address book fills in, with what the book calls them. */
  readonly partner?: Readonly<Record<string, string>>;
  /** What rules and firm get beside the fields. */
  input?(order: DeclaredOrder): TradeRow;
  /** What has to be asked about a security. Rules get it with the rest, and nothing goes out before it is there. */
  factsOf?(stock: ChosenSecurity): Promise<TradeRow>;
  /** What is known of the other side; the rules get it too. Nothing when the user would rather not go on. */
  lookUp?(input: TradeRow): Promise<TradeRow | undefined>;
  /** Agreements and checks before the question. What it gives goes out too; nothing when the user would rather not. */
  prepare?(input: TradeRow, order: DeclaredOrder): Promise<TradeRow | undefined>;
  /** Below lines of the form, by their first fields, in place of what is said there of prices and quantities. */
  readonly figures?: Readonly<Record<string, (order: DeclaredOrder) => readonly Figure[]>>;
  /** In place of security, price and quantity, where what is declared says it otherwise. */
  readonly subject?: readonly Detail[];
  /** Besides account, side, security, price and quantity. */
  readonly details: readonly Detail[];
  /** It is out. */
  sent?(order: DeclaredOrder): void;
}

export interface DeclaredQuestion {
  readonly business: DeclaredBusiness;
  readonly input: TradeRow;
  /** What the user has to know before he agrees. */
  readonly tips: readonly string[];
  /** On which it was filled in: what is signed and asked before the question may stand there overnight. */
  readonly day?: string | undefined;
  send(input: TradeRow): Promise<readonly LbmAnswer[]>;
}

export interface DeclaredHost extends PriceHost {
  /** Another one once prices and terms from before are old. */
  day?(): string;
  readonly rules: { readonly bond: BondRules };
  search(text: string, admits: (security: Security) => boolean): OrderSearch;
  /** The user carries out himself what he declares for the account. */
  isTrader(projectid: unknown, bsflag: string, market: string): boolean;
  /** Whether it may go to whom it would go next. The user has been told why not, or would rather change it. */
  vaildNextFlow(projectids: readonly unknown[], bsflag: string, market: string): Promise<boolean>;
  /** Asks the user and sends it. Nothing comes back when he doesn't agree. */
  ask(question: DeclaredQuestion): Promise<RowOutcome | undefined>;
}
type OrderSearch = readonly ChosenSecurity[] | Promise<readonly ChosenSecurity[]>;

/** So soon after a declaration the same one again is a key that bounced. */
const SAME_DECLARATION = 3000;

export class DeclaredOrder extends PricedOrder<DeclaredBusiness, DeclaredHost> {
  private sent: { readonly values: object; readonly until: number } | undefined;
  private facts: { readonly of: string; readonly told: TradeRow } | undefined = undefined;
  private asking: Promise<void> | undefined;

  constructor(business: DeclaredBusiness, host: DeclaredHost) {
    super(business, host);
    makeObservable<this, 'facts'>(this, {
      facts: observableRef,
      value: computed,
      available: computed,
      choose: action,
      takeStock: action,
    });
    // not every account can declare every side
    const leave = reaction(
      () => !this.asset || business.serves(this.asset, this),
      (isServed) => !isServed && this.form.set({ projectid: '' }),
    );
    this.owned.add(toDisposable(leave));
    const ask = reaction(
      () => this.stockKey,
      () => (this.asking = this.askForFacts()),
    );
    this.owned.add(toDisposable(ask));
  }

  get asset(): Account | undefined {
    const { projectid } = this.form.values;
    return isBlankValue(projectid) ? undefined : this.host.cache.asset(projectid);
  }

  get bsflag(): string {
    return this.business.bsflagOf(this.form.$('opType').value);
  }

  /** As rules and firm read it. */
  get value(): TradeRow {
    const { stock, price, ...values } = this.form.values;
    const { market = '', stkcode = '', name = '', stktype = '' } = stock || {};
    return {
      ...{ ...values, market, stkcode, stkname: name, stktype, bsFlag: this.bsflag },
      price: price === '' ? '' : numberOf(price),
      ...(this.facts?.of === this.stockKey && this.facts.told),
      ...this.business.input?.(this),
    };
  }

  private async askForFacts(): Promise<void> {
    const { stock, stockKey, business } = this;
    if (!stock || !business.factsOf) return;
    try {
      const told = await business.factsOf(stock);
      runInAction(() => {
        if (this.stockKey === stockKey) this.facts = { of: stockKey, told };
      });
    } catch (fault) {
      processLog.error('[DeclaredOrder] what has to be known of the security did not come', stockKey, fault);
    }
  }

  /** Who tries again asks again for what did not come. */
  private async hasFacts(): Promise<boolean> {
    const lacks = () => this.business.factsOf && this.stock && this.facts?.of !== this.stockKey;
    await this.asking;
    if (lacks()) await this.askForFacts();
    return !lacks();
  }

  /** What the account can declare at most. */
  get available() {
    void this.pushes;
    return this.rules.available(this.value);
  }

  private get units(): TradeRow | undefined {
    return this.value['priceUnitInfo'] as TradeRow | undefined;
  }

  /** Two sides may agree on a finer price than the exchange's book has. */
  override get decimals(): number {
    return Math.max(numberOf(this.units?.['precision']) || 0, super.decimals);
  }

  /** What the quantity of this side comes in: platforms have units of their own. */
  get lot(): number | undefined {
    return numberOf(this.units?.[this.side.theme === 'sell' ? 'saleunit' : 'buyunit']) || this.security?.buyunit;
  }

  /** For the fields of the description. */
  search = (text: string) => this.host.search(text, this.business.admits);

  /** A quantity belongs to its security. */
  takeStock(stock: ChosenSecurity | '' | undefined): void {
    const before = this.stockKey;
    this.form.$('stock').edit(stock);
    if (this.stockKey !== before) this.form.set({ num: '' });
  }

  get isBond(): boolean {
    return this.stock !== undefined && isBondStkType(this.stock.stktype ?? '', this.stock.stkcode);
  }

  /** What its quantity counts. */
  get unit(): string {
    return this.business.unit ?? (this.stock ? unitOf(this.stock.stktype ?? '') : '张');
  }

  /** What somebody else offers, or what is in a list: the form goes on from there. */
  choose(values: Partial<typeof this.form.values>): void {
    const { price, ...others } = values;
    this.form.set(others);
    if (price !== undefined) this.takePrice(price);
  }

  protected async place(): Promise<void> {
    const pressed = this.chosen;
    const day = this.host.day?.();
    if (!(await this.hasFacts())) return this.form.invalidate('证券交易信息读取失败，未申报，请重试', 'stock');
    // what stands there by now may be half of the next one
    if (!isSame(pressed, this.chosen))
      return this.form.invalidate('读取证券交易信息期间内容已修改，未申报，请重新提交');
    const { form, host, business, bsflag } = this;
    let { value } = this;
    const values = form.values;
    if (this.sent && host.clock.passed() < this.sent.until && isSame(values, this.sent.values)) {
      return form.invalidate(this.told || '与刚下达的申报相同，重复按键未再次下单');
    }
    this.told = '';
    const [projectid, market] = [value['projectid'], textOf(value['market'])];
    const isTrader = host.isTrader(projectid, bsflag, market);
    let found = this.rules.validate(value, isTrader);
    if (found.shouldDoOrder && business.lookUp) {
      const known = await business.lookUp(value);
      if (!known) return;
      value = { ...value, ...known };
      found = this.rules.validate(value, isTrader);
    }
    if (!found.shouldDoOrder) return this.refuse(found.errorMsg, fieldOf(found.errorField));
    if (!(await host.vaildNextFlow([projectid], bsflag, market))) return;
    const prepared = business.prepare ? await business.prepare(value, this) : {};
    if (!prepared) return;
    const input = { ...value, ...prepared };
    const left = this.rules.missing?.(input);
    const tips = [found.errorMsg, left?.hasError ? left.errorMsg : ''].filter(Boolean);
    const outcome = await host.ask({ business, input, tips, day, send: (given) => this.rules.send(given) });
    if (!outcome || outcome.state === 'kept') return;
    this.sent = { values, until: host.clock.passed() + SAME_DECLARATION };
    if (outcome.state !== 'done') return this.tellFaults([outcome]);
    business.sent?.(this);
    form.goOn('stock');
  }

  protected faultOf([outcome]: readonly RowOutcome[]): string {
    if (outcome?.state === 'unknown') return UNKNOWN;
    return outcome?.state === 'refused' ? outcome.reason : '';
  }

  private get rules(): DeclaredRules {
    return this.business.rules(this.host.rules.bond);
  }
}

const UNKNOWN = '申报结果未知，请先核对指令，不要重复下单';
const isSame = (one: object, other: object) => JSON.stringify(one) === JSON.stringify(other);
/** Rules name some fields as the firm does. */
const fieldOf = (name = '') => (name === 'stkcode' ? 'stock' : name);

const sides: readonly OrderSide[] = [
  { value: opTypeConst.Buy, label: '买入', theme: 'buy' },
  { value: opTypeConst.Sale, label: '卖出', theme: 'sell' },
];

/** What all of them fill in. Rules say what is missing, in their own words. */
export function declaredFields(order: DeclaredOrder): readonly OrderField[] {
  const { business } = order;
  return [
    {
      name: 'opType',
      label: '方向',
      value: business.sides[0]!.value,
      kind: 'radio',
      props: { joined: true, options: business.sides },
    },
    {
      name: 'stock',
      label: '证券代码',
      kind: 'stock',
      props: () => ({
        ...{ search: order.search, maxLength: 8 },
        onChange: (stock: ChosenSecurity | '' | undefined) => order.takeStock(stock),
      }),
    },
    { name: 'price', label: '价格', kind: 'orderPrice' },
    { name: 'face', label: '面额', kind: 'faceValue', hidden: () => !order.isBond },
    { name: 'num', label: '数量', kind: 'declaredQuantity' },
    {
      name: 'projectid',
      label: '产品/账户',
      kind: 'account',
      props: () => ({
        ...{ trade: true, canShowTags: false },
        onFilter: (account: Account) => business.serves(account, order),
      }),
    },
    { name: 'priceMode', value: PriceMode.LIMIT_PRICE, hidden: true },
    { name: 'priceType', value: PriceType.LAST_PRICE, hidden: true },
    { name: 'numType', value: numTypeConst.NUM_TYPE, hidden: true },
    { name: 'fundMode', value: fundMode.copy, hidden: true },
  ];
}

/** What most of them begin with. */
export const declared = { sides, fields: declaredFields, steps: ['stock', 'price', 'num'] } as const;

/** For businesses whose two sides have a flag each. */
export const bySide = (buy: string, sale: string) => (opType: string) => (opType === opTypeConst.Sale ? sale : buy);
