import { type Disposable, Emitter } from '../../core/common/lifecycle';
import { errorText } from '../../core/common/text';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import type { ListSource, SourceTarget } from '../../lists/common/list';
import type { GridColumn } from '../../ui/common/grid/types';
import type { Sheet } from '../../workers/common/sheets';

// Tables that users import: read, looked at, mended, sent. An import is a description, as a list is.

export interface ImportColumn extends GridColumn {
  /** The file's caption of it, where that isn't the list's own. */
  readonly header?: string;
  /** Where it stands in files whose captions say nothing, from 0 on. */
  readonly place?: number;
  readonly isRequired?: boolean;
  /** It is worked out from the others: the file doesn't have it. */
  readonly isBuilt?: boolean;
  /** The list shows something else in its place. */
  readonly isUnseen?: boolean;
}

/** What became of a row that was sent. Unknown: no answer came. Kept: it never went out, and still may. */
export interface ImportOutcome {
  readonly row: TradeRow;
  readonly state: 'done' | 'refused' | 'unknown' | 'kept' | (string & {});
  readonly reason: string;
  /** Of one that is unknown: what is heard of it in the end. */
  readonly later?: Promise<ImportOutcome> | undefined;
}

interface SheetOfRows {
  readonly columns: readonly ImportColumn[];
  /** Its name has to hold this. */
  readonly sheet?: string;
  /** What rows get besides their texts. A mended row is built anew. */
  build?(row: TradeRow): TradeRow;
}

/** A second sheet, whose rows belong to those of the first. */
export interface ImportDetails extends SheetOfRows {
  readonly name: string;
  readonly label: string;
  /** The field that says to which, in both sheets. */
  readonly key: string;
  /** `owner` is missing where the first sheet has no such row. */
  readonly checks?: readonly ((row: TradeRow, owner: TradeRow | undefined) => string)[];
}

export interface ImportDescription extends SheetOfRows {
  /** Its column settings are kept under this name. */
  readonly name: string;
  /** Where its user finds what has gone out: among the instructions of the day, unless told. */
  readonly sentTo?: string;
  /** What a row gets from those of the second sheet that belong to it, before it is checked. */
  complete?(row: TradeRow): TradeRow;
  /** In order: what the first one says of a row is shown, and the row isn't sent. '' for nothing. */
  readonly checks?: readonly ((row: TradeRow, all: readonly TradeRow[]) => string)[];
  /** The same for what users have to know of a row that may go. */
  readonly warnings?: readonly ((row: TradeRow) => string)[];
  /** What only the firm knows: the faults of rows that pass all checks, by `kid`. When it throws, rows may go with a warning. */
  ask?(rows: readonly TradeRow[]): Promise<ReadonlyMap<unknown, string>>;
  /** Rows that go together or not at all have the same of these. '' for one that goes alone. */
  together?(row: TradeRow): string;
  readonly details?: ImportDetails;
  /** Follows what the rows show besides their file, as prices, while somebody looks at them. */
  watch?(rows: ImportRows): Disposable;
  /** Asks the user where it has to, and answers for each row what became of it. `heard` may be told earlier of some. */
  send(
    rows: readonly TradeRow[],
    heard?: (outcomes: readonly ImportOutcome[]) => void,
  ): Promise<readonly ImportOutcome[]>;
}

/** Fields that every imported row has besides its own. */
export const LINE = 'importLine';
export const STATE = 'importState';
export const RESULT = 'importResult';
/** The rows of the second sheet that belong to it. */
export const DETAILS = 'importDetails';

const stateOf = (row: TradeRow) => textOf(row[STATE]);
const isOneOf =
  (...states: readonly string[]) =>
  (row: TradeRow) =>
    states.includes(stateOf(row));
/** Nothing speaks against sending it. */
export const mayGo = isOneOf('ready', 'refused');
/** Nothing was sent of it, or it was refused: it may be mended. */
export const isOpen = isOneOf('ready', 'faulty', 'asking', 'refused');
const isUnderWay = isOneOf('sending');

/** The rows of one sheet, for a list. */
export class SheetRows implements ListSource {
  rows: readonly TradeRow[] = [];
  private target: SourceTarget | undefined;

  constructor(private readonly watch?: () => Disposable | undefined) {}

  open(target: SourceTarget) {
    this.target = target;
    target.rows.replace(this.rows);
    let watching = this.watch?.();
    return {
      see: (isSeen: boolean) => {
        if (isSeen) watching ??= this.watch?.();
        else {
          watching?.dispose();
          watching = undefined;
        }
      },
      dispose: () => {
        watching?.dispose();
        this.target = undefined;
      },
    };
  }

  replace(rows: readonly TradeRow[]): void {
    this.rows = rows;
    this.target?.rows.replace(rows);
  }

  changed(rows: readonly TradeRow[]): void {
    const own = new Set(this.rows);
    // those of an earlier file are no longer on show
    this.target?.rows.push(rows.filter((row) => own.has(row)));
  }
}

const sending = new Set<ImportRows>();
/** Rows of all imports of the window that are being sent: who leaves now leaves them behind. */
export const countSending = (): number =>
  [...sending].reduce((count, { rows }) => count + rows.filter(isUnderWay).length, 0);
/** Where those can be looked up that have gone out. */
export const placesOfSent = (): string[] => [...sending].map(({ spec }) => spec.sentTo ?? '今日指令');

/** The rows of a file on their way to the firm. */
export class ImportRows {
  readonly shown = new SheetRows(() => this.spec.watch?.(this));
  readonly details = new SheetRows();
  private readonly changing = new Emitter<void>();
  /** Rows came, went or were mended. */
  readonly onChange = this.changing.event;
  /** As the file or the user says them. */
  private readonly texts = new WeakMap<TradeRow, TradeRow>();
  /** What the firm said of them. */
  private readonly told = new WeakMap<TradeRow, { readonly fault?: string; readonly warning?: string }>();
  private files = 0;

  constructor(readonly spec: ImportDescription) {}

  get rows(): readonly TradeRow[] {
    return this.shown.rows;
  }

  /** The sheets of a file, instead of the rows before. Throws, in words for the user, when they are other tables. */
  read(sheets: readonly Sheet[]): void {
    if (this.rows.some(isUnderWay)) throw new Error('上一批仍在处理中，请等到结果后再选择文件');
    const { details } = this.spec;
    const [first, second] = sheets;
    if (!first?.rows.length && !second?.rows.length) throw new Error('导入文件数据为空，请确认');
    for (const [part, sheet] of [[this.spec, first] as const, ...(details ? [[details, second] as const] : [])]) {
      if (part.sheet && !sheet?.name.includes(part.sheet)) {
        throw new Error(`${part.sheet}模板表名错误，导入数据为空，请确认`);
      }
    }
    this.files++;
    const rows = this.rowsOf(this.spec, first, '');
    const parts = details ? this.rowsOf(details, second, 'detail') : [];
    this.shown.rows = rows;
    this.details.rows = parts;
    this.look(rows);
    this.show();
  }

  /** What the user or the file says of a row, by column. */
  textsOf(row: TradeRow): TradeRow {
    return this.texts.get(this.ownRow(row) ?? row) ?? {};
  }

  /** Other texts for rows that may still go. They are looked at again. Answers how many there were. */
  change(chosen: readonly TradeRow[], values: TradeRow | ((row: TradeRow) => TradeRow)): number {
    // what went out went with all that belongs to it
    const rows = this.own(chosen).filter((row) => isOpen(row) && isOpen(this.ownerOf(row) ?? row));
    const owners = this.ownersOf(rows);
    for (const row of rows) {
      const texts = { ...this.texts.get(row), ...(typeof values === 'function' ? values(row) : values) };
      this.texts.set(row, texts);
      this.told.delete(row);
      Object.assign(row, texts, this.partOf(row)?.build?.({ ...row, ...texts }));
    }
    this.join();
    this.look([...owners, ...this.ownersOf(rows)]);
    this.show();
    return rows.length;
  }

  /** All that follows from something besides the rows is worked out anew, as prices or the chosen algorithm. */
  renew(): void {
    for (const row of this.rows.filter(isOpen))
      Object.assign(row, this.spec.build?.({ ...row, ...this.texts.get(row) }));
    this.look(this.rows.filter(isOneOf('ready', 'faulty', 'asking')));
    this.show();
  }

  /** With the rows that belong to them. One that is on its way stays until its fate is known. */
  remove(chosen: readonly TradeRow[]): void {
    const gone = new Set(this.own(chosen).filter((row) => !isUnderWay(row) && !isUnderWay(this.ownerOf(row) ?? {})));
    for (const row of gone) {
      for (const part of detailsOf(row)) gone.add(part);
      const owner = this.ownerOf(row);
      // nothing is left of what it was for
      if (owner && detailsOf(owner).every((part) => gone.has(part))) gone.add(owner);
    }
    const owners = this.ownersOf([...gone]);
    const stays = (row: TradeRow) => !gone.has(row);
    this.shown.rows = this.shown.rows.filter(stays);
    this.details.rows = this.details.rows.filter(stays);
    this.look(owners.filter(stays));
    this.show();
  }

  /** Sends those that may go: the rows given, or all. Nothing is sent twice while its fate is unknown. */
  async send(chosen: readonly TradeRow[]): Promise<readonly TradeRow[]> {
    const wanted = (chosen.length ? this.own(chosen) : [...this.rows]).filter(mayGo);
    // since they were read a day may have passed, or what they are about have ended
    this.look(wanted);
    this.shown.changed(this.rows.filter(isOpen));
    const open = this.whole(wanted.filter(mayGo));
    if (!open.length) return [];
    this.mark(open, 'sending', '');
    sending.add(this);
    const byKey = new Map(open.map((row) => [row['kid'], row]));
    const take = (outcome: ImportOutcome): TradeRow[] => {
      const row = byKey.get(outcome.row['kid']);
      if (!row) return [];
      const isKept = outcome.state === 'kept';
      Object.assign(row, { [STATE]: isKept ? 'ready' : outcome.state, [RESULT]: outcome.reason });
      return [row];
    };
    const tell = (outcomes: readonly ImportOutcome[]) => this.shown.changed(outcomes.flatMap(take));
    let isOver = false;
    let outcomes: readonly ImportOutcome[] = [];
    let reason = '没有收到回应，请核对结果后再导入';
    try {
      outcomes = await this.spec.send(open, (news) => {
        // what is told late would end a row that is on its way again
        if (!isOver) tell(news);
      });
    } catch (error) {
      reason = errorText(error);
    }
    isOver = true;
    tell(outcomes);
    const follow = async ({ later }: ImportOutcome): Promise<void> => {
      const next = await later;
      if (!next) return;
      tell([next]);
      await follow(next);
    };
    for (const outcome of outcomes) void follow(outcome);
    // nobody has said what became of them
    this.mark(open.filter(isUnderWay), 'unknown', reason);
    if (!this.rows.some(isUnderWay)) sending.delete(this);
    return open.filter(isOneOf('done'));
  }

  /** Without the rows of groups of which another one stays. These say so. */
  private whole(rows: readonly TradeRow[]): TradeRow[] {
    const { together = () => '' } = this.spec;
    const going = new Set(rows);
    const staying = new Map(
      // one that is on its way may come back
      this.rows.filter((row) => (isOpen(row) || isUnderWay(row)) && !going.has(row)).map((row) => [together(row), row]),
    );
    return rows.filter((row) => {
      const other = together(row) && staying.get(together(row));
      if (other) this.mark([row], stateOf(row), `同组的第 ${other[LINE]} 行未选中或不能下达，整组不下达`);
      return !other;
    });
  }

  private rowsOf({ columns, build }: SheetOfRows, sheet: Sheet | undefined, part: string): TradeRow[] {
    const own = columns.filter(({ isBuilt }) => !isBuilt);
    const headers = sheet?.headers.map(plain) ?? [];
    const placeOf = (column: ImportColumn) => column.place ?? headers.indexOf(plain(headerOf(column)));
    const missing = own.filter((column) => column.isRequired && !sheet?.headers[placeOf(column)]);
    if (missing.length) throw new Error(`文件缺少列：${missing.map(headerOf).join('、')}`);
    const places = own.map((column) => [column.title, sheet?.headers[placeOf(column)]] as const);
    return (sheet?.rows ?? []).map((line, at) => {
      const texts = Object.fromEntries(
        places.map(([title, header]) => [title, header ? textOf(line[header]).trim() : '']),
      );
      const row: TradeRow = { ...texts, kid: `${part}${this.files}.${at}`, [LINE]: at + 1 };
      this.texts.set(row, texts);
      return Object.assign(row, build?.(row));
    });
  }

  /** Looks at those that didn't go out yet, and at the given ones among those that came back. */
  private look(renewed: readonly TradeRow[]): void {
    const again = new Set(renewed);
    const rows = this.rows.filter(
      (row) => !stateOf(row) || (stateOf(row) !== 'refused' && isOpen(row)) || again.has(row),
    );
    this.join();
    const { checks = [], warnings = [], together, ask } = this.spec;
    const faults = new Map<TradeRow, string>();
    for (const row of rows) {
      Object.assign(row, this.spec.complete?.(row));
      let fault = emptyIn(this.spec, row);
      for (const check of checks) fault ||= check(row, this.rows);
      const part = detailsOf(row).find((one) => stateOf(one) === 'faulty');
      if (part) fault ||= `${this.spec.details?.label}第 ${part[LINE]} 行：${textOf(part[RESULT])}`;
      fault ||= this.told.get(row)?.fault ?? '';
      if (fault) faults.set(row, fault);
    }
    const held = new Map<string, TradeRow>();
    if (together) for (const row of [...faults.keys()].reverse()) held.set(together(row), row);
    const asked: TradeRow[] = [];
    for (const row of rows) {
      const other = together?.(row) ? held.get(together(row)) : undefined;
      const fault = faults.get(row) ?? (other ? `同组的第 ${other[LINE]} 行有误，整组不下达` : '');
      const isAsked = !fault && ask !== undefined && !this.told.has(row);
      if (isAsked) asked.push(row);
      const warning = () => [...warnings.map((warn) => warn(row)), this.told.get(row)?.warning].find(Boolean) ?? '';
      Object.assign(row, { [STATE]: fault ? 'faulty' : isAsked ? 'asking' : 'ready', [RESULT]: fault || warning() });
    }
    if (asked.length) void this.ask(asked);
  }

  private async ask(rows: readonly TradeRow[]): Promise<void> {
    const marks = new Map(rows.map((row) => [row, this.texts.get(row)]));
    let faults: ReadonlyMap<unknown, string> = new Map();
    let warning = '';
    try {
      faults = (await this.spec.ask?.(rows)) ?? faults;
    } catch (error) {
      warning = `未能向系统核对：${errorText(error)}`;
    }
    // the answer is about what they said then
    const same = rows.filter((row) => this.texts.get(row) === marks.get(row));
    for (const row of same) this.told.set(row, { fault: faults.get(row['kid']) ?? '', warning });
    this.look([]);
    this.shown.changed(this.rows.filter(isOpen));
    this.changing.fire();
  }

  /** Each row gets those of the second sheet that belong to it. */
  private join(): void {
    const { details } = this.spec;
    if (!details) return;
    const owners = new Map<unknown, TradeRow>();
    for (const row of this.rows) {
      row[DETAILS] = [];
      if (!owners.has(row[details.key])) owners.set(row[details.key], row);
    }
    for (const part of this.details.rows) {
      const owner = owners.get(part[details.key]);
      if (owner) detailsOf(owner).push(part);
    }
    for (const part of this.details.rows) {
      const owner = owners.get(part[details.key]);
      let fault = emptyIn(details, part);
      for (const check of details.checks ?? []) fault ||= check(part, owner);
      Object.assign(part, { [STATE]: fault ? 'faulty' : 'ready', [RESULT]: fault });
    }
  }

  private ownerOf(part: TradeRow): TradeRow | undefined {
    return this.details.rows.includes(part) ? this.rows.find((row) => detailsOf(row).includes(part)) : undefined;
  }

  /** Of those that may still go: the rows themselves, or to which they belong. */
  private ownersOf(rows: readonly TradeRow[]): TradeRow[] {
    const own = new Set(this.rows);
    return rows.map((row) => this.ownerOf(row) ?? row).filter((row) => own.has(row) && isOpen(row));
  }

  private partOf(row: TradeRow): SheetOfRows | undefined {
    return this.details.rows.includes(row) ? this.spec.details : this.spec;
  }

  private ownRow({ kid }: TradeRow): TradeRow | undefined {
    return this.own([{ kid }])[0];
  }

  private own(chosen: readonly TradeRow[]): TradeRow[] {
    const keys = new Set(chosen.map(({ kid }) => kid));
    return [...this.rows, ...this.details.rows].filter(({ kid }) => keys.has(kid));
  }

  private show(): void {
    this.shown.replace(this.shown.rows);
    this.details.replace(this.details.rows);
    this.changing.fire();
  }

  private mark(rows: readonly TradeRow[], state: string, result: string): void {
    for (const row of rows) Object.assign(row, { [STATE]: state, [RESULT]: result });
    this.shown.changed(rows);
  }
}

export const headerOf = ({ header, label }: ImportColumn) => header ?? label;
export const detailsOf = (row: TradeRow) => (row[DETAILS] ?? []) as TradeRow[];

/** Captions as people write them: with blanks and quotes, or without. */
const plain = (caption: string) => caption.replace(/["\s]/g, '');

function emptyIn({ columns }: SheetOfRows, row: TradeRow): string {
  const lacking = columns.find(({ isRequired, title }) => isRequired && !textOf(row[title]));
  return lacking ? `${headerOf(lacking)}不能为空` : '';
}
