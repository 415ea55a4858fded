/*
 * Lists the instructions of the day and offers to cancel them, chase them or order what is left.
 * The actions don't reach the firm from here: `operate` passes the rows over `etfChannel` and
 * returns at once. A row or its button opens the detail popup, and the refresh button asks the
 * firm to synchronise the accounts, whose new records arrive on their own.
 */
import { api, host, User } from '@ob/renderer';
import {
  detailsOf,
  PBDicts as F,
  FilterCatalog,
  formatQty,
  type InstrOperation,
  type ListAction,
  type ListDescription,
  numberOf,
  PB_LBM,
  SYNC_ACCT_DATAFILTER,
  syncRequests,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { failedStatus, Icon, ListPanel, pageOf, RefreshBtn, type TreeGrid, toast } from '@ob/ui';
import { etfChannel, etfStore } from '../../page/stores';
import { todaysInstructions } from '../common/day-lists';
import { showInstruction } from './instr-detail';
import { dayHost, isPrivileged } from './list-host';

// The instructions of the day. The trading window cancels and chases them, and says what became of it.

const shortcutOf = (name: string): string => textOf(host.prefs.getPref('pbtradeshortcuts')[name]);

/** `isAsked`: whatever the user has set. */
function operate(operation: InstrOperation['operation'], dataList: readonly TradeRow[], isAsked = false): undefined {
  // A reminder that the user has switched off still comes when `isAsked` is set, as
  // `noLongerRemind` is then false. Only cancelling carries this flag.
  const noLongerRemind = !isAsked && etfStore.getTradeSetting().repeal_flag;
  etfChannel.operateInstr({ operation, dataList, ...(operation === 'cancelInstr' && { noLongerRemind }) });
}

const actions: readonly ListAction[] = [
  {
    ...{ id: 'cancelInstrStock', action: 'cancel-order', caption: '撤单', isShown: isPrivileged, takesCurrent: true },
    ...{ log: ['[ETF套利]', '[今日指令-撤单]'], key: () => shortcutOf('cancell_order') },
    run: async (rows, _source, isAsked) => operate('cancelInstr', rows, isAsked),
  },
  {
    ...{ id: 'additionalOrder', action: 'add-order', caption: '追单', isShown: isPrivileged, takesCurrent: true },
    ...{ log: ['[ETF套利]', '[今日指令-追单]'], key: () => shortcutOf('add_order') },
    run: async (rows) => operate('addInstr', rows),
  },
  {
    ...{ id: 'issueOrders', action: 'issue-orders', caption: '补单', log: ['[ETF套利]', '[今日指令-补单]'] },
    help: '将未全部成交的已结束的指令（剔除已补单的指令），以未完成数量进行补单指令下达。',
    run: async (rows) => operate('issueOrders', rows),
  },
];

/** How much is ordered of what is wanted. */
function execProgress(row: TradeRow) {
  // What isn't a number counts as 0. With 300 ordered of 1000 wanted the first figure is blue, and
  // with 1000 of 1000 it is green.
  const [ordered, wanted] = [numberOf(row[F.FN_ORDERQTY]) || 0, numberOf(row[F.FN_INSTRQTY]) || 0];
  return (
    <span className="PBExecProgressText">
      <span className={ordered === wanted ? 'green' : 'blue'}>{formatQty(ordered)}</span>/{formatQty(wanted)}
    </span>
  );
}

const page = () => pageOf('etf-instructions', describe, (): FilterCatalog => new FilterCatalog({}));

function describe(): ListDescription {
  // The callbacks below name `list` itself. That works because they run only after it has been
  // assigned.
  const list: ListDescription = {
    ...todaysInstructions(dayHost, actions),
    open: (row) => showInstruction(list, [row]),
    drawings: {
      [F.FN_EX_EXEC_PROCESS]: execProgress,
      [F.FN_EX_INSTRSTATUS_S]: failedStatus,
      [F.FN_OPER](row) {
        // The button shows all members of a basket together, while `open` shows just the row that
        // was opened. A row without members stands for itself.
        const members = detailsOf(row);
        return (
          <button
            type="button"
            className="tm-icon-button"
            tabIndex={-1}
            title="查看明细"
            aria-label="查看明细"
            onClick={() => showInstruction(list, members.length ? members : [row])}
          >
            <Icon name="paper" size={14} />
          </button>
        );
      },
    },
  };
  return list;
}

/** Has the firm fetch the accounts' records from their counters. What is new comes as pushes. */
async function refresh(): Promise<void> {
  const requests = syncRequests(dayHost.accounts() as never, User.VELTA_SERVER_GROUP, 'fund');
  const datafilter = SYNC_ACCT_DATAFILTER.FILTER_ORDER_AND_MATCH;
  // The accounts are asked side by side, so a slow counter doesn't hold up the requests to the
  // others.
  const answers = await Promise.all(
    requests.map((request) => api.callLBMAsync(PB_LBM.DATA_SYNC, { ...request, datafilter }, { isQuery: true })),
  );
  // If 2 of 5 requests fail, the message speaks of 2 accounts; if all fail, it names the accounts
  // as a whole. Only the first reason is given. Success stays silent.
  const failed = answers.filter(({ errcode }) => errcode !== 0);
  if (!failed.length) return;
  const who = failed.length === requests.length ? '账户' : `${failed.length}个账户`;
  toast({ type: 'warning', content: `${who}未能从柜台同步，所示记录可能不是最新：${failed[0]!.errmsg || '原因未知'}` });
}

export function InstructionTab({ toolbar, onGrid }: { toolbar: Element | null; onGrid(grid: TreeGrid | null): void }) {
  return (
    <ListPanel
      page={page()}
      toolbar={toolbar}
      onGrid={onGrid}
      tools={<RefreshBtn countNum={30} onClick={() => void refresh()} />}
    />
  );
}
