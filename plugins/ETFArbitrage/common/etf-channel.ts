import {
  type Clock,
  type Disposable,
  Emitter,
  type EtfBasketOrder,
  type EtfEvent,
  type EtfOrder,
  etfEvents,
  etfRequests,
  type InstrOperation,
  instrOperations,
  isRecord,
  processLog,
  type TradeRow,
} from '@ob/trade';

/** A message of the line between this page and the trading window, as far as it matters here. */
interface Message {
  readonly payload?: unknown;
}

export interface EtfLine {
  on(topic: string, listener: (message: Message) => void): Disposable;
  request(topic: string, payload?: unknown): Promise<Message>;
  /** Copies what the window knows by now. */
  requestCacheSync(options: { cacheKeys?: string[]; user?: boolean }): Promise<unknown>;
}

interface Listed {
  readonly market: string;
  readonly stkcode: string;
}

export interface ClientSettingQuestion extends TradeRow {
  /** 2 reads, 1 saves. */
  readonly type: 1 | 2;
  readonly key?: string;
  readonly config_list?: readonly { readonly paramname: string; readonly paramvalue: string }[];
}

/** What the firm answers. */
export interface SettingAnswer {
  readonly errcode: number;
  readonly errmsg: string;
  readonly data: readonly TradeRow[];
}

/** Milliseconds after which the user of an order hears that nobody knows of it yet. The window answers before it asks him. */
const PATIENCE = 5000;

const UNANSWERED: SettingAnswer = { errcode: -1, errmsg: '交易窗口没有应答，请稍后重试', data: [] };

/** What only the trading window knows or may do. Orders are never sent from here: it confirms and sends them. */
export class EtfChannel {
  private readonly events = new Map<EtfEvent, Emitter<unknown>>();
  private readonly silences = new Emitter<string>();
  /** It is unknown whether the trading window has heard what its user wants: what he has to know of that. */
  readonly onSilence = this.silences.event;

  constructor(
    private readonly line: EtfLine,
    private readonly clock: Pick<Clock, 'now' | 'after'>,
  ) {
    for (const event of etfEvents) {
      this.events.set(event, new Emitter());
      line.on(event, ({ payload }) => void this.hear(event, payload));
    }
  }

  on<T = unknown>(event: EtfEvent, listener: (payload: T) => void): Disposable {
    return this.events.get(event)!.event((payload) => listener(payload as T));
  }

  /** What the window's records answer to `func`; nothing when no answer came. */
  pbCacheStore = (func: string, data: TradeRow = {}): Promise<Message> =>
    this.ask(etfRequests.pbCacheStore, { func, data });

  doTrade = (order: EtfOrder): void => this.wish(etfRequests.doTrade, order);
  /** Sells all constituents, or redeems the ETF. */
  saleStkhold = (order: EtfBasketOrder): void => this.wish(etfRequests.saleStkhold, order);
  /** Buys all constituents, or creates the ETF. */
  makeUpToTargetqty = (order: EtfBasketOrder): void => this.wish(etfRequests.makeUpToTargetqty, order);
  queryBasketInfo = (): void => void this.tell(etfRequests.queryBasketInfo);
  onWorkflowChange = (data: unknown): void => void this.tell(etfRequests.onWorkflowChange, data);
  operateInstr = (wanted: InstrOperation): void =>
    this.wish(etfRequests.operateInstr, wanted, instrOperations[wanted.operation]);
  subscribeStock = (stock: Listed): void => void this.tell(etfRequests.subscribeStock, { currentStock: stock });
  ubSubscribeStock = (stock: Listed): void => void this.tell(etfRequests.ubSubscribeStock, { currentStock: stock });
  subscribeMenu = (topic: string): void => void this.tell(etfRequests.subscribeMenu, { subtopic: topic });
  unsubscribeMenu = (topic: string): void => void this.tell(etfRequests.unsubscribeMenu, { subtopic: topic });
  /** Answered by the event "PaginationConfig". */
  getPaginationConfig = (): void => void this.tell(etfRequests.getPaginationConfig, {});

  getPrefStore = async (query: { readonly key: string }): Promise<unknown> =>
    (await this.ask(etfRequests.getPrefStore, query)).payload;

  savePrefStore = (data: unknown): Promise<Message> => this.ask(etfRequests.savePrefStore, data);

  async tradeQueryOrSaveClientSetting(question: ClientSettingQuestion): Promise<SettingAnswer> {
    const { payload } = await this.ask(etfRequests.tradeQueryOrSaveClientSetting, question);
    if (!isRecord(payload)) return UNANSWERED;
    const { errcode, errmsg, data } = payload as Partial<SettingAnswer>;
    return { errcode: errcode ?? -1, errmsg: errmsg ?? '', data: data ?? [] };
  }

  getBaseInfo(options: { cacheKeys?: string[]; user?: boolean }): Promise<unknown> {
    return this.line.requestCacheSync(options);
  }

  private async hear(event: EtfEvent, payload: unknown): Promise<void> {
    if (event !== 'CacheAssetInfoChange') return this.events.get(event)!.fire(payload);
    // who hears of it reads the accounts at once
    await this.getBaseInfo({ cacheKeys: ['asset'], user: false });
    this.events.get(event)!.fire(undefined);
  }

  /** The window's silence is a record of an error, which nobody shall take for records of the trade. */
  private async ask(topic: string, payload: unknown): Promise<Message> {
    const reply = await this.line.request(topic, payload);
    return isSilence(reply.payload) ? { ...reply, payload: undefined } : reply;
  }

  /** One that has waited for a busy window isn't meant any more. */
  private wish(topic: string, wanted: TradeRow, what = '下单'): void {
    const doubt = `交易窗口没有应答，${what}是否已执行未知。请先查看交易窗口和今日指令，确认前不要重复操作`;
    const silence = this.clock.after(PATIENCE, () => this.silences.fire(doubt));
    void this.tell(topic, { ...wanted, pressedAt: this.clock.now() }).then(() => silence.dispose());
  }

  private async tell(topic: string, wanted?: unknown): Promise<void> {
    const { payload } = await this.ask(topic, wanted);
    if (payload === undefined) processLog.warn('[ETF套利] the trading window did not answer', topic);
  }
}

const isSilence = (payload: unknown) =>
  isRecord(payload) && payload['errcode'] === -1 && payload['errmsg'] === 'timeout';
