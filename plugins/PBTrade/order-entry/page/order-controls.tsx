/*
 * The code, price and quantity boxes of order forms, with the notes and remarks beside them. The
 * parts bound to an order are observers: they read the order model and write back through its
 * methods, such as typePrice, takePrice and choose, or through its form fields. QuantityBox and
 * QuantityNote share one rule: while the day's records are missing for the chosen accounts,
 * neither tells what can be ordered.
 */
import { leaveCode } from '@ob/renderer';
import { formatMoneyDefault, formatQty, numTypeConst, PriceMode } from '@ob/trade';
import {
  BondStockField,
  type ControlProps,
  classes,
  Icon,
  type NumberFieldProps,
  PriceField,
  QuantityField,
  StockField,
} from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, type FocusEvent, type ReactNode, useLayoutEffect, useRef } from 'react';
import { useLacksRecords, useRecordsNote } from '../../data/page/records-note';
import { toldInFace } from '../../rules/common/bond-face';
import { BondQuantityInput, BondShares } from '../../rules/page/bond-quantity';
import { RiseAndFallArea } from '../../rules/page/price-controls';
import type { OrderModel } from '../common/order-model';
import type { AnyPricedOrder } from '../common/order-price';
import { totalsOf } from '../common/order-totals';
import { CODE_KEY } from './code-field';

// The boxes and hints that only order forms have.

export const CodeField = ({ placeholder = '代码/简称/拼音', ...field }: ComponentProps<typeof BondStockField>) => (
  <BondStockField placeholder={`${placeholder} (${CODE_KEY})`} {...field} />
);

/** For pages that tell of a bond beside the form: a tip would only cover what stands there. */
export const ToldCode = ({ placeholder = '代码/简称/拼音', ...field }: ComponentProps<typeof StockField>) => (
  <StockField placeholder={`${placeholder} (${CODE_KEY})`} {...field} />
);

/**
 * The order's type is a parameter because PriceBox asks only for AnyPricedOrder, while the other
 * boxes need the whole OrderModel.
 */
type BoxProps<Order = OrderModel> = ControlProps<string> & Partial<NumberFieldProps> & { order: Order };

/** The price, with its lock. One that the form fills in is selected, so that the next key types another one. */
export const PriceBox = observer(function PriceBox({ order, ...field }: BoxProps<AnyPricedOrder>) {
  // The box shows '0' for any price, then the market price text for unpriced orders, and only then
  // what was typed. A step without a priceunit follows the decimals: 3 decimals give 0.001. Limits
  // of 0 count as no limits.
  const { isUnpriced, isPriceLocked, filled, quote, security, decimals } = order;
  const box = useRef<HTMLSpanElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each time that a price was filled in
  useLayoutEffect(() => {
    // Only a box that already has the focus is selected, so a price filled in while the user types
    // elsewhere doesn't disturb him.
    const input = box.current?.querySelector('input');
    if (input && input === document.activeElement) input.select();
  }, [filled]);
  const isAnyPrice = order.priceMode === PriceMode.ANY_PRICE;
  return (
    <span ref={box} className="order-price" onClick={() => leaveCode(order)}>
      <PriceField
        {...field}
        value={isAnyPrice ? '0' : isUnpriced ? '按市价成交' : field.value}
        placeholder={order.stock && !quote && !order.quoteFault ? '等待行情' : ''}
        decimals={decimals}
        step={security?.priceunit || 10 ** -decimals}
        min={quote?.maxdownvalue || undefined}
        max={quote?.maxrisevalue || undefined}
        onChange={(text) => order.typePrice(text)}
        onFocus={(event) => {
          event.target.select();
          // Tells the model that a price is being entered; onBlur ends it. The two calls belong
          // together.
          order.enterPrice(true);
        }}
        onBlur={() => order.enterPrice(false)}
        unit={
          !isUnpriced && (
            <button
              type="button"
              className="lock"
              tabIndex={-1}
              aria-pressed={isPriceLocked}
              title={isPriceLocked ? '解锁价格' : '锁定价格：点击行情不改变价格'}
              disabled={!order.stock}
              // the keys stay where they were: here figures would begin another code
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => order.lockPrice(!isPriceLocked)}
            >
              <Lock isClosed={isPriceLocked} />
            </button>
          )
        }
      />
    </span>
  );
});

/**
 * The body is the same in both states; the open shackle ends its arc short of the body instead of
 * coming down to it.
 */
function Lock({ isClosed }: { isClosed: boolean }) {
  return (
    <svg className="tm-icon" viewBox="0 0 16 16" width={14} height={14} aria-hidden="true">
      <path d={`M3.5 7.5h9v6h-9z${isClosed ? 'M5.5 7.5V5a2.5 2.5 0 015 0v2.5' : 'M5.5 7.5V5a2.5 2.5 0 014.8-1'}`} />
    </svg>
  );
}

export const QuantityBox = observer(function QuantityBox({ order, ...field }: BoxProps) {
  const numType = order.form.$('numType').value;
  const isShares = numType === numTypeConst.NUM_TYPE;
  const { security, preValidData } = order;
  const lacksRecords = useLacksRecords(order.projectids);
  // These settings come after the spread and win over what the form passes. Shares have no
  // decimals and step by the security's buyunit, or by 100 without one; other ways of telling the
  // quantity have 2 decimals and step by 1.
  const box = {
    ...field,
    onFocus: (event: FocusEvent<HTMLInputElement>) => event.target.select(),
    decimals: isShares ? 0 : 2,
    step: isShares ? security?.buyunit || 100 : 1,
    placeholder: lacksRecords ? '' : preValidData.placeholder,
  };
  // Only a quantity told in shares, for a security with a face value, gets the input that switches
  // between face value and units.
  if (!isShares || !order.hasFace) return <QuantityField {...box} unit={order.numUnit} />;
  const choose = (isFace: boolean) => order.choose('isRMB', isFace ? '1' : '0', 'isRMB');
  return <BondQuantityInput {...box} isFace={order.isFace} onFace={choose} />;
});

/** The day's limits, or how far the exchange lets the price go now. */
export const PriceNote = observer(function PriceNote({ order }: { order: OrderModel }): ReactNode {
  // The first that applies is shown: the price cage, the missing quote, the note of the business,
  // then the day's limits.
  const { priceCage: cage, quote, form, security } = order;
  // A click on a suggested price does nothing while the price is locked.
  const setPrice = (price: number) => !order.isPriceLocked && order.takePrice(price);
  if (cage) {
    return (
      <span className="price-cage">
        <Icon name="warning" size={14} />
        价格{cage.operator}参考价格:
        <button type="button" tabIndex={-1} onClick={() => setPrice(cage.price)}>
          {formatMoneyDefault(cage.price, order.decimals)}
        </button>
      </span>
    );
  }
  if (order.quoteFault) {
    return (
      <span className="price-cage">
        <Icon name="warning" size={14} />
        没有最新行情，价格未校验
      </span>
    );
  }
  const own = order.business.priceNote?.(order);
  // Only undefined falls through to the limits. A business that returns null has answered, and
  // nothing is shown.
  if (own !== undefined) return own;
  const isAnyPrice = order.priceMode === PriceMode.ANY_PRICE;
  return (
    <RiseAndFallArea
      quoteDetail={quote}
      decimals={order.decimals}
      inputPrice={form.$('price').value}
      stkType={security?.stktype ?? ''}
      isQXAlgoAnyPrice={isAnyPrice}
      setPrice={setPrice}
    />
  );
});

interface AvailableProps {
  /**
   * A text such as the placeholder of the quantity's box: a label, a number and at most one more
   * character.
   */
  told: string;
  unit: string;
  accounts: readonly unknown[];
}

/** What can be ordered, as the quantity's box tells it while it is empty. Nobody knows while records are missing. */
export function Available({ told, unit, accounts }: AvailableProps): ReactNode {
  // Both hooks run before any return, as React needs the same hooks in each render.
  const [lacksRecords, note] = [useLacksRecords(accounts), useRecordsNote(accounts)];
  // "可买1200股" gives the label 可买 and the quantity 1200; the last character is dropped because the
  // unit is passed in. Text that doesn't match, such as an empty one or a number with thousands
  // separators, leaves the label undefined, and nothing is shown.
  const [, label, quantity] = /^(\D+)([\d.]+)\D?$/.exec(told) ?? [];
  if (lacksRecords) {
    return (
      <em role="status" title={note}>
        今日记录不全，可用数量未知
      </em>
    );
  }
  return (
    label && (
      <span>
        {label} <b>{formatQty(quantity)}</b> {unit}
      </span>
    )
  );
}

/** What can be ordered, and what the order comes to for all ticked accounts. */
export const QuantityNote = observer(function QuantityNote({ order }: { order: OrderModel }): ReactNode {
  const { orderData: rows, preValidData, funds, unit, projectids } = order;
  const lacksRecords = useLacksRecords(projectids);
  if (!funds.length) return <span className="order-sum">未选择账户</span>;
  const isShares = order.form.$('numType').value === numTypeConst.NUM_TYPE;
  // issuers make the price later, and without a quote nobody knows it
  const isKnown = !order.business.isRequest && rows.some(({ price }) => price > 0);
  // The sum is shown where the box doesn't already tell it: for several accounts without cards, or
  // when shares are worked out from another kind of quantity at a known price. One account with
  // 500 shares typed in needs no sum.
  const isSummed = (funds.length > 1 && !order.business.hasCards) || (isKnown && !isShares);
  const { all, bought, sold } = totalsOf(rows);
  // Money is shown when it is above zero, or when the price is known but the quantity still comes
  // to zero.
  const { count, qty: sum, money } = all;
  // A transfer that both buys and sells shows each side by itself, since one sum over both would
  // mix them. With one side only, the common note below is used.
  if (order.side.theme === 'transfer' && bought.qty && sold.qty && !lacksRecords) {
    // what that comes to stands below the accounts
    return (
      <span className="order-sum">
        <span>
          买 <b>{formatQty(bought.qty)}</b> {unit}
        </span>
        <span>
          卖 <b>{formatQty(sold.qty)}</b> {unit}
        </span>
      </span>
    );
  }
  return (
    <span className="order-sum">
      <Available
        told={order.isFace ? toldInFace(preValidData.placeholder) : preValidData.placeholder}
        unit={order.isFace ? '元' : order.numUnit}
        accounts={projectids}
      />
      {!lacksRecords && order.divisible > 0 && (
        <BondShares
          available={order.divisible}
          unit={order.security?.buyunit}
          onPick={(share) => order.form.$('num').edit(share)}
        />
      )}
      {rows.length > 0 && sum > 0 && isSummed && (
        <span>
          {funds.length > 1 && `${count}户`}共 <b>{formatQty(sum)}</b> {unit}
        </span>
      )}
      {rows.length > 0 && (money > 0 || (isKnown && !sum)) && (
        <span>
          {order.business.moneyLabel ?? '约'} <b>{formatMoneyDefault(money)}</b> 元
        </span>
      )}
    </span>
  );
});

/** What the user has to know of the first account that has something to be known. */
export const OrderRemark = observer(function OrderRemark({ order }: { order: OrderModel }): ReactNode {
  const told = order.orderData.filter(({ remark }) => remark);
  // Shows the first remark and how many accounts have one: three remarks starting with "余额不足" give
  // "余额不足（共3户有提示）". A single one stands without a count.
  const first = told[0] && `${told[0].remark}${told.length > 1 ? `（共${told.length}户有提示）` : ''}`;
  // the form says it already
  const text = first === order.form.errorMsg ? '' : first;
  // Goes by first and not by text, so a remark left out because the form already shows it doesn't
  // make room for a hint.
  const hint = first ? '' : order.business.hint?.(order);
  return (
    <span className={classes('remark', hint && 'hint')} title={text}>
      {text || hint}
    </span>
  );
});
