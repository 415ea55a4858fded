import type { ContentsId } from '../../../../shell/common/types';
import type { Clock } from '../../../core/common/clock';
import type { Disposable } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { isRecord, type TradeRow, textOf } from '../../../core/common/trade/row';
import type { Action } from '../../../core/common/vocabulary/dispatcher';
import { ActionTypes } from '../../../core/common/vocabulary/events';
import type { Level, OnQuote, OnStatus, QuoteEngine, SubInfo, SubResult } from './engine';

// Embedded views have no quote connection: they use the engines of the window that holds them.

export const QUOTE_TOPICS = {
  level1: { sub: 'quote.sub1', unsub: 'quote.unsub1', onData: 'quote.ondata1', callback: 'quote.callback1' },
  level2: { sub: 'quote.sub2', unsub: 'quote.unsub2', onData: 'quote.ondata2', callback: 'quote.callback2' },
} as const;
export const GET_LAST_STOCK = 'quote.getlaststock';
/** Whether the user is logged in to the second level: "lv2plusLogin" or "lv2plusLogout". */
export const LEVEL2_LOGIN = 'quote.lv2pluslogin';
/** The settings of the second level have changed. */
export const LEVEL2_INFO = 'quote.lv2plusInfo';

/** What views ask; `ViewQuotes` has the answers. */
export const quoteRequests: readonly string[] = [
  ...Object.values(QUOTE_TOPICS).flatMap(({ sub, unsub }) => [sub, unsub]),
  GET_LAST_STOCK,
];

/** These would fill the log. */
export const quietTopics: readonly string[] = [
  ...Object.values(QUOTE_TOPICS).flatMap(({ onData, callback }) => [onData, callback]),
  LEVEL2_LOGIN,
  LEVEL2_INFO,
];

export interface ViewMessage {
  topic: string;
  payload?: unknown;
}

/** A view's line to its window: a `ViewMessenger`. */
export interface ViewLine {
  request(message: ViewMessage): Promise<ViewMessage>;
  onTopic(topic: string, listener: (message: ViewMessage) => void): Disposable;
}

/** The view's end. */
export class ViewQuoteEngine implements QuoteEngine {
  private readonly subscriptions = new Map<string, { onData: OnQuote; onStatus: OnStatus }>();

  constructor(
    private readonly line: ViewLine,
    private readonly level: Level,
  ) {
    const { onData, callback } = QUOTE_TOPICS[level];
    line.onTopic(onData, ({ payload }) => this.receive(payload, 'onData'));
    line.onTopic(callback, ({ payload }) => this.receive(payload, 'onStatus'));
  }

  async sub(subInfo: SubInfo, onData: OnQuote, onStatus: OnStatus): Promise<SubResult> {
    const { payload } = await this.line.request({ topic: QUOTE_TOPICS[this.level].sub, payload: { subInfo } });
    const result: SubResult = isRecord(payload) ? payload : {};
    if (result.subId) this.subscriptions.set(result.subId, { onData, onStatus });
    else processLog.warn('[QuoteSub][sub]行情订阅失败', payload, subInfo);
    return result;
  }

  async unsub(subId: string): Promise<unknown> {
    this.subscriptions.delete(subId);
    return (await this.line.request({ topic: QUOTE_TOPICS[this.level].unsub, payload: subId })).payload;
  }

  async getLastStock(stock: string): Promise<unknown> {
    return (await this.line.request({ topic: GET_LAST_STOCK, payload: stock })).payload;
  }

  private receive(payload: unknown, handler: 'onData' | 'onStatus'): void {
    if (!isRecord(payload) || !isRecord(payload['data'])) return;
    this.subscriptions.get(textOf(payload['subId']))?.[handler](payload['data']);
  }
}

/** How often a view hears of one instrument at most. */
const PAUSE = 200;

/** The window's end: the subscriptions of all its views. */
export class ViewQuotes {
  /** By view, and then by subscription: what ends it. */
  private readonly views = new Map<ContentsId, Map<string, () => unknown>>();

  constructor(
    private readonly clock: Clock,
    private readonly engines: Readonly<Record<Level, QuoteEngine>>,
    private readonly post: (message: ViewMessage, viewId: ContentsId) => void,
  ) {}

  /** The reply to a view's request; nothing for requests that are not of quotes. */
  async answer({ topic, payload }: ViewMessage, viewId: ContentsId): Promise<unknown> {
    if (topic === GET_LAST_STOCK) return this.engines.level1.getLastStock?.(textOf(payload));
    const subInfo = isRecord(payload) ? payload['subInfo'] : undefined;
    for (const level of ['level1', 'level2'] as const) {
      const { sub, unsub } = QUOTE_TOPICS[level];
      if (topic === sub && isRecord(subInfo)) return this.sub(level, subInfo as SubInfo, viewId);
      if (topic === unsub) return this.unsub(textOf(payload), viewId);
    }
    return undefined;
  }

  /** The view is gone, and can't end its subscriptions itself any more. */
  drop(viewId: ContentsId): void {
    for (const end of this.views.get(viewId)?.values() ?? []) end();
    this.views.delete(viewId);
  }

  private async sub(level: Level, subInfo: SubInfo, viewId: ContentsId): Promise<SubResult> {
    const engine = this.engines[level];
    const { onData, callback } = QUOTE_TOPICS[level];
    const subscriptions = this.views.get(viewId) ?? new Map<string, () => unknown>();
    this.views.set(viewId, subscriptions);
    let subId = '';
    let latest: TradeRow | undefined;
    let timer: Disposable | undefined;
    /** Whether prices come, said before the view has the subscription's id. */
    let early: TradeRow | undefined;
    let isKnown = false;
    const tellStatus = (data: TradeRow) => this.post({ topic: callback, payload: { data, subId } }, viewId);
    const schedule = () => {
      // the view knows the id only after the reply, which is on its way before any timer
      if (subId && latest) timer ??= this.clock.after(PAUSE, send);
    };
    const send = () => {
      this.post({ topic: onData, payload: { data: latest, subId } }, viewId);
      timer = latest = undefined;
    };
    const result = await engine.sub(
      subInfo,
      (quote) => {
        latest = quote;
        schedule();
      },
      (status) => {
        // what waits is old when there is a fault, and mustn't end it
        if (Number(status['errno'])) {
          timer?.dispose();
          timer = latest = undefined;
        }
        if (isKnown) tellStatus(status);
        else early = status;
      },
    );
    subId = result.subId ?? '';
    if (!subId) return result;
    // before the first price
    this.clock.after(PAUSE, () => {
      isKnown = true;
      if (early && subId) tellStatus(early);
    });
    const end = () => {
      timer?.dispose();
      subId = '';
      return engine.unsub(result.subId ?? '');
    };
    if (this.views.get(viewId) === subscriptions) subscriptions.set(subId, end);
    else end();
    schedule();
    return result;
  }

  private unsub(subId: string, viewId: ContentsId): unknown {
    const subscriptions = this.views.get(viewId);
    const end = subscriptions?.get(subId);
    subscriptions?.delete(subId);
    return end?.() ?? false;
  }
}

/**
 * What every view must hear of an action in the window: the second level's login, and its settings. With new settings views
 * forget the login, so they hear of the one that holds (`login`) again.
 */
export function level2Messages({ type, data }: Action, login?: unknown): ViewMessage[] {
  if (type === ActionTypes.CHANGE_L2PLUS_PANELINFO && data) {
    const holding = login ? [{ topic: LEVEL2_LOGIN, payload: login }] : [];
    return [{ topic: LEVEL2_INFO, payload: { data } }, ...holding];
  }
  const isLogin = type === ActionTypes.CHANGE_L2PLUS_LOGINSTATUS && isRecord(data) ? data['isLogin'] : undefined;
  if (typeof isLogin !== 'boolean') return [];
  return [{ topic: LEVEL2_LOGIN, payload: { data: isLogin ? 'lv2plusLogin' : 'lv2plusLogout' } }];
}
