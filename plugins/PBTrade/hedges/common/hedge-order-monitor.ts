import {
  type Clock,
  Constants,
  PBDicts as F,
  getInstrKeyID,
  instr_status_const,
  isFtMarket,
  processLog,
  type TradeCache,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { checkFtAndStockIntegrity, type HedgeLeg } from '../../data/common/hedge-index';
import type { PublicCache } from '../../data/common/public-cache';
import { withAlgoparamUuid } from '../../workflow/common/order-adapter';
import { legsOf, type Pieces, splitHedge } from './hedge-pieces';
import type { WatchedHedge } from './hedge-progress';
import type { HedgeStrategies } from './hedge-strategy';
import { type HedgeParams, hedgeParamsOf, type SentHedge, sentHedges } from './hedge-types';

const { ex_instr_status_const: shown, hedgeStrategyStatus, publicCacheName } = Constants;
const TAG = '[HedgeOrder]';
/** Telling it once more changes nothing at the firm, so an answer isn't waited for long. */
const PATIENCE = 5000;
/** So often the firm may refuse to be told of a hedge before the user hears of it. */
export const MOST_REFUSALS = 5;

export interface HedgeMonitorHost {
  readonly publicCache: Pick<PublicCache, 'getCache' | 'setCache'>;
  readonly cache: Pick<TradeCache, 'stock' | 'quote'>;
  readonly clock: Pick<Clock, 'now'>;
  readonly strategies: Pick<HedgeStrategies, 'setStatus' | 'trace'>;
  /** Something that the user has to look at. */
  warn(text: string): void;
  /** Whether this window has to order it. Others may see the same instructions. */
  isOwn(instr: TradeRow): boolean;
  /** From now on the hedge is watched, and its pieces go out as they are due. */
  watch(hedge: WatchedHedge): void;
}

/** Pieces that wait to be ordered: by hedge, then by leg. */
export type WaitingPieces = Record<string, Record<string, Pieces> | undefined>;

export function waitingPieces(cache: HedgeMonitorHost['publicCache']): WaitingPieces {
  const known = cache.getCache<WaitingPieces>(publicCacheName.hedgeSplitOrder);
  const waiting = known ?? {};
  if (!known) cache.setCache(publicCacheName.hedgeSplitOrder, waiting);
  return waiting;
}

/** Takes the next pieces of a leg from the waiting ones: whoever has them sends them, and nobody else can. */
export function takePieces(waiting: WaitingPieces, hedgeuuid: string, keyId: string, num: number): Pieces {
  const legs = waiting[hedgeuuid];
  const pieces = legs?.[keyId]?.splice(0, num) ?? [];
  if (legs && Object.values(legs).every((left) => !left.length)) delete waiting[hedgeuuid];
  return pieces;
}

/**
 * A hedge comes back from the firm as two instructions, row by row. When both are whole, the hedge is declared effective;
 * when they wait to be ordered too, it is cut into pieces and watched.
 */
export class HedgeOrderMonitor {
  /** When the firm was last told that they are effective. */
  private readonly toldAt = new Map<string, number>();
  private readonly refusals = new Map<string, number>();
  /** Whoever says yes twice must not have a hedge ordered twice. */
  private readonly handedOver = new Set<string>();

  constructor(private readonly host: HedgeMonitorHost) {}

  instrCalcInstrData(changed: Iterable<TradeRow>): void {
    const sent = sentHedges(this.host.publicCache);
    for (const instr of changed) {
      const uuid = textOf(instr[F.FN_HEDGEUUID]);
      if (textOf(instr[F.FN_ISHEDGESTATEGY]) !== '1' || !(uuid in sent.invalid || uuid in sent.toOrder)) continue;
      const params = hedgeParamsOf(instr[F.FN_HEDGEPARAMS]);
      if (!params || textOf(instr[F.FN_INSTRSTKSTATUS]) !== instr_status_const.valid) continue;
      const status = Number(params.status ?? 0);
      const [invalid, toOrder] = [sent.invalid[uuid], sent.toOrder[uuid]];
      if (status === hedgeStrategyStatus.invalid && invalid) {
        if (isWhole(gather(invalid, instr), params)) void this.modifyHedgeStatus(invalid, params);
      } else if (status === hedgeStrategyStatus.valid && toOrder) {
        const isWaiting = textOf(instr[F.FN_EX_INSTRSTATUS]) === shown.NotOrder;
        if (isWaiting && this.host.isOwn(instr) && isWhole(gather(toOrder, instr), params)) {
          this.handOver(toOrder, params);
        }
      }
    }
  }

  /** Those that the firm has not heard of yet are told again. */
  tellAgain(): void {
    for (const hedge of Object.values(sentHedges(this.host.publicCache).invalid)) {
      const [row] = Object.values(Object.values(hedge.match ?? {})[0]?.data ?? {});
      const params = hedgeParamsOf(row?.[F.FN_HEDGEPARAMS]);
      if (params && isWhole(hedge.match ?? {}, params)) void this.modifyHedgeStatus(hedge, params);
    }
  }

  private async modifyHedgeStatus({ hedgeuuid: uuid, match = {} }: SentHedge, params: HedgeParams): Promise<void> {
    const { clock, publicCache, strategies, warn } = this.host;
    if (clock.now() - (this.toldAt.get(uuid) ?? Number.NEGATIVE_INFINITY) < PATIENCE) return;
    this.toldAt.set(uuid, clock.now());
    processLog.info(TAG, 'Valid Success!', uuid);
    const hedge = { uuid, hedgeParams: withAccounts(params, match), match };
    const { state, reason } = await strategies.setStatus(hedge, hedgeStrategyStatus.valid, []);
    if (state === 'refused') {
      const refusals = (this.refusals.get(uuid) ?? 0) + 1;
      this.refusals.set(uuid, refusals);
      if (refusals === MOST_REFUSALS) warn(`期现单尚未生效，暂不下单：${reason}。请在对冲监控中核对`);
    }
    const { invalid } = sentHedges(publicCache);
    if (state !== 'done' || !(uuid in invalid)) return;
    delete invalid[uuid];
    strategies.trace(hedge, [{ info: '【已生效】', diy2: 'valid' }]);
  }

  private handOver({ hedgeuuid, match = {} }: SentHedge, params: HedgeParams): void {
    processLog.info(TAG, 'Match Success!', hedgeuuid);
    const { cache, publicCache } = this.host;
    const { stock, futures } = legsOf(match);
    const [contract] = Object.values(futures?.data ?? {});
    if (!stock || !futures || !contract) return;
    // first, so that nothing that follows can hand it over once more
    delete sentHedges(publicCache).toOrder[hedgeuuid];
    if (this.handedOver.has(hedgeuuid)) return;
    this.handedOver.add(hedgeuuid);
    for (const [key, row] of Object.entries(stock.data)) stock.data[key] = withAlgoparamUuid(row);
    const pieces = splitHedge(match, params, (row) => cache.stock(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])));
    waitingPieces(publicCache)[hedgeuuid] = pieces;
    const [market, stkcode] = [textOf(contract[F.FN_MARKET]), textOf(contract[F.FN_STKCODE])];
    this.host.watch({
      ...{ hedgeuuid, hedgeparams: params, stock: { keyId: stock.FN_KID } },
      ...{ futures: { keyId: futures.FN_KID, market, stkcode }, quote: cache.quote(market, stkcode) as TradeRow },
    });
  }
}

/** Puts a pushed row to its leg. */
function gather(hedge: SentHedge, instr: TradeRow): Record<string, HedgeLeg> {
  hedge.match ??= {};
  const { match } = hedge;
  const key = getInstrKeyID(instr);
  if (!key) return match;
  match[key] ??= {
    ...{ isFtMarket: isFtMarket(textOf(instr[F.FN_MARKET])), FN_KID: key, data: {} },
    ...{ FN_INSTRSNO: instr[F.FN_INSTRSNO], FN_INSTRSNOMODI: instr[F.FN_INSTRSNOMODI] },
  };
  match[key].data[textOf(instr[F.FN_KID])] = { ...instr };
  return match;
}

/** Both legs are there with all of their rows. */
function isWhole(match: Readonly<Record<string, HedgeLeg>>, params: HedgeParams): boolean {
  if (!checkFtAndStockIntegrity(match)) return false;
  const { stock, futures } = legsOf(match);
  const rows = (leg?: HedgeLeg) => Object.keys(leg?.data ?? {}).length;
  return rows(stock) >= Number(params.basketDetailQty) && rows(futures) >= Number(params.ftDetailQty);
}

/** The schemes and accounts are the firm's: a new scheme gets its number there. */
function withAccounts(params: HedgeParams, match: Readonly<Record<string, HedgeLeg>>): TradeRow {
  const { stock, futures } = legsOf(match);
  const [share] = Object.values(stock?.data ?? {});
  const [contract] = Object.values(futures?.data ?? {});
  const accountOf = (row: TradeRow | undefined, scheme: string) => ({
    ...{ [F.FN_FUNDID]: row?.[F.FN_FUNDID], [F.FN_PROJECTID]: row?.[F.FN_PROJECTID], [scheme]: row?.[F.FN_SCHEMEID] },
  });
  const { monitor } = params;
  return {
    ...params,
    monitor: {
      ...monitor,
      stock: { ...monitor.stock, ...accountOf(share, F.FN_EX_HEDGE_STOCK_MONITOR_SCHEMEID) },
      futures: { ...monitor.futures, ...accountOf(contract, F.FN_EX_HEDGE_FT_MONITOR_SCHEMEID) },
    },
  };
}
