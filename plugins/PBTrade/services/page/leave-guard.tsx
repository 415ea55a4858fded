/*
 * Decides whether a user may log out or close the terminal, and ends his background work on the
 * way. closeSystemOrLogout counts what is running, asks if there is something to ask, then has
 * StopStrategyAndLogout end it, and asks a second time if something could not be ended. A no to
 * the first question leaves everything running. The two checks for the time after login stand
 * apart from this and only show popups.
 */
import { chaseQueue, host, mainRestart, User } from '@ob/renderer';
import { countSending, LangUtil, numberOf, processLog, systemClock, type TradeRow, textOf } from '@ob/trade';
import { Popup } from '@ob/ui';
import { countWaiting } from '../../confirm-popups/common/send-order';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { endFileOrders, foMonitor, scanControl } from '../../files/page/file-orders';
import { endTaskFiles, taskMonitor, taskScan } from '../../files/page/task-files';
import { hedgeNameOf } from '../../hedges/common/hedge-states';
import { hedgeService, hedgesOfToday } from '../../hedges/page/hedge-service';
import { splitRunner } from '../../options/page/option-desk';
import { orderAdapter } from '../../rules/page/order-rules';
import { runningInstances } from '../../strategies/page/desk';
import { type LeaveQuestion, type Leaving, leaveQuestion } from '../common/leaving';
import { autoAddOrderService } from './auto-chase';
import './leave-guard.css';

// Who logs out or closes the terminal is asked first, and what still runs in the background is ended with him.

const buttons = () => [LangUtil.Lang('Save'), LangUtil.Lang('Abort')];

/**
 * The text is cut after each 。, which stays with its sentence: 甲。乙 becomes the paragraphs 甲。 and
 * 乙. Without rows there is no table.
 */
function QuestionBody({ text, rows }: Pick<LeaveQuestion, 'text' | 'rows'>) {
  // what goes on without him, and then what he is asked
  const lines = text.split(/(?<=。)/).map((line) => <p key={line}>{line}</p>);
  if (!rows.length) return lines;
  return (
    <>
      {lines}
      <table className="leave-work">
        <thead>
          <tr>
            <th>名称</th>
            <th>数量</th>
          </tr>
        </thead>
        <tbody>
          {rows.map(({ name, counts }) => (
            <tr key={name}>
              <td>{name}</td>
              <td>
                {counts.map((count) => (
                  <div key={count}>{count}</div>
                ))}
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </>
  );
}

/** Above everything, whatever else is open. */
async function agrees({ title, ...question }: LeaveQuestion, comesByItself = false): Promise<boolean> {
  const { idx } = await Popup.showAsync({
    ...{ title, buttons: buttons(), force: true, comesByItself, className: 'leave-popup', onBtnClick: () => true },
    content: <QuestionBody {...question} />,
  });
  // Only the first button or the answer 'enter' is a yes; whatever else comes back keeps the user
  // in.
  return idx === 0 || idx === 'enter';
}

/** Asks, ends what runs, and answers whether the user may go. */
export async function closeSystemOrLogout(leaving: Leaving): Promise<boolean> {
  // With nobody logged in there is nothing to ask or to end.
  if (!host.loginInfo.getTradeLoginId()) return true;
  processLog.info('[closeSystemOrLogout][PBTrade] options:', leaving);
  // These two have to be waited for. The other counts are read after them in one go, so they are
  // as fresh as the question that shows them.
  const [chases, strategies] = await Promise.all([chaseQueue.size(), runningInstances()]);
  const question = leaveQuestion(leaving, {
    ...{ hedges: hedgeService.unfinished.length, chases, strategies },
    ...{
      pieces: splitRunner.taskSize,
      rows: countSending(),
      queued: countWaiting(),
      // also what was passed or ordered for others
      unanswered:
        tradeCacheStore.untold.unanswered(systemClock.passed()).length +
        orderAdapter.unsettled.unanswered().length +
        hedgeService.unanswered,
      imports: { ...foMonitor.unfinished, isScanning: scanControl.isRunning },
    },
    tasks: { ...taskMonitor.unfinished, isScanning: taskScan.isRunning },
  });
  // When leaveQuestion has nothing to ask, the work below is still done. On a refusal this returns
  // before anything has been ended or saved.
  if (question && !(await agrees(question))) return false;
  // From here on things are ended for good: a no to the second question keeps the user in the
  // terminal, but nothing here starts the ended work again.
  const left = await StopStrategyAndLogout(leaving);
  // an Enter too many of the first question would leave what is in the market alone
  return !left.length || agrees(stillRunning(leaving, left), true);
}

/** Saves what the user has set, and ends chases and hedges. Says what could not be ended. */
export async function StopStrategyAndLogout(leaving: Leaving): Promise<LeaveQuestion['rows']> {
  const config_list = tradeCacheStore.savedClientSettings();
  // Sent without waiting for the answer, so leaving isn't held up by it. With no settings to save
  // nothing is sent.
  if (config_list.length) tradeRequestService.queryOrSaveClientSetting({ type: 1, config_list });
  const reason = leaving.closeSystem ? '用户关闭系统, 已强制终止' : '用户退出登录, 已强制终止';
  // Stands before the await, so the split runner is told to end before anything else is waited
  // for.
  splitRunner.runnerEnd('用户已退出');
  // All four are started together and none waits for another. If one of them rejects, this method
  // rejects too and no list of leftovers is returned.
  const [chases, hedges, unwritten, untold] = await Promise.all([
    autoAddOrderService.stopAllChases(),
    hedgeService.endAll(reason),
    endFileOrders(),
    endTaskFiles(),
  ]);
  processLog.info(leaving.closeSystem ? '[StopStrategy Close System]' : '[StopStrategy Reload Start]');
  // An empty list means that all was ended, and the caller lets the user go without a second
  // question. Chases and hedges give a row each, while the file and task rows appear only if their
  // result isn't empty or 0.
  return [
    ...chases.map(({ row, reason }) => ({ name: `自动追单 ${nameOf(row)}`, counts: [reason || '原因未知'] })),
    ...hedges.map((uuid) => ({ name: nameOfHedge(uuid), counts: ['未能终止，委托可能仍在市场'] })),
    ...(unwritten ? [{ name: '文件单', counts: [unwritten] }] : []),
    ...(untold ? [{ name: '策略单', counts: [untold] }] : []),
  ];
}

/**
 * Falls back to a general name when the hedge isn't among today's.
 */
function nameOfHedge(uuid: string): string {
  const hedge = hedgesOfToday()[uuid];
  return hedge ? hedgeNameOf(hedge) : '期现单';
}

/**
 * A security that isn't in the cache is named by its code: instruction 12 on an unknown 600000
 * reads '12 600000'.
 */
function nameOf(instr: TradeRow): string {
  return `${textOf(instr['instrsno'])} ${tradeCacheStore.stock(textOf(instr['market']), textOf(instr['stkcode']))?.name ?? textOf(instr['stkcode'])}`;
}

function stillRunning({ closeSystem }: Leaving, rows: LeaveQuestion['rows']): LeaveQuestion {
  return {
    title: closeSystem ? '系统退出' : LangUtil.Lang('LoginOut'),
    text: '以下指令未能确认终止，仍要退出吗？',
    rows,
  };
}

/** What a user should know at once after the login. */
export function checkFixUserFilter(): void {
  if (numberOf(User.VELTA_FIX_USER_FILTER) !== 1) return;
  Popup.show({
    ...{ title: '提示', buttons: ['确认'], force: true, comesByItself: true, onBtnClick: () => true },
    content: '下挂账号流水总数过多，交易菜单仅加载非终态流水，请通过【查询】【交易流水】菜单查看全量流水',
  });
}

export function checkInitFinished(): void {
  // Any status but 1 brings the warning, so a missing one warns as well. The check above works the
  // other way round and stays silent unless it finds a 1.
  if (numberOf(User.VELTA_SYS_INIT_STATUS['stkinitstatus']) === 1) return;
  Popup.show({
    ...{ title: '登录提示', buttons: ['退出登录', '仍然继续'], closable: false, force: true, comesByItself: true },
    content: '系统尚未进行早盘初始化，部分行情、账户数据存在差异，初始化完成后需要进行终端重启进行数据同步。',
    async onBtnClick(press) {
      // Button 1 closes the popup and lets the user go on. Any other answer restarts, and the
      // popup gets whatever mainRestart() resolves to.
      return press === 1 || (await mainRestart());
    },
  });
}

export function guardWayOut(): void {
  host.pluginStore.ownedBy('PBTrade').add(host.wayOut.ending(closeSystemOrLogout));
}
