import { Checkbox } from '@ob/ui';
import { type ReactNode, type Ref, useImperativeHandle, useState } from 'react';
import { Config } from './config';

/** Before an instruction is taken over into the form for repos. The popup around it calls `done` when it was confirmed. */
export function CopyRepurchaseDataTip({ tipContent, ref }: { tipContent: ReactNode; ref?: Ref<{ done(): void }> }) {
  const [isUnwanted, setUnwanted] = useState(false);
  const { popupKey, settingHandler } = Config.pageConf.copyRepurchaseData;
  useImperativeHandle(ref, () => ({ done: () => settingHandler.save(popupKey, 'noLongerRemind', isUnwanted) }));
  return (
    <>
      <p>{tipContent}</p>
      <Checkbox checked={isUnwanted} onChange={setUnwanted}>
        不再提醒
      </Checkbox>
    </>
  );
}
