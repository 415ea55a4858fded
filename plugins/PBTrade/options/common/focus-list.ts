import { isRecord, type TradeRow, textOf } from '@ob/trade';
import { action, makeObservable, observableRef } from 'mobx';

// Contracts that a user comes back to: those that he ordered last, and those that he follows.

export interface FocusItem extends TradeRow {
  readonly name: string;
  readonly code: string;
  /** Of options, as quotes tell it: 908 or 909. */
  readonly exchange: number | string;
}

export interface KeptItems {
  get(): unknown;
  set(items: readonly FocusItem[]): void;
}

const MOST = 20;
const isSame = (one: FocusItem) => (other: FocusItem) =>
  textOf(one.code) === textOf(other.code) && textOf(one.exchange) === textOf(other.exchange);

export class FocusItems {
  items: readonly FocusItem[];

  constructor(private readonly kept: KeptItems) {
    this.items = itemsIn(kept.get());
    makeObservable<this, 'keep'>(this, { items: observableRef, keep: action });
  }

  has(item: FocusItem): boolean {
    return this.items.some(isSame(item));
  }

  /** To the front. The oldest go. */
  add(item: FocusItem): void {
    const isOther = (one: FocusItem) => !isSame(item)(one);
    this.keep([item, ...this.items.filter(isOther)].slice(0, MOST));
  }

  remove(item: FocusItem): void {
    this.keep(this.items.filter((one) => !isSame(item)(one)));
  }

  clear(): void {
    this.keep([]);
  }

  private keep(items: readonly FocusItem[]): void {
    this.items = items;
    this.kept.set(items);
  }
}

/** Settings may hold anything. */
function itemsIn(stored: unknown): readonly FocusItem[] {
  return Array.isArray(stored)
    ? stored.filter((item): item is FocusItem => isRecord(item) && Boolean(item['code']))
    : [];
}

/** Where names are cut short: 购 and 沽 in full. */
export function fullName({ name, code }: FocusItem): string {
  return `${textOf(name).replaceAll('购', '认购').replaceAll('沽', '认沽')} ${textOf(code)}`;
}
