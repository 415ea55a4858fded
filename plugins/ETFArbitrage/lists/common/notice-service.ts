import { type Disposable, Emitter, isRecord, type LiveRecords, type TradeRow, textOf } from '@ob/trade';

export interface NoticeLine {
  /** Asks the trading window's notice centre. Without a payload it has not answered. */
  pbCacheStore(func: string, data?: TradeRow): Promise<{ readonly payload?: unknown }>;
  on(event: 'NoticeChange', listener: (payload: unknown) => void): Disposable;
}

/** What the trading window has told its user today, and what of it he has read. */
export class NoticeService implements LiveRecords {
  private readonly rows = new Map<string, TradeRow>();
  private readonly changes = new Emitter<Iterable<TradeRow>>();
  private readonly notes = new Emitter<boolean>();
  private fault = '读取中...';
  readonly onChange = this.changes.event;
  readonly onNote = this.notes.event;

  constructor(private readonly line: NoticeLine) {
    line.on('NoticeChange', (payload) => this.take([payload].flat().filter(isRecord)));
  }

  all(): Iterable<TradeRow> {
    return this.rows.values();
  }

  note(): string {
    return this.fault;
  }

  get(kid: string): TradeRow | undefined {
    return this.rows.get(kid);
  }

  /** All there are. Nothing when the trading window doesn't answer. */
  getNoticeList(): Promise<TradeRow[]> {
    return this.ask('getNotice');
  }

  /** Without a key he has read them all. */
  setReadNotice(kid?: string): Promise<TradeRow[]> {
    return kid ? this.ask('setNoticeHaveRead', { kid }) : this.ask('setNoticeAllHaveRead');
  }

  private async ask(func: string, data?: TradeRow): Promise<TradeRow[]> {
    const { payload } = await this.line.pbCacheStore(func, data);
    const told = isRecord(payload) ? Object.values(payload).filter(isRecord) : [];
    const before = this.fault;
    this.fault = isRecord(payload) ? '' : '交易窗口没有应答，消息可能不是最新';
    this.take(told);
    if (this.fault !== before) this.notes.fire(false);
    return told;
  }

  private take(rows: readonly TradeRow[]): void {
    const known = rows.filter((row) => textOf(row['kid']));
    for (const row of known) this.rows.set(textOf(row['kid']), row);
    if (known.length) this.changes.fire(known);
  }
}
