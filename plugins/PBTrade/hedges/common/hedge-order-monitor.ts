import { type Clock, Constants, PBDicts as F, processLog, type TradeCache, type TradeRow, textOf } from '@ob/trade';
import type { HedgeNode } from '../../data/common/hedge-index';
import type { PublicCache } from '../../data/common/public-cache';
import { withAlgoparamUuid } from '../../rules/common/order-adapter';
import { legsOf, rowsOf } from './hedge-legs';
import { type LegPieces, splitHedge } from './hedge-pieces';
import type { WatchedHedge } from './hedge-progress';
import { type HedgeStep, hedgeNameOf, hedgeStates, knownLegs } from './hedge-states';
import type { HedgeStrategies } from './hedge-strategy';
import { hedgeParamsOf, sentHedges } from './hedge-types';

const { hedgeStrategyStatus, hedgeRulesPriority, publicCacheName } = Constants;
const TAG = '[HedgeOrder]';
/** Telling it once more changes nothing at the firm, so an answer isn't waited for long. */
const PATIENCE = 5000;
/** So often the firm may refuse to be told of a hedge before the user hears of it. */
export const MOST_REFUSALS = 5;

export interface HedgeMonitorHost {
  readonly publicCache: Pick<PublicCache, 'getCache' | 'setCache'>;
  readonly cache: Pick<TradeCache, 'stock' | 'quote'>;
  readonly clock: Pick<Clock, 'passed'>;
  readonly strategies: Pick<HedgeStrategies, 'setStatus' | 'trace'>;
  /** The day's hedges by their ids, as the firm's records have them. */
  hedges(): Readonly<Record<string, HedgeNode>>;
  userId(): unknown;
  /** Something that the user has to look at. */
  warn(text: string): void;
  /** From now on the hedge is watched, and its pieces go out as they are due. */
  watch(hedge: WatchedHedge): void;
  /** It comes to nothing. */
  end(hedge: HedgeNode, reason: string): void;
}

/** Legs that are still to be ordered, as a whole or in part: by hedge, then by the keys of their instructions. */
export type WaitingPieces = Record<string, Readonly<Record<string, LegPieces>> | undefined>;

export function waitingPieces(cache: HedgeMonitorHost['publicCache']): WaitingPieces {
  const known = cache.getCache<WaitingPieces>(publicCacheName.hedgeSplitOrder);
  const waiting = known ?? {};
  if (!known) cache.setCache(publicCacheName.hedgeSplitOrder, waiting);
  return waiting;
}

interface Heard {
  text: string;
  readonly since: number;
  isTold: boolean;
}

/**
 * Looks after the hedges that this window has sent or passed until they run. What it does follows from the firm's records
 * alone (`hedge-states`), so that neither a lost answer nor a lost push holds a hedge up or starts it twice.
 */
export class HedgeOrderMonitor {
  /** When the firm was last told that they are effective. */
  private readonly toldAt = new Map<string, number>();
  private readonly effective = new Set<string>();
  private readonly refusals = new Map<string, number>();
  private readonly heard = new Map<string, Heard>();
  /** Whoever says yes twice must not have a hedge ordered twice. */
  private readonly handedOver = new Set<string>();

  constructor(private readonly host: HedgeMonitorHost) {}

  /** After a change of their records, and again and again: some of them wait for time to pass. */
  look(uuids?: Iterable<string>): void {
    const { invalid, toOrder } = sentHedges(this.host.publicCache);
    for (const uuid of uuids ?? Object.keys({ ...invalid, ...toOrder })) {
      const node = this.host.hedges()[uuid];
      if (node && (uuid in invalid || uuid in toOrder)) this.lookAt(node, uuid in toOrder);
    }
  }

  private lookAt(node: HedgeNode, isToOrder: boolean): void {
    const known = knownLegs(node, this.host.userId(), isToOrder);
    const { step, says } = hedgeStates.find(({ fits }) => fits(known))!;
    if (known.status > hedgeStrategyStatus.invalid) this.becameEffective(node);
    this.tell(node, step, says?.(known) ?? '');
    if (step === 'declare') void this.modifyHedgeStatus(node);
    if (step === 'wait' || step === 'declare') return;
    // first, so that nothing that follows can do it once more
    const { invalid, toOrder } = sentHedges(this.host.publicCache);
    delete invalid[node.uuid];
    delete toOrder[node.uuid];
    if (step === 'order') this.handOver(node);
    else if (step === 'end') this.host.end(node, says?.(known) ?? '');
  }

  private tell({ uuid, ...node }: HedgeNode, step: HedgeStep, text: string): void {
    const now = this.host.clock.passed();
    let heard = this.heard.get(uuid);
    if (heard?.text !== text) {
      heard = { text, since: now, isTold: false };
      this.heard.set(uuid, heard);
    }
    if (!text || heard.isTold || (step === 'wait' && now - heard.since < PATIENCE)) return;
    heard.isTold = true;
    this.host.warn(`${hedgeNameOf(node)}：${text}`);
  }

  private async modifyHedgeStatus(node: HedgeNode): Promise<void> {
    const { uuid } = node;
    const { clock, strategies, warn } = this.host;
    if (clock.passed() - (this.toldAt.get(uuid) ?? Number.NEGATIVE_INFINITY) < PATIENCE) return;
    this.toldAt.set(uuid, clock.passed());
    processLog.info(TAG, 'Valid Success!', uuid);
    const { state, reason } = await strategies.setStatus(node, hedgeStrategyStatus.valid, []);
    if (state === 'done') return this.becameEffective(node);
    // an answer before may have been lost: then it runs by now, and the firm refuses to hear of it again
    const now = Number(this.host.hedges()[uuid]?.told);
    if (state !== 'refused' || now > hedgeStrategyStatus.invalid) return;
    const refusals = (this.refusals.get(uuid) ?? 0) + 1;
    this.refusals.set(uuid, refusals);
    if (refusals === MOST_REFUSALS) warn(`${hedgeNameOf(node)}尚未生效，暂不下单：${reason}。请在对冲监控中核对`);
  }

  /** The firm has said so, or its records show it. Who asked for it writes that down, once. */
  private becameEffective(node: HedgeNode): void {
    if (!this.toldAt.has(node.uuid) || this.effective.has(node.uuid)) return;
    this.effective.add(node.uuid);
    this.host.strategies.trace(node, [{ info: '【已生效】', diy2: 'valid' }]);
  }

  private handOver(node: HedgeNode): void {
    const { uuid: hedgeuuid, match, hedgeParams } = node;
    processLog.info(TAG, 'Match Success!', hedgeuuid);
    const { cache, publicCache, userId, warn } = this.host;
    const [{ stock, futures }, params] = [legsOf(match), hedgeParamsOf({ ...hedgeParams })];
    const [contract] = rowsOf(futures);
    if (!stock || !futures || !contract || !params || this.handedOver.has(hedgeuuid)) return;
    this.handedOver.add(hedgeuuid);
    // who has only said yes to it doesn't expect that
    if (params.isBasis && textOf(contract[F.FN_DIRECTOPERID]) !== textOf(userId()))
      warn(`${hedgeNameOf(node)}：期现差达到条件后由本终端下单，退出登录即终止`);
    // a chase orders all that is left, so it waits until the last of the shares are out
    const isHeld = params.isBasis || params.priority === hedgeRulesPriority.Futures;
    const shares = Object.entries(stock.data).map(([kid, row]) => [kid, withAlgoparamUuid(row, isHeld)]);
    const legs = { ...match, [stock.FN_KID]: { ...stock, data: Object.fromEntries(shares) } };
    const stockOf = (row: TradeRow) => cache.stock(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]));
    const record = (kid: string) => {
      const rows = Object.values(this.host.hedges()[hedgeuuid]?.match ?? {}).map(({ data }) => data[kid]);
      return rows.find((row) => row !== undefined);
    };
    waitingPieces(publicCache)[hedgeuuid] = splitHedge(legs, params, stockOf, record);
    const [market, stkcode] = [textOf(contract[F.FN_MARKET]), textOf(contract[F.FN_STKCODE])];
    this.host.watch({
      ...{ hedgeuuid, hedgeparams: params, stock: { keyId: stock.FN_KID } },
      ...{ futures: { keyId: futures.FN_KID, market, stkcode }, quote: cache.quote(market, stkcode) as TradeRow },
    });
  }
}
