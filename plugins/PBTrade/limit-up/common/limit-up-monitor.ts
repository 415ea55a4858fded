import { type Ask, type Clock, type Disposable, Emitter, PB_LBM, processLog, textOf } from '@ob/trade';
import type { StrategyProgress } from './limit-up-list';

const EVERY = 3000;

/** How far the user's strategies have got. The firm pushes their states alone: the rest is asked for while somebody looks. */
export class LimitUpMonitor {
  private readonly changed = new Emitter<void>();
  readonly onChange = this.changed.event;
  private data: ReadonlyMap<string, StrategyProgress> = new Map();
  private isAsking = false;
  /** Why what is known may be old, or ''. */
  note = '';

  constructor(private readonly host: { readonly ask: Ask; readonly clock: Pick<Clock, 'every'> }) {}

  progressOf(strategy_sno: unknown): StrategyProgress | undefined {
    return this.data.get(textOf(strategy_sno));
  }

  follow(): Disposable {
    void this.look();
    return this.host.clock.every(EVERY, () => void this.look());
  }

  private async look(): Promise<void> {
    // an answer that takes long is waited for, and not asked for again
    if (this.isAsking) return;
    this.isAsking = true;
    const { errcode, errmsg, data } = await this.host.ask(PB_LBM.LIMIT_UP_TRADE_MONITOR_DATA);
    this.isAsking = false;
    this.note = errcode ? '策略进度查询失败，挂单和成交可能不是最新' : '';
    if (errcode) processLog.warn('[LimitUpMonitor]', errcode, errmsg);
    else this.data = new Map(data.map((row) => [textOf(row['strategy_sno']), row]));
    this.changed.fire();
  }
}
