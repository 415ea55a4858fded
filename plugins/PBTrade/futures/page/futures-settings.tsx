import { User } from '@ob/renderer';
import { Form, futures_sub_type_val, LangUtil } from '@ob/trade';
import { FormView, Popup } from '@ob/ui';
import type { OrderModel } from '../../order-entry/common/order-model';
import { futuresOrderSettings } from '../../query-panels/page/setting-stores';

const { Lang } = LangUtil;
const { TODAY, YESTER, Fourkey, Standard } = futures_sub_type_val;

export const userId = () => User.PB_USERINFO.uid;

/** Which lots Shanghai closes, and how the order form looks. The form follows at once. */
export function openFuturesSettings({ form }: OrderModel): void {
  const settings = futuresOrderSettings();
  const choice = new Form<{ StkPriCloseDay: string; PageType: string }>({
    fields: [
      {
        ...{
          name: 'StkPriCloseDay',
          label: '上期所',
          kind: 'radio',
          value: String(form.values['td_close'] || settings.getStock()),
        },
        props: {
          options: [
            { value: YESTER, label: Lang('平昨') },
            { value: TODAY, label: Lang('平今') },
          ],
        },
      },
      {
        ...{ name: 'PageType', label: '界面', kind: 'radio', value: String(form.values['FtPageType'] || Standard) },
        props: {
          options: [
            { value: Fourkey, label: Lang('FuturesOrderFourkey') },
            { value: Standard, label: Lang('FuturesOrderStandard') },
          ],
        },
      },
    ],
  });
  Popup.show({
    ...{ title: Lang('FuturesSetting'), modal: true, className: 'OB-Popup FuturesSettings_Popup' },
    ...{ buttons: [Lang('Save'), Lang('Abort')], content: <FormView form={choice} />, style: { width: 360 } },
    onBtnClick(press) {
      if (press === 1) return true;
      const { StkPriCloseDay, PageType } = choice.values;
      settings.setStock(StkPriCloseDay || YESTER);
      settings.setPageType(PageType || Standard);
      settings.save();
      form.set({ td_close: settings.getStock(), heldLots: '', FtPageType: PageType || Standard });
      return true;
    },
  });
}
