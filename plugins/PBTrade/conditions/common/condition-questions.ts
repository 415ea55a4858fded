import { askAgain, askReader, type Clock, type Doubt, raceTimeout, type TradeRow } from '@ob/trade';
import type { ConditionLoads } from '../../data/common/condition-loads';
import type { TradeRecords } from '../../data/common/trade-records';
import type { ConditionRow } from './condition-row';
import { placedBefore } from './placed-before';
import { type ConditionSubject, subjectOf, toldSince } from './unheard';

// What users are asked before new condition orders go out: of two that are the same both fire.

/** Nobody waits longer to be asked. */
const PATIENCE = 4000;

export interface Question {
  readonly title?: string;
  readonly message: string;
  readonly confirmText?: string;
  /** Its user expects none. */
  readonly comesByItself?: boolean;
}

/** Some rows of a sheet, and what its user calls them. */
export interface Choice {
  readonly label: string;
  readonly rows: readonly ConditionRow[];
}

export interface QuestionHost {
  readonly clock: Clock;
  readonly cache: Pick<TradeRecords, 'getConditionOrder' | 'lacksRecords'>;
  readonly loads: Pick<ConditionLoads, 'renew' | 'note'>;
  /** That some of them, or orders that they would repeat, may be there already. */
  doubtAbout<T extends ConditionSubject>(orders: readonly T[]): Doubt<T>;
  /** What the exchange would have against their prices and quantities today, or ''. */
  priceDoubt(rows: readonly ConditionRow[]): Promise<string>;
  confirm(question: Question): Promise<boolean>;
  /** `needsClick`: nobody orders by a key what may be there already. */
  choose(
    message: string,
    choices: readonly Choice[],
    needsClick: boolean,
  ): Promise<readonly ConditionRow[] | undefined>;
  warn(text: string): void;
}

/** In the words of a sheet, with what a strategy at the upper limit says besides. */
export type WantedOrder = ConditionSubject & TradeRow;

/** One that has arrived holds back all for its security: no more than that one is known to be there. */
const countSubjects = (orders: readonly ConditionSubject[]) => new Set(orders.map(subjectOf)).size;

export class ConditionQuestions {
  constructor(private readonly host: QuestionHost) {}

  /** Who wants what is there already, or may be, has to say so. `isMeant`: what else he is asked. */
  async mayRepeat(orders: readonly WantedOrder[], isMeant = async (): Promise<boolean> => true): Promise<boolean> {
    const { confirm, clock, warn } = this.host;
    const { before, again, cameSince, heldOf } = this.look(orders);
    const ask = (doubt: string) => confirm({ message: `${doubt}是否仍要提交？`, confirmText: '仍然提交' });
    const known = before.size && `${before.size}条与已有的条件单相同，可能已经下达过，再次提交会各触发一次。`;
    const text = `${known || ''}${again}`;
    const isAgreed = (await askAgain({ text, cameSince }, orders, ask, clock)) && (await isMeant());
    // who says no doesn't know what has come while he read: he is asked before he sends the like
    const { came } = heldOf(orders);
    if (!isAgreed) return false;
    if (came) warn(toldSince(came, orders.length - came));
    return !came;
  }

  meansPrices(rows: readonly ConditionRow[]): Promise<boolean> {
    return this.mayRepeat(rows, async () => {
      const message = await this.host.priceDoubt(rows);
      const text = `${message}是否仍按此提交？`;
      const question = { title: '委托可能作废', message: text, confirmText: '仍然提交', comesByItself: true };
      return !message || this.host.confirm(question);
    });
  }

  /** Which rows of a sheet go out. `undefined`: its user wants none. */
  async chosen(rows: readonly ConditionRow[]): Promise<ReadonlySet<TradeRow> | undefined> {
    const { cache, loads, clock } = this.host;
    // it takes a while: what is there already is looked up after it
    const [doubt, isRenewed] = await Promise.all([
      this.host.priceDoubt(rows),
      raceTimeout(loads.renew(), PATIENCE, () => false, clock),
    ]);
    const { before, again, heldOf } = this.look(rows);
    // who comes back at once knows none of them yet
    const isKnown = isRenewed && !rows.some(({ projectid }) => cache.lacksRecords(projectid));
    const doubtful = loads.note || (isKnown ? '' : '已有的条件单尚未加载，无法核对是否重复');
    const note = doubtful && `${doubtful}。`;
    const message = `共${rows.length}条条件单，条件满足时系统将自动下达指令。${note}${again}${doubt}`;
    const askAll = async () =>
      (await this.host.confirm({ title: '条件单下达确认', message: `${message}是否确定下达？` })) ? rows : undefined;
    const ask = () => (before.size ? this.chosenAgain(rows, before, message, again !== '') : askAll());
    const chosen = await (before.size || again || note ? askReader(ask, clock) : ask());
    const { held, came } = heldOf(chosen ?? rows);
    if (!chosen) return undefined;
    if (came) this.host.warn(toldSince(came, held.size - came));
    return new Set(chosen.filter((row) => !held.has(row)));
  }

  /** Which of them the firm has, or may have, as their user is asked; and which have come by the time of his yes. */
  private look<T extends WantedOrder>(rows: readonly T[]) {
    const { cache } = this.host;
    const placed = () => placedBefore(rows, cache.getConditionOrder().values());
    const before = placed();
    const { text, cameSince } = this.host.doubtAbout(rows);
    const heldOf = (chosen: readonly T[]) => {
      const now = placed();
      const found = new Set(chosen.filter((row) => now.has(row) && !before.has(row)));
      const held = new Set([...cameSince(chosen), ...found]);
      return { held, came: Math.max(found.size, countSubjects([...held])) };
    };
    return { before, again: text && `${text}。`, cameSince, heldOf };
  }

  /** Who lost sight of a sheet while it was on its way wants the rest of it. */
  private chosenAgain(
    rows: readonly ConditionRow[],
    before: ReadonlySet<TradeRow>,
    message: string,
    isDoubtful: boolean,
  ): Promise<readonly ConditionRow[] | undefined> {
    const rest = rows.filter((row) => !before.has(row));
    const choices = [
      ...(rest.length ? [{ label: `只下达其余${rest.length}条`, rows: rest }] : []),
      { label: '全部下达', rows },
    ];
    const text = `${message}其中${before.size}条与已有的条件单相同，可能已经下达过。`;
    return this.host.choose(text, choices, !rest.length || isDoubtful);
  }
}
