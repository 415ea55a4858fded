import { exportAlgoDetail, type TradeRow } from '@ob/trade';
import type { GridColumn } from '@ob/ui';
import { algoParamsTold } from '../../algorithms/page/algo-selections';

/** A sign that stands alone is spelled out in files, as those of this parameter are. */
const name = 'SoftLimitType';

/** Files of instructions tell what the algorithms were told. */
export function exportAlgorithms(columns: readonly GridColumn[], rows: readonly TradeRow[]) {
  return exportAlgoDetail(columns, rows, (row) =>
    algoParamsTold(row).map(([label, value]) => ({ name, label, value })),
  );
}
