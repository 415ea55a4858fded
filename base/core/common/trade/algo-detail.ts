import { processLog } from '../process-log';
import { isAlgoInstr } from './instr-source';
import type { TradeRow } from './row';

// Algorithms: loading their settings, and writing what an instruction was told into an export.

export interface AlgoItem {
  name: string;
  label: string;
  value: unknown;
}

export type ExportColumn = {
  label: string;
  title: string;
};

const COLUMN = { label: '算法详情', title: 'algoDetail' };
/** Signs that spreadsheets of the firm can't hold. */
const signs: Readonly<Record<string, string>> = { '‱': '万分比', '‰': '千分比' };

/** Adds the parameters of algorithms to an export, in one column behind the status. The rows given stay as they are. */
export function exportAlgoDetail<Column extends ExportColumn>(
  columns: readonly Column[],
  rows: readonly TradeRow[],
  itemsOf: (row: TradeRow) => readonly AlgoItem[],
): [(Column | ExportColumn)[], TradeRow[]] {
  const filled = rows.map((row) => (isAlgoInstr(row) ? { ...row, [COLUMN.title]: detailText(itemsOf(row)) } : row));
  const shown: (Column | ExportColumn)[] = [...columns];
  if (!shown.some(({ title }) => title === COLUMN.title)) {
    shown.splice(shown.findIndex(({ title }) => title === 'FN_EX_INSTRSTATUS_S') + 1, 0, COLUMN);
  }
  return [shown, filled];
}

function detailText(items: readonly AlgoItem[]): string {
  return items
    .map(({ name, label, value }) => `${label}：${name === 'SoftLimitType' ? spelled(value) : value}`)
    .join('|');
}

function spelled(value: unknown): unknown {
  return signs[String(value)] ?? value;
}

/** Runs all loads and runs those that fail again. What came is given in the order in which it came. */
export async function fetchAlgoComp<T>(loads: readonly (() => Promise<T>)[], retries = 5, tag = ''): Promise<T[]> {
  const loaded: T[] = [];
  let open = loads;
  for (let left = retries; open.length > 0; left--) {
    const failed: (() => Promise<T>)[] = [];
    const errors: unknown[] = [];
    const run = async (load: () => Promise<T>) => {
      try {
        loaded.push(await load());
      } catch (error) {
        failed.push(load);
        errors.push(error);
      }
    };
    await Promise.all(open.map(run));
    if (failed.length === 0) processLog.info(`[加载算法配置成功] ${tag}`, left);
    else processLog.warn(`[加载算法配置失败] ${tag}`, left, ...errors.map(String));
    open = left < 0 ? [] : failed;
  }
  return loaded;
}
