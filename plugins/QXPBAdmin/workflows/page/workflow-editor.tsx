/*
 * Shows a popup in which one workflow of an account is changed or a new one is added, and saves
 * it. openWorkflowEditor opens the popup and keeps a promise that settles when it closes, while
 * WorkflowSetupPopup loads the data, holds the form and does the saving. The two meet in
 * EditorHandle: the save button calls onSubmit, and its answer decides whether the popup closes.
 * The form lives in one state value next to the copy it began as, and each field hands its changes
 * to one function there. Node draws one step of the workflow and keeps no state of its own.
 */
import { additionsOfForm } from '@ob/renderer';
import { type TradeRow, textOf } from '@ob/trade';
import { Checkbox, FormRow, Loader, Popup, RadioGroup, Select, TextField, TreeField } from '@ob/ui';
import { type Ref, useCallback, useEffect, useImperativeHandle, useState } from 'react';
import type { SelectOption } from '../../forms/common/definitions';
import { saveFault } from '../common/workflow-checks';
import {
  buildWorkflowNodes,
  isDefaultWorkflow,
  OperateType,
  templateOf,
  type WorkflowForm,
  type WorkflowNode,
  workflowFormToRequest,
  workflowRowToForm,
} from '../common/workflow-form';
import {
  allowsExemption,
  bsflagOptions,
  getPostUserLists,
  marketOptions,
  offlineOptions,
  type PostUsers,
  queryMiddle,
  queryTemplates,
  queryWorkflows,
  setUpWorkflow,
} from './workflow-desk';
import './workflows.css';

interface EditorHandle {
  /** Whether the popup may close. */
  onSubmit(): Promise<boolean>;
}

/** Lets the user change a way, or give an account one. Answers whether the firm has it. */
export function openWorkflowEditor(row: TradeRow, isAdd: boolean): Promise<boolean> {
  return new Promise((resolve) => {
    // Stays false on cancel, on a refused save and when onSubmit rejects, so the caller gets true
    // only after a save that went through.
    let isSaved = false;
    let isSaving = false;
    Popup.show<EditorHandle>({
      title: isAdd ? '新增工作流设置' : '产品流程设置',
      className: 'Standard workflow-popup',
      style: { width: 700 },
      buttons: ['保存', '取消'],
      content: <WorkflowSetupPopup row={row} isAdd={isAdd} />,
      async onBtnClick(press, editor) {
        if (press === 1) return true;
        // Without a handle there is nothing to save with, so the press is answered with false.
        if (!('onSubmit' in editor)) return false;
        isSaving = true;
        // The flag is reset in finally, so a save that rejects doesn't leave popupClosing
        // reporting a running save for good.
        isSaved = await editor.onSubmit().finally(() => {
          isSaving = false;
        });
        return isSaved;
      },
      popupClosing: () => isSaving,
      // The only place where the promise is resolved: callers wait until the popup goes, not until
      // the save is answered.
      popupWillClose: () => resolve(isSaved),
    });
  });
}

/**
 * Set in one go after all queries have answered, so an undefined value means that nothing may be
 * edited or saved yet.
 */
interface Known {
  readonly templates: readonly SelectOption[];
  readonly users: PostUsers;
  /** As the firm had it: in a list it may be older. */
  readonly current: TradeRow;
  /**
   * The form as it was loaded. Edits replace form only, so this stays the base that saveFault gets
   * to compare with.
   */
  readonly begun: WorkflowForm;
  readonly form: WorkflowForm;
}

const modes = [
  { value: OperateType.auto, label: '自动分发' },
  { value: OperateType.manul, label: '手动分发' },
  { value: OperateType.disperse, label: '分散分发' },
];
/**
 * Role codes of the nodes in words. The same codes are the keys under which the users of a node
 * are looked up.
 */
const roles: Readonly<Record<string, string>> = { '1': '投顾', '2': '投资经理', '3': '交易员', '4': '审批员' };

function WorkflowSetupPopup({ row, isAdd, ref }: { row: TradeRow; isAdd: boolean; ref?: Ref<EditorHandle> }) {
  // Made once for each mounted popup. read depends on this object, so a new one on each render
  // would make a new read and load everything again.
  const [choices] = useState(() => ({ markets: marketOptions(), bsflags: bsflagOptions() }));
  // The function is passed, not called: React runs it once, and every try to save from this popup
  // hands on the same result.
  const [add] = useState(additionsOfForm);
  const [known, setKnown] = useState<Known>();
  const [fault, setFault] = useState('');
  const isDefault = isDefaultWorkflow(row, isAdd);

  /** All ways of the account, and this one in its form: it may have been changed since it was listed. */
  const read = useCallback(async () => {
    // The query names only the account, so the answer holds its other workflows too. A new
    // workflow has no middle nodes yet, and an empty list stands in for that query.
    const [workflow, middle] = await Promise.all([
      queryWorkflows({ projectid: textOf(row['projectid']) }),
      isAdd ? [] : queryMiddle(row),
    ]);
    // Compared as numbers, so that '3' and 3 are the same workflow. If the firm no longer lists
    // it, the row that was passed in is used.
    const current = workflow.find(({ sno }) => Number(sno) === Number(row['sno'])) ?? row;
    const form = workflowRowToForm({ ...choices, row: isAdd ? row : current, isAdd, isDefault, middle });
    return { workflow, current, form };
  }, [choices, row, isAdd, isDefault]);

  useEffect(() => {
    // Set by the cleanup when the popup goes or its row changes, so that a late answer can't
    // overwrite newer state.
    let isLeft = false;
    // One failed query fails the whole load. known then stays undefined, and the message is shown
    // in place of the form. At the start begun and form are the same object.
    Promise.all([queryTemplates(), getPostUserLists(textOf(row['orgid'])), read()]).then(
      ([templates, users, { current, form }]) => isLeft || setKnown({ templates, users, current, begun: form, form }),
      (error: Error) => isLeft || setFault(`流程设置加载失败，暂不能修改：${error.message}`),
    );
    return () => {
      isLeft = true;
    };
  }, [row, read]);

  // No dependency list is given, so the handle is made anew after each render and onSubmit sees
  // the latest form. A fixed list without known would save an old one.
  useImperativeHandle(ref, () => ({
    async onSubmit() {
      if (!known) return false;
      const { current, begun, form } = known;
      const about = { ...choices, form, row: current, isAdd, isDefault };
      setFault('');
      // Gets read itself and not an earlier result, so the check can ask for the present state of
      // the account. Any text it returns stops the save and keeps the popup open.
      const refusal = await saveFault(about, begun, read);
      if (refusal) {
        setFault(refusal);
        return false;
      }
      // Taken from the template chosen now, not from the row, as the user may have changed the
      // type since loading.
      const isCanExemption = allowsExemption(templateOf(form.template).flowtype);
      const request = workflowFormToRequest({ ...about, isCanExemption });
      // The additions go along only when the finished request has action 'A'; for other actions
      // undefined is passed.
      const answer = await setUpWorkflow(request, request['action'] === 'A' ? add : undefined);
      // An empty answer means success: it clears the message and makes onSubmit return true. Other
      // text is shown, and the popup stays.
      setFault(answer);
      return !answer;
    },
  }));

  // All hooks stand above this return. One placed below it would run only after loading and break
  // React's fixed order of hooks.
  if (!known) return fault ? <p className="form-box-fault">{fault}</p> : <Loader tip="加载中..." />;
  const { form, templates, users } = known;
  // Builds on known as of this render, so two calls in one event would lose the first. Fields that
  // change together must go in one call, as Node does with firstChoice and users.
  const change = (changes: Partial<WorkflowForm>) => {
    setFault('');
    setKnown({ ...known, form: { ...form, ...changes } });
  };
  // For the template and the way of distribution, as the nodes follow from these two: they are
  // rebuilt from the form with the change already in it.
  const begin = (changes: Partial<WorkflowForm>) => change(buildWorkflowNodes({ ...form, ...changes }));
  // With flowtype '0' the way of distribution can't be chosen, and its radio group is disabled.
  const isAlone = templateOf(form.template).flowtype === '0';
  return (
    <section className="workflow-editor">
      <p className="about">
        {textOf(row['fundname_dict'] ?? row['fundid'])} / {textOf(row['projectname_dict'] ?? row['projectid'])}
        {isDefault ? '：默认工作流，适用于没有分支工作流的全部市场和委托方向' : '：分支工作流'}
      </p>
      <div className="fields">
        <FormRow label="工作流名称">
          <TextField value={form.flowname} onChange={({ target }) => change({ flowname: target.value })} />
        </FormRow>
        <FormRow label="流程类型">
          <Select
            options={templates}
            value={form.template}
            placeholder="请选择流程类型"
            onChange={(template) => begin({ template })}
          />
        </FormRow>
        <FormRow label="分发方式" group>
          <RadioGroup
            label="分发方式"
            options={modes}
            value={form.operatetype}
            disabled={isAlone}
            onChange={(operatetype) => begin({ operatetype })}
          />
        </FormRow>
        {allowsExemption(templateOf(form.template).flowtype) && (
          <FormRow label="撤单免审">
            <Checkbox
              checked={form.exemptiontype === '1'}
              onChange={(isOn) => change({ exemptiontype: isOn ? '1' : '0' })}
            >
              撤单无需审批
            </Checkbox>
          </FormRow>
        )}
        {!isDefault && (
          <>
            <FormRow label="市场">
              <TreeField
                several
                options={choices.markets}
                value={form.markets}
                placeholder="请选择市场"
                onChange={(markets) => change({ markets })}
              />
            </FormRow>
            <FormRow label="委托方向">
              <TreeField
                several
                options={choices.bsflags}
                value={form.bsflags}
                placeholder="请选择委托方向"
                onChange={(bsflags) => change({ bsflags })}
              />
            </FormRow>
          </>
        )}
      </div>
      <ol className="nodes">
        {form.nodes.map((node, at) => (
          <Node
            // biome-ignore lint/suspicious/noArrayIndexKey: a node is its place
            key={at}
            {...{ node, at, users: users[node.role ?? ''] ?? [], isAuto: form.operatetype === OperateType.auto }}
            onChange={(next) => change({ nodes: form.nodes.map((one, place) => (place === at ? next : one)) })}
          />
        ))}
      </ol>
      <p className="form-box-fault" role="alert">
        {fault}
      </p>
    </section>
  );
}

/**
 * Node is fully controlled: onChange gets a whole new node, which the parent puts in the place
 * given by at.
 */
interface NodeProps {
  node: WorkflowNode;
  at: number;
  users: readonly SelectOption[];
  isAuto: boolean;
  onChange(node: WorkflowNode): void;
}

function Node({ node, at, users, isAuto, onChange }: NodeProps) {
  // at counts from 0, the label from 1: at 1 with role '3' gives 第2节点（交易员）. A missing or unlisted
  // role reads 未知.
  const name = `第${at + 1}节点（${roles[node.role ?? ''] ?? '未知'}）`;
  // Only automatic distribution has a first choice and an offline rule, and never on the first
  // node; elsewhere there is one plain list of users.
  const hasHead = isAuto && at > 0;
  // the firm may name him among the others, too: who is replaced isn't one of them for that
  const others = hasHead ? node.users.filter((user) => user !== node.firstChoice) : node.users;
  return (
    <li>
      <b>{name}</b>
      {hasHead && (
        <FormRow label="首选">
          <Select
            aria-label={`${name}首选`}
            options={[{ value: '', label: '未选' }, ...users]}
            value={node.firstChoice}
            onChange={(firstChoice) =>
              onChange({ ...node, firstChoice, users: others.filter((user) => user !== firstChoice) })
            }
          />
        </FormRow>
      )}
      <FormRow label={hasHead ? '备选' : '用户'}>
        <TreeField
          several
          aria-label={`${name}${hasHead ? '备选' : '用户'}`}
          options={users.filter(({ value }) => value !== node.firstChoice)}
          value={others}
          placeholder="请选择用户"
          onChange={(chosen) => onChange({ ...node, users: chosen })}
        />
      </FormRow>
      {hasHead && (
        <FormRow label="离线处理">
          <Select
            aria-label={`${name}离线处理`}
            options={offlineOptions}
            value={node.offline}
            onChange={(offline) => onChange({ ...node, offline })}
          />
        </FormRow>
      )}
    </li>
  );
}
