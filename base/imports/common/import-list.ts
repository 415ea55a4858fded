import { type TradeRow, textOf } from '../../core/common/trade/row';
import type { ListDescription, ListSource, SourceTarget } from '../../lists/common/list';
import { isNumberType } from '../../ui/common/grid/format-value';
import type { GridColumn } from '../../ui/common/grid/types';
import type { Sheet } from '../../workers/common/sheets';

// Tables that users import: read, looked at, sent. An import is a description, as a list is.

export interface ImportColumn extends GridColumn {
  /** The file's caption of it, where that isn't the list's own. */
  readonly header?: string;
  readonly isRequired?: boolean;
}

/** What became of a row that was sent. Unknown: no answer came. */
export interface ImportOutcome {
  readonly row: TradeRow;
  readonly state: 'done' | 'refused' | 'unknown' | (string & {});
  readonly reason: string;
}

export interface ImportDescription {
  /** Its column settings are kept under this name. */
  readonly name: string;
  readonly columns: readonly ImportColumn[];
  /** In order: what the first one says of a row is shown, and the row isn't sent. '' for nothing. */
  readonly checks?: readonly ((row: TradeRow, all: readonly TradeRow[]) => string)[];
  /** What rows get besides their texts. */
  build?(row: TradeRow): TradeRow;
  /** Answers for each row what became of it. */
  send(rows: readonly TradeRow[]): Promise<readonly ImportOutcome[]>;
}

/** Fields that every imported row has besides its own. */
export const LINE = 'importLine';
export const STATE = 'importState';
export const RESULT = 'importResult';

const captions: Readonly<Record<string, string>> = {
  ...{ ready: '待导入', faulty: '有误', sending: '导入中', done: '成功', refused: '失败', unknown: '结果未知' },
};
const colours: Readonly<Record<string, string>> = {
  ...{ faulty: 'red', refused: 'red', done: 'green', unknown: 'yellow', sending: 'yellow' },
};

/** The rows of a file on their way to the firm. */
export class ImportRows implements ListSource {
  private rows: TradeRow[] = [];
  private target: SourceTarget | undefined;

  constructor(private readonly spec: ImportDescription) {}

  open(target: SourceTarget) {
    this.target = target;
    target.rows.replace(this.rows);
    return {
      dispose: () => {
        this.target = undefined;
      },
    };
  }

  /** The first sheet of a file, instead of the rows before. Throws, in words for the user, when it is another table. */
  read(sheet: Sheet | undefined): void {
    const { columns, checks = [], build } = this.spec;
    const headerOf = ({ header, label }: ImportColumn) => header ?? label;
    const missing = columns.filter((column) => column.isRequired && !sheet?.headers.includes(headerOf(column)));
    if (missing.length) throw new Error(`文件缺少列：${missing.map(headerOf).join('、')}`);
    if (!sheet?.rows.length) throw new Error('文件中没有数据');
    const rows = sheet.rows.map((texts, at) => {
      const own = columns.map((column) => [column.title, textOf(texts[headerOf(column)]).trim()]);
      const row: TradeRow = { ...Object.fromEntries(own), kid: String(at), [LINE]: at + 1 };
      return Object.assign(row, build?.(row));
    });
    const empty = (row: TradeRow) => columns.find((column) => column.isRequired && !textOf(row[column.title]));
    for (const row of rows) {
      const lacking = empty(row);
      let fault = lacking ? `${headerOf(lacking)}不能为空` : '';
      for (const check of checks) fault ||= check(row, rows);
      Object.assign(row, { [STATE]: fault ? 'faulty' : 'ready', [RESULT]: fault });
    }
    this.rows = rows;
    this.target?.rows.replace(rows);
  }

  /** Sends those that may go: the rows given, or all. Nothing is sent twice while its fate is unknown. */
  async send(chosen: readonly TradeRow[]): Promise<readonly TradeRow[]> {
    const keys = new Set(chosen.map(({ kid }) => kid));
    const open = this.rows.filter(
      (row) => (!keys.size || keys.has(row['kid'])) && ['ready', 'refused'].includes(textOf(row[STATE])),
    );
    if (!open.length) return [];
    this.mark(open, 'sending', '');
    let outcomes: readonly ImportOutcome[] = [];
    let reason = '没有收到回应，请核对结果后再导入';
    try {
      outcomes = await this.spec.send(open);
    } catch (error) {
      reason = error instanceof Error ? error.message : textOf(error);
    }
    for (const outcome of outcomes) {
      const row = open.find(({ kid }) => kid === outcome.row['kid']);
      if (row) this.mark([row], outcome.state, outcome.reason);
    }
    // nobody has said what became of them
    this.mark(
      open.filter((row) => row[STATE] === 'sending'),
      'unknown',
      reason,
    );
    return open.filter((row) => row[STATE] === 'done');
  }

  private mark(rows: readonly TradeRow[], state: string, result: string): void {
    for (const row of rows) Object.assign(row, { [STATE]: state, [RESULT]: result });
    // those of an earlier file are no longer on show
    this.target?.rows.push(rows.filter((row) => this.rows[Number(row['kid'])] === row));
  }
}

/** The list that shows them, with a button that sends. */
export function importList(spec: ImportDescription, rows: ImportRows): ListDescription {
  const result = (row: TradeRow) => [captions[textOf(row[STATE])] ?? '', row[RESULT]].filter(Boolean).join('：');
  return {
    name: `import.${spec.name}`,
    source: rows,
    columns: [
      { label: '行', title: LINE, width: 48 },
      ...spec.columns,
      { label: '导入结果', title: RESULT, minWidth: 200 },
    ],
    values: { [RESULT]: result },
    cellClass(field, row) {
      if (field === RESULT) return `${colours[textOf(row[STATE])] ?? 'white'} text-left`;
      return isNumberType(spec.columns.find(({ title }) => title === field)?.dataType)
        ? 'white data'
        : 'white text-left';
    },
    filters: [],
    sort: { sortKey: LINE, asc: true },
    sums: Object.fromEntries(
      ['ready', 'faulty', 'done'].map((state) => [state, (row) => Number(row[STATE] === state)]),
    ),
    totals: [
      { label: '待导入', sum: 'ready' },
      { label: '有误', sum: 'faulty' },
      { label: '成功', sum: 'done' },
    ],
    actions: [
      {
        ...{ id: 'importRows', action: 'import', caption: '导入' },
        log: ['[ImportPanel.send]', `[导入-${spec.name}]`],
        run: (chosen) => rows.send(chosen),
      },
    ],
    empty: '请选择要导入的文件',
    exportName: '导入结果',
  };
}
