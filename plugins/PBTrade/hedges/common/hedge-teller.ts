import { type Clock, Constants } from '@ob/trade';
import type { HedgeNode } from '../../data/common/hedge-index';
import { isAlone, isOver, legsOf, orderedOf, quantityOf, rowsOf } from './hedge-legs';
import { MOST_REFUSALS } from './hedge-order-monitor';
import { hedgeNameOf } from './hedge-states';
import type { HedgeStrategies, HedgeTrace } from './hedge-strategy';

const { hedgeStrategyStatus: status } = Constants;
const PATIENCE = 5000;

export interface TellerHost {
  readonly clock: Pick<Clock, 'passed'>;
  readonly strategies: Pick<HedgeStrategies, 'setStatus' | 'trace'>;
  hedges(): Readonly<Record<string, HedgeNode>>;
  warn(text: string): void;
}

interface Wanted {
  readonly status: number;
  readonly traces: readonly HedgeTrace[];
  /** What is not matched is taken back. */
  readonly isCancelled: boolean;
  /** When the firm was last asked. Asking once more changes nothing there, so an answer isn't waited for long. */
  askedAt: number;
  /** Nothing is left to ask: the firm has taken it, or refuses it for good. */
  isSettled: boolean;
  refusals: number;
}

/** Tells the firm how far hedges have come, until its records say so. */
export class HedgeTeller {
  private readonly wanted = new Map<string, Wanted>();

  constructor(private readonly host: TellerHost) {}

  has(uuid: string): boolean {
    return this.wanted.has(uuid);
  }

  wants(uuid: string, next: number): boolean {
    return this.wanted.get(uuid)?.status === next;
  }

  /** Their orders may still be in the market: the firm hasn't taken it, and hasn't refused it for good. */
  get ending(): string[] {
    return [...this.wanted].flatMap(([uuid, { isCancelled, isSettled }]) => (isCancelled && !isSettled ? uuid : []));
  }

  /** Whether the firm has taken it at once. It is asked again until it does. */
  async tell(uuid: string, next: number, traces: readonly HedgeTrace[], isCancelled = false): Promise<boolean> {
    if (this.wants(uuid, next)) return false;
    const asked = { askedAt: Number.NEGATIVE_INFINITY, isSettled: false, refusals: 0 };
    this.wanted.set(uuid, { status: next, traces, isCancelled, ...asked });
    return this.ask(uuid);
  }

  /**
   * Ends a hedge that would have gone on. What it has in the market would go on alone, and is taken back: not of one whose
   * legs are both there already.
   */
  end(node: HedgeNode, traces: readonly HedgeTrace[]): Promise<boolean> {
    return this.tell(node.uuid, status.end, traces, !isOrdered(node));
  }

  /** The firm's records have changed. */
  follow({ uuid, told }: HedgeNode): void {
    const wanted = this.wanted.get(uuid);
    if (wanted && told >= wanted.status) this.wanted.delete(uuid);
  }

  again(): void {
    for (const uuid of [...this.wanted.keys()]) {
      const node = this.host.hedges()[uuid];
      if (node) this.follow(node);
      void this.ask(uuid);
    }
  }

  /** What was wanted of it before doesn't count any more. */
  forget(uuid: string): void {
    this.wanted.delete(uuid);
  }

  clear(): void {
    this.wanted.clear();
  }

  private async ask(uuid: string): Promise<boolean> {
    const [node, wanted] = [this.host.hedges()[uuid], this.wanted.get(uuid)];
    const { clock, strategies, warn } = this.host;
    if (!node || !wanted || wanted.isSettled || clock.passed() - wanted.askedAt < PATIENCE) return false;
    wanted.askedAt = clock.passed();
    const { state, reason } = await strategies.setStatus(node, wanted.status, [], wanted.isCancelled);
    // whoever leaves asks once more while the first answer is under way, and the firm takes it once
    const isKnown = state === 'done' || Number(this.host.hedges()[uuid]?.told) >= wanted.status;
    if (wanted.isSettled) return isKnown;
    wanted.refusals += Number(state === 'refused');
    wanted.isSettled = state === 'done' || wanted.refusals === MOST_REFUSALS;
    if (state === 'done') strategies.trace(node, wanted.traces);
    else if (wanted.isSettled) {
      const next = wanted.isCancelled
        ? '。该期现单不再下单，但尚未终止，委托可能仍在市场，请在基差监控或对冲监控中终止'
        : '，请在对冲监控中核对';
      warn(`${hedgeNameOf(node)}状态更新被后台拒绝：${reason}${next}`);
    }
    return isKnown;
  }
}

/** Nothing of either leg is left to be ordered, and neither waits for the other in vain. */
export function isOrdered({ match }: Pick<HedgeNode, 'match'>): boolean {
  const { stock, futures } = legsOf(match);
  if (isAlone(match)) return false;
  return [...rowsOf(stock), ...rowsOf(futures)].every((row) => isOver(row) || orderedOf(row) >= quantityOf(row));
}
