import {
  type Ask,
  type Clock,
  type Disposable,
  div,
  Emitter,
  numberOf,
  PB_LBM,
  type TradeRow,
  textOf,
} from '@ob/trade';

import type { MatchSummary } from './market-share';

export interface MatchSummaryHost {
  readonly clock: Clock;
  readonly ask: Ask;
  uid(): unknown;
  /** yyyyMMdd */
  today(): string;
}

const EVERY = 10_000;

/** What the user has traded of each ETF today, and what part of all that was traded it is. Asked for while it is seen. */
export class EtfMatchSummaryStore {
  private summary = new Map<string, MatchSummary>();
  private timer: Disposable | undefined;
  private isAsking = false;
  private day = '';
  private readonly changes = new Emitter<void>();
  readonly onChange = this.changes.event;
  /** There was no answer yet. */
  isLoading = true;
  /** Why what is shown is old. */
  fault = '';

  constructor(private readonly host: MatchSummaryHost) {}

  of(market: string, etfcode0: string): MatchSummary | undefined {
    return this.summary.get(`${market}:${etfcode0}`);
  }

  /** Asks at once, and every ten seconds until it is stopped. */
  start(): void {
    void this.refresh();
    this.timer ??= this.host.clock.every(EVERY, () => void this.refresh());
  }

  stopUpdateSummary(): void {
    this.timer?.dispose();
    this.timer = undefined;
  }

  /** A failed or empty answer leaves what is known of the day. */
  async refresh(): Promise<void> {
    if (this.isAsking) return;
    const today = this.host.today();
    if (this.day !== today) this.summary.clear();
    this.day = today;
    this.isAsking = true;
    const { errcode, errmsg, data } = await this.host.ask(PB_LBM.ETF_MATCH_SUMMARY, { userid: this.host.uid() });
    this.isAsking = false;
    this.isLoading = false;
    this.fault = errcode === 0 ? '' : `ETF市场占比查询失败：${errmsg || errcode}`;
    if (errcode === 0 && data.length) {
      this.summary = new Map(data.map((row) => [`${row['market']}:${row['etfcode0']}`, summaryRow(row)]));
    }
    this.changes.fire();
  }
}

const rate = (part: string, whole: string): string =>
  /\d/.test(part) && /\d/.test(whole) && numberOf(whole) ? String(div(part, whole)) : '0';

export function summaryRow(row: TradeRow): MatchSummary {
  const [etfmatchqty, etfmatchamt, matchqty, matchamt] = (
    ['etfmatchqty', 'etfmatchamt', 'matchqty', 'matchamt'] as const
  ).map((field) => textOf(row[field]) || '0') as [string, string, string, string];
  return {
    ...{ ...row, etfmatchqty, etfmatchamt, matchqty, matchamt },
    ...{ numRate: rate(etfmatchqty, matchqty), amountRate: rate(etfmatchamt, matchamt) },
  };
}
