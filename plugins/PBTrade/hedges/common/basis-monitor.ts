import { Constants, isMsgTimeValid, numberOf, processLog, type TradeRow, textOf } from '@ob/trade';
import type { HedgeProgress, WatchedHedge } from './hedge-progress';
import type { HedgeParams } from './hedge-types';

const { hedgeBasisSymbol, hedgeStrategyStatus: status } = Constants;

export interface BasisMonitorHost {
  /** By the firm's clock. */
  now(): Date;
  /** Its basis is there, or somebody has started it without one. */
  start(hedge: WatchedHedge): void;
}

/** Hedges that wait until the price of their futures contract is far enough from the index. */
export class BasisMonitor {
  private readonly table = new Map<string, WatchedHedge>();
  /** Who watches a contract. */
  private readonly FTMap = new Map<string, Set<string>>();

  constructor(private readonly host: BasisMonitorHost) {}

  get monitorRecordCount(): number {
    return this.table.size;
  }

  addHedgeInstr(hedge: WatchedHedge): void {
    const { hedgeuuid, hedgeparams, quote } = hedge;
    if (!hedgeparams.isBasis) return this.host.start(hedge);
    this.table.set(hedgeuuid, hedge);
    const key = contractOf(hedge.futures);
    this.FTMap.set(key, (this.FTMap.get(key) ?? new Set()).add(hedgeuuid));
    if (quote) this.receive(quote);
  }

  /** A quote of any contract. An old one starts nothing. */
  receive(quote: TradeRow): void {
    if (textOf(quote['isvalidbasis']) !== '1' || quote['isOld'] === true) return;
    if (!isMsgTimeValid(this.host.now(), quote['updatetime'])) return;
    const key = contractOf({ market: textOf(quote['market']), stkcode: textOf(quote['stkcode']) });
    for (const uuid of [...(this.FTMap.get(key) ?? [])]) {
      const hedge = this.table.get(uuid);
      if (hedge && isReached(hedge.hedgeparams, numberOf(quote['basis']))) this.release(hedge);
    }
  }

  /** Others may start a hedge before its basis is there, or end it. */
  follow(changes: readonly HedgeProgress[]): void {
    for (const { hedgeuuid, status: now } of changes) {
      const hedge = this.table.get(hedgeuuid);
      if (!hedge || now < status.start) continue;
      if (now === status.end) this.removeHedgeInstr(hedgeuuid);
      else this.release({ ...hedge, hedgeparams: { ...hedge.hedgeparams, status: now } });
    }
  }

  removeHedgeInstr(uuid: string): void {
    processLog.info(`[WKBasisMonitor.removeHedgeInstr] 移除期现差监控: uuid=[${uuid}]`);
    const hedge = this.table.get(uuid);
    if (!hedge) return;
    this.table.delete(uuid);
    const key = contractOf(hedge.futures);
    const watching = this.FTMap.get(key);
    watching?.delete(uuid);
    if (!watching?.size) this.FTMap.delete(key);
  }

  clearHedgeInstr(): void {
    this.table.clear();
    this.FTMap.clear();
  }

  private release(hedge: WatchedHedge): void {
    this.removeHedgeInstr(hedge.hedgeuuid);
    this.host.start(hedge);
  }
}

function contractOf({ market, stkcode }: { market: string; stkcode: string }): string {
  return `${market}:${stkcode}`;
}

function isReached({ basis, symbol }: HedgeParams, now: number): boolean {
  const wanted = textOf(basis) === '' ? Number.NaN : numberOf(basis);
  return symbol === hedgeBasisSymbol.FBG ? now >= wanted : now <= wanted;
}
