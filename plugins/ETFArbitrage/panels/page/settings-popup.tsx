/*
 * Lets the user edit the defaults of all panels in a popup and saves them through etfStore.
 * valuesOf flattens the stored setting for the form, and settingIn builds a setting from the form
 * again. Saving then goes through a fixed order: check, compare with what was there at the
 * opening, ask if panels would be overwritten, save.
 */
import { Form, processLog } from '@ob/trade';
import { confirm, FormView, Popup, toast } from '@ob/ui';
import { changedFields, defaultFields, priceWays, settingFault, type TradeSetting } from '../../common/trade-setting';
import { etfStore } from '../../page/stores';

interface SettingValues {
  range_default: string;
  buy_default: string;
  sale_default: string;
  /** Separated by commas. */
  etf_constance: string;
  buy_bound_flag: boolean;
  sale_bound_flag: boolean;
  repeal_flag: boolean;
}

/**
 * The form's selects work with plain values, while the setting holds whole options, so only their
 * value is taken. Empty places in the list of counts are left out.
 */
const valuesOf = (setting: TradeSetting): SettingValues => ({
  range_default: setting.range_default,
  ...{ buy_default: setting.buy_default.value, sale_default: setting.sale_default.value },
  etf_constance: setting.etf_constance.filter(Boolean).join(','),
  ...{ buy_bound_flag: Boolean(setting.buy_bound_flag), sale_bound_flag: Boolean(setting.sale_bound_flag) },
  repeal_flag: Boolean(setting.repeal_flag),
});

/**
 * What the form doesn't show is kept from before. The texts in values are then replaced by whole
 * options and a list: '1, 2，，5' becomes 1, 2 and 5. Both values must be among priceWays, as a
 * missing one isn't caught here.
 */
const settingIn = (before: TradeSetting, values: SettingValues): TradeSetting => ({
  ...{ ...before, ...values },
  buy_default: priceWays.buy.find(({ value }) => value === values.buy_default)!,
  sale_default: priceWays.sell.find(({ value }) => value === values.sale_default)!,
  etf_constance: values.etf_constance
    .split(/[,，\s]+/)
    .map((count) => count.trim())
    .filter(Boolean),
});

/** What all panels begin with, and which questions the user has turned off. */
export function openSettings(): void {
  const before = etfStore.tradeSetting;
  const form = new Form<SettingValues>({
    fields: [
      { name: 'range_default', kind: 'number', label: '波动值', props: { decimals: 2, unit: '%' } },
      { name: 'buy_default', kind: 'select', label: '买入取价方式', props: { options: priceWays.buy } },
      { name: 'sale_default', kind: 'select', label: '卖出取价方式', props: { options: priceWays.sell } },
      { name: 'etf_constance', kind: 'text', label: '常用ETF数量', props: { placeholder: '用逗号分隔，如 1,2,5' } },
      { name: 'buy_bound_flag', kind: 'check', label: '快速买入不再提醒' },
      { name: 'sale_bound_flag', kind: 'check', label: '快速卖出不再提醒' },
      { name: 'repeal_flag', kind: 'check', label: '撤单不再提醒' },
    ],
  });
  form.set(valuesOf(before));
  Popup.show({
    ...{ title: 'ETF自助套利设置', modal: true, className: 'OB-Popup etf-settings', style: { width: 420 } },
    buttons: ['保存', '取消'],
    content: <FormView form={form} />,
    async onBtnClick(press) {
      // The number is the button's place in the list above, so changing the order of the buttons
      // changes what this means.
      if (press === 1) return true;
      const setting = settingIn(before, form.values);
      const fault = settingFault(setting);
      if (fault) {
        // The field to mark is picked by a word in the message, so the texts of settingFault
        // matter: one about the counts must contain 数量, or the range is marked instead.
        form.invalidate(fault, fault.includes('数量') ? 'etf_constance' : 'range_default');
        return false;
      }
      processLog.info('[ETF套利][SettingPanel]', JSON.stringify(setting));
      const changed = changedFields(before, setting);
      const labels = changed.map((name) => defaultFields[name]).join('，');
      const message = `保存成功后将以新的默认值覆盖所有套利面板的${labels}`;
      if (changed.length && !(await confirm({ title: '提示', message, confirmText: '确定', cancelText: '取消' }))) {
        // After a no, only the defaults that would have overwritten the panels go back. If the
        // range and a reminder box were both changed, the range returns and the box keeps its new
        // tick.
        const saved = valuesOf(before);
        form.set(Object.fromEntries(changed.map((name) => [name, saved[name]])));
        return false;
      }
      const { errcode, errmsg } = await etfStore.saveTradeSetting(setting);
      const isSaved = errcode === 0;
      const content = isSaved ? '保存成功' : errmsg || '保存失败';
      toast({ type: isSaved ? 'success' : 'error', content, duration: 3000 });
      // A failed saving gives false, like the refusals above, so the popup stays with what was
      // typed.
      return isSaved;
    },
  });
}
