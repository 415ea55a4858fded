import { newMessageId } from '../../backend/common/envelope';
import type { QuoteLine } from '../../backend/common/quote/quote-line';
import { type Disposable, Emitter } from '../../core/common/lifecycle';
import { KLineType, TSScene, transMarket } from '../../core/common/trade/quote-constants';
import { isRecord, textOf } from '../../core/common/trade/row';
import { WatcherBase } from '../../host/common/watcher';
import { timePart } from './records';

// What charts and lists ask the quote service about one security. A request is a description; `QuoteWatcher` does the rest.

export interface QuoteRequest<T, Args extends unknown[] = []> {
  /** Asked as "<kind>-request", answered on "<kind>-response-<id>". */
  kind: string;
  /** What is asked besides the security. */
  payload(...args: Args): object;
  shape(answer: Readonly<Record<string, unknown>>): T;
}

/** Watches one security at a time. `set` ends what was watched before, so that no late answer of it is heard. */
export class QuoteWatcher<T, Args extends unknown[] = []> extends WatcherBase<T> {
  market = '';
  code = '';
  /** Names the running request at the quote worker. */
  sdkID = '';
  private listening: Disposable | undefined;
  private readonly failure = new Emitter<string>();
  /** No answer, or no more of them for now: the service says why. It goes on by itself if it was to be kept up to date. */
  readonly onFailure = this.failure.event;

  constructor(
    private readonly line: Pick<QuoteLine, 'send' | 'on'>,
    private readonly request: QuoteRequest<T, Args>,
  ) {
    super();
  }

  override set(market: string | undefined, code: string | undefined, ...args: Partial<Args>): void {
    super.set(market, code, ...args);
  }

  protected override onCreate(market: string, code: string, ...args: unknown[]): void {
    const { kind, payload, shape } = this.request;
    const id = newMessageId();
    Object.assign(this, { market, code, sdkID: id });
    this.listening = this.line.on(`${kind}-response-${id}`, (answer) => {
      if (!isRecord(answer)) return;
      const { error } = answer;
      if (isRecord(error)) this.failure.fire(textOf(error['text']));
      else this.update.fire(shape(answer));
    });
    const fields = { id, exchange: transMarket(market), market, code, ...payload(...(args as Args)) };
    this.line.send(`${kind}-request`, JSON.stringify(fields));
  }

  protected override onStop(): void {
    this.listening?.dispose();
    this.line.send('sdk-destroy', JSON.stringify({ id: this.sdkID }));
  }

  protected override onDestroy(): void {
    this.failure.dispose();
  }
}

/** Lists come as they are, a pushed change as the one row that it is. */
const itemsOf = ({ data }: Readonly<Record<string, unknown>>): readonly unknown[] =>
  Array.isArray(data) ? data : data === undefined || data === null ? [] : [data];

/** Oldest first. */
export interface SeriesUpdate {
  items: readonly unknown[];
  /** Decimals of the prices. */
  pricebase: number;
}

const pricebaseOf = ({ priceBase }: Readonly<Record<string, unknown>>) => Number(priceBase) || 0;

export const periods = ['1min', '5min', '15min', '30min', '60min', 'day', 'week', 'month'] as const;
export type Period = (typeof periods)[number];

const klineTypes: Readonly<Record<Period, number>> = {
  '1min': KLineType.KT_MIN1,
  '5min': KLineType.KT_MIN5,
  '15min': KLineType.KT_MIN15,
  '30min': KLineType.KT_MIN30,
  '60min': KLineType.KT_MIN60,
  day: KLineType.KT_DAY,
  week: KLineType.KT_WEEK,
  month: KLineType.KT_MONTH,
};

/** Bars that a chart begins with. */
export const KLINE_COUNT = 360;

export type KlineArgs = [direction?: number, count?: number, from?: number, subscribe?: boolean];

export const klineRequest = (period: string): QuoteRequest<SeriesUpdate, KlineArgs> => ({
  kind: 'kline',
  payload: (direction = 0, count = KLINE_COUNT, from = 0, subscribe = true) => {
    const type = Object.hasOwn(klineTypes, period) ? klineTypes[period as Period] : KLineType.KT_DAY;
    return { type, direction, from, count, subscribe };
  },
  // the service tells the newest first
  shape: (answer) => ({ items: itemsOf(answer).toReversed(), pricebase: pricebaseOf(answer) }),
});

export const timeSeriesRequest = (isMulti: boolean): QuoteRequest<SeriesUpdate> => ({
  kind: 'ts',
  payload: () => ({ scene: isMulti ? TSScene.FIVE_DAY : TSScene.ONE_DAY }),
  shape(answer) {
    const items = itemsOf(answer);
    const [first, last] = [items[0], items.at(-1)].map((item) => (isRecord(item) ? textOf(item['time']) : ''));
    return { items: first! > last! ? items.toReversed() : items, pricebase: pricebaseOf(answer) };
  },
});

export interface QuoteTick {
  /** 17 digits. */
  timevalue: string;
  time: string;
  price: unknown;
  volume: unknown;
  tick: number;
  /** 0 both sides, 1 bought, 2 sold; futures have more. */
  direction: number;
}

export type TickArgs = [unused?: unknown, count?: number, from?: number, subscribe?: boolean];

export const tickRequest: QuoteRequest<readonly QuoteTick[], TickArgs> = {
  kind: 'tick',
  payload: (_unused, count = 100, from = 0, subscribe = true) => ({ from, count, subscribe }),
  shape: (answer) =>
    itemsOf(answer).flatMap((item) => {
      const timevalue = isRecord(item) ? textOf(item['time']) : '';
      if (!timevalue || !isRecord(item)) return [];
      const { price, volume, tick, direction } = item;
      return {
        ...{ timevalue, time: timePart(timevalue, 'HH:mm:ss'), price, volume },
        tick: isRecord(tick) ? Number(tick['value']) || 0 : 0,
        direction: Number(direction) || 0,
      };
    }),
};

export type VolumeArgs = [unused?: unknown, alsoUnused?: unknown, from?: number, subscribe?: boolean];

/** Volume by price. */
export const qpriceRequest: QuoteRequest<readonly unknown[], VolumeArgs> = {
  kind: 'qprice',
  payload: (_unused, _alsoUnused, from = 0, subscribe = true) => ({ from, subscribe }),
  shape: itemsOf,
};

/** Capital flow. */
export const capflowRequest: QuoteRequest<Readonly<Record<string, unknown>>> = {
  kind: 'capflow',
  payload: () => ({ type: 0 }),
  shape: (answer) => answer,
};
