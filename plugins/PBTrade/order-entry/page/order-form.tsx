import { useActions } from '@ob/renderer';
import { ActionTypes, AppConstants } from '@ob/trade';
import { type FormControls, type FormLine, FormView, SubmitButton } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, type ReactNode, useEffect, useMemo, useRef } from 'react';
import type { OrderValues } from '../common/order-business';
import type { OrderModel } from '../common/order-model';
import { PriceBox, PriceNote, QuantityBox, QuantityNote } from './order-controls';
import { QuickKeys } from './quick-keys';
import './order-form.css';

export interface OrderFormProps {
  order: OrderModel;
  /** A form that nobody sees follows no quotes. */
  isShown?: boolean;
  /** Above the button: what an order can have besides, such as an algorithm. */
  children?: ReactNode;
}

/** The order form of every business: what is in it comes from the description in `order.business`. */
export const OrderForm = observer(function OrderForm({ order, isShown = true, children }: OrderFormProps) {
  const { business, side, form } = order;
  const root = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!isShown) return;
    const watching = order.watch();
    return () => watching.dispose();
  }, [order, isShown]);
  useActions(({ type }) => {
    if (type === AppConstants.Events.SetPBTradeCheckAssetHold) order.recheck();
    if (!isShown || !root.current?.checkVisibility()) return;
    if (type === ActionTypes.INSTR_DO_ORDER) void form.submit();
    if (type === ActionTypes.INSTR_STOCK_CODE_INPUT_FOCUS) form.focus('stock');
  });
  const { controls, rows } = useMemo(() => partsOf(order), [order]);
  const caption = business.isFixedPriceMode ? `盘后${side.label}` : `${side.label}下单`;
  return (
    <div ref={root} className="order-form">
      <FormView form={form} rows={rows} controls={controls} side={side.theme} steps={business.steps} oneMessage>
        {children}
        <SubmitButton form={form} size="l">
          {form.isSubmitting ? '下单处理中…' : caption} {!form.isSubmitting && <small>Enter</small>}
        </SubmitButton>
      </FormView>
      <QuickKeys order={order} isShown={isShown} />
    </div>
  );
});

function partsOf(order: OrderModel): { controls: FormControls; rows: readonly FormLine<OrderValues>[] } {
  const notes: Readonly<Record<string, () => ReactNode>> = {
    price: () => <PriceNote order={order} />,
    num: () => <QuantityNote order={order} />,
  };
  return {
    controls: {
      orderPrice: (props: Omit<ComponentProps<typeof PriceBox>, 'order'>) => <PriceBox {...props} order={order} />,
      orderQuantity: (props: Omit<ComponentProps<typeof QuantityBox>, 'order'>) => (
        <QuantityBox {...props} order={order} />
      ),
    },
    rows: order.business.lines.map((line) => {
      const names = typeof line === 'string' ? [line] : line;
      return { fields: names, ...(notes[names[0]!] && { note: notes[names[0]!] }) };
    }),
  };
}
