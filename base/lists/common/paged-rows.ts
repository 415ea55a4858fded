import type { Clock } from '../../core/common/clock';
import { toldAt } from '../../core/common/date';
import { reasonOf } from '../../core/common/text';
import type { TradeRow } from '../../core/common/trade/row';
import { Form, type FormSpec } from '../../ui/common/form/form';
import type { ListDescription, ListSource, OpenSource, Question, ReadingState, SourceTarget } from './list';

// What the firm tells page by page. Each system asks for the next one in its own way (a number, an offset, the position of
// the last row, a record of several fields): a page brings what the next question needs, and nobody else looks at it.

export interface RowPage<Next = unknown> {
  readonly rows: readonly TradeRow[];
  /** What asks for the rows behind these. Nothing when there are no more. */
  readonly next?: Next | undefined;
  /** How many rows there are on all pages, where the firm says it. */
  readonly total?: number | undefined;
  /** What users have to know of these rows: that an account is missing from them, say. */
  readonly note?: string | undefined;
}

/** Asks for the first page, or for the one behind another. It throws what users are to read when the firm refuses. */
export type AskPage<Next = unknown> = (next: Next | undefined) => Promise<RowPage<Next>>;

export interface AllPages {
  readonly rows: TradeRow[];
  /** Why these are not all rows: '' when they are. Who may not go on with a part of them refuses it by this. */
  readonly missing: string;
  /** What the pages said of their rows. */
  readonly notes: readonly string[];
}

/** Beyond that a question is too wide, or the firm gives the same pages again and again. */
const MOST_PAGES = 5000;

interface HowFar<Next> {
  /** Pages. */
  readonly most?: number;
  /** What asks for the first page, where that isn't nothing. */
  readonly from?: Next;
}

/** Every page, for who needs all rows at once. It never throws: what came before a failure comes with the reason. */
export async function allPages<Next>(
  ask: AskPage<Next>,
  { onRows, ...far }: HowFar<Next> & { onRows?(count: number): void } = {},
): Promise<AllPages> {
  const rows: TradeRow[] = [];
  const notes: string[] = [];
  try {
    for await (const page of pagesOf(ask, far)) {
      for (const row of page.rows) rows.push(row);
      if (page.note) notes.push(page.note);
      onRows?.(rows.length);
    }
    return { rows, missing: '', notes };
  } catch (error) {
    return { rows, missing: reasonOf(error), notes };
  }
}

/** Page after page. It throws where it can't go on to the last one. */
async function* pagesOf<Next>(
  ask: AskPage<Next>,
  { most = MOST_PAGES, from }: HowFar<Next> = {},
): AsyncGenerator<RowPage<Next>> {
  let next = from;
  const asked = new Set([JSON.stringify(from)]);
  for (let count = 0; count < most; count++) {
    const page = await ask(next);
    yield page;
    if (page.next === undefined) return;
    next = page.next;
    const text = JSON.stringify(next);
    if (asked.has(text)) throw new Error('服务器重复返回同一页，未全部查询');
    asked.add(text);
  }
  throw new Error('记录过多，未全部查询');
}

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

export interface PagedSource<V, Next> {
  /** Made of what the user asks for. Some systems want to know that it is for a file: all pages, one after the other. */
  question(values: V, isForFile: boolean): AskPage<Next>;
  readonly clock: Pick<Clock, 'now'>;
  /** Whether the answer changes as the day goes on, as most do: a file has it as it is then, not as the list was told. */
  isMoving?(values: V): boolean;
}

/** Feeds a list from questions to the firm, a page at a time as far as it is looked at. */
export function pagedSource<Next>(asked: PagedSource<Question['values'], Next>): ListSource {
  return { open: (target) => new PagedRows(asked, target) };
}

/** The same for a list that asks nothing before its form was filled in and sent. */
export function pagedQuery<V extends object, Next>(
  asked: PagedSource<V, Next> & {
    form: Omit<FormSpec<V>, 'onSubmit'>;
    /** What speaks against the question as a whole, by the field that the user has to look at. */
    refusal?(values: V): Partial<Record<keyof V & string, string>>;
  },
): Required<Pick<ListDescription, 'source' | 'query' | 'everyRow'>> {
  const { form, question, clock, refusal, isMoving } = asked;
  const source = {
    clock,
    question: (values: Question['values'], isForFile: boolean) => values && question(values as V, isForFile),
    isMoving: (values: Question['values']) => isMoving?.(values as V) !== false,
  };
  return {
    source: { open: (target) => new PagedRows(source, target) },
    everyRow: (values) => everyPage(question(values as V, true)),
    // whoever sends it again unchanged wants to know anew
    query: (ask) =>
      new Form<V>({
        ...form,
        onSubmit(sent) {
          const { values } = sent;
          const [fault] = Object.entries<string | undefined>(refusal?.(values) ?? {});
          if (fault?.[1]) sent.invalidate(fault[1], fault[0] as keyof V & string);
          else ask({ ...values });
        },
      }) as unknown as Form,
  };
}

interface Shown<Next> {
  readonly ask: AskPage<Next>;
  readonly next: Next | undefined;
  readonly at: number;
  /** How many rows the firm has told, those too that don't belong here. */
  readonly count: number;
  /** How many of them don't. */
  readonly refused: number;
}

class PagedRows<Next> implements OpenSource {
  private values: Question['values'];
  private hasBegun = false;
  /** The latest question counts, whichever answer comes last. */
  private asked = 0;
  /** Of the rows that are there: the question, what asks for more, and when they were told. */
  private shown: Shown<Next> | undefined;
  isReading = false;
  /** Whoever was refused says when to try again: a wheel that turns on would ask without end. */
  private hasFailed = false;
  /** One page was all that there is, and nothing is wrong with it. */
  private isWhole = false;
  private readonly notes = new Set<string>();

  constructor(
    private readonly source: Omit<PagedSource<Question['values'], Next>, 'question'> & {
      question(values: Question['values'], isForFile: boolean): AskPage<Next> | undefined;
    },
    private readonly target: SourceTarget,
  ) {}

  /** Rows are sorted as they are there: only other values are another question. */
  ask({ values }: Question): void {
    if (this.hasBegun && values === this.values) return;
    const isAnother = !isSame(values, this.values);
    this.hasBegun = true;
    this.values = values;
    if (isAnother) {
      // what is there answers something else
      this.shown = undefined;
      this.notes.clear();
      this.target.rows.replaceAll([]);
    }
    this.reload();
  }

  reload(): void {
    const ask = this.source.question(this.values, false);
    if (ask) void this.begin(ask);
  }

  more(): boolean {
    if (this.isReading || this.hasFailed || this.shown?.next === undefined) return false;
    void this.goOn(this.shown);
    return true;
  }

  /** All that the list was asked for, from the beginning: what it shows may be older than the rest. */
  all(): AsyncGenerator<readonly TradeRow[]> | undefined {
    if (this.isWhole && this.source.isMoving?.(this.values) === false) return undefined;
    const ask = this.source.question(this.values, true);
    if (!ask) throw new Error('请先查询');
    return everyPage(ask, this.target.accepts);
  }

  dispose(): void {
    this.asked++;
  }

  private begin(ask: AskPage<Next>): Promise<void> {
    return this.read(
      async () => {
        const page = await ask(undefined);
        return () => {
          this.notes.clear();
          // at once: until the grid has heard of them, there seem to be none
          this.target.rows.replaceAll(keyed(page.rows, 0).filter(this.target.accepts));
          this.take(ask, page, { at: this.source.clock.now(), count: 0, refused: 0 });
          this.isWhole = page.next === undefined && !page.note;
        };
      },
      // what is known of the rows holds until others are there
      this.shown ? { reading: '正在刷新...' } : { reading: '', note: '查询中...' },
      (reason) => {
        const since = this.shown ? `，为${toldAt(this.shown.at, this.source.clock.now())}的记录` : '';
        this.target.tell(this.noted(`查询失败：${reason}${since}`), () => this.reload());
      },
    );
  }

  private goOn(shown: Shown<Next>): Promise<void> {
    const { ask, next, count } = shown;
    const { rows, accepts, tell } = this.target;
    return this.read(
      async () => {
        const page = await ask(next);
        if (page.next !== undefined && isSame(page.next, next)) throw new Error('服务器重复返回同一页');
        return () => {
          rows.push(keyed(page.rows, count), accepts);
          this.take(ask, page, shown);
        };
      },
      { reading: `正在载入第${count + 1}条起的记录...`, note: this.noted() },
      (reason) => tell(this.noted(`第${count + 1}条起的记录查询失败：${reason}`), () => void this.goOn(shown)),
    );
  }

  private take(ask: AskPage<Next>, page: RowPage<Next>, before: Omit<Shown<Next>, 'ask' | 'next'>): void {
    const { rows, next, total, note } = page;
    const refused = before.refused + rows.filter((row) => !this.target.accepts(row)).length;
    this.shown = { ask, next, at: before.at, count: before.count + rows.length, refused };
    if (note) this.notes.add(note);
    // whoever waited for those that don't belong here would never have all
    this.target.total?.(total === undefined ? undefined : total - refused);
    const told = this.noted();
    this.target.tell(told, told ? () => this.reload() : undefined, true);
  }

  /** With what the pages said of their rows. */
  private noted(...first: string[]): string {
    return [...first, ...this.notes].join('；');
  }

  /** Whoever asks again meanwhile gets his answer, not this one. */
  private async read(
    ask: () => Promise<() => void>,
    { reading, note }: { reading: string; note?: string },
    fail: (reason: string) => void,
  ): Promise<void> {
    const question = ++this.asked;
    this.isReading = true;
    this.isWhole = this.hasFailed = false;
    if (note !== undefined) this.target.tell(note, undefined, true);
    this.target.progress?.({ ...this.state, reading });
    let settle: () => void;
    try {
      settle = await ask();
    } catch (error) {
      settle = () => {
        this.hasFailed = true;
        fail(reasonOf(error));
      };
    }
    if (question !== this.asked) return;
    this.isReading = false;
    settle();
    this.target.progress?.({ ...this.state, reading: '' });
  }

  private get state(): Omit<ReadingState, 'reading'> {
    return { hasMore: this.shown?.next !== undefined, at: this.shown?.at };
  }
}

/** For a file: it throws rather than give a part of the rows. */
async function* everyPage<Next>(
  ask: AskPage<Next>,
  accepts: SourceTarget['accepts'] = () => true,
): AsyncGenerator<readonly TradeRow[]> {
  let count = 0;
  const told = new Set<unknown>();
  // what came since the page before has moved its last rows to this one
  const isNew = ({ kid }: TradeRow) => !told.has(kid) && told.add(kid);
  try {
    for await (const { rows, note } of pagesOf(ask)) {
      if (note) throw new Error(note);
      yield keyed(rows, count).filter((row) => isNew(row) && accepts(row));
      count += rows.length;
    }
  } catch (error) {
    throw new Error(`${count ? `查询到第${count}条后中断` : '查询失败'}：${reasonOf(error)}`);
  }
}

/** Rows that the firm gives no key of their own are known by their place. */
function keyed(rows: readonly TradeRow[], from: number): TradeRow[] {
  return rows.map((row, index) => (row['kid'] === undefined ? { ...row, kid: `row-${from + index}` } : row));
}
