import {
  type Clock,
  PBDicts as F,
  formatDate,
  isRecord,
  numberOf,
  processLog,
  RECORDS_LOADING,
  RECORDS_STORED,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { accountsWith, kindPlans, type LiveKind, liveKinds } from '../common/export-kinds';
import { type ExportRow, ExportRows } from '../common/export-rows';
import type { LiveExportInit } from '../common/live-exports';
import { originIn, type RecordContext } from '../common/record-rows';

/** All records of a local table, some at a time. */
export type ReadTable = (table: string) => AsyncIterable<readonly TradeRow[]>;

export interface DayRowsHost {
  readonly clock: Clock;
  now(): Date;
  localDay(): string;
  readonly readTable: ReadTable;
  /** A line that files don't have yet. */
  onRow(kind: LiveKind, row: ExportRow): void;
}

const AGAIN = 1000;
const HOUR = 3_600_000;

/**
 * The rows of all files as they are now. What was there before comes from the local tables, which are complete when the push
 * side says so; what is new comes from the push side. Either may be ahead of the other.
 */
export class DayRows {
  private rows = new Map<LiveKind, ExportRows>();
  private isCompact = false;
  private topics = new Map<unknown, LiveKind>();
  private settings = '';
  /** By instruction. Its orders and matches don't tell the file. */
  private readonly origins = new Map<string, TradeRow>();
  /** By account. New issues are bought with it. */
  private readonly money = new Map<string, number>();
  private isStored = false;
  private reading = 0;
  private waiting: (() => void)[] = [];
  isComplete = false;

  constructor(private readonly host: DayRowsHost) {}

  /** Rows are made anew when something has changed that they are made with. */
  configure(given: LiveExportInit): void {
    const { rows, asset, ipoInfo = [], projectMarketMap } = given;
    const kinds = liveKinds.filter((kind) => accountsWith(kind, given).length);
    const accounts = asset.map(({ projectid, busiflag, creditflag }) => [projectid, busiflag, creditflag]);
    const issues = ipoInfo.map(({ stkcode }) => stkcode);
    const hasNewIssues = accountsWith('newstk', given).length > 0;
    const settings = JSON.stringify([rows, kinds, accounts, issues, projectMarketMap, hasNewIssues]);
    if (settings === this.settings) return;
    this.settings = settings;
    this.isCompact = rows === 'mini';
    const context = this.contextOf(given);
    this.rows = new Map(kinds.map((kind) => [kind, new ExportRows(kind, this.isCompact, context, this.host.clock)]));
    // instructions first: orders are told from which file they came
    const looked: LiveKind[] = [
      ...(this.isCompact ? [] : ['algo' as const]),
      ...(hasNewIssues ? ['asset' as const] : []),
    ];
    this.topics = new Map([...looked, ...kinds].map((kind) => [kindPlans[kind][rows].topic, kind]));
    this.isComplete = false;
    if (this.isStored) void this.read();
  }

  hear(message: unknown): void {
    const { type, buffer } = isRecord(message) ? message : {};
    if (type === RECORDS_STORED) {
      this.isStored = true;
      void this.read();
    } else if (type === RECORDS_LOADING) {
      this.isStored = false;
      this.isComplete = false;
      for (const rows of this.rows.values()) rows.renew();
    }
    for (const item of Array.isArray(buffer) ? buffer : []) {
      const { topic, data, mid } = Object(item.payload);
      const kind = this.topics.get(topic);
      if (kind) this.put(kind, data, mid);
    }
  }

  list(kind: LiveKind, accounts: ReadonlySet<string>): ExportRow[] {
    return this.rows.get(kind)?.list(accounts) ?? [];
  }

  moneyOf(projectid: unknown): number {
    return this.money.get(textOf(projectid)) ?? 0;
  }

  /** Settles when all that the firm has is here. */
  complete(): Promise<void> {
    return this.isComplete ? Promise.resolve() : new Promise((resolve) => this.waiting.push(resolve));
  }

  private put(kind: LiveKind, records: readonly TradeRow[], mid?: number): void {
    const rows = this.rows.get(kind);
    for (const record of records) {
      const origin = kind === 'algo' && !this.isCompact && originIn(record);
      if (origin) this.origins.set(textOf(record[F.FN_KID]), origin);
      if (kind === 'asset') this.money.set(textOf(record[F.FN_PROJECTID]), this.moneyIn(record));
      const row = rows?.put(record, mid ?? (numberOf(record['mid']) || 0));
      if (row) this.host.onRow(kind, row);
    }
  }

  /**
   * The firm's day, also while this machine's clock is some seconds before or behind at midnight: files are called after that,
   * and yesterday's orders would stand in today's. Who has set it to another day has today's all the same.
   */
  private dayOfRecords(): string {
    const [own, server] = [this.host.clock.now(), this.host.now().getTime()];
    return Math.abs(own - server) < HOUR ? this.host.localDay() : formatDate('yyyyMMdd', server);
  }

  private moneyIn(record: TradeRow): number {
    return numberOf(record[this.isCompact ? 'instravl' : F.FN_T1INSASSETAVL]) || 0;
  }

  private async read(): Promise<void> {
    const reading = ++this.reading;
    try {
      for (const kind of new Set(this.topics.values())) {
        const { table } = kindPlans[kind][this.isCompact ? 'mini' : 'records'];
        for await (const records of this.host.readTable(table)) {
          if (reading !== this.reading) return;
          this.put(kind, records);
        }
      }
    } catch (error) {
      processLog.error('[文件导出] local tables can not be read', error);
      this.host.clock.after(AGAIN, () => reading === this.reading && void this.read());
      return;
    }
    if (reading !== this.reading) return;
    this.isComplete = this.isStored;
    if (this.isComplete) for (const resolve of this.waiting.splice(0)) resolve();
  }

  private contextOf({ rows, asset, ipoInfo = [], projectMarketMap }: LiveExportInit): () => RecordContext {
    const accounts = new Map(asset.map((account) => [textOf(account['projectid']), account]));
    const newIssues = new Set(ipoInfo.map(({ stkcode }) => textOf(stkcode)));
    return () => ({
      account: (projectid) => accounts.get(textOf(projectid)),
      marketsOf: (projectid) => projectMarketMap[textOf(projectid)] ?? [],
      newIssues,
      originOf: (instrkid) => this.origins.get(textOf(instrkid)),
      today: rows === 'mini' ? this.host.localDay() : this.dayOfRecords(),
    });
  }
}
