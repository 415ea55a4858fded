/*
 * Adds and removes users at the first or last node of several workflows in one go. The popup's
 * save button calls submit on the form, which reads the workflows anew, works out the requests and
 * only then sends them one after another. Those that can't be changed are collected before that
 * and put to the user, so nothing has been sent if he declines. The promise settles when the popup
 * closes and tells the caller whether at least one change went through.
 */
import { type TradeRow, textOf } from '@ob/trade';
import { confirm, FormRow, Loader, Popup, RadioGroup, TreeField } from '@ob/ui';
import { type Ref, useEffect, useImperativeHandle, useState } from 'react';
import { PackUpTable } from '../../forms/page/pack-up-table';
import { dictionaries } from '../../page/admin-host';
import { changeNode, checkBranchFirstNodeConflict } from '../common/workflow-checks';
import { getNodeRole, workflowFormToRequest, workflowRowToForm } from '../common/workflow-form';
import {
  allowsExemption,
  bsflagOptions,
  getPostUserLists,
  latestWorkflows,
  marketOptions,
  type PostUsers,
  setUpWorkflow,
} from './workflow-desk';
import './workflows.css';

// Users who come into a node of several ways at once, or leave it.

interface Handle {
  submit(): Promise<boolean>;
}

/** Answers whether the firm has anything else now. */
export function openNodeChange(rows: readonly TradeRow[]): Promise<boolean> {
  return new Promise((resolve) => {
    let isDone = false;
    let isSaving = false;
    Popup.show<Handle>({
      title: '产品流程设置',
      className: 'Standard workflow-popup',
      style: { width: 700 },
      buttons: ['保存', '取消'],
      content: <NodeChangeForm rows={rows} />,
      async onBtnClick(press, form) {
        if (press === 1) return true;
        if (!('submit' in form)) return false;
        // True from the press until submit settles; finally clears it also when submit throws, or
        // the popup would go on being told that a save is running.
        isSaving = true;
        const isClosed = await form.submit().finally(() => {
          isSaving = false;
        });
        isDone ||= isClosed;
        return isClosed;
      },
      popupClosing: () => isSaving,
      // The answer is given on closing and not on saving, so cancelling settles the promise too,
      // with false if nothing was changed.
      popupWillClose: () => resolve(isDone),
    });
  });
}

/**
 * as const keeps the values at the literals 'first' and 'last', the two that changeNode tells
 * apart.
 */
const nodes = [
  { value: 'first', label: '首节点' },
  { value: 'last', label: '末节点' },
] as const;

const accountColumns = [
  { title: 'orgname', label: '所属机构', width: 180 },
  { title: 'fundname', label: '产品', width: 200 },
  { title: 'projectname', label: '资产单元', width: 180 },
  { title: 'exfundacct', label: '外部资金账号', width: 180 },
  { title: 'custid', label: '客户号', width: 100 },
];

/** Each with its code and what that is called. */
function accountOf({ orgid, fundid, projectid, exfundacct, custid }: TradeRow): TradeRow {
  // An empty code gives '' and not a lone dash.
  const named = (table: string, code: unknown) =>
    textOf(code) ? `${textOf(code)}-${dictionaries.getDictSubItemName(table, code)}` : '';
  const account = dictionaries
    .getDict('@fundacct')
    .find(({ raw }) => textOf(raw?.['exfundacct']) === textOf(exfundacct));
  return {
    ...{ orgname: named('@org', orgid), fundname: named('@fund', fundid), projectname: named('@asset', projectid) },
    ...{ exfundacct: textOf(exfundacct) && `${textOf(exfundacct)}-${account?.subitemname ?? ''}`, custid },
  };
}

/** The account's ways as they will be after those that are changed before. */
const withPlanned = (workflow: readonly TradeRow[], planned: readonly { request: TradeRow }[]): TradeRow[] =>
  workflow.map((row) => {
    // The sno is compared as well as the project, since several branches share one projectid. If
    // two of them both get user 7 as first, the second is checked against the first one's new
    // firstnode, not the one the firm still holds.
    const next = planned.find(({ request }) =>
      ['projectid', 'sno'].every((name) => textOf(request[name]) === textOf(row[name])),
    );
    return next ? { ...row, firstnode: next.request['director'] || next.request['instructor'] } : row;
  });

function NodeChangeForm({ rows, ref }: { rows: readonly TradeRow[]; ref?: Ref<Handle> }) {
  const [users, setUsers] = useState<PostUsers>();
  const [node, setNode] = useState<'first' | 'last'>('last');
  const [added, setAdded] = useState<readonly string[]>([]);
  const [removed, setRemoved] = useState<readonly string[]>([]);
  const [fault, setFault] = useState('');
  const orgid = textOf(rows[0]?.['orgid']);
  // The first row speaks for all: the rows must share orgid and flowtype, as validSelectedList
  // asks for 'update', or the users offered would be wrong for some.
  const flowtype = textOf(rows[0]?.['flowtype']).trim();
  useEffect(() => {
    // After a failure users stays undefined, so the message replaces the loader and submit refuses
    // to go on.
    getPostUserLists(orgid).then(setUsers, (error: Error) => setFault(`用户加载失败，暂不能修改：${error.message}`));
  }, [orgid]);
  // A way of two nodes is assumed, so index 1 is the last one however many stand in the middle.
  // For type '5' that gives the trader's post, '3'.
  const post = getNodeRole(node === 'first' ? 0 : 1, 2, flowtype) ?? '';

  /** Users are those of one node. */
  function choose(next: typeof node): void {
    setNode(next);
    setAdded([]);
    setRemoved([]);
  }

  // Without a dependency list the handle is made anew on each render, so submit sees the current
  // node and picks. It has to stand above the early return below, as hooks must run in the same
  // order every time.
  useImperativeHandle(ref, () => ({
    async submit() {
      if (!users) return false;
      if (!added.length && !removed.length) {
        setFault('请选择要新增或删除的用户');
        return false;
      }
      const choices = { markets: marketOptions(), bsflags: bsflagOptions() };
      const planned: { row: TradeRow; request: TradeRow }[] = [];
      const unfit: string[] = [];
      setFault('');
      const known = await latestWorkflows(rows).catch((error: Error) => error);
      if (known instanceof Error) {
        setFault(`工作流查询失败，未修改：${known.message}`);
        return false;
      }
      for (const { listed, row, workflow, middle } of known) {
        // No row means that projectid, sno and flowtype no longer match together; the others are
        // still worked on.
        if (!row) {
          unfit.push(`${textOf(listed['projectname_dict'])}：该工作流已被删除或改为其他类型`);
          continue;
        }
        const isDefault = Number(row['sno']) === 0;
        const about = { ...choices, row, isAdd: false, isDefault };
        const form = workflowRowToForm({ ...about, middle });
        const changed = changeNode(form, { node, added, removed });
        const fault =
          'fault' in changed
            ? changed.fault
            : checkBranchFirstNodeConflict({ ...about, form: changed, workflow: withPlanned(workflow, planned) });
        // The first test repeats what fault already tells, but it narrows changed to a form for
        // the branch below.
        if ('fault' in changed || fault) unfit.push(`${textOf(listed['projectname_dict'])}：${fault}`);
        else {
          // The flowtype of the first row fits here, as latestWorkflows only finds a row whose
          // type is still the one listed.
          const request = workflowFormToRequest({ ...about, form: changed, isCanExemption: allowsExemption(flowtype) });
          planned.push({ row: listed, request });
        }
      }
      const message = `以下${unfit.length}个产品工作流修改存在用户冲突，是否确认继续？${unfit.slice(0, 5).join('；')}`;
      // With three workflows and one unfit, the user is asked and two are saved if he agrees. With
      // nothing planned there is no question, just the first reason in the form.
      if (unfit.length && !(planned.length && (await confirm({ message })))) {
        if (!planned.length) setFault(unfit[0]!);
        return false;
      }
      const refused: string[] = [];
      // They go one at a time, and a refusal doesn't stop the rest or undo those before it.
      for (const { row, request } of planned) {
        const reason = await setUpWorkflow(request);
        if (reason) refused.push(`${textOf(row['projectname_dict'])}：${reason}`);
      }
      if (!refused.length) return true;
      await confirm({
        message: `已修改${planned.length - refused.length}个，未确认修改${refused.length}个：${refused.join('；')}`,
        cancelText: '',
      });
      // One refused of three still closes the popup and counts as a change; when all are refused
      // it stays open with the picks kept.
      return refused.length < planned.length;
    },
  }));

  if (!users) return fault ? <p className="form-box-fault">{fault}</p> : <Loader tip="加载中..." />;
  const options = users[post] ?? [];
  return (
    <section className="workflow-editor">
      <p className="about">
        已选{rows.length}个工作流。所选节点的用户一并修改，其他节点不变。
        <PackUpTable headers={accountColumns} dataList={rows} viewOf={accountOf} />
      </p>
      <div className="fields">
        <FormRow label="节点" group>
          <RadioGroup label="节点" options={nodes} value={node} onChange={choose} />
        </FormRow>
        <span />
        <FormRow label="新增用户">
          <TreeField several options={options} value={added} placeholder="请选择用户" onChange={setAdded} />
        </FormRow>
        <FormRow label="删除用户">
          <TreeField several options={options} value={removed} placeholder="请选择用户" onChange={setRemoved} />
        </FormRow>
      </div>
      <p className="form-box-fault" role="alert">
        {fault}
      </p>
    </section>
  );
}
