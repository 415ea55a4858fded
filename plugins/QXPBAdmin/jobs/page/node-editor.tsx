/*
 * A form for one node with a list of services to tick and count, placed in a popup that saves
 * through the send method on its ref. On opening it loads the services on offer and, for a change,
 * those already running, and nothing can be saved before both are there. Send checks the form,
 * compares the node with what was opened, then writes fields and services in one request. It
 * returns true only when that was not refused, and otherwise false, in some cases with the reason
 * shown below the list.
 */
import { ADMIN_PAGE_LBM as F, type TradeRow, textOf } from '@ob/trade';
import { Checkbox, IntegerInput, Loader, ShowMessageBox } from '@ob/ui';
import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { formatLbminCtrlStyles } from '../../forms/common/ctrl-styles';
import type { FormBox } from '../../forms/common/form-box';
import { fieldOf } from '../../forms/common/written-field';
import type { SendingContent } from '../../forms/page/action-popup';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { type Asked, askRows, change } from '../../page/requests';
import { type Candidate, candidatesOf, fundStates, groupTypes, isSameNode, nodeParams } from '../common/service-groups';

export interface NodeEditorProps {
  initial: TradeRow;
  isModify: boolean;
  /** The node as the firm has it now. */
  read(): Promise<Asked>;
  ref?: Ref<SendingContent>;
}

/** A node, and the services that run on it. */
export function NodeEditor({ initial, isModify, read, ref }: NodeEditorProps) {
  const box = useRef<FormBox>(null);
  // Undefined until both service queries succeed. Send refuses while it is undefined or empty.
  const [candidates, setCandidates] = useState<readonly Candidate[]>();
  const [fault, setFault] = useState('');
  // The running services as they were on opening, kept for the comparison before saving.
  const began = useRef<readonly TradeRow[]>([]);
  const [fields] = useState(() => {
    // The two numbers identify the node, so they can be typed for a new one and are read-only for
    // an existing one.
    const fixed = isModify ? { ctrlstyle: 'readonly=true' } : {};
    const number = { ctrltype: '2', paramtype: 'I', allownull: '0', datalen: 6, ...fixed };
    const all = [
      fieldOf('bpnodeid', 'BP节点号', number),
      fieldOf('servergroup', '服务组号', number),
      fieldOf('grouptype', '组类型', { dictitem: groupTypes, allownull: '0' }),
      fieldOf('status', '状态', { dictitem: fundStates, allownull: '0' }),
      fieldOf('remark', '备注', { datalen: 255 }),
    ];
    for (const field of all) formatLbminCtrlStyles(field, false);
    return all;
  });
  useEffect(() => {
    const { bpnodeid, servergroup } = initial;
    const none = { bpnodeid: 0, servergroup: 0 };
    const own = isModify ? { bpnodeid, servergroup } : none;
    // The first answer gives the services on offer, the second those running on this node. For a
    // new node both requests carry the same zeros, and an empty list is passed as running.
    void Promise.all([none, own].map((params) => askRows(F.SRV_GROUP_NODE_ENABLED_QUERY, params))).then(
      ([all, running]) => {
        const missing = all!.fault || running!.fault;
        // saved without what runs on it, the node would lose its services
        if (missing) return setFault(`服务列表加载失败，暂不能保存：${missing}`);
        began.current = running!.rows;
        setCandidates(candidatesOf(all!.rows, isModify ? running!.rows : []));
      },
    );
  }, [initial, isModify]);
  /** It is saved whole: what a colleague has set since would be set back. */
  async function changedMeanwhile(): Promise<string> {
    const { bpnodeid, servergroup } = initial;
    const [node, running] = await Promise.all([
      read(),
      askRows(F.SRV_GROUP_NODE_ENABLED_QUERY, { bpnodeid, servergroup }),
    ]);
    // A node that is no longer returned is compared as an empty row. If either request failed, its
    // fault is reported in place of the result of the comparison.
    const isSame = isSameNode([initial, began.current], [node.rows[0] ?? {}, running.rows]);
    return node.fault || running.fault || (isSame ? '' : '该节点在打开之后已被修改，请取消后重新打开');
  }
  // Without a dependency list the handle is renewed on every render, so send sees the current
  // ticks and counts.
  useImperativeHandle(ref, () => ({
    async send(add) {
      const chosen = candidates?.filter(({ isChosen }) => isChosen) ?? [];
      if (!box.current?.formVerify() || !candidates?.length) return false;
      // An existing node may be left without services, a new one may not.
      if (!chosen.length && !isModify) {
        ShowMessageBox('提示', '至少选择一行数据');
        return false;
      }
      // as it was checked: what is typed from now on wasn't
      const given = box.current.getFormParams();
      const stale = isModify ? await changedMeanwhile() : '';
      if (stale) {
        setFault(`未保存：${stale}`);
        return false;
      }
      // The form's values win over the initial ones, which supply what the form has no field for,
      // such as the action.
      const params = nodeParams({ ...initial, ...given }, chosen);
      const { refusal } = await change(F.SRV_GROUP_NODE_CRUD, params, isModify ? undefined : add);
      // An empty refusal also clears the message of an earlier attempt.
      setFault(refusal);
      return !refusal;
    },
  }));
  const set = (servertype: string, part: Partial<Candidate>) =>
    setCandidates(candidates?.map((one) => (one.servertype === servertype ? { ...one, ...part } : one)));
  return (
    <>
      <ConfigableFormBox ref={box} className="popup-box col-3" lbmin={fields} initFormData={initial} />
      {candidates && (
        <ul className="node-services" aria-label="服务">
          {candidates.map(({ servertype, servername, count, isChosen }) => (
            <li key={servertype}>
              <Checkbox checked={isChosen} onChange={(next) => set(servertype, { isChosen: next })}>
                {servertype} - {servername}
              </Checkbox>
              <IntegerInput
                aria-label={`${servername}数量`}
                value={count}
                disabled={!isChosen}
                onChange={(next) => set(servertype, { count: textOf(next) })}
              />
            </li>
          ))}
        </ul>
      )}
      {!candidates && !fault && <Loader tip="加载中..." />}
      <p className="form-box-fault" role="alert">
        {fault}
      </p>
    </>
  );
}
