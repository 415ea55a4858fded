/*
 * Sets up the common order page for baskets. It has two tabs, one for normal and one for margin
 * trading, each with a form on its own preview from basket-desk. The host finds the same preview
 * again by the tab's type, so what the form fills is what gets sent. The lists, the totals and the
 * scheme picker reach it through the order.
 */
import type { MenuPageProps } from '@ob/renderer';
import { accountBusiFlag, PB_MENU } from '@ob/trade';
import type { FormControls } from '@ob/ui';
import type { OrderModel } from '../../order-entry/common/order-model';
import { OrderPage, type OrderPageParts } from '../../order-entry/page/order-page';
import { TemplateField } from '../../order-entry/page/template-field';
import { ToggleField } from '../../order-entry/page/toggle-field';
import { type BasketValues, isByScheme } from '../common/basket-choice';
import { basketOrders, previewOf } from '../common/basket-orders';
import { basketHost, previews } from './basket-desk';
import { BasketLists } from './basket-lists';
import { BasketTotals } from './basket-totals';
import { SchemePicker } from './scheme-picker';

/**
 * Kept outside the component, so every render passes the same object. The types of the tabs must
 * match the keys of previews.
 */
const parts: OrderPageParts = {
  catalog: 'minstr',
  tabs: [
    { type: 'minstr_trade', menuid: PB_MENU.BASKET_INST_COMMON, forms: [basketOrders(previews.minstr_trade)] },
    { type: 'minstr_margin', menuid: PB_MENU.BASKET_INST_RZRQ, forms: [basketOrders(previews.minstr_margin, true)] },
  ],
  // Only the margin tab narrows the accounts, to those with the credit flag; the other one sets no
  // condition.
  accountsOf: (type) => (type === 'minstr_margin' ? { serving: [accountBusiFlag.credit] } : {}),
  hostOf: basketHost,
  controls: { template: TemplateField, toggle: ToggleField } as unknown as FormControls,
  // Without a scheme in the form's values this gives false, which React draws as nothing.
  below: (order) => isByScheme(order.form.values as BasketValues) && <SchemePicker preview={previewOf(order)!} />,
  Book: ({ order }: { order: OrderModel }) => <BasketTotals order={order} />,
  ...{ height: 436, formHeight: 396, bookName: '汇总', Lists: BasketLists },
};

/** Many securities for many accounts in one go. */
export default function BasketPage({ isShown }: MenuPageProps) {
  return <OrderPage parts={parts} isShown={isShown} />;
}
