/*
 * Lets the user choose what single and double clicks on a price do, and keeps the choice.
 * `openLinkSettings` takes its storage and wording from a `BookLinks`, so other books can share
 * the popup; `stockLinks` is the one backed by the configs store. Edits stay in the form until a
 * button is pressed.
 */
import { futures_price_click } from '../../core/common/vocabulary/codes/futures';
import { host } from '../../host/page/host';
import { Form } from '../../ui/common/form/form';
import { FormView } from '../../ui/page/form/form-view';
import { Popup } from '../../ui/page/popup/popup';
import { type LinkSettings, linkSettingsOf } from '../common/book-clicks';

// What a click on a price of an order book does besides taking it: the user's choice.

/** Where a kind of book keeps them, and how it asks for them. */
export interface BookLinks {
  /**
   * `BookClicks` calls this when a click takes effect, after the wait for a second one, so a saved
   * choice holds without building it anew.
   */
  get(): LinkSettings;
  save(settings: LinkSettings): void;
  readonly title: string;
  readonly className?: string;
  /**
   * The order matters: the second label is the one that discards.
   */
  readonly buttons?: readonly [string, string];
}

const KEY = 'HandicapLinkSettings';
const store = () => host.configs.getInstance(KEY, true);

export const stockLinks: BookLinks = {
  // Fields missing from the store are filled with the defaults, so an empty or partial entry still
  // gives all four.
  get: () => linkSettingsOf(store().get(KEY)),
  save: (settings) => void store().set(KEY, settings, true),
  title: '交易联动参数设置',
};

const { GETPRICE, GETPRICE_CHANGE, DO_ORDER, DONT_ORDER } = futures_price_click;
const sides = [
  { value: GETPRICE, label: '只取价格' },
  { value: GETPRICE_CHANGE, label: '取价格并切换方向' },
];
const orders = [
  { value: DONT_ORDER, label: '不下单' },
  { value: DO_ORDER, label: '下单' },
];

export function openLinkSettings({ get, save, title, className = '', buttons = ['确定', '取消'] }: BookLinks): void {
  const settings = get();
  // The name's ending picks the options: `PriDblClick2` becomes 双击下单 with `orders`, `PriDblClick1`
  // becomes 双击价格 with `sides`.
  const form = new Form<LinkSettings>({
    fields: (['PriSingleClick1', 'PriSingleClick2', 'PriDblClick1', 'PriDblClick2'] as const).map((name) => ({
      ...{ name, kind: 'select', value: settings[name] },
      label: `${name.startsWith('PriSingle') ? '单击' : '双击'}${name.endsWith('1') ? '价格' : '下单'}`,
      props: { options: name.endsWith('1') ? sides : orders },
    })),
  });
  Popup.show({
    ...{ title, className: `OB-Popup ${className}`, buttons: [...buttons] },
    content: (
      <FormView
        form={form}
        rows={[
          { label: '单击价格', fields: ['PriSingleClick1', 'PriSingleClick2'] },
          { label: '双击价格', fields: ['PriDblClick1', 'PriDblClick2'] },
        ]}
      />
    ),
    onBtnClick(press) {
      // 1 stands for the second button; any other value saves all four fields together.
      if (press !== 1) save(form.values);
      return true;
    },
  });
}
