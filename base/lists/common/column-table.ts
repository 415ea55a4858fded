import type { GridColumn } from '../../ui/common/grid/types';

export const [brief, sortable, hide, group, isAllExpand] = [true, true, true, true, true] as const;

export const terminalTimeTip = '终端收到用户发起委托，系统后台委托处理完成的时间';
export const counterTimeTip = '柜台接收终端的委托请求，委托处理完成的时间';

type Columns = readonly Readonly<GridColumn>[];

/** Columns that many pages share. Nobody changes them: a page takes what it needs with `columnsOf`. */
export function columnTable(columns: Columns): Columns {
  return Object.freeze(columns.map((column) => Object.freeze({ ...column, sortable: column.sortable ?? false })));
}

/** The named fields of shared tables in the order of the names, as columns of the caller's own. */
export function columnsOf(
  tables: readonly Columns[],
  fields: readonly (string | (Partial<GridColumn> & { title: string }))[],
): GridColumn[] {
  return fields.map((wanted) => {
    const own = typeof wanted === 'string' ? { title: wanted } : wanted;
    const shared = tables.flat().find(({ title }) => title === own.title);
    return { label: own.title, ...shared, ...own };
  });
}
