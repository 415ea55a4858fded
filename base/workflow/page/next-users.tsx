/*
 * Draws a person as one line, and a workflow's worklist as radios of which the one matching `next`
 * is checked. While `next` is undefined no radio is checked and the first person carries the mark
 * 默认. A choice saves a copy of the whole workflow with only `next` replaced; nothing is kept here,
 * so the check moves when the workflow comes in anew.
 */
import { observer } from 'mobx-react-lite';
import { useId } from 'react';
import { type WorkflowUser, workflowUserStatusText } from '../../core/common/trade/workflow';
import { Radio } from '../../ui/page/kit/checks';
import { classes } from '../../ui/page/kit/classes';
import type { ChosenWorkflow } from '../common/workflow-data';
import { WorkflowStore } from './store';

/** A person as every list shows one. */
export function UserLine({ user, children }: { user: WorkflowUser; children?: React.ReactNode }) {
  // The status must have an entry in the table: taking the parts out of undefined would throw and
  // break the whole list.
  const { text, className } = workflowUserStatusText[user.status];
  return (
    <span className="workflow-user" title={user.username}>
      <b>{user.username}</b>
      <span>{user.userid}</span>
      {children}
      <em className={className}>{text}</em>
    </span>
  );
}

/** Those who may get a workflow's instructions next. Who is chosen gets them from now on. */
export const NextUsers = observer(({ workflow, disabled }: { workflow: ChosenWorkflow; disabled?: boolean }) => {
  const { worklist, next, flowname, projectid } = workflow;
  const name = useId();
  return (
    <div className="workflow-users" role="radiogroup" aria-label={`${projectid} ${flowname}`}>
      {worklist.map((user, index) => (
        <Radio
          key={user.userid}
          name={name}
          value={user.userid}
          checked={user.userid === next}
          disabled={disabled}
          className={classes(user.userid === next && 'chosen')}
          onChange={(userid) => WorkflowStore.saveConfig({ ...workflow, next: userid })}
        >
          <UserLine user={user}>{next === undefined && index === 0 && <i>默认</i>}</UserLine>
        </Radio>
      ))}
    </div>
  );
});
