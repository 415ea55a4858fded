/*
 * Draws a buying and a selling form for the current panel with the worth of its ETF between them,
 * and sends the orders. DealArea takes the profit once through useProfit and hands it to both
 * SideForms, so the two sides are drawn from the same value. What the user sets goes to
 * etfPanelStore and comes back from there as the value shown. A button ends in order, which reads
 * the store at the moment of the press, lets basketOrderOf refuse or build the order, and passes a
 * built one to etfChannel.
 */
import { formatMoneyDefault, numberOf, PBDicts, systemClock } from '@ob/trade';
import { Button, classes, NumberInput, Select, toast } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useReducer } from 'react';
import { priceWays } from '../../common/trade-setting';
import { profitValue } from '../../funds/common/profits';
import { etfChannel, etfPanelStore, etfProfits, etfStore } from '../../page/stores';
import { basketOrderOf, type Kind, type Side, sides } from '../common/basket-order';

/** A button of a panel counts once within this time. */
const ONCE = 3000;
/**
 * When each button was last accepted. It stands outside the components, so drawing the area anew
 * doesn't free a button early.
 */
const pressed = new Map<string, number>();

/** The trading window is asked for what is shown here. */
function order(side: Side, kind: Kind): void {
  // Read at the press and not handed in from the last drawing, so the order is built from what the
  // store holds now.
  const { currentETF: panel, currentBaseInfo: etf, calcConstituentData: rows, heldFault } = etfPanelStore;
  const now = systemClock.passed();
  // Panel, side and kind together: buying a basket in one panel holds up neither the sale there
  // nor the same button of another panel.
  const button = `${panel?.id}:${side}:${kind}`;
  // A button without an entry counts as pressed infinitely long ago, so its first press passes
  // whatever the clock says. After a press at 1000, one at 3999 is dropped and one at 4000 counts.
  if (now - (pressed.get(button) ?? Number.NEGATIVE_INFINITY) < ONCE) return;
  const profitSno = String(etfProfits.of(etf?.ofstkid)?.sno ?? '');
  const isPriceFresh = etfPanelStore.isPriceFresh();
  const wish = basketOrderOf({ side, kind, panel, etf, rows, profitSno, isPriceFresh, heldFault });
  // A refused press leaves before it is noted, so the user can mend the fault and press again at
  // once.
  if ('fault' in wish) return void toast({ type: 'warning', content: wish.fault, duration: 3000 });
  // Noted ahead of the sending, so a second press is dropped whatever comes of the first.
  pressed.set(button, now);
  // The side alone picks the call. Whether the basket or the ETF is meant has gone into
  // basketOrderOf and isn't looked at again here.
  if (side === 'buy') etfChannel.makeUpToTargetqty(wish.order);
  else etfChannel.saleStkhold(wish.order);
}

/**
 * Neither comparison holds for 0 or NaN, so both stay without a colour.
 */
const colour = (value: number) => (value > 0 ? 'up' : value < 0 ? 'down' : undefined);
/**
 * A price of 0 is shown like a missing one, as '-'.
 */
const price = (value: unknown, decimals = 3) => (numberOf(value) ? formatMoneyDefault(value, decimals) : '-');

function useProfit() {
  const { currentBaseInfo: etf } = etfPanelStore;
  // The number itself is never read. Counting up gives React a changed state, so the component is
  // drawn again and the profit below is read anew.
  const [, drawAgain] = useReducer((count: number) => count + 1, 0);
  const stkid = etf?.ofstkid;
  useEffect(() => {
    // Changes of other ETFs are passed over here, while the two subscriptions below redraw on
    // whatever they report.
    const profits = etfProfits.onUpdate((changed) => stkid && changed.includes(stkid) && drawAgain());
    const states = etfProfits.onStateChange(drawAgain);
    const values = etfStore.onIopvChange(drawAgain);
    // Runs when the ETF changes and on unmounting. Without it the callback for the former ETF
    // would go on redrawing.
    return () => {
      profits.dispose();
      states.dispose();
      values.dispose();
    };
  }, [stkid]);
  return etfProfits.of(stkid);
}

interface SideProps {
  side: Side;
  profit: ReturnType<typeof useProfit>;
  /** No newer one can come. */
  isOld: boolean;
}

/**
 * One form for both sides: the side picks the words, the profit field, the totals and the names of
 * the settings, so 'buy' reads and writes buyType and buyFloat. A new side would need all of
 * these.
 */
const SideForm = observer(function SideForm({ side, profit, isOld }: SideProps) {
  const { currentETF: panel, currentETFQuote: quote, panelData } = etfPanelStore;
  if (!panel) return null;
  const words = sides[side];
  const isBuy = side === 'buy';
  // Undefined means not known and is drawn as '-', while a real 0 is drawn as an amount without
  // colour.
  const value = profitValue(profit, isBuy ? 'premium_profit' : 'discount_profit');
  const gained = numberOf(value);
  const [money, count] = isBuy ? [panelData.buyMoney, panelData.buyCount] : [panelData.sellMoney, panelData.sellCount];
  return (
    <div className="side-form" role="group" aria-label={`${words.operation}篮子`}>
      <div className="way-line">
        <Select
          aria-label={`${words.operation}取价`}
          className="way"
          options={priceWays[side]}
          value={panel.settings[`${side}Type`]}
          onChange={(way) => etfPanelStore.set({ [`${side}Type`]: way })}
        />
        <NumberInput
          label="浮动:"
          title="在取得的价格上加减（元）"
          value={panel.settings[`${side}Float`]}
          onChange={(float) => etfPanelStore.set({ [`${side}Float`]: float || '0' })}
          {...{ step: 0.01, precision: 2, min: '-99999999', stepType: 'button', isSelectAll: true }}
        />
      </div>
      <dl>
        <Figure label="篮子金额:">{formatMoneyDefault(money, 2)}</Figure>
        <Figure label="品种数:">{count}</Figure>
        <Figure label={`ETF${words.short}一价格:`}>{price(quote?.[words.price])}</Figure>
        <Figure
          label={`${words.profit}:`}
          className={classes('big', isOld ? 'old' : value !== undefined && colour(gained))}
        >
          {value === undefined ? '-' : formatMoneyDefault(value, 2)}
        </Figure>
      </dl>
      <div className="acts">
        <Button kind={side} onClick={() => order(side, 'basket')}>{`${words.operation}篮子`}</Button>
        <Button kind={side} onClick={() => order(side, 'etf')}>{`${words.action}ETF`}</Button>
      </div>
    </div>
  );
});

function Figure({ label, className, children }: { label: string; className?: string; children: React.ReactNode }) {
  return (
    <div className={className}>
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}

/** Buy the basket and create the ETF, what the ETF is worth, redeem it and sell the basket. */
export const DealArea = observer(function DealArea() {
  const { currentBaseInfo: etf, currentETFQuote: quote, quoteFault, panelData } = etfPanelStore;
  const profit = useProfit();
  // One state for all profits: it greys the profit of both sides, the IOPV and the DIOPV together.
  const isOld = etfProfits.oldSince !== undefined;
  const old = classes(isOld && 'old');
  const last = numberOf(quote?.lastprice) || 0;
  // Stays 0 unless both prices are there, so a missing close doesn't paint the price as risen.
  // With 3.05 now and 3.00 at the close it is about 0.05, which gives 'up'.
  const change = last && quote?.closeprice ? last - quote.closeprice : 0;
  const told = etf && etfStore.getETFIopvCache(etf.market, etf.etfcode0);
  // The cached value comes first, and the base info steps in only where that is null or undefined,
  // so a cached 0 stays 0. What isn't a number ends as 0 too, which toFixed below needs.
  const iopv = numberOf(told?.[PBDicts.FN_ETF_IOPV] ?? etf?.['iopv']) || 0;
  const money = (value: number) => formatMoneyDefault(value, 2);
  return (
    <div className="deal-area">
      <SideForm side="buy" {...{ profit, isOld }} />
      <dl className="worth">
        <Figure label="最新价:" className={classes('big', 'whole', quoteFault ? 'old' : colour(change))}>
          <span title={quoteFault}>{price(quote?.lastprice)}</span>
        </Figure>
        <Figure label="IOPV:" className={old}>
          {iopv.toFixed(4)}
        </Figure>
        <Figure label="DIOPV:" className={old}>
          {formatMoneyDefault(profitValue(profit, 'diopv') ?? 0, 4)}
        </Figure>
        <Figure label="涨停市值:">{money(panelData.limitUpMarketValue)}</Figure>
        <Figure label="跌停市值:">{money(panelData.limitDownMarketValue)}</Figure>
        <Figure label="停牌市值:">{money(panelData.stopMarketValue)}</Figure>
        <Figure label="替代市值:">{money(panelData.replaceMarketValue)}</Figure>
      </dl>
      <SideForm side="sell" {...{ profit, isOld }} />
    </div>
  );
});
