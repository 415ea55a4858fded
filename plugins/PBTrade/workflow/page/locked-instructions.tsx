import { User, WorkflowStore } from '@ob/renderer';
import { PBDicts as F, getFlowPoint, getInstrKeyID, getPreProcessor, instrCellClass, type TradeRow } from '@ob/trade';
import { extendConfig, type GridColumn, Icon, Popup, PopupRows } from '@ob/ui';
import { instrList } from '../../confirm-popups/common/other-cancels';
import { tradeCacheStore } from '../../data/page/trade-data';
import { type LockedType, lockedOf, takenBy, takenText } from '../common/locked-instructions';
import './divergence.css';

/** Without those that colleagues have taken. The user reads which they are, and who has them. */
export function filterLockedInstrs(rows: readonly TradeRow[], type: LockedType): readonly TradeRow[] {
  const host = { workflows: WorkflowStore.allWorkflowData, uid: User.PB_USERINFO.uid };
  const locked = lockedOf(host, rows, type);
  if (!locked.length) return rows;
  const popup = { title: '提示', modal: true, buttons: ['关闭'], onBtnClick: () => true };
  if (rows.length === 1) {
    const content = `该指令已由${processorOf(locked[0]!)}${takenText(locked, type)}，您无法对该笔指令进行操作。`;
    Popup.show({ ...popup, className: 'modal-notice', content });
  } else {
    const content = <InstrLockedNotice rows={locked} type={type} />;
    Popup.show({ ...popup, className: 'confirm-popup divergence-popup', style: { width: 760 }, content });
  }
  return rows.filter((row) => !locked.includes(row));
}

const processorOf = (row: TradeRow) => getPreProcessor(getFlowPoint(row), row);

const columns: readonly GridColumn[] = [
  { title: F.FN_INSTRSNO, label: '指令编号', width: 84 },
  ...instrList.columns.slice(0, 4).map(({ title, label = '', width, minWidth }) => ({ title, label, width, minWidth })),
  { title: F.FN_PREOPER_NAME, label: '处理人', minWidth: 120 },
];
const Grid = extendConfig()({
  dataForRow: (row, index) => ({
    ...instrList.dataForRow(row, index, tradeCacheStore),
    [F.FN_PREOPER_NAME]: processorOf(row),
  }),
  cssClassForCell: ({ label, row }) => instrCellClass(label, row),
});

function InstrLockedNotice({ rows, type }: { rows: readonly TradeRow[]; type: LockedType }) {
  return (
    <>
      <p className="warn">
        <Icon name="warning" />
        {`以下指令已被其他${takenBy[type].role}${takenText(rows, type)}，您无法对其进行操作`}
      </p>
      <PopupRows count={rows.length}>
        <Grid
          name="InstrLockedNotice"
          mode="full"
          headers={columns}
          data={rows}
          group={(row) => ({ group: false, id: getInstrKeyID(row) })}
          {...{ selectable: true, sortable: true, keySupport: true, isUseKidSort: false, paginationVisible: false }}
        />
      </PopupRows>
    </>
  );
}
