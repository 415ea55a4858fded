/*
 * Shows the bonds pledged under one order, as a grid with totals below it. showPledgedBonds asks
 * for them by the instruction's instrsno and opens a popup around MultiPledgeBondDetail, which
 * also takes rows from elsewhere. The kind shapes columns and totals, but is no part of the query.
 */
import { answerFault, PB_LBM, type TradeRow, textOf } from '@ob/trade';
import { extendConfig, Popup, ShowMessageBox } from '@ob/ui';
import { useState } from 'react';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { type PledgeKind, pledgeCellClass, pledgeColumns, pledgeRows, pledgeTotals } from '../common/multi-pledged';
import './multi-pledged.css';

/**
 * Built once for the module: a component made during a render would be a new type each time, and
 * React would mount the grid afresh.
 */
const Grid = extendConfig()({ cssClassForCell: ({ label, row }) => pledgeCellClass(label, row) });

export interface MultiPledgeBondDetailProps {
  type?: PledgeKind;
  data: readonly TradeRow[];
  /** The order that they are pledged under. */
  rowData?: TradeRow;
}

/** The bonds that are pledged under one order, and what they are together. */
export function MultiPledgeBondDetail({ type = '', data, rowData }: MultiPledgeBondDetailProps) {
  // Folds only the totals; the button stays, to bring them back.
  const [isOpen, setOpen] = useState(true);
  // Worked out again with each render. Where nothing is totalled the result is empty, and the
  // footer goes together with its button.
  const totals = pledgeTotals(type, data, rowData);
  return (
    <div className="multi-pledged">
      <Grid
        name={`MultiPledgeBondDetail_${type}`}
        headers={pledgeColumns(type, rowData)}
        data={pledgeRows(data, tradeCacheStore)}
        paginationVisible={false}
        {...{ flatten: true, selectable: true, keySupport: true }}
      />
      {totals.length > 0 && (
        <footer>
          <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
            汇总信息
          </button>
          {isOpen &&
            totals.map(([caption, value]) => (
              <span key={caption}>
                {caption}
                <b>{value}</b>
              </span>
            ))}
        </footer>
      )}
    </div>
  );
}

/** Asks for what an instruction has pledged, and shows it. */
export async function showPledgedBonds(instr: TradeRow, type: PledgeKind = ''): Promise<void> {
  const told = await ask(PB_LBM.QUERY_PLEDGED_BOND, { instrsno: textOf(instr['instrsno']) });
  const fault = answerFault(told);
  // A failed query ends here with its reason, so that it isn't taken for an order without pledged
  // bonds.
  if (fault) return ShowMessageBox('质押库', `质押券查询失败，请稍后重试：${fault}`);
  const { data } = told;
  Popup.show({
    ...{ title: '质押库', className: 'multi-pledged-popup', style: { width: 720 }, buttons: ['关闭'] },
    content: <MultiPledgeBondDetail {...{ type, data }} rowData={instr} />,
    onBtnClick: () => true,
  });
}
