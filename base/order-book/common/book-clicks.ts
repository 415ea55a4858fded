import type { Clock } from '../../core/common/clock';
import type { Disposable } from '../../core/common/lifecycle';
import { leavePress } from '../../core/common/presses';
import { processLog } from '../../core/common/process-log';
import { isRecord } from '../../core/common/trade/row';
import { futures_price_click } from '../../core/common/vocabulary/codes/futures';
import { opTypeConst } from '../../core/common/vocabulary/codes/orders';

// What a click on a price of an order book does. The price is in the form at once; whether its side follows and the order
// goes out depends on the user's settings, and on whether a second click comes.

/** What the clicks go to: the model of an order form. */
export interface BookTarget {
  readonly isPriceLocked: boolean;
  takePrice(price: number): void;
  takeSide?(opType: string): void;
  /** Hears the side against the clicked level also where the form's own side stays. */
  keepSide?(opType: string): unknown;
  /** Sends the form as it is then. */
  sendClicked?(): void;
  readonly form?: { focus(field: string): void };
}

/** 1: whether the form's side follows. 2: whether the order goes out. */
export interface LinkSettings {
  readonly PriSingleClick1: string;
  readonly PriSingleClick2: string;
  readonly PriDblClick1: string;
  readonly PriDblClick2: string;
}

const { GETPRICE, GETPRICE_CHANGE, DO_ORDER, DONT_ORDER } = futures_price_click;

/** Until the user wants more, a click only fills the form. */
const defaults: LinkSettings = {
  PriSingleClick1: GETPRICE,
  PriSingleClick2: DONT_ORDER,
  PriDblClick1: GETPRICE_CHANGE,
  PriDblClick2: DONT_ORDER,
};

export function linkSettingsOf(stored: unknown, otherwise = defaults): LinkSettings {
  return { ...otherwise, ...(isRecord(stored) ? stored : {}) };
}

export interface BookClickOptions {
  readonly clock: Clock;
  settings(): LinkSettings;
  /** A second click is no other click than the first. */
  readonly noDoubleClick?: boolean | undefined;
  /** Clicks only set the price, whatever the settings say. */
  readonly isOnlySupportSetPrice?: boolean | undefined;
}

/** How long a second click may take. */
const DOUBLE = 300;

export class BookClicks implements Disposable {
  private prices: number[] = [];
  private waiting: Disposable | undefined;

  constructor(private readonly options: BookClickOptions) {}

  /** `opType` is the side that trades against the clicked level. */
  click(target: BookTarget, price: number, opType: string): void {
    this.waiting?.dispose();
    if (target.isPriceLocked) {
      processLog.info('价格锁定，行情点击设置不触发');
      this.prices = [];
      return;
    }
    if (!(price > 0)) {
      this.prices = [];
      return;
    }
    this.prices.push(price);
    target.takePrice(price);
    if (!this.options.isOnlySupportSetPrice) {
      this.waiting = this.options.clock.after(DOUBLE, () => this.follow(target, price, opType));
    } else this.prices = [];
  }

  /** The form is about something else now. */
  dispose(): void {
    this.waiting?.dispose();
    this.prices = [];
  }

  private follow(target: BookTarget, price: number, opType: string): void {
    const { prices } = this;
    this.prices = [];
    const isDouble = prices.length > 1;
    if (target.isPriceLocked || (isDouble && this.options.noDoubleClick)) return;
    const settings = this.options.settings();
    const side = isDouble ? settings.PriDblClick1 : settings.PriSingleClick1;
    const order = isDouble ? settings.PriDblClick2 : settings.PriSingleClick2;
    if (side === GETPRICE_CHANGE) target.takeSide?.(opType);
    else target.keepSide?.(opType);
    if (order !== DO_ORDER) return;
    // the book moved under the mouse: which of the prices was meant is for the user to say
    if (prices.some((one) => one !== price)) return leavePress();
    // another side may have another price, and the user may have typed meanwhile: what was clicked is what is sent
    target.takePrice(price);
    target.sendClicked?.();
  }
}

/** The side that trades against a level. */
export const against = { ask: opTypeConst.Buy, bid: opTypeConst.Sale } as const;
