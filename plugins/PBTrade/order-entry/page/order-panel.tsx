/*
 * Draws what the tab store has open: a header, the order's form, and below it the details. A
 * choice made here goes back through `tabs.open`, and the observer renders again from the `order`
 * and `forms` that the store then holds. Without an order, a notice takes the form's place, and
 * the details are left out.
 */
import { Empty, type FormControls, Icon, RadioGroup, ToolTip } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import type { OrderTabStore } from '../common/order-tabs';
import { OrderForm } from './order-form';
import { StarDetails } from './star-details';
import './order-panel.css';

export interface OrderPanelProps {
  tabs: OrderTabStore;
  isShown?: boolean;
  /** The tabs, where they stand above the form. */
  strip?: ReactNode;
  /** Above the form's button. */
  children?: ReactNode;
  controls?: FormControls | undefined;
  /** What stands beside the form. */
  bookName?: string | undefined;
  /** Behind the tabs. */
  tools?: ReactNode;
  /** Below the form: what else there is to know of its security. */
  details?: ReactNode;
}

/** The form of the open tab. */
export const OrderPanel = observer(function OrderPanel(props: OrderPanelProps) {
  const { tabs, isShown = true, strip, children, controls, tools, details, bookName = '盘口' } = props;
  const { order, forms, tabIndex } = tabs;
  // The options are positions in `forms`, so picking the second calls `tabs.open(tabIndex, 1)`.
  // `indexOf` compares by identity: `order.business` has to be the very object that stands in
  // `forms`.
  const choice = order && forms.length > 1 && (
    <>
      <RadioGroup
        joined
        label="交易方式"
        options={forms.map(({ name = '' }, value) => ({ value, label: name }))}
        value={forms.indexOf(order.business)}
        onChange={(index) => tabs.open(tabIndex, index)}
      />
      {order.business.about && (
        <ToolTip title={order.business.about}>
          <Icon name="info" size={14} />
        </ToolTip>
      )}
    </>
  );
  // With a `strip` the header is taken, and the choice moves to a row below it. The form's key
  // joins type and position, such as `instr_sti0`: another form is mounted afresh instead of
  // inheriting the state of the last.
  return (
    <section className="order-panel" aria-label="下单">
      <header className={order && !order.business.buttons?.(order) ? order.side.theme : undefined}>
        {strip || choice}
        {tools}
        <button
          type="button"
          className="show-book"
          tabIndex={-1}
          aria-pressed={tabs.showFlag}
          onClick={() => tabs.toggleShow()}
        >
          {bookName}
        </button>
      </header>
      {strip && choice && <div className="order-forms">{choice}</div>}
      {order ? (
        <OrderForm key={order.business.type + forms.indexOf(order.business)} {...{ order, isShown, controls }}>
          {children}
        </OrderForm>
      ) : (
        <Empty title="没有可用的下单业务" hint="请联系您的客户经理开通。" />
      )}
      {order && details}
      {order && tabIndex === 'instr_sti' && (
        <StarDetails order={order} isOpen={tabs.showFlagStib} onToggle={() => tabs.toggleShowStib()} />
      )}
    </section>
  );
});
