import { WatchedForm, WorkflowButton, WorkflowStore } from '@ob/renderer';
import { isDetailKey, openStockDetail, PBDicts, processLog, quotedStock, storeEvent, type TradeRow } from '@ob/trade';
import { type ControlProps, type FormControls, type FormLine, FormView, Popup, SubmitButton } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, type KeyboardEvent, type ReactNode, useEffect, useMemo, useRef } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tickKeyOf } from '../common/account-ticks';
import type { OrderValues } from '../common/order-business';
import type { OrderModel } from '../common/order-model';
import { STOCK_FIELD } from './code-field';
import { ContractWaySelector } from './contract-picker';
import { CodeField, OrderRemark, PriceBox, PriceNote, QuantityBox, QuantityNote } from './order-controls';
import { QuickKeys } from './quick-keys';
import { useSeenForm } from './seen-form';
import { SideButtons } from './side-buttons';
import './order-form.css';

export interface OrderFormProps {
  order: OrderModel;
  /** A form that nobody sees follows no quotes. */
  isShown?: boolean;
  /** Of several forms that are seen none takes holdings and keys that are meant for one: the page says which it is. */
  isAlone?: boolean;
  /** Above the button: what an order can have besides, such as an algorithm. */
  children?: ReactNode;
  /** For fields that only this business has. */
  controls?: FormControls | undefined;
}

/** The order form of every business: what is in it comes from the description in `order.business`. */
export const OrderForm = observer(function OrderForm(props: OrderFormProps) {
  const { order, isShown = true, isAlone = true, children } = props;
  const { business, side, form } = order;
  const buttons = business.buttons?.(order);
  const root = useRef<HTMLDivElement>(null);
  useSeenForm(order, root, isShown, isAlone);
  useEffect(() => {
    if (!isAlone) return;
    const listening = tradeCacheStore.on<TradeRow>(storeEvent.HoldingsDblClick, (holding) => {
      if (!root.current?.checkVisibility()) return;
      processLog.info('[持仓双击]', '[事件接收]', '[下单组件]', 'businessType:', business.type);
      const refusal = order.takeHolding(holding);
      if (!refusal) {
        const key = business.hasCards ? tickKeyOf(holding) : holding[PBDicts.FN_PROJECTID];
        tradeCacheStore.emit(storeEvent.HoldingsDblClickToTradeFund, key);
        // who wants to sell a part types how much next: in the list his figures would begin another code
        order.form.focus('num');
        return;
      }
      tellHoldingRefusal(refusal);
    });
    return () => listening.dispose();
  }, [order, business, isAlone]);
  const { stockKey } = order;
  useEffect(() => {
    // the code is taken as soon as it is whole: the next key begins another one
    const box = root.current?.querySelector<HTMLInputElement>(STOCK_FIELD);
    if (stockKey && box === document.activeElement) box?.select();
    if (stockKey) WorkflowStore.stockChanged();
  }, [stockKey]);
  const numType = form.$('numType').value;
  const isTabbed = useRef(false);
  useEffect(() => {
    // who chooses how the quantity is told types it next; Tab takes a choice, too, and goes on by itself
    const chosenIn = !isTabbed.current && document.activeElement?.closest('[data-field=numType]');
    if (numType && chosenIn && root.current?.contains(chosenIn)) form.focus('num');
  }, [numType, form]);
  const openDetail = (event: KeyboardEvent) => {
    if (!isDetailKey(event) || !order.stock) return;
    event.preventDefault();
    openStockDetail(quotedStock(order.stock));
  };
  const { controls, rows } = useMemo(() => partsOf(order), [order]);
  const caption = business.caption?.(order) ?? (business.isFixedPriceMode ? `盘后${side.label}` : `${side.label}下单`);
  const handled = {
    tradeType: business.type,
    getAssets: () => order.projectids.map((projectid) => ({ projectid })),
    getBsflags: () => order.flags,
    getMarkets: () => order.stock?.market ?? '',
  };
  // the accounts and the lists stay in sight
  const book = () => root.current?.closest('.order-page')?.querySelector('.beside-form');
  const panel = () => root.current?.closest('.order-panel');
  return (
    <WatchedForm {...handled} room={book} isShown={isShown} isSending={form.isSubmitting}>
      <div
        ref={root}
        className="order-form"
        onKeyDown={openDetail}
        onKeyDownCapture={({ key }) => {
          isTabbed.current = key === 'Tab';
        }}
        onPointerDownCapture={() => {
          isTabbed.current = false;
        }}
      >
        <FormView
          name={business.type}
          form={form}
          rows={rows}
          controls={{ ...controls, ...props.controls }}
          side={side.theme}
          steps={business.steps}
          oneMessage
        >
          {children}
          {buttons ? (
            <SideButtons order={order} lines={buttons} />
          ) : (
            <SubmitButton form={form} size="l">
              {form.isSubmitting ? '下单处理中…' : caption} {!form.isSubmitting && <small>Enter</small>}
            </SubmitButton>
          )}
        </FormView>
        <footer>
          {!business.hasNoQuickKeys && <QuickKeys order={order} isShown={isShown} />}
          <WorkflowButton {...handled} room={() => book() ?? panel()} />
          <OrderRemark order={order} />
        </footer>
      </div>
    </WatchedForm>
  );
});

/** Why a form didn't take the holding that was double-clicked. */
export function tellHoldingRefusal(contentBody: string): void {
  void Popup.standardNotice({
    ...{ className: 'holding-dbclick-tip-popup', contentBody },
    ...{ buttons: ['确定'], onBtnClick: () => true },
  });
}

function partsOf(order: OrderModel): { controls: FormControls; rows: readonly FormLine<OrderValues>[] } {
  const notes: Readonly<Record<string, () => ReactNode>> = {
    price: () => <PriceNote order={order} />,
    num: () => <QuantityNote order={order} />,
  };
  return {
    controls: {
      stock: CodeField,
      contractWay: (props: ControlProps<string>) => <ContractWaySelector {...props} order={order} />,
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
