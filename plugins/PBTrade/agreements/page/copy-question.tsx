import { confirm } from '@ob/ui';
import { Config } from '../../confirm-popups/page/config';
import { NeverAgain } from '../../confirm-popups/page/never-again';

const { popupKey, settingHandler } = Config.pageConf.copyRepurchaseData;

/** Whether an instruction may take the place of what stands in a form. `form`: what that is called. */
export async function mayCopyInto(form: string): Promise<boolean> {
  if (settingHandler.getVal(popupKey)?.noLongerRemind) return true;
  const message = (
    <>
      是否确定将指令信息代入至{form}下单参数内？
      <br />
      <NeverAgain {...{ popupKey, settingHandler }} />
    </>
  );
  return confirm({ title: '数据代入提示', message });
}
