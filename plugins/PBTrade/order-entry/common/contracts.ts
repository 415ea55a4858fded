import type { BusinessType, CameSince, Event, RowOutcome, TradeRow } from '@ob/trade';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import type { AlgoSelection, SelectedAccount } from '../../rules/common/order-form';

export type { RowOutcome };

// What the parts of the order page hand each other: ticked accounts to the form, the form's rows to the confirmation, and
// from there to the firm. Every row that was to be sent has an outcome.

/** The ticked accounts of the page, whatever grid they were ticked in. */
export interface AccountSelection {
  readonly accounts: readonly SelectedAccount[];
  readonly onChange: Event<void>;
  /** By `tickKeyOf`. */
  untick(keys: readonly string[]): void;
}

/**
 * From the form's button to the firm: compliance, confirmation where the user wants one, and one request a row. `datas`
 * holds the form's order rows whole, those without a quantity too; `tabRequests` makes requests of what was confirmed.
 */
export type SendOrder = (request: InstrOrderRequest, about: OrderAbout) => Promise<readonly RowOutcome[]>;

export interface OrderAbout {
  readonly businessType: BusinessType;
  /** What the rules found that the user has to know, and that doesn't keep the order back. */
  readonly tips: string;
  /** Who works the orders off. */
  readonly algorithm?: AlgoSelection | undefined;
  /** What the form would have made of a row whose price or quantity is changed before it goes out. */
  readonly reckon?: ((row: TradeRow) => TradeRow) | undefined;
  /** For quantities that bring holdings to where they should be: since they were reckoned. */
  readonly placedSince?: CameSince<TradeRow> | undefined;
  /** It is on its way, and only the firm can say what becomes of it. */
  readonly left?: (() => void) | undefined;
}
