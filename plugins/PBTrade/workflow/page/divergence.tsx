/*
 * Asks the user before instructions go to somebody other than the last time. `checkNextPersons`
 * collects the divergent rows and resolves to true at once when there are none; otherwise it opens
 * a popup with a grid of them and waits for the answer. A checkbox in the footer turns the
 * question off through `workflowScreens`, under the same key that is read before the rows are
 * compared.
 */
import { User, WorkflowStore, workflowScreens } from '@ob/renderer';
import {
  PBDicts as F,
  filterCombineFunc,
  filterHedgeFunc,
  getBsflagName,
  getInstrKeyID,
  instrCellClass,
  LangUtil,
  type TradeRow,
} from '@ob/trade';
import { Checkbox, extendConfig, type GridColumn, Icon, Popup, PopupRows } from '@ob/ui';
import { useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { divergentRows, type HandOnKind } from '../common/divergence';
import './divergence.css';

const { Lang } = LangUtil;
const TIP = 'divergenceConfirmTip';

const host = {
  // A getter, so the store is looked up at each use and not once when the module loads.
  get workflows() {
    return WorkflowStore;
  },
  uid: () => User.PB_USERINFO.uid,
  account: (projectid: unknown) => tradeCacheStore.asset(projectid),
};

/** Whether the rows may be handed on: the user is asked where somebody else would get them than the last time. */
export async function checkNextPersons(rows: readonly TradeRow[], kind: HandOnKind): Promise<boolean> {
  // Once the user has silenced the question, the rows aren't even compared and everything may be
  // handed on.
  const data = workflowScreens.asks(TIP) ? divergentRows(host, rows, kind) : [];
  if (!data.length) return true;
  return new Promise((resolve) => {
    // The promise settles with its first answer, and later calls of `resolve` do nothing. That
    // lets the button and the closing popup both report without a clash.
    const popup = Popup.show({
      ...{ title: '分发用户确认', modal: true, className: 'confirm-popup divergence-popup', style: { width: 860 } },
      buttons: [Lang('Save'), Lang('Abort')],
      comesByItself: true,
      content: <WorkflowDivergencePopup data={data} />,
      footer: <Silence />,
      onBtnClick(press) {
        // Button 1 is the second one, Abort: pressing 0 gives true, pressing 1 gives false.
        resolve(press !== 1);
        return true;
      },
      // Closing without a button counts as a refusal, so the caller isn't left waiting.
      popupWillClose: () => resolve(false),
    });
    // A popup that is closed as soon as `show` returns may have nobody to press its buttons; this
    // settles the promise as a refusal.
    if (popup.isClosed) resolve(false);
  });
}

const columns: readonly GridColumn[] = [
  { title: F.FN_FUNDNAME_PROJECTNAME, label: Lang(F.FN_FUNDNAME_PROJECTNAME), minWidth: 150 },
  { title: F.FN_INSTRSNO, label: '指令编号', width: 84 },
  { title: F.FN_STKCODE, label: Lang(F.FN_STKCODE), width: 80 },
  { title: F.FN_STKNAME, label: Lang(F.FN_STKNAME), width: 100 },
  { title: F.FN_BSFLAG_S, label: Lang(F.FN_BSFLAG_S), width: 84 },
  { title: F.FN_LAST_SELECTED_PROCESSOR, label: '上次分发用户', minWidth: 120 },
  { title: F.FN_CURRENT_SELECTED_PROCESSOR, label: '本次分发用户', minWidth: 120 },
];

/**
 * The records carry the direction as a flag, so its readable name is added to a copy of each row
 * for display.
 */
const Grid = extendConfig()({
  dataForRow: (row) => ({ ...row, [F.FN_BSFLAG_S]: getBsflagName(row, 'instr') }),
  cssClassForCell: ({ label, row }) =>
    label === F.FN_CURRENT_SELECTED_PROCESSOR ? 'yellow text-left' : instrCellClass(label, row),
});

export function WorkflowDivergencePopup({ data }: { data: readonly TradeRow[] }) {
  return (
    <>
      <p className="warn">
        <Icon name="warning" />
        以下指令的下一节点分发用户与上一次分发用户不一致，请进行确认核实。
      </p>
      <PopupRows count={data.length}>
        <Grid
          name="WorkflowDivergenceGrid"
          mode="full"
          headers={columns}
          data={data}
          group={(row) => ({ group: filterCombineFunc(row) || filterHedgeFunc(row), id: getInstrKeyID(row) })}
          {...{ selectable: true, sortable: true, keySupport: true, isUseKidSort: false, paginationVisible: false }}
        />
      </PopupRows>
    </>
  );
}

function Silence() {
  const [isSilent, setSilent] = useState(false);
  return (
    <Checkbox
      checked={isSilent}
      onChange={(isOn) => {
        // The choice is stored with the tick itself, not with Save: it holds even if the user then
        // aborts.
        setSilent(isOn);
        workflowScreens.setAsks(TIP, !isOn);
      }}
    >
      不再提醒
    </Checkbox>
  );
}
