import type { GridColumn, TradeRow } from '@ob/trade';
import { Popup, toast } from '@ob/ui';
import { findFields } from '../common/find-row';
import type { FormBox } from '../common/form-box';
import { ConfigableFormBox } from './configable-form-box';

/** Asks what is looked for, as often as the user wants to go on. `find` answers whether there is another one. */
export function showGridFind(headers: readonly GridColumn[], find: (question: TradeRow) => boolean): void {
  Popup.show<FormBox>({
    title: '查找',
    modal: false,
    className: 'Standard',
    buttons: ['查找下一个', '关闭'],
    content: <ConfigableFormBox lbmin={findFields(headers)} actiontype="1" className="popup-box col-2" />,
    onBtnClick(press, box) {
      if (press === 1) return true;
      if (box.formVerify() && !find(box.getFormParams())) toast({ type: 'info', content: '没有找到匹配的行' });
      return false;
    },
  });
}
