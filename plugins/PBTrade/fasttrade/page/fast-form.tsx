import { formatQty, systemClock } from '@ob/trade';
import {
  Button,
  Checkbox,
  type ControlProps,
  classes,
  type FormControls,
  type FormLine,
  FormView,
  type NumberFieldProps,
  PriceField,
  QuantityField,
  RadioGroup,
  StockField,
} from '@ob/ui';
import { observer } from 'mobx-react-lite';
import {
  type ComponentProps,
  type KeyboardEvent,
  type ReactNode,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
} from 'react';
import type { ChosenSecurity, OrderValues } from '../../order-entry/common/order-business';
import { PriceNote } from '../../order-entry/page/order-controls';
import { unitOf } from '../../rules/common/order-remarks';
import type { Side } from '../common/fast-business';
import type { FastOrder } from '../common/fast-order';
import type { FastTrade } from '../common/fast-trade';
import type { FastDesk } from './fast-host';

const captions: Readonly<Record<Side, { action: 'buy' | 'sale'; theme: 'buy' | 'sell' }>> = {
  Buy: { action: 'buy', theme: 'buy' },
  Sale: { action: 'sale', theme: 'sell' },
};

/** The fields that the arrows lead through, from the first of the purchase to the last of the sale and around. */
const STEPS = ['stock', 'price', 'num'].map((name) => `[data-field=${name}] input`).join();

/** Both sides, one below the other. The hands stay on the keys: arrows move, F-keys choose the side, Enter orders. */
export const FastForm = observer(function FastForm({ desk }: { desk: FastDesk }) {
  const { trade } = desk;
  const root = useRef<HTMLDivElement>(null);
  function press(event: KeyboardEvent): void {
    const { target, key, altKey, ctrlKey, shiftKey } = event;
    if (!(target instanceof HTMLInputElement) || altKey || ctrlKey || event.nativeEvent.isComposing) return;
    // a list that is open has the arrows, and Tab takes what it offers
    const isMoving = target.ariaExpanded !== 'true' && !(key === 'Tab' && shiftKey);
    const step = isMoving ? { ArrowDown: 1, Tab: 1, ArrowUp: -1 }[key] : undefined;
    const fields = [...(root.current?.querySelectorAll<HTMLInputElement>(STEPS) ?? [])];
    const at = fields.indexOf(target);
    if (!step || at < 0) return;
    const isFree = ({ disabled, readOnly }: HTMLInputElement) => !disabled && !readOnly;
    const around = fields.map((_, count) => fields.at((at + step * (count + 1)) % fields.length)!);
    const next = around.find(isFree);
    if (key !== 'Tab') event.stopPropagation();
    event.preventDefault();
    next?.focus();
  }
  return (
    <div ref={root} className="fast-form" onKeyDownCapture={press}>
      {(['Buy', 'Sale'] as const).map((side) => (
        <FastSide key={side} {...{ desk, trade, side }} />
      ))}
    </div>
  );
});

interface SideProps {
  desk: FastDesk;
  trade: FastTrade;
  side: Side;
}

const FastSide = observer(function FastSide({ desk, trade, side }: SideProps) {
  const order = trade.sides[side];
  const { action, theme } = captions[side];
  const controls = useMemo(() => controlsOf(trade, order), [trade, order]);
  const kinds = (
    <RadioGroup
      joined
      label="方向"
      options={order.offeredSides.map(({ value, label }) => ({ value, label }))}
      value={order.side.value}
      onChange={(kind) => trade.takeKind(side, kind)}
    />
  );
  const lines: FormLine<OrderValues>[] = [
    ...(order.offeredSides.length > 1 ? [{ content: () => kinds }] : []),
    'stock',
    { fields: ['price'], label: '价格', note: () => <PriceNote order={order} /> },
    { fields: ['num'], label: '数量', note: () => <MostNote {...{ trade, order }} /> },
  ];
  const { isSubmitting } = order.form;
  return (
    <section
      className={classes('fast-side', theme, trade.active === side && 'active')}
      aria-label={side === 'Buy' ? '买入' : '卖出'}
      onFocus={() => trade.turnTo(side)}
    >
      <FormView name={`fast${side}`} form={order.form} rows={lines} controls={controls} side={theme} oneMessage>
        {order.canBeAllIn && <AllIn order={order} />}
        <Button
          kind="main"
          busy={isSubmitting}
          tabIndex={-1}
          onClick={({ detail }) => {
            // Enter on the button that was clicked last is no click: it may be meant for the order that has gone out
            if (!detail) trade.enter();
            else if (detail < 2) trade.order(side);
          }}
        >
          {isSubmitting ? '下单处理中…' : order.side.label} <small>{desk.settings.keys[action]?.toUpperCase()}</small>
        </Button>
      </FormView>
    </section>
  );
});

/** The quantity is left to the firm, which can cancel what rests before. */
const AllIn = observer(function AllIn({ order }: { order: FastOrder }) {
  const { isAllIn, cancelsFirst } = order;
  return (
    <span className="all-in">
      <Checkbox checked={cancelsFirst} onChange={(isOn) => order.setAllIn(isAllIn, isOn)}>
        撤单再下单
      </Checkbox>
      <Checkbox checked={isAllIn} onChange={(isOn) => order.setAllIn(isOn, isOn && cancelsFirst)}>
        全仓
      </Checkbox>
    </span>
  );
});

/** What the account can order at this price. */
const MostNote = observer(function MostNote({
  trade,
  order,
}: Pick<SideProps, 'trade'> & { order: FastOrder }): ReactNode {
  if (!order.account || !order.stock) return null;
  const unit = unitOf(order.security?.stktype ?? '');
  const label = order.at === 'Buy' ? '可买' : '可卖';
  // what stands there after an order is no order yet
  const remark = trade.isSpent ? '' : order.orderData.find(({ remark }) => remark)?.remark;
  return (
    <span className="fast-most" title={remark}>
      {order.isAllIn ? (
        '数量由后台按全仓计算'
      ) : order.countFault ? (
        <em>{order.countFault}</em>
      ) : (
        <>
          {label} <b>{order.isCounting ? '…' : formatQty(order.most)}</b> {unit}
        </>
      )}
      {remark && <em>{remark}</em>}
    </span>
  );
});

type StockProps = ComponentProps<typeof StockField<ChosenSecurity>>;

function controlsOf(trade: FastTrade, order: FastOrder): FormControls {
  return {
    stock: (props: StockProps) => (
      <StockField
        {...props}
        onChange={(stock) => {
          props.onChange(stock);
          if (!stock) return;
          void trade.choose(stock).then((isTaken) => isTaken && trade.now.focusPrice());
        }}
      />
    ),
    orderPrice: (props: ControlProps<string>) => <FastPrice {...props} order={order} />,
    orderQuantity: (props: ControlProps<string>) => <FastQuantity {...props} order={order} />,
  };
}

type BoxProps = ControlProps<string> & Partial<NumberFieldProps> & { order: FastOrder };

const raising = new Set(['+', '=', '＋', '＝']);
const lowering = new Set(['-', '－']);
/** The browser puts the caret where it was clicked first, and behind a new price. */
const AFTER_FOCUS = 5;

/** The last figures are marked, so that the next keys write over them alone. */
const FastPrice = observer(function FastPrice({ order, ...field }: BoxProps) {
  const { filled, quote, security, decimals, fast } = order;
  const box = useRef<HTMLSpanElement>(null);
  const mark = useEffectEvent(() => {
    const input = box.current?.querySelector('input');
    if (!input || input !== document.activeElement) return;
    const count = fast.number('price_region') || input.value.length;
    input.setSelectionRange(Math.max(0, input.value.length - count), input.value.length);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each time that a price was filled in
  useLayoutEffect(() => mark(), [filled]);
  function press(event: KeyboardEvent<HTMLInputElement>): void {
    const direction = raising.has(event.key) ? 1 : lowering.has(event.key) ? -1 : 0;
    if (direction) {
      order.stepPrice(direction);
      // another price that is typed next wouldn't fit behind this one, and Enter would order at it
      systemClock.after(AFTER_FOCUS, mark);
    } else if (event.key === ' ' && fast.isOn('kg_backspace')) order.typePrice(field.value.slice(0, -1));
    else return;
    event.preventDefault();
  }
  return (
    <span ref={box} className="order-price">
      <PriceField
        {...field}
        stepButtons={false}
        placeholder={order.stock && !quote && !order.quoteFault ? '等待行情' : ''}
        decimals={decimals}
        step={security?.priceunit || 10 ** -decimals}
        min={quote?.maxdownvalue || undefined}
        max={quote?.maxrisevalue || undefined}
        onChange={(text) => order.typePrice(text)}
        onKeyDown={press}
        onFocus={() => {
          order.enterPrice(true);
          systemClock.after(AFTER_FOCUS, mark);
        }}
        onBlur={() => order.enterPrice(false)}
      />
    </span>
  );
});

const FastQuantity = observer(function FastQuantity({ order, ...field }: BoxProps) {
  const { security } = order;
  const enter = (isEntered: boolean) => {
    order.isNumEntered = isEntered;
  };
  return (
    <QuantityField
      {...field}
      value={order.isAllIn ? '' : field.value}
      decimals={0}
      step={security?.buyunit || 100}
      unit={unitOf(security?.stktype ?? '')}
      placeholder={order.isUnset && !order.isAllIn ? 'F10 可设默认数量' : ''}
      onChange={(text) => order.typeNum(text)}
      onFocus={(event) => {
        event.target.select();
        enter(true);
      }}
      onBlur={() => enter(false)}
    />
  );
});
