/*
 * Draws the form for an agreed trade from the lines, steps and figures its business describes.
 * Fields edit the values in `order.form`, and the notes below them are observers that work out
 * prices, interest and sums from those same values, so they follow the typing. The notes of price
 * and quantity are the defaults; a business can replace them with figures of its own. The workflow
 * parts read the account, direction and market from the order through getters.
 */
import { WatchedForm, WorkflowButton } from '@ob/renderer';
import { dirtyPrice, formatMoneyDefault, mul, nextInterest, numberOf, toFixed } from '@ob/trade';
import { type ControlProps, classes, type FormControls, FormView, Icon, QuantityField, SubmitButton } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { useLacksRecords } from '../../data/page/records-note';
import { BondQuantityInput, BondShares } from '../../rules/page/bond-quantity';
import type { DeclaredBusiness, DeclaredOrder, Figure } from '../common/declared-order';
import { Available, CodeField, PriceBox } from './order-controls';
import { useSeenForm } from './seen-form';
import './order-form.css';

export interface DeclaredOrderFormProps {
  order: DeclaredOrder;
  /** A form that nobody sees follows no quotes. */
  isShown: boolean;
  /** Above the button. */
  children?: ReactNode;
  /** For fields that only this business has. */
  controls?: FormControls | undefined;
}

/** The form of everything that is agreed on: what is in it comes from the description in `order.business`. */
export const DeclaredOrderForm = observer(function DeclaredOrderForm(props: DeclaredOrderFormProps) {
  const { order, isShown, children } = props;
  const { business, form, side } = order;
  const root = useRef<HTMLDivElement>(null);
  useSeenForm(order, root, isShown);
  // Kept for as long as the order is the same, so renders in between hand `FormView` the same
  // functions.
  const controls = useMemo(() => controlsOf(order), [order]);
  // A line is one field name or several that share a row. Only the first field decides which note
  // stands below, so a note for the second would not appear.
  const rows = useMemo(
    () =>
      business.lines.map((line) => {
        const fields = typeof line === 'string' ? [line] : line;
        const note = noteBelow(fields[0]!, business);
        return { fields, ...(note && { note: () => note(order) }) };
      }),
    [order, business],
  );
  // Shared by `WatchedForm` and `WorkflowButton`, so both look at the same trade. The getters read
  // the order when called: without an account they give an empty list, without a stock an empty
  // market.
  const handled = {
    tradeType: business.type,
    getAssets: () => (order.asset ? [{ projectid: order.asset.projectid }] : []),
    getBsflags: () => order.bsflag,
    getMarkets: () => order.stock?.market ?? '',
  };
  // the form and the lists stay in sight
  const beside = () => root.current?.closest('.own-panel')?.querySelector('.beside-form');
  return (
    <WatchedForm {...handled} room={beside} isShown={isShown} isSending={form.isSubmitting}>
      <div ref={root} className={classes('order-form declared', business.isLong && 'long')}>
        <FormView
          name={business.type}
          form={form}
          rows={rows}
          controls={{ ...controls, ...props.controls }}
          side={side.theme}
          // an account stays from one declaration to the next: Enter stops there while none is chosen
          steps={order.asset ? business.steps : [...business.steps, 'projectid']}
          oneMessage
        >
          {children}
          <SubmitButton form={form} size="l">
            {form.isSubmitting ? '申报处理中…' : `${side.label}申报`} {!form.isSubmitting && <small>Enter</small>}
          </SubmitButton>
        </FormView>
        <footer>
          <WorkflowButton {...handled} room={beside} />
        </footer>
      </div>
    </WatchedForm>
  );
});

const notes: Readonly<Record<string, (order: DeclaredOrder) => ReactNode>> = {
  price: (order) => {
    const { ownPrice, priceTip } = order.business;
    // Where the business brings its own price, the sum and interest notes give way to its tip, or
    // to nothing if it has none.
    return ownPrice ? priceTip && <PriceTip order={order} tip={priceTip} /> : <PriceNote order={order} />;
  },
  num: (order) => <QuantityNote order={order} />,
};

function noteBelow(name: string, { figures, isRate }: DeclaredBusiness) {
  // Figures of the business come first, even where it deals in rates. Otherwise a rate gets no
  // note at all, since the defaults would reckon with it as a price; other businesses fall back to
  // `notes`, which knows only `price` and `num`.
  const told = figures?.[name];
  if (told) return (order: DeclaredOrder) => <Figures told={told} order={order} />;
  return isRate ? undefined : notes[name];
}

interface FiguresProps {
  told(order: DeclaredOrder): readonly Figure[];
  order: DeclaredOrder;
}

/**
 * Labels serve as keys, so two figures of one field must not share a label.
 */
const Figures = observer(({ told, order }: FiguresProps) => (
  <span className="order-sum">
    {told(order).map(({ label, value, unit }) => (
      <span key={label}>
        {label} <b>{value}</b> {unit}
      </span>
    ))}
  </span>
));

function controlsOf(order: DeclaredOrder) {
  // The names by which a business description refers to its controls. `props.controls` is spread
  // after these in the form, so an entry of the same name there replaces one of these.
  return {
    stock: CodeField,
    orderPrice: (field: Omit<ComponentProps<typeof PriceBox>, 'order'>) => <PriceBox {...field} order={order} />,
    declaredQuantity: (field: ControlProps<string>) => <Quantity {...field} order={order} />,
    faceValue: (field: ControlProps<string>) => <FaceValue {...field} order={order} />,
  };
}

type BoxProps = ControlProps<string> & { order: DeclaredOrder };

/**
 * The step is the security's `buyunit`, or 10 while that is missing or 0. The placeholder stays
 * empty while records are lacking, so no available quantity is claimed that isn't known.
 */
const Quantity = observer(function Quantity({ order, ...field }: BoxProps) {
  const lacksRecords = useLacksRecords([order.asset?.projectid]);
  return (
    <QuantityField
      {...field}
      decimals={0}
      step={order.security?.buyunit || 10}
      unit={order.unit}
      placeholder={lacksRecords ? '' : order.available.placeholder}
      onFocus={(event) => event.target.select()}
    />
  );
});

/** The quantity once more, as its face value. */
const FaceValue = observer(function FaceValue({ order, ...field }: BoxProps) {
  // Both boxes edit `num`; this one keeps no value of its own, and the value and handler below
  // override those of the field. On leaving it the quantity is cut to whole bonds: 12.7 becomes
  // 12, while 0.4 or text that is no number becomes empty.
  const num = order.form.$('num');
  return (
    <BondQuantityInput
      {...field}
      isFace
      decimals={0}
      step={order.security?.buyunit || 10}
      value={num.value}
      onChange={(text) => num.edit(text)}
      onFocus={(event) => event.target.select()}
      // part of a bond is none
      onBlur={() => num.value && num.edit(String(Math.floor(numberOf(num.value)) || ''))}
    />
  );
});

/**
 * In milliseconds.
 */
const TOLD_FOR = 3000;

/** For as long as it takes to read it, after another price has come to stand there. */
const PriceTip = observer(function PriceTip({ order, tip }: { order: DeclaredOrder; tip: string }) {
  const price = order.form.$('price').value;
  const [told, setTold] = useState('');
  // Each new price starts the time over, because the cleanup stops the timer of the one before.
  // Prices that come at 0 and 2 seconds keep the tip until second 5. An empty price shows nothing.
  useEffect(() => {
    setTold(price);
    const timer = setTimeout(() => setTold(''), TOLD_FOR);
    return () => clearTimeout(timer);
  }, [price]);
  if (!told) return null;
  return (
    <span className="price-cage whole" role="status">
      <Icon name="warning" size={14} /> {tip}
    </span>
  );
});

/** What one bond costs with the interest that has accrued. */
const PriceNote = observer(function PriceNote({ order }: { order: DeclaredOrder }): ReactNode {
  // A quote fault is told before anything else, even without a stock or a price. The other figures
  // need a bond and a price above 0, which also keeps out text that is no number.
  const { stock, isBond, quoteFault, host } = order;
  const price = numberOf(order.form.values.price);
  if (quoteFault) return <span className="price-cage">没有最新行情，请自行核对价格</span>;
  if (!stock || !isBond || !(price > 0)) return null;
  const { market, stkcode } = stock;
  return (
    <span className="order-sum">
      <span>
        全价 <b>{toFixed(dirtyPrice(host.cache, market, stkcode, price), 4)}</b>
      </span>
      <span>
        应计利息 <b>{toFixed(nextInterest(host.cache, market, stkcode), 4)}</b>
      </span>
    </span>
  );
});

const QuantityNote = observer(function QuantityNote({ order }: { order: DeclaredOrder }): ReactNode {
  const lacksRecords = useLacksRecords([order.asset?.projectid]);
  const { stock, asset, available, unit, isBond, host, business } = order;
  const { price, num } = order.form.values;
  // A bond is paid for at its dirty price, that is with accrued interest; everything else costs
  // the price as typed.
  const cost = stock && isBond ? dirtyPrice(host.cache, stock.market, stock.stkcode, price) : numberOf(price);
  // Empty or unreadable input counts as 0, and the sum is then left out below. For something other
  // than a bond, a price of 10.5 and a quantity of 200 show 2100. `BondShares` is offered only
  // while no quantity is typed, so it never replaces one.
  const money = mul(cost || 0, numberOf(num) || 0);
  return (
    <span className="order-sum">
      <Available told={asset ? available.placeholder : ''} unit={unit} accounts={[asset?.projectid]} />
      {!num && !lacksRecords && available.numAvail > 0 && unit === '张' && (
        <BondShares
          available={available.numAvail}
          unit={order.lot}
          onPick={(share) => order.form.$('num').edit(share)}
        />
      )}
      {money > 0 && !business.ownPrice && (
        <span>
          {isBond ? '结算金额' : '约'} <b>{formatMoneyDefault(money)}</b> 元
        </span>
      )}
    </span>
  );
});
