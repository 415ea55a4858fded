/*
 * Puts the tabs, the ways of trading, the form and the book of one order side by side. Both radio
 * groups only call `tabs.open`, the first with a type, the second with the open tab and a position
 * in `forms`. What is drawn follows from the store, which the observer reads again.
 */
import { User } from '@ob/renderer';
import { RadioGroup } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import type { InstrOrderTabStore } from '../common/order-tabs';
import { OrderBook } from './book/order-book';
import { OrderForm } from './order-form';

export interface OrderPanelsProps {
  tabs: InstrOrderTabStore;
  isShown?: boolean;
  /** Above the form's button. */
  children?: ReactNode;
}

/** The order form with its tabs, and beside it the book of its security. */
export const OrderPanels = observer(function OrderPanels({ tabs, isShown = true, children }: OrderPanelsProps) {
  const { store, forms, tabIndex, headerListEnum } = tabs;
  // Until a tab is known, `instr_trade` is shown as chosen. A menu without a caption is named by
  // its type. The form's key changes with type or position, so a switch mounts a new form, while
  // the book stays and merely gets the same `store` as source and target.
  return (
    <>
      <section className="order-panel" aria-label="下单">
        <header className={store.side.theme}>
          <RadioGroup
            joined
            label="业务"
            options={headerListEnum.map(({ type, menuid }) => ({
              value: type,
              label: String(User.PB_USERMENU[menuid]?.['menucaption'] ?? type),
            }))}
            value={tabIndex ?? 'instr_trade'}
            onChange={(type) => tabs.open(type)}
          />
          {forms.length > 1 && (
            <RadioGroup
              joined
              label="交易方式"
              options={forms.map(({ isFixedPriceMode }, value) => ({
                value,
                label: isFixedPriceMode ? '盘后定价' : '竞价交易',
              }))}
              value={forms.indexOf(store.business)}
              onChange={(index) => tabs.open(tabIndex, index)}
            />
          )}
        </header>
        <OrderForm key={store.business.type + forms.indexOf(store.business)} order={store} isShown={isShown}>
          {children}
        </OrderForm>
      </section>
      <OrderBook source={store} target={store} />
    </>
  );
});
