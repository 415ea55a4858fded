/*
 * Shows a list of accounts with how far their trading has come, as the firm's service reports it.
 * `ask` fetches the rows and notes the time of the answer in `told`; `describe` makes a list
 * source of it, and the tab's component shows the list with that time and a button that reloads
 * the page.
 */
import { api } from '@ob/renderer';
import {
  formatDate,
  isRecord,
  PB_LBM,
  queriedSource,
  recordsIn,
  safeJSONParse,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { Icon, ListPanel, RefreshBtn, ToolTip } from '@ob/ui';
import { observable, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { tradePage } from '../../lists/page/list-host';
import { accountMonitor, MONITORED } from '../common/account-monitor';
import type { DayTab } from './day-tabs';

/**
 * Lives outside the component, so the time outlasts a tab that is closed and opened again.
 */
const told = observable.box('');

/** The firm adds it up: terminals in speed mode have no single orders. */
async function ask(): Promise<TradeRow[]> {
  const answer = await api.callConnectorAsync({
    ...{ system_id: PB_LBM.QUERY_ACCOUNT_TRADE_MONITOR, interface_id: PB_LBM.QUERY_ACCOUNT_TRADE_MONITOR_INSTR },
    ...{ method: 'POST', params: {} },
  });
  const body = typeof answer === 'string' ? safeJSONParse(answer) : answer;
  // `textOf` lets a code of 0 count whether it comes as number or text. Anything else throws, so
  // that a refusal isn't taken for an empty list.
  if (!isRecord(body) || textOf(body['errorCode']) !== '0') {
    throw new Error((isRecord(body) && textOf(body['errorMsg'] || body['errmsg'])) || '没有应答');
  }
  // Set only after a good answer: a failed reload leaves the time of the rows that came before.
  runInAction(() => told.set(formatDate('hh:mm:ss', systemClock.now())));
  const rows = recordsIn(body['data']);
  // `projectid` serves as the row's key, which holds as long as the answer has one row for each
  // account.
  return rows.map((row) => ({ ...row, kid: textOf(row['projectid']) }));
}

const describe = () => accountMonitor(queriedSource(ask, systemClock));

/** How far the tasks of each account have come today. */
export const monitorTab: DayTab = {
  ...{ id: 'AccountMonitor', label: '账户交易监控' },
  content: (toolbar) => <AccountMonitor toolbar={toolbar} />,
};

const AccountMonitor = observer(function AccountMonitor({ toolbar }: { toolbar: Element | null }) {
  const page = tradePage('AccountMonitor', describe);
  const tools = (
    <>
      {told.get() && <span className="hint">截至 {told.get()}</span>}
      <ToolTip title={MONITORED}>
        <span className="hint">
          统计维度说明 <Icon name="info" size={14} />
        </span>
      </ToolTip>
      <RefreshBtn refreshSource="AccountMonitor" onClick={() => page.reload()} />
    </>
  );
  return <ListPanel {...{ page, toolbar, tools }} />;
});
