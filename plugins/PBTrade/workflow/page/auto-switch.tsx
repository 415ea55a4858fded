/*
 * Shows one automatic mode as a labelled switch: `useAutomatic` supplies its state and
 * `setAutomatic` takes each change, so the component keeps no state of its own and follows changes
 * made elsewhere.
 */
import { Switch } from '@ob/ui';
import type { AutoSwitches } from '../../services/common/auto-exec';
import { setAutomatic, useAutomatic } from '../../services/page/auto-switches';

const captions: Readonly<Record<keyof AutoSwitches, string>> = {
  instAutoApprove: '自动审批',
  instAutoExec: '自动执行',
};

/** The user's own instructions go on by themselves. */
export function AutoSwitch({ name }: { name: keyof AutoSwitches }) {
  return (
    <span className="auto-switch" title="仅处理您本人下达、且无需签署协议的指令">
      <Switch checked={useAutomatic(name)} label={captions[name]} onChange={(isOn) => setAutomatic(name, isOn)}>
        {captions[name]}
      </Switch>
    </span>
  );
}
