/*
 * Shows and changes whether the user takes instructions to execute. The state lives in one object
 * per user, which the button asks to refresh when it mounts.
 */
import { host } from '@ob/renderer';
import { Switch, toast } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { tradeRequestService } from '../../data/page/trade-requests';
import { perUser } from '../../data/page/user';
import { ExecSwitch } from '../common/exec-switch';

/** The one of the window. */
export const execSwitch = perUser(
  () =>
    new ExecSwitch({
      requests: tradeRequestService,
      // Saves the state as text under one part of the preferences.
      remember: (text) => host.prefs.savePart('instrApprove', ['ExecutingStr'], text),
    }),
);

/** Whether colleagues find the user ready to carry out instructions. */
export const ExecSwitchButton = observer(function ExecSwitchButton() {
  const own = execSwitch();
  useEffect(() => void own.queryExecInstr(), [own]);
  async function change(): Promise<void> {
    // A returned text means the change was not confirmed; an empty result passes silently.
    const fault = await own.changeExecInstr();
    if (fault) toast({ type: 'error', content: `执行开关未确认更改：${fault}`, duration: 0 });
  }
  // An empty string means that no state is known yet. The switch stays locked until then, so
  // nobody flips it from a guess.
  const isKnown = own.isExecutingStr !== '';
  return (
    <span className="exec-switch" title="关闭后，他人分发指令时会看到您忙碌">
      <Switch
        checked={own.isExecuting}
        disabled={own.isBusy || !isKnown}
        label="接收执行指令"
        onChange={() => void change()}
      >
        {isKnown ? (own.isExecuting ? '执行中' : '暂停执行') : '执行状态未知'}
      </Switch>
    </span>
  );
});
