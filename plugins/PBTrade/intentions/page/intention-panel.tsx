/*
 * Shows the intention that is in the order form: a header that toggles the order book, a list of
 * facts, the form itself and the algorithm field inside it. Everything is drawn from the one
 * IntentionOrderStore passed down, and without a selected intention an empty hint takes the place
 * of facts and form. Details joins the intention's own fields with the holding and money found in
 * the trade cache. Algorithm derives the chase options from the side, the business type, the stock
 * and the limit price.
 */
import { firmToday } from '@ob/renderer';
import {
  CashType,
  Dict,
  PBDicts as F,
  formatMoneyDefault,
  formatQty,
  getStkName,
  isHKMarket,
  numberOf,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { Checkbox, type ControlProps, classes, Empty, type FormControls, Progress } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useMemo } from 'react';
import type { AlgoSelectionStore } from '../../algorithms/common/algo-store';
import { createAutoOrderHandicap, isChasedAsBond } from '../../algorithms/common/chase-options';
import { AlgorithmField } from '../../algorithms/page/algorithm-field';
import { tradeCacheStore } from '../../data/page/trade-data';
import { OrderForm } from '../../order-entry/page/order-form';
import { isOverdue, STATUS, statusTexts } from '../common/intention-list';
import type { IntentionOrderStore } from '../common/intention-order';

interface PanelProps {
  order: IntentionOrderStore;
  isShown: boolean;
}

/**
 * Extra field kinds for OrderForm, looked up by name. The field's value is a CashType string, so
 * the checkbox translates both ways: ticked is PRIVATE_CASH, unticked NORMAL_CASH, and any other
 * value shows as unticked.
 */
const controls = {
  specialCash: ({ value, onChange, disabled }: ControlProps<string>) => (
    <Checkbox
      checked={value === CashType.PRIVATE_CASH}
      disabled={disabled}
      onChange={(isSpecial) => onChange(isSpecial ? CashType.PRIVATE_CASH : CashType.NORMAL_CASH)}
    >
      专项
    </Checkbox>
  ),
} as FormControls;

/** Makes instructions of the intention that was taken out of the inbox. */
export const IntentionExecPanel = observer(function IntentionExecPanel({ order, isShown }: PanelProps) {
  // The header takes the side's theme only while there is an intention; without one it has no
  // class.
  const { selectedInstr: advice, showFlag, side } = order;
  return (
    <section className="order-panel intention-panel" aria-label="意向执行">
      <header className={advice && side.theme}>
        <b>意向执行</b>
        <button
          type="button"
          className="show-book"
          tabIndex={-1}
          aria-pressed={showFlag}
          onClick={() => order.toggleShow()}
        >
          证券行情
        </button>
      </header>
      {advice ? (
        <>
          <Details order={order} advice={advice} />
          <OrderForm {...{ order, isShown, controls }}>
            <Algorithm order={order} />
          </OrderForm>
        </>
      ) : (
        <Empty title="尚未选择交易意向" hint="双击右侧的意向单，将交易意向信息代入后下达指令。" />
      )}
    </section>
  );
});

/**
 * Stands for whatever is falsy among the facts: undefined, an empty text, or the false of a rate
 * that isn't a number.
 */
const NOTHING = '—';

const Details = observer(function Details({ order, advice }: { order: IntentionOrderStore; advice: TradeRow }) {
  const { stock, security } = order;
  // Undefined while the order has no funds; the two account facts then show the dash.
  const account = order.funds[0]?.asset as TradeRow | undefined;
  const projectid = advice[F.FN_PROJECTID];
  const [market, stkcode] = [textOf(advice[F.FN_MARKET]), textOf(advice[F.FN_STKCODE])];
  // the money and the holding are pushed
  void order.orderData;
  // No holding is shown as 0, unlike the money below, where a missing figure stays unknown.
  const held = tradeCacheStore.holding(projectid, market, stkcode)?.[F.FN_STKHOLDQTY];
  const money = tradeCacheStore.getFundProjectComb(projectid)?.[F.FN_T0INSASSETAVL];
  // Being overdue outranks the status that the intention carries, so an expired one is shown as
  // expired whatever its manager's side last said.
  const status = isOverdue(advice, firmToday()) ? STATUS.expired : textOf(advice[F.FN_AGENT_STATUS]);
  // In percent. 45 fills the bar to 0.45 and reads 45%; 120 fills it to 1, the most it is given,
  // while the text still says 120%.
  const rate = numberOf(advice[F.FN_MATCHRATE]);
  const facts: readonly (readonly [string, ReactNode])[] = [
    ['产品/账户', account && `${textOf(account['fundname'])}/${textOf(account['projectname'])}`],
    ['资金账户', account && textOf(account['exfundacct'])],
    [
      '可用资金',
      // nothing told is not nothing left
      money === undefined ? undefined : formatMoneyDefault(money),
    ],
    ['意向名称', textOf(advice[F.FN_ADVICENAME])],
    ['意向数量', formatQty(advice[F.FN_ADVICEQTY])],
    [
      '完成比例',
      Number.isFinite(rate) && (
        <>
          <Progress value={Math.min(1, rate / 100)} label="完成比例" /> {rate}%
        </>
      ),
    ],
    ['未执行数量', formatQty(advice[F.FN_ADVICEQTY_REST])],
    ['持仓数量', formatQty(held ?? 0)],
  ];
  // The lot size appears for Hong Kong stocks only, and the status only where it differs from
  // normal. A fact's title repeats its text just for strings, as the progress bar is an element.
  return (
    <div className="intention-facts">
      <h3>
        <span>{stkcode}</span> {getStkName(advice)}
        {stock && isHKMarket(stock.market) && <small>一手 = {security?.buyunit}股</small>}
        {status !== STATUS.normal && <em role="status">{statusTexts[status]}</em>}
      </h3>
      <dl>
        {facts.map(([title, value]) => (
          <div key={title}>
            <dt>{title}</dt>
            <dd className={classes(!value && 'none')} title={typeof value === 'string' ? value : undefined}>
              {value || NOTHING}
            </dd>
          </div>
        ))}
      </dl>
    </div>
  );
});

const Algorithm = observer(function Algorithm({ order }: { order: IntentionOrderStore }) {
  const { stock, business, form, hasOwnPrices, limitPrice } = order;
  const { opType } = form.values;
  const isBond = isChasedAsBond(stock || undefined);
  // A limit price of 0 or below counts as none.
  const isLimited = limitPrice > 0;
  // Kept between renders so that AlgorithmField gets the same object until one of the four inputs
  // changes; a new input used inside has to join the dependencies. With a limit price the mode is
  // replaced by price_mode_autoAddOrder2Bond, whatever the options came with.
  const chasing = useMemo(() => {
    const options = createAutoOrderHandicap({ opType }, business.type, isBond);
    return isLimited ? { ...options, mode: Dict.price_mode_autoAddOrder2Bond } : options;
  }, [opType, business.type, isBond, isLimited]);
  return (
    <AlgorithmField
      selection={order.algorithm as AlgoSelectionStore}
      options={chasing}
      market={stock?.market}
      hasOwnPrices={hasOwnPrices}
      isLimited={isLimited}
    />
  );
});
