import {
  type Clock,
  Deci,
  Emitter,
  PBDicts as F,
  formatDate,
  isRecord,
  type Numeric,
  OriParamValue,
  PriceMode,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { action, computed, makeObservable, observableRef, runInAction } from 'mobx';
import { SelectType } from '../../rules/common/algorithm-checks';
import type { AlgoSelection } from '../../rules/common/order-form';
import { type AlgoCatalog, type AlgoChoice, algoCandidates, allowedAlgos } from './algo-choices';
import type { AlgoConfig } from './algo-config';
import { type AlgoParam, algoParamsOf, isGroupOn, isLinked, kindOf } from './algo-params';
import type { AutoAddOrderParamStore } from './chase-store';
import { hiddenAlgos, SHOWN } from './shown-algos';
import { toldValues } from './told-values';

// Which algorithm the orders of a form are left to, and what it is told. The clock decides about some of it, so nothing
// that reads it is kept.

export interface AlgoHost {
  readonly clock: Clock;
  catalog(): AlgoCatalog;
  /** What the firm says of each algorithm. Nothing until that has come. */
  configs(): ReadonlyMap<string, AlgoConfig> | undefined;
  /** What this user filled in last, and which algorithms he doesn't want to see. */
  readonly settings: { get(key: string): unknown; set(key: string, value: unknown): void };
}

/** One parameter as a form shows it. */
export interface AlgoField {
  readonly name: string;
  readonly label: string;
  readonly param: AlgoParam;
}

const NONE: readonly AlgoParam[] = [];

/** The algorithms that a kind of form offers, and the parameters of the chosen one. */
export class AlgoTypeStore {
  readonly type = SelectType.QXAlgo;
  /** Where a request has the parameters. */
  readonly orderName = 'paramvalue';
  algoType = '';
  /** At the order's limit, or at whatever the market asks. */
  priceMode: string = PriceMode.LIMIT_PRICE;
  /** The business of the form. */
  TradeSubType = '';
  /** How much the form orders, as far as it is typed. */
  instrQty = 0;
  /** Where the business itself says from when until when (hhmmss), nobody is asked. */
  span: readonly [begin: string, end: string] | undefined = undefined;
  private typed: Readonly<Record<string, unknown>> = {};

  constructor(
    readonly tradeType: string,
    private readonly host: AlgoHost,
  ) {
    makeObservable<this, 'typed'>(this, {
      ...{ algoType: observableRef, priceMode: observableRef, TradeSubType: observableRef, typed: observableRef },
      ...{ instrQty: observableRef, span: observableRef },
      ...{ algoTypeArr: computed, setStoreValue: action },
    });
  }

  get permissionInit(): boolean {
    return this.host.configs() !== undefined;
  }

  /** All that a form of this kind might offer. */
  get allAlgoType(): readonly AlgoChoice[] {
    return algoCandidates(this.tradeType, this.host.catalog());
  }

  /** What can be chosen. */
  get algoTypeArr(): readonly AlgoChoice[] {
    const supports = this.host.configs();
    const candidates = this.allAlgoType;
    if (!supports) return candidates;
    const hidden = hiddenAlgos(this.host.settings.get(SHOWN));
    return allowedAlgos(candidates, { tradeType: this.tradeType, business: this.TradeSubType, supports, hidden });
  }

  get currentAlgoName(): string {
    return this.algoType && this.host.catalog().nameOf(this.algoType);
  }

  /** What the user fills in. */
  get fields(): readonly AlgoField[] {
    return this.params
      .flatMap((param) => this.askedOf(param))
      .filter((param) => kindOf(param) !== 'hidden' && !(this.span && kindOf(param) === 'duration'))
      .flatMap((param) =>
        [param.name ?? []].flat().map((name, at) => ({ name, label: [param.label ?? name].flat()[at] ?? name, param })),
      );
  }

  /** What isn't sent as things stand isn't asked for, either: of a group that is off only whether it stays so. */
  private askedOf(param: AlgoParam): readonly AlgoParam[] {
    const { name = [], children, linkShowName } = param;
    const isOn = [name].flat().some((one) => isGroupOn(this.valueOf(one)));
    // a group that is on is sent whatever it belongs to
    if (!isOn && !isLinked(param, linkShowName ? { [linkShowName]: this.valueOf(linkShowName) } : {})) return [];
    return [param, ...(isOn ? (children ?? []).flatMap((child) => this.askedOf(child)) : [])];
  }

  valueOf(name: string): unknown {
    const key = `${this.algoType}-${name}`;
    return this.typed[key] ?? this.host.settings.get(key) ?? this.firstValues[name];
  }

  setStoreValue(name: string, value: unknown): void {
    const key = `${this.algoType}-${name}`;
    this.typed = { ...this.typed, [key]: value };
    this.host.settings.set(key, value);
  }

  /** The parameters as they are sent. */
  get value(): TradeRow {
    const names = this.params.flatMap(namesOf);
    const values = Object.fromEntries(names.map((name) => [name, this.valueOf(name)]));
    for (const param of this.span ? this.params : NONE) {
      const times = kindOf(param) === 'duration' ? [param.name ?? []].flat() : [];
      for (const [at, name] of times.entries()) values[name] = this.span![at]?.match(/../g) ?? [];
    }
    return algoParamsOf(this.algoType, this.params, values, this.host.clock.now());
  }

  /** Why the algorithm can't have the order as it is filled in, or "". */
  get error(): string {
    const { currentAlgoName: name, algoType } = this;
    if (!this.permissionInit) return '算法配置尚未加载，请稍后再试';
    if (!this.algoTypeArr.some(({ key }) => key === algoType)) return `${name}算法暂不支持该业务`;
    for (const field of this.fields) {
      const fault = this.faultOf(field);
      if (fault) return `${name}：${fault}`;
    }
    return '';
  }

  get errorMsg(): string {
    return this.error;
  }

  /** The same in words, for whoever has to agree. */
  get items(): readonly { readonly label: string; readonly value: string }[] {
    const said = this.fields.flatMap(({ name, label, param: { options, tag = '' } }) => {
      const value = this.valueOf(name);
      const text = Array.isArray(value) ? value.join(':') : textOf(isRecord(value) ? value['value'] : value);
      const sign = isRecord(value) && textOf(value['dir']) === '-1' ? '-' : '';
      const shown = options?.find(({ val }) => val === text)?.text ?? text;
      return text ? [{ label, value: sign + shown + tag }] : [];
    });
    const price = this.priceMode === PriceMode.ANY_PRICE ? '任意价' : '限价';
    return [{ label: '算法名称', value: this.currentAlgoName }, { label: '执行价格', value: price }, ...said];
  }

  private get params(): readonly AlgoParam[] {
    return this.host.configs()?.get(this.algoType)?.permission ?? NONE;
  }

  private get firstValues(): TradeRow {
    const first = ({ name, value, children = [] }: AlgoParam): [string, unknown][] => [
      ...[name ?? []]
        .flat()
        .map((one, at): [string, unknown] => [one, Array.isArray(name) ? listOf(value)[at] : value]),
      ...children.flatMap(first),
    ];
    return Object.fromEntries(this.params.flatMap(first));
  }

  private faultOf({ name, label, param }: AlgoField): string {
    if (param.children) return '';
    const value = this.valueOf(name);
    const isTime = kindOf(param) === 'duration';
    const parts = listOf(value);
    const text = isTime ? parts.join('') : textOf(isRecord(value) ? value['value'] : value);
    if (!text) return param.required ? `请填写${label}` : '';
    if (isTime) {
      const names = [param.name ?? []].flat();
      if (names.length < 2 || name !== names.at(-1)) return '';
      if (text <= listOf(this.valueOf(names[0]!)).join('')) return `${label}须晚于${[param.label ?? ''].flat()[0]}`;
      return text <= formatDate('hhmmss', new Date(this.host.clock.now())) ? `${label}已过` : '';
    }
    if (param.max === undefined) return '';
    const isNumber = /^\d+(\.\d+)?$/.test(text);
    const isWithin = isNumber && Number(text) > 0 && new Deci(text as Numeric).sub(param.max).toNumber() <= 0;
    return isWithin ? '' : `${label}须大于0且不超过${param.max}${param.tag ?? ''}`;
  }
}

/** What the algorithm of an instruction was told, to be changed. What is typed there is no form's first choice later. */
export function toldStoreOf(instr: TradeRow, host: AlgoHost): AlgoTypeStore {
  const told = OriParamValue.getVal(instr[F.FN_PARAMVALUESTK], OriParamValue.Module.StkAlgoParam);
  const algoType = textOf(instr[F.FN_STRATEGY_ID] || told['strategy_id']);
  const values = toldValues(host.configs()?.get(algoType)?.permission ?? [], told);
  const settings = { get: (key: string) => values[key.slice(algoType.length + 1)], set: () => {} };
  const store = new AlgoTypeStore('any', { ...host, settings });
  runInAction(() => {
    store.algoType = algoType;
    store.priceMode = textOf(instr[F.FN_PRICEMODE]);
  });
  return store;
}

/** What a form's orders are left to: nobody, an algorithm, or an automatic chase. */
export class AlgoSelectionStore implements AlgoSelection {
  selectType = '';
  readonly algorithms: AlgoTypeStore;
  private readonly asked = new Emitter<void>();
  /** The form wants the user to look at the choice. */
  readonly onAsked = this.asked.event;

  constructor(
    catalog: string,
    host: AlgoHost,
    /** Missing where orders can't be chased. */
    readonly chase?: AutoAddOrderParamStore,
  ) {
    this.algorithms = new AlgoTypeStore(catalog, host);
    makeObservable(this, { selectType: observableRef, choose: action, setTradeSubType: action, setPriceMode: action });
  }

  get isQXAlgo(): boolean {
    return this.selectType === SelectType.QXAlgo;
  }

  get selectStore(): AlgoTypeStore | AutoAddOrderParamStore | undefined {
    if (this.selectType === SelectType.AutoOrder) return this.chase;
    return this.isQXAlgo ? this.algorithms : undefined;
  }

  /** The price mode that the algorithm sets its orders. */
  get QXAlgoPrimode(): string | undefined {
    return this.isQXAlgo ? this.algorithms.priceMode : undefined;
  }

  /** An algorithm, or `AutoOrder` for a chase. "" leaves the orders to nobody. */
  choose(choice: string): void {
    const isChase = choice === SelectType.AutoOrder;
    this.selectType = isChase ? choice : choice && SelectType.QXAlgo;
    this.algorithms.algoType = isChase ? '' : choice;
  }

  /** Leads the user to the choice, and to what is wrong with it. */
  go2Select(): void {
    this.asked.fire();
  }

  setPriceMode(priceMode: string): void {
    this.algorithms.priceMode = priceMode;
  }

  setTradeSubType(business: string): void {
    this.algorithms.TradeSubType = business;
  }

  setInstrQty(qty: number): void {
    this.algorithms.instrQty = qty;
  }
}

/** As it is now: what is agreed to is what is sent, whatever becomes of the form meanwhile. */
export function snapshotOf({ selectType, selectStore }: AlgoSelection = {}): AlgoSelection | undefined {
  if (!selectType || !selectStore) return undefined;
  const { type, algoType, currentAlgoName, priceMode, orderName, value, error, items } = selectStore;
  const store = { type, algoType, currentAlgoName, priceMode, orderName, value, error, items };
  return { selectType, isQXAlgo: selectType === SelectType.QXAlgo, selectStore: store };
}

/** What rows hang on of it. Its other parameters are looked at once, when they go out. */
export function choiceOf({
  selectType,
  isQXAlgo,
  selectStore,
  algorithms,
}: AlgoSelectionStore): AlgoSelection | undefined {
  if (!selectType || !selectStore) return undefined;
  const { type, currentAlgoName, priceMode } = selectStore;
  // some markets don't take all of its limits
  const own = isQXAlgo && {
    algoType: algorithms.algoType,
    value: { SoftLimitBase: algorithms.value['SoftLimitBase'] },
  };
  return { selectType, isQXAlgo, selectStore: { type, currentAlgoName, priceMode, ...own } };
}

function namesOf({ name, children = [] }: AlgoParam): string[] {
  return [...[name ?? []].flat(), ...children.flatMap(namesOf)];
}

function listOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}
