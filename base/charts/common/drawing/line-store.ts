import { type Disposable, Emitter } from '../../../core/common/lifecycle';
import { isRecord } from '../../../core/common/trade/row';
import { type LineKey, lineShapeOf, type UserLine } from './user-line';
import type { DrawLines } from './user-lines';

/** Settings of the user. */
export interface KeptSettings {
  getItem(key: string): unknown;
  setPart(key: string, part: readonly string[], value: unknown): void;
  removeItem(key: string): void;
  keys(): readonly string[];
  onChange(listener: (key: string) => void): Disposable;
  /** They are another user's from now on. */
  onUserChange(listener: () => void): Disposable;
}

const PREFIX = 'charts:lines:';
const settingOf = ({ market, code }: Pick<LineKey, 'market' | 'code'>) => `${PREFIX}${market}:${code}`;
const chartOf = ({ type, period }: LineKey) => period || type;

/**
 * The user's lines: a setting for each security, in it a record for each kind of chart, in that the lines by their
 * numbers. Each change writes one line, so that charts and windows that are open side by side keep each other's.
 */
export class LineStore implements DrawLines {
  /** How many there are of each security, as far as that was asked. */
  private readonly counts = new Map<string, number>();
  private readonly changed = new Emitter<Pick<LineKey, 'market' | 'code'> | undefined>();
  private lastId = 0;
  readonly onChange = this.changed.event;

  constructor(
    private readonly settings: KeptSettings,
    private readonly now: () => number,
  ) {
    settings.onChange((key) => {
      if (!key.startsWith(PREFIX)) return;
      this.counts.delete(key);
      const [market = '', code = ''] = key.slice(PREFIX.length).split(':');
      this.changed.fire({ market, code });
    });
    settings.onUserChange(() => {
      this.counts.clear();
      this.changed.fire(undefined);
    });
  }

  get count(): number {
    let sum = 0;
    for (const key of this.kept()) {
      const known = this.counts.get(key) ?? countIn(this.settings.getItem(key));
      this.counts.set(key, known);
      sum += known;
    }
    return sum;
  }

  linesOf({ market, code, type, period }: LineKey): readonly UserLine[] {
    const key = { market, code, type, period };
    const charts = this.settings.getItem(settingOf(key));
    const lines = isRecord(charts) ? charts[chartOf(key)] : undefined;
    return Object.entries(isRecord(lines) ? lines : {}).flatMap(([id, value]) => {
      const shape = lineShapeOf(value);
      return shape ? [{ ...key, ...shape, id: Number(id) }] : [];
    });
  }

  keep({ id: known, market, code, type, period, ...shape }: UserLine): number {
    const key = { market, code, type, period };
    const id = known < 0 ? this.newId() : known;
    this.settings.setPart(settingOf(key), [chartOf(key), String(id)], shape);
    return id;
  }

  remove(line: UserLine): void {
    this.settings.setPart(settingOf(line), [chartOf(line), String(line.id)], undefined);
  }

  clear(key: LineKey): void {
    this.settings.setPart(settingOf(key), [chartOf(key)], undefined);
  }

  clearAll(): void {
    for (const key of this.kept()) this.settings.removeItem(key);
  }

  private kept(): readonly string[] {
    return this.settings.keys().filter((key) => key.startsWith(PREFIX));
  }

  /** Two windows may draw in the same millisecond. */
  private newId(): number {
    this.lastId = Math.max(this.lastId + 1, this.now() * 1000 + Math.floor(Math.random() * 1000));
    return this.lastId;
  }
}

function countIn(charts: unknown): number {
  const lines = isRecord(charts) ? Object.values(charts) : [];
  return lines.reduce<number>((sum, one) => sum + (isRecord(one) ? Object.keys(one).length : 0), 0);
}
