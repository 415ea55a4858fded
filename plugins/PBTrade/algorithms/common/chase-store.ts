import { chaseItems, marketType, numberOf, PriceMode, type TradeRow, textOf } from '@ob/trade';
import { action, computed, makeObservable, observableRef } from 'mobx';
import type { PriceSettings } from '../../query-panels/common/setting-stores';
import { SelectType } from '../../rules/common/algorithm-checks';
import { marketPriceType } from '../../rules/common/order-rows';
import { type ChaseOptions, createAutoOrderHandicap } from './chase-options';

// How an instruction is chased automatically: what is left of it is ordered anew so many times, each time at a price that
// is chosen here. The first order goes out as the form says.

export interface ChaseHost {
  /** What the user chose last. */
  readonly settings: { get(): PriceSettings; set(values: Partial<PriceSettings>): { save(): void } };
  limits(): { readonly num: Range; readonly interval: Range };
}

type Range = readonly [min: number, max: number];
type Choices = Pick<
  PriceSettings,
  'autoAddOrder' | 'priceMode' | 'priceType' | 'priceTypeSH' | 'priceTypeSZ' | 'priceTypeNT'
> & { readonly num: string; readonly interval: string };

export class AutoAddOrderParamStore {
  readonly type = SelectType.AutoOrder;
  /** Where a request has the settings. */
  readonly orderName = '$autoAddOrder';
  readonly currentAlgoName = '自动追单';
  /** What the form or popup lets it be priced at. */
  offered: ChaseOptions = createAutoOrderHandicap({}, 'instr_trade');
  private choices: Choices;

  constructor(private readonly host: ChaseHost) {
    const { num, interval, ...stored } = host.settings.get();
    this.choices = { ...stored, num: textOf(num), interval: textOf(interval) };
    const observed = { choices: observableRef, offered: observableRef };
    makeObservable<this, 'choices'>(this, {
      ...observed,
      error: computed,
      value: computed,
      setVal: action,
      offer: action,
    });
  }

  get autoAddOrder(): boolean {
    return this.choices.autoAddOrder;
  }
  get num(): number {
    return numberOf(this.choices.num);
  }
  /** In seconds. */
  get interval(): string {
    return this.choices.interval;
  }
  get priceMode(): string {
    return this.choices.priceMode;
  }
  get priceType(): string {
    return this.choices.priceType;
  }
  get priceTypeSH(): string {
    return this.choices.priceTypeSH;
  }
  get priceTypeSZ(): string {
    return this.choices.priceTypeSZ;
  }
  get priceTypeNT(): string {
    return this.choices.priceTypeNT;
  }

  /** As typed: half a number is kept, and not stored. */
  textOf(field: 'num' | 'interval'): string {
    return this.choices[field];
  }

  setVal(change: Partial<Choices>): void {
    this.choices = { ...this.choices, ...change };
    if (this.error) return;
    const { num, interval, ...choices } = this.choices;
    this.host.settings.set({ ...choices, num: Number(num), interval: Number(interval) }).save();
  }

  /** A choice that isn't among these stays, and is refused. */
  offer(options: ChaseOptions): void {
    this.offered = options;
  }

  /** Why it can't be sent as it is, or "". */
  get error(): string {
    const { num, interval } = this.host.limits();
    const { mode, type } = this.offered;
    const isPriced = this.priceMode in mode && (this.priceMode !== PriceMode.FOLLOW_PRICE || this.priceType in type);
    return (
      rangeFault('追单次数', this.choices.num, num, '次') ||
      rangeFault('追单间隔', this.choices.interval, interval, '秒') ||
      (isPriced ? '' : '请选择追单价格')
    );
  }

  get errorMsg(): string {
    return this.error;
  }

  get disadbledOrderBtn(): boolean {
    return this.error !== '';
  }

  /** As it is sent. */
  get value(): TradeRow {
    const { num, interval, priceMode, priceType, priceTypeSH, priceTypeSZ, priceTypeNT } = this;
    return { num, interval, priceMode, priceType, priceTypeSH, priceTypeSZ, priceTypeNT };
  }

  /** The price type that a chase gives to a security of this market. */
  priceTypeOf(market: unknown): string {
    if (this.priceMode === PriceMode.FOLLOW_PRICE) return this.priceType;
    const known = market === marketType.sz || market === marketType.NT ? market : marketType.sh;
    return marketPriceType(known, this.priceTypeSZ, this.priceTypeSH, this.priceTypeNT);
  }

  /** The same in words, for whoever has to agree. */
  get items(): readonly { readonly label: string; readonly value: string }[] {
    return chaseItems(this);
  }
}

function rangeFault(name: string, text: string, [min, max]: Range, unit: string): string {
  const value = Number(text);
  return /^\d+$/.test(text) && value >= min && value <= max ? '' : `${name}须为${min}至${max}${unit}`;
}
