import type { Event, TradeRow } from '@ob/trade';
import type { Asset } from '../../data/common/account';

// What the parts of the order page hand each other: ticked accounts to the form, the form's rows to the confirmation, and
// from there to the firm. Every row that was to be sent has an outcome.

/** An account that an order is for. Fund businesses name the shareholder card too. */
export interface OrderAccount {
  readonly id: string;
  readonly asset: Asset;
  readonly secuidInfo?: TradeRow;
}

/** The ticked accounts of the page, whatever grid they were ticked in. */
export interface AccountSelection {
  readonly accounts: readonly OrderAccount[];
  readonly onChange: Event<void>;
  untick(ids: readonly string[]): void;
}

/** Rows of accounts and securities, and what they have in common. */
export interface InstrOrderRequest {
  readonly datas: readonly TradeRow[];
  readonly params: TradeRow;
}

export interface RowOutcome {
  readonly row: TradeRow;
  /** Unknown: no answer came, and the pushes will tell. Kept: never sent, because the user or a rule held it back. */
  readonly state: 'done' | 'refused' | 'unknown' | 'kept';
  readonly reason: string;
}

/** From the form's button to the firm: compliance, confirmation where the user wants one, and one request a row. */
export type SendOrder = (request: InstrOrderRequest) => Promise<readonly RowOutcome[]>;
