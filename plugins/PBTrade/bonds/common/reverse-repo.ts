import {
  bsFlagConst,
  div,
  formatSecondToTime,
  isRecord,
  mul,
  numberOf,
  PriceMode,
  PriceType,
  processLog,
  reasonOf,
  type Security,
  safeJSONParse,
  TimerAmountType,
  TimerStrategyCmd,
  TimerStrategyState,
  TimerStrategyType,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import { action, computed, makeObservable, observableRef, runInAction } from 'mobx';
import type { AlgoSelectionStore } from '../../algorithms/common/algo-store';
import { REPO_FACE } from '../../rules/common/order-money';

// Money that lies idle after the close is lent to the exchange's repo market at a time of the day. The firm keeps the
// strategies, one for each account, and goes by its own clock.

export const BSFLAG = bsFlagConst.NHG;

/** One of the exchanges' repos. */
export interface Repo extends Pick<Security, 'market' | 'stkcode' | 'buyunit'> {
  readonly name: string;
  readonly priceunit?: number | undefined;
}

/** What a strategy is told, as the user types it. Amounts keep apart what was typed as money and as a part of it. */
export interface ReverseRepoValues {
  /** hhmmss, or '' */
  readonly trigger_time: string;
  readonly stkcode: Repo | undefined;
  readonly pricetype: string;
  readonly subpricetype: string;
  readonly price: string;
  readonly price_protect: string;
  readonly amttype: string;
  readonly amt: Readonly<Record<string, string>>;
  readonly popup_confirm: boolean;
  /** Accounts by their number. */
  readonly fundArr: readonly string[];
}

const first: ReverseRepoValues = {
  ...{
    trigger_time: '150500',
    stkcode: undefined,
    pricetype: PriceMode.LIMIT_PRICE,
    subpricetype: PriceType.LAST_PRICE,
  },
  ...{ price: '', price_protect: '', amttype: TimerAmountType.money, amt: {}, popup_confirm: true, fundArr: [] },
};

export const amountTypes = [
  { value: TimerAmountType.money, label: '固定金额', field: '委托金额', unit: '元' },
  { value: TimerAmountType.ratio, label: '资金比例', field: '可用资金比例', unit: '%' },
] as const;
export const amountTypeOf = (type: unknown) =>
  amountTypes.find(({ value }) => value === textOf(type)) ?? amountTypes[0];

export interface ReverseRepoHost {
  readonly algorithm: AlgoSelectionStore;
  /** Accounts that may lend, by their number. */
  accounts(): readonly TradeRow[];
  stock(market: string, stkcode: string): Repo | undefined;
  /** All of the user's strategies. Rejects with the reason. */
  query(): Promise<readonly TradeRow[]>;
  /** Why the firm refuses, or ''. Rejects when nobody knows whether it has taken them. */
  manage(strategies: readonly TradeRow[]): Promise<string>;
  nextOperator(strategy: TradeRow): unknown;
  /** Whether the user gives these orders to whom they would go. */
  mayHandOn(rows: readonly TradeRow[]): Promise<boolean>;
  /** Why accounts can't use the algorithm. '' where the user was led to its agreement. */
  algorithmRefusal(rows: readonly TradeRow[]): Promise<string | undefined>;
  /** Clients sign for the risk. */
  sign(rows: readonly TradeRow[]): Promise<{ agree: boolean; msg: string }>;
}

export type Verdict = { readonly isOpenAlgoFail: boolean; readonly msg: string; readonly errorField?: string };

/** The user's strategies: what they are told, whether they run, and how they are started and stopped. */
export class ReverseRepoStore {
  values = first;
  /** As the firm has them, while they run. */
  stopList: readonly TradeRow[] = [];
  /** Nothing is known of them before they were asked for. */
  isKnown = false;
  loading = false;
  errorMsg = '';
  errorField = '';
  /** Numbers of earlier strategies, by account: they are started anew. */
  private numbers: ReadonlyMap<string, unknown> = new Map();
  /** The form begins with what was set last, unless something is typed that may not have reached the firm. */
  private fillsNext = true;
  /** Counts the users: what was asked for one isn't told to the next. */
  private user = 0;

  constructor(private readonly host: ReverseRepoHost) {
    makeObservable<this, 'take' | 'fail' | 'setLoading'>(this, {
      ...{ values: observableRef, stopList: observableRef, isKnown: observableRef, loading: observableRef },
      ...{ errorMsg: observableRef, errorField: observableRef, start: computed },
      ...{ set: action, clear: action, take: action, fail: action, setLoading: action },
    });
  }

  /** None runs: they can be started. */
  get start(): boolean {
    return this.stopList.length === 0;
  }

  set(change: Partial<ReverseRepoValues>): void {
    this.values = { ...this.values, ...change };
    this.errorMsg = '';
    this.errorField = '';
  }

  /** They belong to who was logged in. */
  clear(): void {
    this.user++;
    this.fillsNext = true;
    this.numbers = new Map();
    Object.assign(this, { values: first, stopList: [], isKnown: false, errorMsg: '', errorField: '' });
  }

  /** One thing at a time: a second press finds the first one under way. */
  private async once(act: () => Promise<string>): Promise<void> {
    if (this.loading) return;
    this.setLoading(true);
    try {
      this.fail(await act());
    } catch (error) {
      processLog.error('[ReverseRepo]', error);
      this.fail(reasonOf(error));
    } finally {
      this.setLoading(false);
    }
  }

  load(): Promise<void> {
    return this.once(async () => {
      await this.look(this.fillsNext);
      return '';
    });
  }

  launch(): Promise<void> {
    return this.once(async () => {
      const { user } = this;
      const { msg, isOpenAlgoFail, errorField = '' } = await this.verify();
      if (msg || isOpenAlgoFail) {
        runInAction(() => (this.errorField = errorField));
        return msg;
      }
      // what was checked is what is sent, whatever is typed meanwhile
      const strategies = this.strategies;
      const rows = strategies.map(({ strategy_info }) => strategy_info as TradeRow);
      if (!(await this.host.mayHandOn(rows))) return '';
      const { agree, msg: refusal } = await this.host.sign(rows);
      if (!agree) return refusal;
      // whoever wanted them may have left while he was to sign
      if (user !== this.user) return '';
      return this.manage(
        strategies.map((one) => withNext(one, this.host.nextOperator(one.strategy_info))),
        false,
      );
    });
  }

  stop(): Promise<void> {
    return this.once(async () => {
      const { user } = this;
      const running = (await this.host.query()).filter(isRunning);
      if (user !== this.user) return '';
      return this.manage(
        running.map((row) => ({
          cmd: TimerStrategyCmd.stop,
          strategy_info: {
            strategy_sno: row['strategy_sno'],
            transferoperid: numberOf(this.host.nextOperator(row)) || 0,
          },
        })),
        true,
      );
    });
  }

  /** What runs then is what the firm says, and not what was asked for. */
  private async manage(strategies: readonly TradeRow[], fills: boolean): Promise<string> {
    try {
      const refusal = strategies.length ? await this.host.manage(strategies) : '';
      await this.look(fills);
      return refusal;
    } catch (error) {
      // they may run or not: nothing is offered before the firm has said so
      runInAction(() => (this.isKnown = false));
      this.fillsNext = fills;
      throw error;
    }
  }

  private async look(fills: boolean): Promise<void> {
    const { user } = this;
    const rows = await this.host.query();
    if (user === this.user) this.take(rows, fills);
  }

  /** `fills`: the form begins with what was set last. */
  private take(rows: readonly TradeRow[], fills: boolean): void {
    const running = rows.filter(isRunning);
    const latest = new Set((running.length ? running : this.stopList).map(({ strategy_sno }) => textOf(strategy_sno)));
    this.stopList = running;
    this.isKnown = true;
    this.fillsNext = true;
    const accounts = new Set(this.host.accounts().map(({ projectid }) => textOf(projectid)));
    const known = rows.filter(({ projectid }) => accounts.has(textOf(projectid)));
    this.numbers = new Map(known.map((row) => [textOf(row['projectid']), row['strategy_sno']]));
    if (!fills) return;
    // those that run, or have just been stopped, and not whoever lent some day
    const own = known.filter(({ strategy_sno }) => latest.has(textOf(strategy_sno)));
    const set = own.length ? own : known;
    if (set[0]) this.values = { ...this.valuesOf(set[0]), fundArr: set.map(({ projectid }) => textOf(projectid)) };
    else if (!this.values.fundArr.length) this.values = { ...this.values, fundArr: [...accounts] };
  }

  private valuesOf(row: TradeRow): ReverseRepoValues {
    const { trigger_time, market, stkcode, pricetype, subpricetype, price, amttype, amt, popup_confirm } = row;
    const type = amountTypeOf(amttype).value;
    const shown = type === TimerAmountType.ratio ? mul(numberOf(amt) || 0, 100) : numberOf(amt) || 0;
    return {
      ...first,
      trigger_time: textOf(trigger_time).padStart(6, '0'),
      stkcode: this.host.stock(textOf(market), textOf(stkcode)),
      price: numberOf(price) > 0 ? toFixed(numberOf(price), 3) : '',
      // any price is an algorithm's affair
      pricetype: textOf(pricetype) === PriceMode.FOLLOW_PRICE ? PriceMode.FOLLOW_PRICE : PriceMode.LIMIT_PRICE,
      subpricetype: textOf(subpricetype) || PriceType.LAST_PRICE,
      ...{ price_protect: protectionOf(row), amttype: type, amt: { [type]: String(shown) } },
      popup_confirm: textOf(popup_confirm) !== '0',
    };
  }

  /** How its orders are priced. An algorithm prices them itself. */
  get priceMode(): string {
    return this.host.algorithm.QXAlgoPrimode ?? this.values.pricetype;
  }

  /** What keeps the strategies from being started. */
  async verify(): Promise<Verdict> {
    const { algorithm } = this.host;
    const fault = this.fault ?? (algorithm.selectStore?.error ? ['algorithm', algorithm.selectStore.error] : undefined);
    if (fault) return { isOpenAlgoFail: false, msg: fault[1], errorField: fault[0] };
    const refusal = await this.host.algorithmRefusal(
      this.strategies.map(({ strategy_info }) => strategy_info as TradeRow),
    );
    return { isOpenAlgoFail: refusal !== undefined, msg: refusal ?? '' };
  }

  private get fault(): readonly [field: string, text: string] | undefined {
    const { fundArr, trigger_time, stkcode, price, price_protect: least, amttype, amt } = this.values;
    const amount = Number(amt[amttype]);
    const rate = (text: string) => Number(text) > 0 && !offStep(Number(text), stkcode?.priceunit);
    if (!/^([01]\d|2[0-3])([0-5]\d){2}$/.test(trigger_time)) return ['trigger_time', '请输入正确的触发时间'];
    if (!fundArr.length) return ['fundArr', '请选择产品/账户'];
    if (!stkcode) return ['stkcode', '请选择逆回购代码'];
    if (this.priceMode === PriceMode.LIMIT_PRICE && !rate(price)) {
      return ['price', Number(price) > 0 ? `逆回购价格须为${stkcode.priceunit}的整数倍` : '请输入正确的逆回购价格'];
    }
    if (this.priceMode === PriceMode.FOLLOW_PRICE && least && !rate(least)) {
      return ['price_protect', `价格保护须大于0，且为${stkcode.priceunit}的整数倍`];
    }
    if (amttype === TimerAmountType.ratio) {
      return amount > 0 && amount <= 100 ? undefined : ['amt', '资金比例须大于0且不超过100%'];
    }
    const lot = lotOf(stkcode);
    return amount > 0 && amount % lot === 0 ? undefined : ['amt', `委托金额须为${lot}元的整数倍`];
  }

  /** One for each account. */
  private get strategies(): { readonly cmd: number; readonly strategy_info: TradeRow }[] {
    const {
      trigger_time,
      stkcode: repo,
      price,
      subpricetype,
      price_protect,
      amttype,
      amt,
      popup_confirm,
    } = this.values;
    const { priceMode } = this;
    const amount = Number(amt[amttype]);
    const { algorithm } = this.host;
    const isFollowing = priceMode === PriceMode.FOLLOW_PRICE;
    return this.values.fundArr.map((projectid) => ({
      cmd: TimerStrategyCmd.start,
      strategy_info: {
        ...{ strategy_sno: this.numbers.get(projectid) ?? 0, strategy_name: '盘后逆回购' },
        ...{ strategy_type: TimerStrategyType.reverseRepo, trigger_time: Number(trigger_time) },
        ...{ popup_confirm: popup_confirm ? 1 : 0, projectid: Number(projectid), bsflag: BSFLAG },
        ...{ market: repo!.market, stkcode: repo!.stkcode, stkname: repo!.name, pricetype: priceMode },
        subpricetype: isFollowing ? subpricetype : '',
        price: priceMode === PriceMode.LIMIT_PRICE ? Number(price) : 0,
        amttype: Number(amttype),
        amt: amttype === TimerAmountType.ratio ? div(amount, 100) : amount,
        param_value: isFollowing && price_protect ? JSON.stringify({ buy_back_param_value: { price_protect } }) : '',
        ...algorithmTerms(algorithm),
      },
    }));
  }

  private fail(message: string): void {
    this.errorMsg = message;
  }

  private setLoading(isOn: boolean): void {
    this.loading = isOn;
  }
}

/** Whom the orders are left to, as strategies and their orders have it. */
export function algorithmTerms({ isQXAlgo, selectStore, algorithms }: AlgoSelectionStore): TradeRow {
  if (!isQXAlgo || !selectStore) return { algo_strategy_id: 0, algo_param_value: '' };
  const { value } = algorithms;
  return { algo_strategy_id: Number(algorithms.algoType), algo_param_value: JSON.stringify({ StkAlgoParam: value }) };
}

const withNext = ({ cmd, strategy_info }: { cmd: number; strategy_info: TradeRow }, next: unknown): TradeRow => ({
  cmd,
  strategy_info: { ...strategy_info, transferoperid: numberOf(next) || 0 },
});

const isRunning = ({ record_status }: TradeRow) => textOf(record_status) === TimerStrategyState.running;

/** Rates have steps. */
export const offStep = (rate: number, step = 0): boolean => step > 0 && !Number.isInteger(div(rate, step));
/** The least that can be lent, in yuan, and the step above it. */
export const lotOf = ({ buyunit }: Pick<Repo, 'buyunit'>): number => mul(buyunit || 1, REPO_FACE);

export function protectionOf({ param_value }: TradeRow): string {
  const told = textOf(param_value) ? safeJSONParse(textOf(param_value)) : undefined;
  const own = isRecord(told) ? told['buy_back_param_value'] : undefined;
  return isRecord(own) ? textOf(own['price_protect']) : '';
}

export interface SummaryHost {
  accountName(projectid: unknown): string;
  readonly modes: Readonly<Record<string, string>>;
  readonly types: Readonly<Record<string, string>>;
}

/** What runs, line by line. */
export function triggerSummary(
  rows: readonly TradeRow[],
  { accountName, modes, types }: SummaryHost,
): { readonly label: string; readonly value: string }[] {
  const [row] = rows;
  if (!row) return [];
  const { trigger_time, stkcode, stkname, pricetype, subpricetype, price, amttype, amt, popup_confirm } = row;
  const mode = textOf(pricetype);
  const isFollowing = mode === PriceMode.FOLLOW_PRICE;
  const limit = mode === PriceMode.ANY_PRICE ? '0' : textOf(price);
  const type = amountTypeOf(amttype);
  const amount = numberOf(amt) || 0;
  return [
    { label: '触发时间', value: formatSecondToTime(textOf(trigger_time)) },
    { label: '产品/账户', value: rows.map(({ projectid }) => accountName(projectid)).join(',') },
    { label: '逆回购代码', value: `${textOf(stkcode)} ${textOf(stkname)}` },
    {
      label: '逆回购价格',
      value: isFollowing ? `${modes[mode]}-${types[textOf(subpricetype) || PriceType.LAST_PRICE]}` : limit,
    },
    { label: '金额类型', value: type.label },
    {
      label: type.field,
      value: type.value === TimerAmountType.ratio ? `${mul(amount, 100)}%` : String(amount),
    },
    ...(textOf(row['param_value']) ? [{ label: '价格保护', value: protectionOf(row) }] : []),
    { label: '确认弹窗', value: textOf(popup_confirm) === '0' ? '否' : '是' },
  ];
}
