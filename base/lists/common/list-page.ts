import { makeAutoObservable, observable, observableRef } from 'mobx';
import type { OrderBy } from '../../backend/common/sqlite/filter';
import type { TradeRow } from '../../core/common/trade/row';
import type { Form } from '../../ui/common/form/form';
import { GridData } from '../../ui/common/grid/row-store';
import type { SortEntry } from '../../ui/common/grid/types';
import type { FilterCatalog, PageSearch } from './filter-catalog';
import type { ListDescription, OpenSource, Question, ReadingState } from './list';

/**
 * A list of the window with its rows. It lives as long as the window, so that a panel which comes back finds them as they
 * are now, and its source begins when the list is first seen.
 */
export class ListPage {
  readonly rows: GridData;
  readonly search: PageSearch;
  /** What users have to know of the rows as a whole. Observable. */
  note = '';
  /** What may mend what the note says. Observable. */
  again: (() => void) | undefined;
  /** The rows are true, whatever the note says is missing. Observable. */
  isTrue = false;
  /** How many records there are, where the list has only some of them. Observable. */
  total: number | undefined;
  /** How far it has got, where the rows come by and by. Observable. */
  progress: ReadingState | undefined;
  /** Counts the questions of its form that were others than before: their rows have nothing to do with the last ones. Observable. */
  questions = 0;
  /** What the firm is asked for. It keeps its values while the panel is away. */
  readonly form: Form | undefined;
  private question: Question;
  private source: OpenSource | undefined;

  constructor(
    readonly list: ListDescription,
    readonly catalog: FilterCatalog,
    { isLightMode = false } = {},
  ) {
    this.rows = new GridData(undefined, { isLightMode });
    this.search = catalog.getPageSearch(list.filters);
    this.question = { condition: { text: '', params: [] }, sort: sortOf(list, [list.sort].flat()) };
    this.form = list.query?.((values) => {
      if (JSON.stringify(values) !== JSON.stringify(this.asked)) this.countQuestion();
      this.question = { ...this.question, values };
      this.source?.ask?.(this.question);
    });
    makeAutoObservable<this, 'source' | 'question'>(this, {
      ...{
        list: false,
        catalog: false,
        rows: false,
        search: false,
        source: false,
        question: false,
        all: false,
        first: false,
        see: false,
        reload: false,
        dispose: false,
        ask: false,
        sortBy: false,
        more: false,
        form: false,
        asked: false,
        hasAsked: false,
      },
      note: observable,
      again: observableRef,
      isTrue: observable,
      progress: observableRef,
      total: observable,
      questions: observable,
    });
  }

  see(isSeen: boolean): void {
    if (this.source) this.source.see?.(isSeen);
    else if (isSeen) this.open();
  }

  reload(): void {
    this.source?.reload?.();
  }

  /** Under another condition. */
  ask(condition: Question['condition']): void {
    this.question = { ...this.question, condition };
    this.source?.ask?.(this.question);
  }

  sortBy(sort: readonly SortEntry[]): void {
    this.question = { ...this.question, sort: sortOf(this.list, sort) };
    this.source?.ask?.(this.question);
  }

  more(): boolean {
    return this.source?.more?.() ?? false;
  }

  /** What its form was last sent with. */
  get asked(): object | undefined {
    return this.question.values;
  }

  /** Whether there is an answer to wait for. A list with a form asks nothing by itself. */
  get hasAsked(): boolean {
    return !this.form || this.asked !== undefined;
  }

  /** The first of all rows under one more condition, whether the list has it or not. */
  async first(condition: Question['condition'], orders: readonly OrderBy[]): Promise<TradeRow | undefined> {
    return this.source?.first?.(condition, orders);
  }

  /** All rows that a filter lets through, where the list has only some of them. */
  all(passes: (row: TradeRow) => boolean): AsyncIterable<readonly TradeRow[]> | undefined {
    const all = this.source?.all?.();
    return all && passing(all, passes);
  }

  dispose(): void {
    this.source?.dispose();
    this.source = undefined;
  }

  private open(): void {
    const { list, rows } = this;
    const accepts = (row: TradeRow) => list.accepts?.(row) ?? true;
    this.source = list.source.open({
      ...{ rows, accepts },
      tell: (note, again, isTrue) => this.setNote(note, again, isTrue),
      total: (count) => this.setTotal(count),
      progress: (state) => this.setProgress(state),
    });
    this.source.ask?.(this.question);
  }

  private countQuestion(): void {
    this.questions++;
  }

  private setTotal(count: number | undefined): void {
    this.total = count;
  }

  private setProgress(state: ReadingState): void {
    this.progress = state;
  }

  private setNote(note: string, again?: () => void, isTrue = false): void {
    this.note = note;
    this.isTrue = isTrue;
    this.again = again;
  }
}

async function* passing(parts: AsyncIterable<readonly TradeRow[]>, passes: (row: TradeRow) => boolean) {
  for await (const rows of parts) yield rows.filter(passes);
}

/** By the stored fields of the columns. */
function sortOf({ columns }: ListDescription, sort: readonly SortEntry[]): Question['sort'] {
  return sort.map(({ sortKey, asc }) => {
    const column = columns.find(({ title }) => title === sortKey);
    return { column: column?.sortMapping ?? sortKey, asc };
  });
}

/**
 * The one page of each name. Another user's lists are new ones: who that is, is asked here alone, since every change of it
 * ends all lists of the window.
 */
export class ListPages {
  private readonly pages = new Map<string, ListPage>();
  private owner: unknown;

  constructor(private readonly user: () => unknown) {}

  get(name: string, make: () => ListPage): ListPage {
    const owner = this.user();
    if (owner !== this.owner) {
      for (const page of this.pages.values()) page.dispose();
      this.pages.clear();
      this.owner = owner;
    }
    const known = this.pages.get(name) ?? make();
    this.pages.set(name, known);
    return known;
  }
}
