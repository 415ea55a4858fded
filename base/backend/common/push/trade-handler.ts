import type { Clock } from '../../../core/common/clock';
import { processLog } from '../../../core/common/process-log';
import { isRecord, numberOf, type TradeRow } from '../../../core/common/trade/row';
import { PB_LBM, PB_MSG, PB_TOPIC } from '../../../core/common/vocabulary/function-ids';
import { rowsToObjects } from '../../../schema/common/convert';
import type { AnswerMessage, PushHandler } from './agent';
import { convertNumbers } from './answer-numbers';
import { Batches, type PushItem, type Urgency } from './batches';
import { completeRows } from './instr-fields';
import { completeNotice } from './notices';
import { Securities } from './securities';
import type { TopicMessage, TopicRows } from './topic-rows';

export interface TradeHandlerHost {
  readonly clock: Clock;
  readonly rows: TopicRows;
  /** To the trading window. */
  post(batch: { buffer: PushItem[] }): void;
  /** New rows of the compact topics, which are for other programs rather than for the trading window. */
  onCompactRows?(topic: string, rows: readonly TradeRow[]): void;
  /** New rows of any topic that is kept, for task workers. */
  onRows?(topic: string, rows: TradeRow[], mid: number): void;
}

/** Pushes that the window gets as they came. */
export const asTheyCame: ReadonlySet<string> = new Set([
  'quote.realtime',
  'quote.basis',
  'info.credit.cash.public',
  'quote.etf.iopv',
  'InvestFundMsg',
  'smartinfo',
  'connector.sub.status',
  'etf.arbitrage',
]);
const saved = new Set(PB_MSG.TOPICS_NEED_SAVE);
const compact = new Set(PB_MSG.TOPICS_NO_SEND);
const urgent = new Set(['instr', 'order', 'match']);

/** Passes answers and pushes on to the trading window, in batches. */
export class TradeDataHandler implements PushHandler {
  /** While other programs get the compact topics from the local tables, nobody is sent them. */
  keepsCompactRows = false;
  private readonly securities = new Securities();
  private isFair = false;
  private firstDay = new Set<unknown>();
  private readonly batches: Batches;
  /** Securities on their first trading day move so fast that only their latest state is sent. */
  private readonly firstDayBatches: Batches;

  constructor(private readonly host: TradeHandlerHost) {
    const post = (batch: { buffer: PushItem[] }) => host.post(batch);
    this.batches = new Batches(host.clock, post, { every: 15, isFair: () => this.isFair });
    this.firstDayBatches = new Batches(host.clock, post, { every: 50, reduce: latestRows });
  }

  answer(message: AnswerMessage): void {
    convertNumbers(message);
    this.add({ type: PB_TOPIC.JSON_CALL, payload: { ...message } });
  }

  take(message: TopicMessage): boolean {
    const { topic, data, sno } = message;
    if (asTheyCame.has(topic)) this.pass(message);
    else if (topic === 'strategy.info') this.addFinal({ topic, data: rowsToObjects(data), sno });
    else if (topic === 'strategy.info.div.notice') this.pass({ topic, data: [], sno });
    else if (topic === 'timer_strategy.info.order.notice' || topic === 'risk.info.notice')
      this.pass({ topic, data, sno });
    else if (topic === 'multit0userinfo') this.addFinal(message);
    else return false;
    return true;
  }

  pass(message: TopicMessage): void {
    this.add({ type: PB_TOPIC.MSG_PUB, payload: message });
  }

  send(message: TopicMessage): void {
    const { topic, mpoint, recvid, sno } = message;
    if (topic.startsWith('notice')) completeNotice(message, this.securities);
    if (!saved.has(topic)) return this.addFinal({ topic, data: message, recvid, sno });
    const rows = completeRows(topic, this.host.rows.take(topic, message), this.securities);
    if (!rows.length) return;
    if (compact.has(topic)) {
      this.host.onCompactRows?.(topic, rows);
      if (!this.keepsCompactRows) this.host.onRows?.(topic, rows, numberOf(message.mid));
      return;
    }
    this.host.onRows?.(topic, rows, numberOf(message.mid));
    const isFirstDay = (row: TradeRow) => this.firstDay.has(`${row['market']}:${row['stkcode']}`);
    const hurried = this.isFair && this.firstDay.size ? rows.filter(isFirstDay) : [];
    const others = hurried.length ? rows.filter((row) => !isFirstDay(row)) : rows;
    if (others.length) this.addFinal({ topic, data: others, mpoint, recvid, sno });
    if (!hurried.length) return;
    this.add({ type: PB_TOPIC.FINAL, payload: { topic, data: hurried, mpoint, recvid, sno } }, this.firstDayBatches);
  }

  /** Nothing waits here any more. */
  flush(): void {
    for (const batches of [this.firstDayBatches, this.batches]) batches.sendAll();
  }

  hear(type: string, payload: TradeRow): void {
    this.securities.hear(type, payload);
    if (type !== 'READY') return;
    const { isT0User, isSimpleTradeUser, CACHE } = payload;
    const firstDay = isRecord(CACHE) ? CACHE['inFirstDayList'] : undefined;
    this.isFair = Boolean(isT0User || isSimpleTradeUser);
    this.firstDay = new Set(Array.isArray(firstDay) ? firstDay : []);
    processLog.log(`[dataHandler] READY. isFairMode:${this.isFair}`);
  }

  private addFinal(payload: PushItem['payload']): void {
    this.add({ type: PB_TOPIC.FINAL, payload });
  }

  private add(item: PushItem, batches = this.batches): void {
    const { payload } = item;
    // an answer tells its own error one level deeper, and has to reach its caller
    if (payload['errno']) return processLog.log('[onData]', payload['errno'], payload.topic);
    const funcid = isRecord(payload.data) ? Number(payload.data['funcid']) : undefined;
    if (!payload.data || funcid === PB_LBM.OB_LOGDETAIL_WRITE) return;
    batches.add(item, urgencyOf(item, funcid));
  }
}

/** Somebody waits for an answer; of pushes, only those about trades are urgent. */
function urgencyOf({ type, payload }: PushItem, funcid: number | undefined): Urgency {
  if (payload.topic === 'loading.finished' || funcid === PB_LBM.SYS_STATUS) return 'front';
  return type === PB_TOPIC.JSON_CALL || urgent.has(String(payload.topic)) ? 'first' : 'second';
}

const followed = new Set<unknown>(['instr', 'order', 'match']);

/** Without rows that a later item has again. */
export function latestRows(items: readonly PushItem[]): PushItem[] {
  const seen = new Set<string>();
  const kept = [...items].reverse().flatMap((item) => {
    const { topic, data } = item.payload;
    if (!followed.has(topic) || !Array.isArray(data)) return item;
    const rows = data.filter((row: TradeRow) => !seen.has(`${topic}:${row['kid']}`));
    for (const row of rows) seen.add(`${topic}:${row['kid']}`);
    return rows.length ? { ...item, payload: { ...item.payload, data: rows } } : [];
  });
  return kept.reverse();
}
