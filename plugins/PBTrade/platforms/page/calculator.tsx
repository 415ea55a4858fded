/*
 * Shows a bond calculator beside an order form and takes the reckoned price into that form. The
 * order supplies the bond and the decimals, while a `BondCalculator` kept for that order holds the
 * inputs and results. Submitting its form reckons, the radio group switches between net and full
 * price, and the observer redraws as either object changes.
 */
import { firmToday } from '@ob/renderer';
import { bondFacts, netpriceflag, sub, type TradeRow, toFixed } from '@ob/trade';
import { Button, FormView, RadioGroup } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import type { DeclaredOrder } from '../../order-entry/common/declared-order';
import { BondCalculator } from '../common/bond-calculator';
import './calculator.css';

/**
 * Keyed weakly by the order: inputs and results survive a redraw or remount, and the calculator
 * can be collected together with its order.
 */
const calculators = new WeakMap<DeclaredOrder, BondCalculator>();

/** Each form has its own, for as long as it lives. */
function calculatorOf(order: DeclaredOrder): BondCalculator {
  const host = { ask, cache: tradeCacheStore, today: firmToday };
  // The host matters for the first call with an order; later calls find the calculator and store
  // the same one again.
  const calculator = calculators.get(order) ?? new BondCalculator(order, host);
  calculators.set(order, calculator);
  return calculator;
}

const kinds = [
  { value: netpriceflag.netprice, label: '净价' },
  { value: netpriceflag.fullprice, label: '全价' },
];

/** Beside a form for bonds: what one costs at a yield. A click on the price takes it into the form. */
export const Calculator = observer(function Calculator({ order }: { order: DeclaredOrder }) {
  const calculator = calculatorOf(order);
  const { form, price, prices, reckoned, isOld } = calculator;
  const { stock, decimals } = order;
  // Undefined until a security is chosen that the cache knows as a bond; its facts are then left
  // out below. Their own 应计利息 is dropped, because the list already has that caption as full less
  // net price (101.5 - 100.2 = 1.3) and captions serve as keys.
  const bond = stock && tradeCacheStore.bond(stock.market, stock.stkcode);
  // Shows at least three decimals: an order with 2 gets 3, one with 4 keeps 4. What isn't reckoned
  // yet stands as "--".
  const told = (value: number | undefined) => (value === undefined ? '--' : toFixed(value, Math.max(decimals, 3)));
  return (
    <section className="bond-calculator" aria-label="债券计算器">
      <header>
        债券计算器 <span>{stock?.name}</span>
      </header>
      <FormView form={form}>
        <Button type="submit" disabled={!order.isBond || form.isSubmitting}>
          {form.isSubmitting ? '计算中…' : '计算'}
        </Button>
      </FormView>
      <div className="kind">
        {reckoned ? '计算价格' : '当前价格'}
        <RadioGroup
          joined
          label="计算价格"
          options={kinds}
          value={form.values.priceType}
          onChange={(priceType) => form.set({ priceType })}
        />
      </div>
      <button
        type="button"
        className="price"
        title="填入委托价格"
        disabled={!calculator.canTake}
        onClick={() => {
          // The price goes in first, then the cursor moves on to the quantity, the next thing to
          // fill in.
          calculator.take();
          order.form.focus('num');
        }}
      >
        {told(price)}
      </button>
      {isOld && <p role="status">日期或收益率已改变，请重新计算</p>}
      <dl>
        {[
          ['净价', told(prices?.net)],
          ['应计利息', told(prices && sub(prices.full, prices.net))],
          ['全价', told(prices?.full)],
          ...(bond ? bondFacts(bond as TradeRow).filter(([caption]) => caption !== '应计利息') : []),
        ].map(([caption, text]) => (
          <div key={caption}>
            <dt>{caption}</dt>
            <dd>{text}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
});
