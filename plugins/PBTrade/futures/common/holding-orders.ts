import { type Clock, raceTimeout, SAME_PRESS, type TradeRow, textOf } from '@ob/trade';
import type { RowTerms } from '../../confirm-popups/common/confirmation';
import type { PopupConfig } from '../../confirm-popups/common/popup-config';
import type { RowQuotes } from '../../confirm-popups/common/price-terms';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import { SamePress } from '../../rules/common/same-press';
import { OtherSidePrices } from './futures-close';
import { futuresRequest } from './futures-orders';

// What is ordered from the lists of what is held.

/** So long prices are waited for, of contracts that nobody has looked at yet. */
const PRICES = 1500;

export interface Deal {
  readonly config: PopupConfig;
  readonly caption: string;
  readonly held: readonly TradeRow[];
  /** Of all that may be ordered the prices are followed until the user has decided. */
  readonly contracts: readonly TradeRow[];
  rows(): readonly TradeRow[];
  /** What a row comes to that the user has changed. */
  reckon(row: TradeRow): TradeRow;
  readonly none: string;
}

export interface DealOrders extends Pick<Deal, 'config' | 'caption' | 'reckon'> {
  readonly rows: readonly TradeRow[];
  readonly title: string;
  readonly terms: RowTerms;
  readonly isSilent: boolean;
  requestOf(row: TradeRow, wishes: { remark?: string; isTrial?: boolean }): InstrOrderRequest;
}

export interface HoldingOrdersHost {
  readonly clock: Clock;
  quotesOf(contracts: readonly TradeRow[]): RowQuotes;
  /** Asks, sends and tells what became of it. Gives the rows that need nothing more. */
  order(orders: DealOrders): Promise<readonly TradeRow[]>;
  hint(text: string): void;
  /** There is nothing to be ordered. */
  notice(caption: string, text: string): void;
}

export class HoldingOrders {
  /** Until prices are there nothing shows that a button works, and who wants no question isn't asked the second time. */
  private readonly presses: SamePress;
  /** What nobody has answered yet: who presses again because nothing happens wants no more of it. */
  private readonly unanswered = new Set<string>();

  constructor(private readonly host: HoldingOrdersHost) {
    this.presses = new SamePress(host.clock, PRICES + SAME_PRESS);
  }

  /** One instruction a row. Who wants no question is asked all the same when some price is old, or there is none. */
  order = async ({ config, caption, held, contracts, none, ...deal }: Deal): Promise<readonly TradeRow[]> => {
    const { host, presses, unanswered } = this;
    const wanted = [caption, ...held.map(({ kid }) => textOf(kid))].join();
    const isAgain = presses.isAgain(wanted);
    if (isAgain || unanswered.has(wanted)) {
      const text = isAgain
        ? `重复点击，未再次${caption}`
        : `上一次${caption}尚未收到应答，未再次${caption}，请先核对今日指令`;
      host.hint(text);
      return [];
    }
    unanswered.add(wanted);
    const quotes = host.quotesOf(contracts);
    const terms = new OtherSidePrices(quotes);
    let isSilent = false;
    try {
      await raceTimeout(quotes.told, PRICES, undefined, host.clock);
      const rows = deal.rows();
      if (!rows.length) {
        host.notice(caption, none);
        return [];
      }
      const wantsNone = Boolean(config.settingHandler.getVal(config.popupKey)?.noLongerRemind);
      isSilent = wantsNone && rows.every((row) => !terms.warningOf(row));
      return await host.order({
        ...{ config, title: `${caption}确认`, caption, rows, reckon: deal.reckon, terms, isSilent },
        requestOf: futuresRequest,
      });
    } finally {
      quotes.dispose();
      unanswered.delete(wanted);
      if (!isSilent) presses.forget();
    }
  };
}
