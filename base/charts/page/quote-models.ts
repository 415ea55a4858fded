import { quoteLine } from '../../renderer/page/market';
import {
  capflowRequest,
  type KlineArgs,
  klineRequest,
  type QuoteTick,
  QuoteWatcher,
  qpriceRequest,
  type SeriesUpdate,
  type TickArgs,
  tickRequest,
  timeSeriesRequest,
  type VolumeArgs,
} from '../common/quote-watcher';

// Each watches one security over the page's own line: `set` it, listen to `onUpdate`, and `destroy` it in the end.

/** Bars of one period: "day", "5min" … */
export class StockKline extends QuoteWatcher<SeriesUpdate, KlineArgs> {
  constructor(readonly type: string) {
    super(quoteLine, klineRequest(type));
  }
}

/** The minutes of one day, or of five. */
export class TimeSeriesModel extends QuoteWatcher<SeriesUpdate> {
  constructor(isMulti = false) {
    super(quoteLine, timeSeriesRequest(isMulti));
  }
}

/** The latest trades, then each new one. */
export class StockTick extends QuoteWatcher<readonly QuoteTick[], TickArgs> {
  constructor() {
    super(quoteLine, tickRequest);
  }
}

/** Volume by price. */
export class StockQPrice extends QuoteWatcher<readonly unknown[], VolumeArgs> {
  constructor() {
    super(quoteLine, qpriceRequest);
  }
}

/** Capital flow. */
export class StockCapflow extends QuoteWatcher<Readonly<Record<string, unknown>>> {
  constructor() {
    super(quoteLine, capflowRequest);
  }
}
