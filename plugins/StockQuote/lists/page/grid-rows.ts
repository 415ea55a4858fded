/*
 * Keeps the drawn rows by key, each as a pair of table rows that must stand at the same place in
 * both tables. Grid passes this object to applySteps, which brings it in line with a diff. Cells
 * remember the text and look last written, so an update touches only what has changed. Which rows
 * are selected isn't kept here but asked of the owner whenever a row is added or the selection
 * changes.
 */
import type { QuoteHead } from '../common/heads';
import { cellText, formatter, getColor, getKey, type QuoteRow } from '../common/quote-rows';
import type { DrawnRows } from '../common/row-steps';
import type { GridType } from '../common/sort-memory';

// The rows of a quote list as they are drawn: the first columns in one table, those that scroll sideways in another.

interface Cell {
  readonly head: QuoteHead;
  readonly box: HTMLElement;
  readonly span: HTMLElement;
  /**
   * The text last compared, which needn't be all that the span shows: in a mini window the name
   * cell holds the code too.
   */
  text: string;
  /**
   * The one class that colours the box or marks its board, or '' for none.
   */
  look: string;
}

interface DrawnRow {
  readonly fixed: HTMLTableRowElement;
  readonly scrolling: HTMLTableRowElement;
  readonly index: HTMLElement | undefined;
  readonly cells: readonly Cell[];
}

export interface GridRowsOptions {
  readonly fixedTable: HTMLTableSectionElement;
  readonly scrollingTable: HTMLTableSectionElement;
  readonly heads: readonly QuoteHead[];
  readonly fixedCount: number;
  readonly showIdx: boolean;
  readonly gridType: GridType | undefined;
  readonly miniWindow: boolean;
  isSelected(key: string): boolean;
}

/** So long a price shows that it has just moved. */
const FLASH = 1700;
const withBoards = new Set<unknown>(['MyStockList', 'MyStockListPanel', 'RecentStockList']);
const boards: Readonly<Record<string, string>> = { ggt: 'board_hk_ggt', szgt: 'board_hk_szgt' };

export class GridRows implements DrawnRows {
  /**
   * The order of this map says nothing about the order on the screen, which only the tables have.
   */
  private readonly rows = new Map<string, DrawnRow>();

  constructor(private readonly options: GridRowsOptions) {}

  has(key: string): boolean {
    return this.rows.has(key);
  }

  add(row: QuoteRow, position: number, behind: string | undefined): void {
    const key = getKey(row);
    // A row already drawn under this key goes first, or its old elements would stay in the tables
    // with nothing leading to them.
    this.remove(key);
    const drawn = this.build(key, row);
    this.rows.set(key, drawn);
    this.place(key, position, behind);
    this.select(key);
  }

  /**
   * The key must be drawn already. Without a row to stand behind, or with one that isn't drawn,
   * the row goes to the top. Inserting an element that is already in the table moves it, so
   * nothing has to be removed before.
   */
  place(key: string, position: number, behind: string | undefined): void {
    const row = this.rows.get(key)!;
    const above = behind === undefined ? undefined : this.rows.get(behind);
    const { fixedTable, scrollingTable } = this.options;
    fixedTable.insertBefore(row.fixed, above ? above.fixed.nextSibling : fixedTable.firstChild);
    scrollingTable.insertBefore(row.scrolling, above ? above.scrolling.nextSibling : scrollingTable.firstChild);
    this.number(key, position);
  }

  number(key: string, position: number): void {
    const { index } = this.rows.get(key)!;
    // Positions count from 0 and the numbers shown from 1.
    if (index) setText(index, String(position + 1));
  }

  update(row: QuoteRow): void {
    const drawn = this.rows.get(getKey(row));
    // News of a row that isn't drawn is dropped; when it is added, it is built from the row given
    // then.
    if (!drawn) return;
    const record = formatter(row);
    for (const cell of drawn.cells) this.write(cell, record);
  }

  remove(key: string): void {
    const row = this.rows.get(key);
    row?.fixed.remove();
    row?.scrolling.remove();
    this.rows.delete(key);
  }

  clear(): void {
    for (const key of [...this.rows.keys()]) this.remove(key);
  }

  /** Its selection may be another one. */
  select(key: string): void {
    const isSelected = this.options.isSelected(key);
    for (const element of this.elementsOf(key)) {
      element.classList.toggle('selected', isSelected);
      element.ariaSelected = String(isSelected);
    }
  }

  selectAll(): void {
    for (const key of this.rows.keys()) this.select(key);
  }

  elementsOf(key: string): readonly HTMLTableRowElement[] {
    const row = this.rows.get(key);
    return row ? [row.fixed, row.scrolling] : [];
  }

  private build(key: string, row: QuoteRow): DrawnRow {
    const { heads, fixedCount, showIdx } = this.options;
    const record = formatter(row);
    const [fixed, scrolling] = [document.createElement('tr'), document.createElement('tr')];
    // Both halves carry the key, so a press on either leads to the same row.
    for (const line of [fixed, scrolling]) line.dataset['key'] = key;
    const index = showIdx ? fixed.appendChild(cellOf('id')) : undefined;
    const cells = heads.map((head, at): Cell => {
      const box = (at < fixedCount ? fixed : scrolling).appendChild(cellOf(head.id));
      const cell = { head, box, span: box.querySelector('span')!, text: '', look: '' };
      // Marked as new, because the remembered text is still '' and counts as 0: a first price of
      // 12.5 would otherwise flash as a rise.
      this.write(cell, record, true);
      return cell;
    });
    return { fixed, scrolling, index: index?.querySelector('span') ?? undefined, cells };
  }

  private write(cell: Cell, record: QuoteRow, isNew = false): void {
    const { head, box, span } = cell;
    const text = cellText(record[head.id]);
    const look = this.lookOf(head, record);
    if (text !== cell.text) {
      if (head.id === 'name' && this.options.miniWindow) writeBoth(span, text, cellText(record.code));
      else setText(span, text);
      // Needs the old text, so it runs before that is replaced. From 12.1 to 12.3 flashes up; a
      // text that is no number gives NaN, and nothing flashes.
      if (head.id === 'now' && !isNew) flash(box, Number(text) - Number(cell.text));
      cell.text = text;
    }
    if (look === cell.look) return;
    // An empty class name would make classList throw, hence both conditions.
    if (cell.look) box.classList.remove(cell.look);
    if (look) box.classList.add(look);
    cell.look = look;
  }

  private lookOf({ id }: QuoteHead, record: QuoteRow): string {
    // In these lists the board takes the place of the colour on the code, and in a mini window on
    // the name as well, since the code stands there.
    const hasBoard =
      withBoards.has(this.options.gridType) && (id === 'code' || (id === 'name' && this.options.miniWindow));
    // Markets without a board of their own get no class at all.
    if (hasBoard) return boards[record.market ?? ''] ?? '';
    return getColor(id, record);
  }
}

function cellOf(name: string): HTMLTableCellElement {
  const cell = document.createElement('td');
  cell.className = name;
  cell.append(document.createElement('span'));
  return cell;
}

function setText(span: HTMLElement, text: string): void {
  span.textContent = text;
  // The whole text can still be read on hovering where the cell is too narrow for it.
  span.title = text;
}

/** In little room the code stands below the name. */
function writeBoth(span: HTMLElement, name: string, code: string): void {
  const [first, second] = ['name', 'code'].map((kind, at) => {
    const part = document.createElement('b');
    part.className = kind;
    setText(part, at ? code : name);
    return part;
  });
  span.replaceChildren(first!, second!);
}

/**
 * Held weakly, so cells of removed rows can be collected together with their timers' entries.
 */
const flashing = new WeakMap<HTMLElement, ReturnType<typeof setTimeout>>();

/** Nothing where one of both texts was no number. */
function flash(box: HTMLElement, change: number): void {
  box.classList.remove('up', 'down');
  // Without this the timer of an earlier change would end the new flash too soon.
  clearTimeout(flashing.get(box));
  if (!change) return;
  box.classList.add(change > 0 ? 'up' : 'down');
  flashing.set(
    box,
    setTimeout(() => box.classList.remove('up', 'down'), FLASH),
  );
}
