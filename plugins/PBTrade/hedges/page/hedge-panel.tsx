/*
 * Draws the hedge form, with a column for the shares, a column for the futures and the terms that
 * join them below. The mode picks which HedgeOrder of the shared store is shown; partsOf turns
 * that order into fields and rows, and FormView renders them. The small notes under the fields are
 * observers of their own that read faults and sums from the hedge. Submitting goes through the
 * form, while the trial button calls the hedge directly.
 */
import { formatMoneyDefault, formatQty, hedgeMode, hedgeRulesPriority, numTypeConst } from '@ob/trade';
import {
  Button,
  type ControlProps,
  type FormControls,
  type FormLine,
  FormView,
  Icon,
  NumberField,
  SubmitButton,
  TabStrip,
} from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, type ReactNode, useEffect, useMemo, useRef } from 'react';
import type { OrderValues } from '../../order-entry/common/order-business';
import { useCodeField } from '../../order-entry/page/code-field';
import { PriceBox, PriceNote } from '../../order-entry/page/order-controls';
import { TemplateField } from '../../order-entry/page/template-field';
import { ToggleField } from '../../order-entry/page/toggle-field';
import { hedgeTermsOf } from '../common/hedge-form';
import type { HedgeOrder } from '../common/hedge-order';
import { getHedgeModeBasisTips } from '../common/hedge-texts';
import { ChaseBox } from './hedge-chase';
import { showActionExplain } from './hedge-explain';
import { hedgeOrders } from './hedge-orders';
import '../../order-entry/page/order-form.css';
import '../../order-entry/page/order-panel.css';
import './hedge.css';

const { LongShortOpen, LongShortClose } = hedgeMode;
const modes = [
  { id: LongShortOpen, label: '多空开仓' },
  { id: LongShortClose, label: '多空平仓' },
];

/** Both legs of a hedge and the terms that tie them together, filled in as one form. */
export const HedgePanel = observer(function HedgePanel({ isShown }: { isShown: boolean }) {
  // The store outlives this component, so what was filled in is still there when the panel is
  // mounted again.
  const store = hedgeOrders();
  const root = useRef<HTMLElement>(null);
  // The field is looked up at call time within this panel, because the form below is replaced when
  // the mode changes.
  useCodeField(() => root.current?.querySelector<HTMLInputElement>('[data-field=stock] input'), isShown);
  return (
    <section ref={root} className="hedge-panel order-panel" aria-label="期现下单">
      <header className={store.isLongShortOpen ? 'buy' : 'sell'}>
        <TabStrip
          className="as-segments"
          label="对冲方式"
          tabs={modes}
          value={store.mode}
          onChange={(mode) => store.setMode(mode)}
        />
        <button type="button" className="tm-icon-button" title="期现功能说明" tabIndex={-1} onClick={showActionExplain}>
          <Icon name="info" size={14} />
        </button>
      </header>
      <HedgeForm key={store.mode} hedge={store.formState} isShown={isShown} />
    </section>
  );
});

/**
 * The panel keys this by mode, so switching between opening and closing mounts a new form instead
 * of reusing field state from the other mode.
 */
const HedgeForm = observer(function HedgeForm({ hedge, isShown }: { hedge: HedgeOrder; isShown: boolean }) {
  const { order, isClosing } = hedge;
  // The hedge is watched just while the page is shown. Hiding it, or getting another hedge,
  // disposes the old watch before a new one starts.
  useEffect(() => {
    if (!isShown) return;
    const watching = hedge.watch();
    return () => watching.dispose();
  }, [hedge, isShown]);
  // Built once per hedge. partsOf creates the price control as a function, and a new function on
  // each render would be a new component type to React, which mounts such a field anew and loses
  // its focus.
  const { controls, rows } = useMemo(() => partsOf(hedge), [hedge]);
  const { form } = order;
  return (
    <div className="order-form paired">
      <FormView
        name="hedge"
        className="hedge-form"
        columns={2}
        side={isClosing ? 'sell' : 'buy'}
        steps={order.business.steps}
        oneMessage
        {...{ form, rows, controls }}
      >
        <Button size="l" onClick={() => void hedge.tryOut()}>
          试算
        </Button>
        <SubmitButton form={form} size="l">
          {form.isSubmitting ? '下单处理中…' : isClosing ? '平仓下单' : '开仓下单'}{' '}
          {!form.isSubmitting && <small>Enter</small>}
        </SubmitButton>
      </FormView>
    </div>
  );
});

/**
 * Closing has other fields than opening: it asks for the existing combination on top, and drops
 * both the choice of basket and the scheme name.
 */
function partsOf(hedge: HedgeOrder): { controls: FormControls; rows: readonly FormLine<OrderValues>[] } {
  const { order, isClosing } = hedge;
  // The node is made once, so what it shows can change just because the components in it observe
  // the hedge themselves.
  const content = (node: ReactNode, span = 1) => ({ content: () => node, span });
  // one column a leg, and below them what ties them together
  const stocks = [
    'stkAccount',
    ...(isClosing ? [] : [{ fields: ['templetType', 'code'] }]),
    { fields: ['stkPriceMode', 'stkPriceType'] },
    // an offset from the price, or the kinds of market order
    { fields: ['mark', 'priceDiff', 'priceDiffType', 'stkPriceTypeSH', 'stkPriceTypeSZ'] },
    { fields: ['stkNum'], note: () => <StockNote hedge={hedge} /> },
    'priority',
    { fields: ['isBasis', 'symbol', 'basis'] },
  ];
  // Must have as many entries as `stocks`, because the two are paired by index: seven each when
  // opening, six each when closing. A missing entry would put undefined into the rows, a surplus
  // one would never show.
  const futures = [
    'ftAccount',
    { fields: ['stock', 'hedgeflag'] },
    { fields: ['priceMode', 'priceType'] },
    { fields: ['price'], note: () => <FuturesPriceNote hedge={hedge} /> },
    { fields: ['num', 'numType'], note: () => <FuturesNote hedge={hedge} /> },
    { fields: ['stkQty', 'stkUnit', 'ftQty'], label: '联动参数' },
    ...(isClosing ? [] : [{ fields: ['schemename'], note: () => <SchemeNote hedge={hedge} /> }]),
  ];
  // The pairs are flattened into one run, share line then futures line, and the form's two columns
  // set them side by side again. What spans 2 takes a full row.
  return {
    controls: {
      // PriceBox needs the order besides the usual control props, so it is bound here.
      orderPrice: (props: Omit<ComponentProps<typeof PriceBox>, 'order'>) => <PriceBox {...props} order={order} />,
      orderQuantity: LotsBox,
      template: TemplateField,
      toggle: ToggleField,
    } as FormControls,
    rows: [
      ...(isClosing ? [{ fields: ['isCheckScheme', 'schemeid'], label: '期现组合', span: 2 }] : []),
      content(<LegTitle hedge={hedge} isStock />),
      content(<LegTitle hedge={hedge} />),
      ...stocks.flatMap((line, index) => [line, futures[index]]),
      content(<Terms hedge={hedge} />, 2),
    ] as readonly FormLine<OrderValues>[],
  };
}

/**
 * The legs go opposite ways. When opening, the shares are bought and the futures sold; when
 * closing, the other way round. So a leg sells when isClosing equals isStock: closing shares give
 * true and true, opening futures false and false. Boolean is needed as isStock is undefined for
 * futures.
 */
const LegTitle = ({ hedge, hedge: { isClosing }, isStock }: { hedge: HedgeOrder; isStock?: boolean }) => (
  <h3 className={`leg ${isClosing === Boolean(isStock) ? 'sell' : 'buy'}`}>
    {isStock ? '现货' : '期货'}
    <b>{isStock ? (isClosing ? '卖出' : '买入') : isClosing ? '买入平仓' : '卖出开仓'}</b>
    {isStock && <ChaseBox hedge={hedge} />}
  </h3>
);

/** Lots or money, as the unit beside it says. */
function LotsBox({ onChange, value, ...props }: ControlProps<string>) {
  // No decimals, whichever unit is chosen. This comes before the spread, so a field's own props
  // can still set it.
  return <NumberField decimals={0} {...props} value={value} onChange={onChange} />;
}

const StockNote = observer(function StockNote({ hedge: { stocks } }: { hedge: HedgeOrder }) {
  const { count, money } = stocks.summary;
  // A fault of the basket itself goes before one of its quotes, and either takes the place of the
  // sums.
  const fault = stocks.fault || stocks.quoteFault;
  if (fault) return <span className="fault">{fault}</span>;
  // Nothing to sum up yet. With rows, the note reads like 298/300: those counted in the summary
  // out of the whole basket.
  if (!stocks.rows.length) return '';
  return (
    <span className="order-sum">
      <span>
        <b>{count}</b>/{stocks.rows.length} 只
      </span>
      <span>
        约 <b>{formatMoneyDefault(money)}</b> 元
      </span>
    </span>
  );
});

const FuturesPriceNote = observer(function FuturesPriceNote({ hedge }: { hedge: HedgeOrder }) {
  // A fault of the futures leg hides the usual price note.
  const { futuresErrorTips } = hedge;
  return futuresErrorTips ? <span className="fault">{futuresErrorTips}</span> : <PriceNote order={hedge.order} />;
});

const FuturesNote = observer(function FuturesNote({ hedge }: { hedge: HedgeOrder }) {
  const { num, count } = hedge.futuresSummary;
  if (!hedge.futuresRows.length) return '';
  // The message about capped lots replaces the sums instead of standing next to them.
  if (hedge.cappedLots) return <span className="fault">{hedge.cappedLots}</span>;
  // The total of lots appears just when the quantity was entered as money, where the lots are
  // derived and can't be read from the field.
  return (
    <span className="order-sum">
      {hedge.futuresAvailable && <span>{hedge.futuresAvailable} 手</span>}
      {hedge.values.numType === numTypeConst.MONEY_TYPE && (
        <span>
          共 <b>{formatQty(num)}</b> 手
        </span>
      )}
      <span>
        合约价值 <b>{formatMoneyDefault(count)}</b> 元
      </span>
    </span>
  );
});

const SchemeNote = observer(function SchemeNote({ hedge: { knownScheme } }: { hedge: HedgeOrder }) {
  // '0' means that no existing combination is known, so there is nothing to say.
  return knownScheme === '0' ? '' : `并入已有组合 ${knownScheme}`;
});

/** What will happen, in words. */
const Terms = observer(function Terms({ hedge }: { hedge: HedgeOrder }) {
  const terms = hedgeTermsOf(hedge.values);
  const { basisTips, strategyTips } = getHedgeModeBasisTips(terms, hedge.futuresSummary.name);
  // Trading both legs at once needs no quantities. With a leading leg, the sentence would have
  // gaps until both are filled in, so until then the hint for that leg is shown.
  const isTold = terms.priority === hedgeRulesPriority.Meanwhile || (terms.stkQty && terms.ftQty);
  return (
    <p className="terms">
      {basisTips} {isTold ? strategyTips : linked[terms.priority]}
    </p>
  );
});

/**
 * Has no entry for trading at once, as Terms never looks it up for that priority.
 */
const linked: Readonly<Record<string, string>> = {
  [hedgeRulesPriority.Stock]: '联动参数：现货每成交多少，触发期货下单多少手',
  [hedgeRulesPriority.Futures]: '联动参数：期货每成交多少手，触发现货下单多少',
};
