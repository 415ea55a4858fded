/*
 * Lets the user force hedges to start or end, after a popup has shown them in a grid with the
 * question below it. forceStartStop waits for the answer, saves the wanted status through the
 * shared hedgeStrategies, and reports the outcomes under the same title that the popup had.
 */
import { Constants, PBDicts as F, LangUtil, type TradeRow } from '@ob/trade';
import { extendConfig, type GridColumn, Popup, PopupRows, tellOutcomes } from '@ob/ui';
import { createMonitorData, type ForcedStatus, saveHedgeStartStop } from '../common/hedge-start-stop';
import { hedgeService, hedgeStrategies, hedgesOfToday } from './hedge-service';
import './hedge-control.css';

const { Lang } = LangUtil;
const { hedgeStrategyStatus } = Constants;

/** Asks, and starts or ends them. Gives those that need nothing more; nothing when the user has thought better of it. */
export async function forceStartStop(
  hedges: readonly TradeRow[],
  wanted: ForcedStatus,
): Promise<readonly TradeRow[] | undefined> {
  // Any wanted status other than end reads as a start here, and the verb goes into the title, the
  // question and the report alike.
  const verb = wanted === hedgeStrategyStatus.end ? '终止' : '启动';
  const tip = `是否对以上期现单进行强制${verb}？点击【确定】则进行强制${verb}，点击【取消】则取消强制${verb}操作。`;
  const { idx } = await Popup.showAsync({
    ...{ title: `强制${verb}`, modal: true, className: 'HedgeStartStop-Popup', style: { width: 900 } },
    buttons: [Lang('Save'), Lang('Abort')],
    content: <HedgeStartStop rows={createMonitorData(hedges)} tip={tip} />,
    onBtnClick: () => true,
  });
  // Button 0 is Save, and 'enter' counts as consent too. Any other result returns before anything
  // is saved.
  if (idx !== 0 && idx !== 'enter') return undefined;
  const isGivenUp = (uuid: string) => hedgeService.isGivenUp(uuid);
  // The day's hedges are looked up only now, because they may have changed while the popup was
  // open.
  const outcomes = await saveHedgeStartStop(hedgeStrategies, hedgesOfToday(), hedges, wanted, isGivenUp);
  return tellOutcomes(`强制${verb}`, outcomes);
}

const columns: readonly GridColumn[] = [
  { title: F.FN_EX_HEDGE_SNO, label: '序号', width: 48 },
  { title: F.FN_FUNDNAME_PROJECTNAME, label: '账户', minWidth: 140 },
  { title: F.FN_BSFLAG_S, label: '买卖方向', width: 80 },
  { title: F.FN_EX_HEDGE_SPOT_CODE, label: '代码', width: 90 },
  { title: F.FN_EX_HEDGE_SPOT_NAME, label: '名称', minWidth: 100 },
  { title: F.FN_EX_HEDGE_QTY_RATE_AMT_S, label: '数量', width: 80 },
  { title: F.FN_EX_INSTRPRICE_S, label: '价格', minWidth: 100 },
  { title: F.FN_SCHEMENAME, label: '组合名称', minWidth: 100 },
];
/**
 * Made once for the module: made while rendering, it would be a new component type each time, and
 * React would mount the grid afresh.
 */
const Grid = extendConfig()({ cssClassForCell: () => 'white text-left' });

function HedgeStartStop({ rows, tip }: { rows: readonly TradeRow[]; tip: string }) {
  return (
    <>
      <PopupRows count={rows.length}>
        <Grid
          {...{ name: 'HedgeStartStopDataInfoGrid', mode: 'full', headers: columns, data: rows }}
          {...{ isUseKidSort: false, paginationVisible: false }}
        />
      </PopupRows>
      <p>{tip}</p>
    </>
  );
}
