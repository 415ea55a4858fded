/*
 * Lists the tasks that load securities and lets the user search, add, change, delete, and stop or
 * start them all. One SecuInitTasks at module level holds the rows, the filters and the search
 * parameters. Adding, changing and deleting share act, which opens a popup, sends the request from
 * there and then queries again; switchAll asks for a confirmation instead. Nothing here edits rows
 * in place, so a change becomes visible only through the query that follows it.
 */
import type { MenuPageProps } from '@ob/renderer';
import { ADMIN_PAGE_LBM, type GridColumn, type TradeRow, textOf } from '@ob/trade';
import { Button, CheckBox, confirm, ShowMessageBox, toast } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { type LbminField, plainAction } from '../../forms/common/definitions';
import { refusalOf } from '../../forms/common/universal-query';
import { type AskedAction, askForAction } from '../../forms/page/action-popup';
import { PagedGrid, type PagedGridHandle } from '../../forms/page/paged-grid';
import { callAction } from '../../page/admin-host';
import { timeOfDay } from '../common/day-end';
import { SecuInitTasks, taskLegend, taskLook } from '../common/secu-init-tasks';
import { dayEndHost } from './host';
import { ofDictionary } from './work-grid';
import './day-end.css';

const tasks = new SecuInitTasks(dayEndHost);

const columns: readonly GridColumn[] = [
  { title: 'taskid', label: '任务编号', dataType: 'number', width: 80 },
  { title: 'taskname', label: '任务名称', width: 200 },
  { title: 'market', label: '交易市场', width: 90 },
  { title: 'pathid', label: '接口种类标识', width: 110 },
  { title: 'begintime', label: '开始时间', width: 100 },
  { title: 'endtime', label: '截止时间', width: 100 },
  { title: 'pass_flag', label: '当日状态', width: 120 },
  { title: 'stopflag', label: '是否终止', width: 90 },
  { title: 'remark', label: '备注', width: 260 },
];

/**
 * Serves the search only; the fields for adding and changing a task don't include it.
 */
const market: LbminField = { paramname: 'market', caption: '交易市场', ctrltype: '3', dictitem: '900005' };
/**
 * Optional as it stands, for the search. In taskFields the spread of required makes it mandatory.
 */
const named: LbminField = { paramname: 'taskname', caption: '任务名称', datalen: 40 };
const required = { allownull: '0' };
const time = { datalen: 6, ...required, placeholder: 'HHMMSS' };
const kind = `!${ADMIN_PAGE_LBM.SECU_INIT_PATHID_QUERY}|pathid|pathid_s`;
const taskFields: readonly LbminField[] = [
  { ...named, ...required },
  { paramname: 'pathid', caption: '业务类别', ctrltype: '3', dictitem: kind, ...required },
  { paramname: 'begintime', caption: '开始时间', ...time },
  { paramname: 'endtime', caption: '截止时间', ...time },
  { paramname: 'remark', caption: '备注', datalen: 100 },
];
/**
 * Offered when a task is changed, not when one is added.
 */
const validity: LbminField = {
  ...{ paramname: 'status_ext', caption: '是否有效', ctrltype: '4', dictitem: '1|有效;0|无效' },
  ...required,
};

/**
 * A time held as a number loses its leading zero: 93000 becomes '093000', which fits the HHMMSS
 * fields of the form. Blank text would become '000000'.
 */
const sixDigits = (time: unknown) => textOf(time).padStart(6, '0');

/**
 * The look is no column; it rides along on the drawn row so that cssClassForRow can read it. The
 * text of pass_flag is taken from the legend entry with the same look, so the row's colour and its
 * words agree.
 */
const viewOf = (row: TradeRow): TradeRow => ({
  ...{ ...row, market: ofDictionary('900005', row['market']), stopflag: ofDictionary('14000', row['stopflag']) },
  ...{ begintime: timeOfDay(row['begintime']), endtime: timeOfDay(row['endtime']) },
  look: `task-${taskLook(row)}`,
  pass_flag: taskLegend.find(({ look }) => look === taskLook(row))?.text,
});

/** What loads securities by itself, and how that went today. */
const SecuInitManage = observer(function SecuInitManage({ isShown }: MenuPageProps) {
  const grid = useRef<PagedGridHandle>(null);
  // Queries each time the page comes into view, whether or not there are rows already.
  useEffect(() => {
    if (isShown) void tasks.query();
  }, [isShown]);
  const { shown, isLoading, isShowOutliers, isShowInvalid, isAllTaskStoped, stale } = tasks;

  // Takes one change from the popup to the fresh list. Adding needs no row, while changing and
  // deleting end here quietly when no row has the focus. Deleting passes no fields, so its popup
  // has nothing to fill in.
  async function act(name: string, action: 'A' | 'U' | 'D', fields: readonly LbminField[]): Promise<void> {
    const focus = action === 'A' ? undefined : grid.current?.getFocusRow(true)?.row;
    if (action !== 'A' && !focus) return;
    // A padded copy for the form. The focused row itself stays as it was, because changeOf is
    // given that one.
    const row: TradeRow | undefined = focus && {
      ...focus,
      begintime: sixDigits(focus['begintime']),
      endtime: sixDigits(focus['endtime']),
    };
    // The taskid goes along as a parameter and not as a field, so the user can't edit it. For a
    // new task it is left out.
    const asked = {
      ...{ action: plainAction(name, action === 'U' ? '4' : '3'), fields, row, subject: textOf(row?.['taskname']) },
      params: { action, ...(row && { taskid: row['taskid'] }) },
    };
    // Called by the popup when its user submits. Before a change is sent, changeOf is asked about
    // the focused row; any text it returns is handed back as an answer with errcode -1, and the
    // server call is skipped. Adding and deleting go straight to the call, and only adding passes
    // the popup's second argument on.
    const send: AskedAction['send'] = async (params, add) => {
      // The assertion holds because a change without a focused row has already returned above.
      const other = action === 'U' ? await tasks.changeOf(focus!) : '';
      return other
        ? { errcode: -1, errmsg: other, data: [] }
        : callAction(ADMIN_PAGE_LBM.SECU_INIT_TASK_CHANGE, params, action === 'A' ? add : undefined);
    };
    // Without a result from the popup there is neither a success message nor a query.
    if (!(await askForAction({ ...asked, send }))) return;
    toast({ type: 'success', content: `${name}成功` });
    await tasks.query();
  }

  async function search(): Promise<void> {
    // The popup serves only to collect the search parameters, so this answers with success at once
    // and calls no server. The real query follows after the popup.
    const send = async () => ({ errcode: 0, errmsg: '', data: [] });
    const given = { action: plainAction('查询', '1'), fields: [market, named], row: undefined, subject: '' };
    const params = await askForAction({ ...given, params: tasks.params, send });
    // A popup that gives nothing back leaves the list and the earlier parameters as they are.
    if (params) await tasks.query(params);
  }

  async function switchAll(): Promise<void> {
    const name = `${isAllTaskStoped ? '启动' : '终止'}全部任务`;
    if (!(await confirm({ title: name, message: `确定${name}？` }))) return;
    // The flag is the state wanted, not the present one: '0' starts the tasks and '1' stops them.
    const params = { stopflag: isAllTaskStoped ? '0' : '1' };
    const refusal = refusalOf(await callAction(ADMIN_PAGE_LBM.SECU_INIT_TASK_SWITCH, params));
    if (refusal) ShowMessageBox('提示', refusal);
    else toast({ type: 'success', content: `${name}成功` });
    // Runs after a refusal as well, so the list and the wording of the button follow what the
    // server holds.
    await tasks.query();
  }
  // A double click on a row does the same as the 修改 button, with the same fields. While a query is
  // loading, the action buttons are locked but the two filters still work.
  return (
    <div className="universal-page secu-tasks">
      <PagedGrid
        ref={grid}
        {...{ keyId: 'secuInitManage', headers: columns, data: shown, isLoading, stale }}
        gridConfig={{
          dataForRow: viewOf,
          cssClassForRow: ({ row }) => textOf(row['look']),
        }}
        gridProps={{ onDblClick: () => void act('修改', 'U', [...taskFields, validity]) }}
      />
      <div className="task-filters">
        <CheckBox checked={isShowOutliers} onChange={(isOn) => tasks.show('isShowOutliers', isOn)}>
          显示异常
        </CheckBox>
        <CheckBox checked={isShowInvalid} onChange={(isOn) => tasks.show('isShowInvalid', isOn)}>
          显示无效
        </CheckBox>
        <ul className="task-legend">
          {taskLegend.map(({ look, text }) => (
            <li key={look} className={`task-${look}`}>
              {text}
            </li>
          ))}
        </ul>
      </div>
      <div className="universal-actions">
        <Button kind="main" disabled={isLoading} onClick={() => void search()}>
          查询
        </Button>
        <Button className="bg-green" disabled={isLoading} onClick={() => void act('增加', 'A', taskFields)}>
          增加
        </Button>
        <Button
          className="bg-blue"
          disabled={isLoading}
          onClick={() => void act('修改', 'U', [...taskFields, validity])}
        >
          修改
        </Button>
        <Button className="bg-red" disabled={isLoading} onClick={() => void act('删除', 'D', [])}>
          删除
        </Button>
        <Button className="bg-red" disabled={isLoading} onClick={() => void switchAll()}>
          {isAllTaskStoped ? '启动' : '终止'}全部任务
        </Button>
        <span className="room" />
        <Button disabled={isLoading} onClick={() => void tasks.query()}>
          刷新
        </Button>
      </div>
    </div>
  );
});
export default SecuInitManage;
