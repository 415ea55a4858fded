import {
  type Ask,
  type Clock,
  ETF_TYPE,
  type EtfBase,
  PB_LBM,
  processLog,
  RptMode,
  RptModeConfigToRptModeIn,
  type Stock,
  sleep,
  stkType_const,
  type TradeRow,
  textOf,
} from '@ob/trade';

// Lists of the day that screens read without waiting: ETFs, structured funds, and how orders reach the exchange.

export interface KnownSecurities {
  readonly stockInfo?: { values(): Iterable<Stock> };
  stock(market: string, stkcode: string): Stock | undefined;
}

const PAUSE = 30_000;
const { etf, zqetf, hjetf } = stkType_const;
const etfTypes = new Set<string>([etf, zqetf, hjetf]);
const exchangeTraded = new Set<string>([ETF_TYPE.BSC, ETF_TYPE.KSC]);
const ANY_TYPE = '@';

export class FundLists {
  /** The ways in which an ETF is bought and redeemed, by market and code joined by ":". */
  private readonly etfs = new Map<string, TradeRow[]>();
  private readonly structured = new Map<string, TradeRow>();
  private readonly modes = new Map<string, string>();
  private readonly iopvs = new Map<string, TradeRow>();
  private tradedEtfs: Stock[] | undefined;
  private loads = 0;

  constructor(private readonly securities: KnownSecurities) {}

  /** Asks until they are there: what isn't loaded looks like what doesn't exist. Asked once more, the earlier question ends. */
  load(ask: Ask, clock: Clock): void {
    const number = ++this.loads;
    const load = async (funcid: number, put: (rows: TradeRow[]) => unknown) => {
      for (;;) {
        const { errcode, errmsg, data } = await ask(funcid);
        if (number !== this.loads || (errcode === 0 && put(data) !== false)) return;
        processLog.warn('[FundLists] asked again later', funcid, errcode, errmsg);
        await sleep(clock, PAUSE);
        if (number !== this.loads) return;
      }
    };
    void load(PB_LBM.QUERY_ETF_BASE_INFO, (rows) => {
      // in the morning the firm may have none of the day yet: those of the day before, if any, hold until then
      if (!rows.length) return false;
      this.etfs.clear();
      for (const row of rows) {
        const key = `${row['market']}:${textOf(row['etfcode0']) || row['stkcode']}`;
        this.etfs.set(key, [...(this.etfs.get(key) ?? []), row]);
      }
      this.tradedEtfs = undefined;
      return true;
    });
    void load(PB_LBM.QUERY_STRUCTURE_FUND, (rows) => {
      for (const row of rows) this.structured.set(`${row['market']}:${row['stkcode']}`, row);
    });
    void load(PB_LBM.QUERY_RPTMODE_CONFIG, (rows) => {
      for (const { market, kind, stktype, rptmode } of rows) {
        this.modes.set(`${market}:${kind}:${stktype || ANY_TYPE}`, textOf(rptmode));
      }
    });
  }

  getETFBaseInfo(market: string, stkcode: string): readonly TradeRow[] {
    return this.etfs.get(`${market}:${stkcode}`) ?? [];
  }

  /** The way that is asked for, or the first there is. */
  etf(market: string, stkcode: string, kind?: unknown): (TradeRow & EtfBase) | undefined {
    const ways = this.getETFBaseInfo(market, stkcode);
    return ways.find(({ chaneltype }) => textOf(chaneltype) === textOf(kind)) ?? ways[0];
  }

  /** Those that exchanges trade today. */
  getETF(): readonly Stock[] {
    if (!this.etfs.size) return [];
    this.tradedEtfs ??= [...(this.securities.stockInfo?.values() ?? [])].filter(
      ({ market, stkcode, stktype, trdid }) =>
        etfTypes.has(stktype) &&
        textOf(trdid) === '0' &&
        exchangeTraded.has(textOf(this.getETFBaseInfo(market, stkcode)[0]?.['etftype'])),
    );
    return this.tradedEtfs;
  }

  structuredFund(market: string, stkcode: string): TradeRow | undefined {
    return this.structured.get(`${market}:${stkcode}`);
  }

  /** Values of ETFs, as the firm pushes them. */
  setIopvs(rows: readonly TradeRow[]): void {
    for (const row of rows) this.iopvs.set(`${row['market']}:${row['stkcode']}`, row);
  }

  /** Those of the day before say nothing of this one. */
  forgetIopvs(): void {
    this.iopvs.clear();
  }

  iopv(market: string, stkcode: string): TradeRow | undefined {
    return this.iopvs.get(`${market}:${stkcode}`);
  }

  get allIopvs(): ReadonlyMap<string, TradeRow> {
    return this.iopvs;
  }

  getRptModeConfig(market: string, stkcode: string, kind: string): string {
    const stktype = market && stkcode && kind ? this.securities.stock(market, stkcode)?.stktype : undefined;
    if (!stktype) return RptMode.NO_DIRECT_MODE;
    const mode = this.modes.get(`${market}:${kind}:${stktype}`) ?? this.modes.get(`${market}:${kind}:${ANY_TYPE}`);
    return RptModeConfigToRptModeIn[mode as unknown as 1] ?? RptMode.NO_DIRECT_MODE;
  }
}
