/*
 * Binds keys that order at once by stored settings, and offers a popup to edit these. `QuickKeys`
 * and the popup share no state but the stored `QUICK_ORDER` entry: a save writes it, and the next
 * key press reads it. `quickKeys` lists the keys, and its names for the settings serve as field
 * names in the form too.
 */
import { host, User, useShortcuts } from '@ob/renderer';
import { Dict, Form, type FormSpec, type TradeRow, textOf } from '@ob/trade';
import { type FormLine, FormView, isHasPopup, Popup } from '@ob/ui';
import { useRef } from 'react';
import { shortcutOf } from '../../data/page/user';
import type { OrderBusiness } from '../common/order-business';
import type { OrderModel } from '../common/order-model';
import {
  QUICK_ORDER,
  type QuickKey,
  quickKeys,
  quickOrderOf,
  quickPrices,
  quickSettingsOf,
} from '../common/quick-keys';

/** Forms of one business may have theirs apart. */
const storeOf = ({ quickKeysOf }: OrderBusiness) =>
  host.configs.getInstance(quickKeysOf ? `${quickKeysOf}:${textOf(User.PB_USERINFO.uid)}` : 'QuickOrder', true);
/**
 * Read from the store on each call and not kept, so a press after a save already goes by the new
 * settings.
 */
const settingsOf = (business: OrderBusiness) => quickSettingsOf(storeOf(business).get(QUICK_ORDER));
/**
 * The user's own shortcut comes first; an empty one falls back to the built-in key.
 */
const keyOf = ({ action, key }: QuickKey) => shortcutOf(action) || key;

/** The keys that fill the form from the quote and send it, and the way to their settings. */
export function QuickKeys({ order, isShown }: { order: OrderModel; isShown: boolean }) {
  const button = useRef<HTMLButtonElement>(null);
  // While the form is submitting, the popup check is skipped and the press goes on to
  // `quickOrder`.
  const send = (quick: QuickKey) => {
    const { form, business } = order;
    // who chooses what his keys do may press one, and a question about something else comes first
    if (!form.isSubmitting && isHasPopup(button.current)) form.invalidate('弹窗未关闭，快捷下单未执行');
    else void order.quickOrder(quickOrderOf(settingsOf(business), quick));
  };
  // Should two entries have the same key, `Object.fromEntries` keeps the later one.
  const bindings = quickKeys.map((quick) => [keyOf(quick), () => send(quick)]);
  // A hidden form binds nothing, so that a press doesn't order from a form that the user can't
  // see.
  useShortcuts(isShown ? Object.fromEntries(bindings) : {});
  return (
    <button
      ref={button}
      type="button"
      className="quick-keys"
      tabIndex={-1}
      onClick={() => editQuickKeys(order.business)}
    >
      键盘设置
    </button>
  );
}

/** Opens the settings of the quick keys. */
export function editQuickKeys(business: OrderBusiness): void {
  // A form of its own, filled from the stored values: edits stay in it until `save`, and
  // cancelling drops them.
  const form = new Form<TradeRow>(specOf(settingsOf(business)));
  const save = () => {
    if (!form.isValid) return false;
    storeOf(business).set(QUICK_ORDER, form.values, true);
    return true;
  };
  Popup.show({
    title: '键盘设置',
    className: 'OB-Popup KeyAboardConfig-Wrap',
    buttons: ['确定', '取消'],
    content: <FormView form={form} rows={rows} className="quick-settings" />,
    // Buttons count from 0: cancel is 1 and gives true without saving, confirm is 0 and gives what
    // `save` returns, false for invalid input.
    onBtnClick: (press) => press === 1 || save(),
  });
}

/**
 * These names must match the fields that `specOf` declares, as each row finds its four fields by
 * them.
 */
const rows: FormLine<TradeRow>[] = quickKeys.map((quick) => ({
  label: `${quick.title} ${keyOf(quick).replace('ctrl', 'Ctrl')}`,
  fields: [quick.bets, quick.rate, quick.numType, quick.num],
}));

/**
 * Four fields for each quick key in one flat list, named as the settings are, so `form.values` can
 * be stored whole and read back here.
 */
function specOf(values: TradeRow): FormSpec<TradeRow> {
  const numTypes = (opType: string) =>
    Object.entries(opType === 'Buy' ? Dict.numTypeOpt.Buy : Dict.numTypeOpt.Sale).map(([value, label]) => ({
      value,
      label,
    }));
  return {
    fields: quickKeys.flatMap(({ title, opType, bets, rate, numType, num }) => [
      { name: bets, label: `${title}价格`, kind: 'select', props: { options: quickPrices }, value: values[bets] },
      {
        ...{ name: rate, label: `${title}${opType === 'Buy' ? '上浮' : '下浮'}比例`, kind: 'number' },
        ...{ props: { decimals: 2, unit: opType === 'Buy' ? '%↑' : '%↓' }, value: textOf(values[rate]) },
      },
      {
        ...{ name: numType, label: `${title}数量类型`, kind: 'select', props: { options: numTypes(opType) } },
        value: textOf(values[numType]),
      },
      { name: num, label: `${title}数量`, kind: 'number', props: { decimals: 2 }, value: textOf(values[num]) },
    ]),
  };
}
