/*
 * Shows the tasks of one ReceiptTasks kept at module level, which the grid, its switches and the
 * editor share. Questions from the query panel go through tasks.query to call, and the observers
 * redraw when the rows, the loading state or the fault change. Changes take the same way back to
 * the service, but pass through sendOnce.
 */
import { CacheStore, type MenuPageProps, MsgManager, PB_MENU, sendOnce, systemDict, User } from '@ob/renderer';
import { accountNameOf, DONE_SINCE, NOT_SENT, TIMED_OUT, type TradeRow, textOf } from '@ob/trade';
import { Button, confirm, Empty, extendConfig, Popup, StandardIcon, Switch, toast, Veil } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { callReceiptInterface, type ReceiptRequest } from '../common/receipt-service';
import { isOn, lockedTip, namesIn, ReceiptTasks } from '../common/receipt-tasks';
import { VOUCHER_TYPES } from './receipt-fields';
import { editTask } from './task-editor';
import { type VoucherQuery, VoucherQueryPanel } from './voucher-query-panel';
import './receipts.css';

/** A task that is there twice mails twice: after a silence the same change isn't sent again unasked. */
async function call(request: ReceiptRequest): Promise<TradeRow> {
  // The callback also hears an answer that comes after the promise has been given up.
  const ask = (heard?: (told: TradeRow) => void) =>
    callReceiptInterface((...call) => MsgManager.callConnector(...call), request, heard);
  if (request.method !== 'POST') return ask();
  const answered = (told: TradeRow, fault?: Error) => {
    const code = textOf(told['errorCode']);
    // The cause of a fault comes first. Otherwise '0' gives 0 and another code gives 1, while an
    // answer without a code counts as TIMED_OUT, because nobody knows whether the change was made.
    return { errcode: Number(fault?.cause) || (code ? Number(code !== '0') : TIMED_OUT), told, fault };
  };
  const failed = (fault: Error) => answered({}, fault);
  type Answer = ReturnType<typeof answered>;
  // Faults become answers here, so the promise resolves with an errcode in either case.
  const send = (heard: (answer: Answer) => void) =>
    ask((told) => heard(answered(told))).then((told) => answered(told), failed);
  // Its cause is what lets ReceiptTasks report the result as unknown instead of failed.
  const unknown = failed(new Error('服务没有应答', { cause: TIMED_OUT }));
  const doneSince = failed(new Error(DONE_SINCE, { cause: NOT_SENT }));
  const { told, fault } = await sendOnce(request.interface_id, request.body ?? {}, send, unknown, doneSince);
  // Thrown again with its cause for ReceiptTasks to read. A refusal by the service has no fault
  // and is returned with its errorCode.
  if (fault) throw fault;
  return told;
}

const tasks = new ReceiptTasks({
  call,
  agrees: (title, message) => confirm({ title, message, confirmText: '是', cancelText: '否' }),
  // An empty reason means success and picks the icon. Nothing waits for the notice to be closed.
  show: (title, message, reason) =>
    void Popup.standardNotice({
      ...{ title, buttons: ['确定'], contentTitle: message, contentBody: reason },
      icon: StandardIcon[reason ? 'error' : 'success'],
      onBtnClick: () => true,
    }),
});

/**
 * With a row its fields are kept beneath the new settings; without one a new task is made,
 * switched off.
 */
const edit = (row?: TradeRow) => editTask((settings) => tasks.save(settings, row), row);

/**
 * An observer of its own, so a switch waiting for its decision redraws without new grid rows. It
 * is disabled meanwhile, and turn ignores a second call for the same task.
 */
const TaskSwitch = observer(function TaskSwitch({ row }: { row: TradeRow }) {
  const isShownOn = tasks.isShownOn(row);
  return (
    <Switch checked={isShownOn} disabled={tasks.isTurning(row)} onChange={(isNowOn) => void tasks.turn(row, isNowOn)}>
      {isShownOn ? '已启用' : '未启用'}
    </Switch>
  );
});

function Operations({ row }: { row: TradeRow }) {
  // Follows the status in the row, not the switch, so editing stays locked until switching off has
  // succeeded.
  const isLocked = isOn(row);
  return (
    <>
      <Button
        kind="link"
        className={isLocked ? 'locked' : ''}
        onClick={() => (isLocked ? toast({ type: 'warning', content: lockedTip }) : edit(row))}
      >
        编辑
      </Button>
      <Button kind="link" className="danger" onClick={() => void tasks.remove(row)}>
        删除
      </Button>
    </>
  );
}

/**
 * Gives undefined for an unknown account, and namesIn then shows the id.
 */
function productName(projectid: string): string | undefined {
  const account = CacheStore.asset(projectid);
  return account && accountNameOf(account);
}

const columns = [
  { title: 'status', label: '状态', width: 110 },
  { title: 'receiptno', label: '任务编号', width: 90 },
  { title: 'projectids_s', label: '产品账户', width: 320 },
  { title: 'types', label: '凭证类型', width: 200 },
  { title: 'emails', label: '接收邮箱', width: 300 },
  { title: 'operation', label: '操作', width: 130 },
];
const Grid = extendConfig()({
  // The keys added here match the column titles. An empty voucher_type joins to '' and so reads as
  // all types.
  dataForRow: (row) => ({
    ...row,
    projectids_s: namesIn(row['projectids'], productName),
    types: namesIn(row['voucher_type'], (type) => systemDict.nameOf(VOUCHER_TYPES, type)) || '全部凭证类型',
    status: <TaskSwitch row={row} />,
    operation: <Operations row={row} />,
  }),
  cssClassForCell: () => 'text-left',
});

const Tasks = observer(function Tasks({ isShown }: { isShown: boolean }) {
  const hasAuth = User.hasMenu(PB_MENU.RECEIPT_SENDING_SETTING_WEB);
  const panel = useRef<VoucherQuery>(null);
  const { keyed: data, isLoading, fault } = tasks;
  // Clearing also outdates a query still under way, so its late answer can't fill the list again.
  useEffect(() => () => tasks.clear(), []);
  // others change them, too
  useEffect(() => {
    // Runs each time the page comes into view. Without the menu right there is no panel, and
    // nothing is asked.
    if (isShown) panel.current?.query();
  }, [isShown]);
  // Stands below the hooks, since React needs the same ones at each render.
  if (!hasAuth) return <Empty title="非授权用户，无权限查看" />;
  return (
    <section className="receipt-tasks">
      <VoucherQueryPanel ref={panel} onQuery={(question) => void tasks.query(question)} onAdd={() => edit()} />
      <Veil loading={isLoading} stale={fault && `任务流查询失败：${fault}`}>
        {data.length > 0 && (
          <Grid name="ReceiptAutoSendTasks" headers={columns} data={data} flatten {...{ keySupport: true }} />
        )}
        {!data.length && !isLoading && !fault && (
          <Empty title="暂无已启用任务，点击新增可设置本机构的回单自动发送任务流">
            <Button onClick={() => edit()}>新增</Button>
          </Empty>
        )}
      </Veil>
    </section>
  );
});

/** Task flows that mail the receipts of products by themselves. */
export default function ReceiptAutoSendTasks({ isShown }: MenuPageProps) {
  const [user, setUser] = useState(User.PB_USERINFO.uid);
  useEffect(() => {
    const listening = MsgManager.on(MsgManager.event.loginFinish, () => setUser(User.PB_USERINFO.uid));
    return () => listening.dispose();
  }, []);
  // Another uid mounts Tasks anew, which clears the rows of the former user; the same user logging
  // in again keeps them.
  return <Tasks key={String(user)} isShown={isShown} />;
}
