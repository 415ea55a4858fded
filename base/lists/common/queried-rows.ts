import type { Clock } from '../../core/common/clock';
import { formatDate } from '../../core/common/date';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import type { ListSource, OpenSource, SourceTarget } from './list';

/** The rows, and what users have to know of them: that some who were asked didn't answer, say. */
export type Found = readonly TradeRow[] | { readonly rows: readonly TradeRow[]; readonly note: string };

/** Feeds a list from a question to the firm, asked when the list is first seen and whenever it is to be refreshed. */
export function queriedSource(ask: () => Promise<Found>, clock: Pick<Clock, 'now'>): ListSource {
  return { open: (target) => new QueriedRows(ask, clock, target) };
}

class QueriedRows implements OpenSource {
  /** The latest question counts, whichever answer comes last. */
  private asked = 0;
  private loadedAt = 0;

  constructor(
    private readonly find: () => Promise<Found>,
    private readonly clock: Pick<Clock, 'now'>,
    private readonly target: SourceTarget,
  ) {
    this.reload();
  }

  reload(): void {
    void this.load();
  }

  private async load(): Promise<void> {
    const { target, clock } = this;
    const question = ++this.asked;
    target.tell(this.loadedAt ? '' : '查询中...');
    try {
      const found = await this.find();
      if (question !== this.asked) return;
      this.loadedAt = clock.now();
      const { rows, note } = 'rows' in found ? found : { rows: found, note: '' };
      target.rows.replace([...rows], target.accepts);
      target.tell(note);
    } catch (error) {
      if (question !== this.asked) return;
      const since = this.loadedAt && `，为${formatDate('hh:mm:ss', new Date(this.loadedAt))}的记录`;
      target.tell(`查询失败：${error instanceof Error ? error.message : textOf(error)}${since || ''}`);
    }
  }

  dispose(): void {
    this.asked++;
  }
}
