import { type TradeRow, textOf } from '../../core/common/trade/row';
import type { ListAction, ListDescription, ListTotal } from '../../lists/common/list';
import { codesFilter } from '../../lists/common/list-filter';
import { stockFilter } from '../../lists/common/shared-filters';
import { isNumberType } from '../../ui/common/grid/format-value';
import type { Measures } from '../../ui/common/grid/row-tally';
import { type ImportColumn, type ImportRows, LINE, mayGo, RESULT, STATE } from './import-rows';

// The lists that show imported rows, and what can be done with them.

/** How users are asked about rows. */
export interface ImportDesk {
  tell(text: string): void;
  agrees(title: string, text: string): Promise<boolean>;
  /** Other texts for a row, or nothing. */
  mend(columns: readonly ImportColumn[], texts: TradeRow, fault: string): Promise<TradeRow | undefined>;
}

export interface ImportLooks {
  /** What its button says. */
  readonly label?: string;
  /** Whoever shows the rows sends them himself. */
  readonly hasNoButton?: boolean;
  /** What is told while there are none. */
  readonly empty?: string;
  /** What else can be done with the rows. */
  readonly actions?: readonly ListAction[];
  readonly cellClass?: (field: string, row: TradeRow) => string;
  /** What the rows come to. */
  readonly sums?: Measures;
  readonly totals?: readonly ListTotal[];
  /** How a removal is asked about. */
  readonly clearing?: string;
  readonly removal?: (row: TradeRow) => string;
}

const captions: Readonly<Record<string, string>> = {
  ...{ ready: '待导入', faulty: '有误', asking: '核对中', sending: '导入中' },
  ...{ done: '成功', refused: '失败', unknown: '结果未知' },
};
const colours: Readonly<Record<string, string>> = {
  ...{ faulty: 'red', refused: 'red', done: 'green', unknown: 'yellow', sending: 'yellow', asking: 'yellow' },
};

/** What the lists can be filtered by. */
export const importFilters = {
  importState: codesFilter({
    ...{ name: '状态', index: 'importState', all: '全部状态', field: STATE, isShown: true },
    options: () => Object.entries(captions).map(([value, label]) => ({ value, label })),
  }),
};

/** In a second sheet users also look for a security. */
export const detailFilters = {
  ...importFilters,
  importStock: stockFilter('importStock', { code: 'stkcode', market: 'market' }),
};

/** The list that shows them, with a button that sends. With a desk users can mend and remove rows too. */
export function importList(
  rows: ImportRows,
  looks: ImportLooks = {},
  desk?: ImportDesk,
  isShown: (row: TradeRow) => boolean = () => true,
): ListDescription {
  const { name, columns } = rows.spec;
  const sending: ListAction = {
    ...{ id: 'importRows', action: 'import', caption: looks.label ?? '导入' },
    log: ['[ImportPanel.send]', `[导入-${name}]`],
    async run(chosen) {
      // nobody sends what the filters hide from him
      const wanted = (chosen.length ? chosen : rows.rows.filter(isShown)).filter(mayGo);
      if (wanted.length) return rows.send(wanted);
      desk?.tell('当前没有可以下达的数据，请查看导入结果');
      return undefined;
    },
  };
  const states = ['ready', 'faulty', 'sending', 'done', 'refused', 'unknown'];
  return {
    ...listOf(rows, `import.${name}`, columns, looks, desk),
    source: rows.shown,
    sums: {
      ...Object.fromEntries(states.map((state) => [state, (row) => Number(row[STATE] === state)])),
      ...looks.sums,
    },
    totals: [
      ...states.map((sum) => ({
        ...{ label: captions[sum]!, sum },
        ...(['sending', 'refused', 'unknown'].includes(sum) && { needs: sum }),
      })),
      ...(looks.totals ?? []),
    ],
    actions: [
      ...(looks.hasNoButton ? [] : [sending]),
      ...(looks.actions ?? []),
      ...(desk ? [removing(rows, looks, desk), clearing(rows, looks, desk)] : []),
    ],
    empty: looks.empty ?? '请选择要导入的文件',
    exportName: '导入结果',
  };
}

/** The second sheet. */
export function detailList(rows: ImportRows, looks: ImportLooks = {}, desk?: ImportDesk): ListDescription {
  const { name, columns, label } = rows.spec.details!;
  return {
    ...listOf(rows, `import.${name}`, columns, looks, desk),
    source: rows.details,
    filters: Object.keys(detailFilters),
    actions: desk ? [removing(rows, looks, desk)] : [],
    empty: `文件中没有${label}`,
  };
}

function listOf(
  rows: ImportRows,
  name: string,
  columns: readonly ImportColumn[],
  { cellClass }: ImportLooks,
  desk: ImportDesk | undefined,
) {
  const result = (row: TradeRow) => [captions[textOf(row[STATE])] ?? '', row[RESULT]].filter(Boolean).join('：');
  return {
    name,
    // what is wrong stands where it is seen, however many columns a sheet has
    columns: [
      { label: '行', title: LINE, width: 56 },
      { label: '导入结果', title: RESULT, width: 260 },
      ...columns.filter(({ isUnseen }) => !isUnseen),
    ],
    values: { [RESULT]: result },
    cellClass(field: string, row: TradeRow) {
      if (field === RESULT) return `${colours[textOf(row[STATE])] ?? 'white'} text-left`;
      const own = cellClass?.(field, row);
      if (own) return own;
      return isNumberType(columns.find(({ title }) => title === field)?.dataType) ? 'white data' : 'white text-left';
    },
    filters: Object.keys(importFilters),
    sort: { sortKey: LINE, asc: true },
    ...(desk && { open: (row: TradeRow) => void mend(rows, columns, row, desk) }),
  };
}

async function mend(rows: ImportRows, columns: readonly ImportColumn[], row: TradeRow, desk: ImportDesk) {
  if (!['ready', 'faulty', 'asking', 'refused'].includes(textOf(row[STATE]))) {
    return desk.tell('该行已处理，不能再修改');
  }
  const own = columns.filter(({ isBuilt }) => !isBuilt);
  const texts = await desk.mend(own, rows.textsOf(row), textOf(row[RESULT]));
  if (texts && !rows.change([row], texts)) desk.tell('该行已在处理中，没有修改');
}

function removing(rows: ImportRows, { removal }: ImportLooks, desk: ImportDesk): ListAction {
  return {
    ...{ id: 'removeRows', action: 'remove', caption: '删除', takesCurrent: true },
    log: ['[ImportPanel.remove]', `[删除-${rows.spec.name}]`],
    async run(chosen) {
      if (!rows.rows.length) desk.tell('表格数据为空，删除操作无效');
      else if (!chosen.length) desk.tell('请选择需要删除数据');
      else {
        const text = (chosen[0] && removal?.(chosen[0])) || '是否确定将所选的指令明细进行删除';
        if (await desk.agrees('删除确认', text)) rows.remove(chosen);
      }
      return undefined;
    },
  };
}

function clearing(rows: ImportRows, looks: ImportLooks, desk: ImportDesk): ListAction {
  return {
    ...{ id: 'clearRows', action: 'clear', caption: '全部清空' },
    log: ['[ImportPanel.clear]', `[全部清空-${rows.spec.name}]`],
    async run() {
      const text = looks.clearing ?? '是否确定将所有指令明细进行清空？';
      if (!rows.rows.length) desk.tell('表格数据为空，全部清空操作无效');
      else if (await desk.agrees('全部清空确认', text)) rows.remove([...rows.rows, ...rows.details.rows]);
      return undefined;
    },
  };
}
