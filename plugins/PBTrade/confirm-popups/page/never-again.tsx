import { Checkbox } from '@ob/ui';
import { useState } from 'react';
import type { PopupConfig } from '../common/popup-config';

/** The user can do without this question from now on. The settings bring it back. */
export function NeverAgain({ popupKey, settingHandler }: Pick<PopupConfig, 'popupKey' | 'settingHandler'>) {
  const [isSilent, setSilent] = useState(() => Boolean(settingHandler.getVal(popupKey)?.noLongerRemind));
  return (
    <Checkbox
      checked={isSilent}
      onChange={(isOn) => {
        setSilent(isOn);
        settingHandler.save(popupKey, 'noLongerRemind', isOn);
      }}
    >
      不再提醒
    </Checkbox>
  );
}
