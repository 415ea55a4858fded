import { type Ask, type Clock, isRecord, PB_LBM, processLog, safeJSONParse, type TradeRow, textOf } from '@ob/trade';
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
const FOLLOWED = 'focusList';
const ASK_AGAIN = 30_000;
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

  /** What was kept elsewhere stands behind what has been added here since. */
  bring(stored: unknown): void {
    const others = itemsIn(stored).filter((item) => !this.has(item));
    this.keep([...this.items, ...others].slice(0, MOST));
  }

  private keep(items: readonly FocusItem[]): void {
    this.items = items;
    this.kept.set(items);
  }
}

export interface FollowedHost {
  readonly clock: Clock;
  readonly ask: Ask;
  userId(): unknown;
  /** What is kept with the user's settings at the firm when he leaves. */
  readonly settings: { getClientSetting(name: string): unknown; setClientSetting(settings: TradeRow): void };
}

/** They go with the user to his other machines. Until the firm has told them none are kept: that would replace them. */
export function followedItems({ clock, ask, userId, settings }: FollowedHost): FocusItems {
  let isTold = false;
  const followed = new FocusItems({
    get: () => settings.getClientSetting(FOLLOWED),
    set: (items) => isTold && settings.setClientSetting({ [FOLLOWED]: items }),
  });
  async function read(): Promise<void> {
    const params = { action_type: 2, userid: userId(), config_list: [{ paramname: FOLLOWED }] };
    const { errcode, errmsg, data } = await ask(PB_LBM.CLIENT_SETTING, params);
    if (errcode) {
      processLog.warn('[focusList] what the user follows is not known yet', errcode, errmsg);
      return void clock.after(ASK_AGAIN, () => void read());
    }
    isTold = true;
    const text = data.find(({ paramname }) => paramname === FOLLOWED)?.['paramvalue'];
    followed.bring(typeof text === 'string' ? safeJSONParse(text) : text);
  }
  void read();
  return followed;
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
