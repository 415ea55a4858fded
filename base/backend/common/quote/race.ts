import type { Clock } from '../../../core/common/clock';
import { type Disposable, DisposableStore } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { isRecord, splitList, textOf } from '../../../core/common/trade/row';
import type { Level, QuoteEngine } from './engine';

/** The system parameter's JSON, whose numbers may come as texts. */
export interface RaceConfig {
  /** Levels in use, "1" and "2" separated by a comma, the preferred one first. */
  optimumQuote: string;
  /** Instruments that are watched on both levels, as code:market. */
  targetStock: string;
  /** A level was active in a window of time when more updates than this came. */
  minReceiveCount: number;
  /** The length of a window in milliseconds. */
  setTimeCheck: number;
  /** How many windows of each level count. */
  lv1ActiveCount: number;
  lv2ActiveCount: number;
}

const defaults: RaceConfig = {
  optimumQuote: '1',
  targetStock: '510300:1,000001:0',
  minReceiveCount: 3,
  setTimeCheck: 10_000,
  lv1ActiveCount: 2,
  lv2ActiveCount: 6,
};

/** A configuration counts whole or not at all. */
export function readRaceConfig(text: string): RaceConfig {
  try {
    const config: unknown = text ? JSON.parse(text) : undefined;
    if (isRecord(config) && Object.keys(config).length) return config as unknown as RaceConfig;
  } catch (error) {
    processLog.error('[QuoteSub][quoteConfig]', error);
  }
  return defaults;
}

export function levelsIn({ optimumQuote }: RaceConfig, canUseLevel2: boolean): Level[] {
  const wanted = textOf(optimumQuote).split(',');
  return wanted.flatMap((level): Level[] => {
    if (level === '1') return ['level1'];
    return level === '2' && canUseLevel2 ? ['level2'] : [];
  });
}

/** Which windows of a level were active, the latest last. */
export type Activity = Readonly<Record<Level, readonly boolean[]>>;

/**
 * The level that should be heard. The preferred one is left when it has been silent while the other was not, for as many
 * windows as both are followed; it is taken again once it has been active in all of its windows.
 */
export function choose(
  active: Level,
  preferred: Level,
  activity: Activity,
  { lv1ActiveCount, lv2ActiveCount }: RaceConfig,
): Level {
  const kept = { level1: Number(lv1ActiveCount), level2: Number(lv2ActiveCount) };
  const other: Level = preferred === 'level1' ? 'level2' : 'level1';
  const shortest = Math.min(kept.level1, kept.level2);
  const was = (level: Level, isActive: boolean, windows: number) => {
    const last = activity[level].slice(-windows);
    return last.length === windows && last.every((one) => one === isActive);
  };
  if (active === preferred) return was(preferred, false, shortest) && was(other, true, shortest) ? other : preferred;
  return was(preferred, true, kept[preferred]) ? preferred : active;
}

/** Watches a few busy instruments on both levels, and says when the other level serves better. */
export class QuoteRace implements Disposable {
  private readonly running = new DisposableStore();
  private readonly counts: Record<Level, number> = { level1: 0, level2: 0 };
  private readonly activity: Record<Level, boolean[]> = { level1: [], level2: [] };

  constructor(
    private readonly clock: Clock,
    private readonly engines: Readonly<Record<Level, QuoteEngine>>,
    private readonly config: RaceConfig,
    private readonly onWindow: (activity: Activity) => void,
  ) {}

  start(): void {
    this.stop();
    for (const stock of splitList(this.config.targetStock)) {
      for (const level of ['level1', 'level2'] as const) void this.watch(level, stock);
    }
    this.running.add(this.clock.every(Number(this.config.setTimeCheck), () => this.closeWindow()));
  }

  stop(): void {
    this.running.clear();
    Object.assign(this.counts, { level1: 0, level2: 0 });
  }

  dispose(): void {
    this.running.dispose();
  }

  private async watch(level: Level, stock: string): Promise<void> {
    const [code = '', market = ''] = stock.split(':');
    const engine = this.engines[level];
    let isOver = false;
    let subId: string | undefined;
    this.running.add({
      dispose() {
        isOver = true;
        if (subId) void engine.unsub(subId);
      },
    });
    const count = ({ type }: { type?: unknown }) => {
      if (!isOver && type !== 'error' && type !== 'noExist') this.counts[level]++;
    };
    ({ subId } = await engine.sub({ code, market, type: 'order' }, count, () => {}));
    if (isOver && subId) void engine.unsub(subId);
  }

  private closeWindow(): void {
    const { lv1ActiveCount, lv2ActiveCount, minReceiveCount } = this.config;
    const kept = { level1: Number(lv1ActiveCount), level2: Number(lv2ActiveCount) };
    for (const level of ['level1', 'level2'] as const) {
      const windows = [...this.activity[level], this.counts[level] > Number(minReceiveCount)];
      this.activity[level] = windows.slice(-kept[level]);
      this.counts[level] = 0;
    }
    this.onWindow(this.activity);
  }
}
