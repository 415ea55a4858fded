import { CacheStore, ExtraLayers, OrderBook, PluginPart, useShortcuts } from '@ob/renderer';
import { Dict, formatMoneyDefault, formatQty, opTypeConst, PriceMode, quotedStock, textOf } from '@ob/trade';
import { Button, classes, PriceField, QuantityField, Select, StockField, toast } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react';
import { etfPanelStore } from '../../page/stores';
import { bookShares, quoteFigures } from '../common/figures';
import { takesMarketOrders } from '../common/order-flags';
import type { Clicked } from '../common/quick-order';
import {
  accountName,
  chosenStock,
  followWindow,
  profitSno,
  quantityUnit,
  quickOrder,
  searchStocks,
} from './quick-order-desk';
import './quick-order.css';

const { Buy, Sale } = opTypeConst;
/** Leads to the code, as on the trade's own pages. */
const CODE_KEY = 'Alt+1';
const fields: Readonly<Record<string, string>> = {
  请输入正确的代码: 'stock',
  请输入正确的数量: 'num',
  请输入正确的价格: 'price',
};

/** One security to buy or sell, with its book and its last trades. */
export const QuickOrder = observer(function QuickOrder() {
  const root = useRef<HTMLElement>(null);
  useEffect(() => {
    const following = followWindow();
    return () => following.dispose();
  }, []);
  const focus = (name: string) => {
    const field = root.current?.querySelector<HTMLElement>(`[data-field="${name}"] :is(input, button)`);
    field?.focus();
    if (field instanceof HTMLInputElement) field.select();
  };
  useShortcuts({ [CODE_KEY]: () => focus('stock') });

  const order = (opType: string, clicked?: Clicked) => {
    const about = { sno: profitSno(), ...(clicked && { clicked }) };
    const refusal = quickOrder.buySale(etfPanelStore.currentETF?.projectid ?? '', opType, about);
    if (!refusal) return;
    toast({ type: 'warning', content: refusal, duration: 3000 });
    const field = fields[refusal];
    if (field) focus(field);
  };
  return (
    <section ref={root} className="panel quick-order-panel" aria-label="快速下单">
      <header>
        <b>快速下单</b>
        <span>{accountName()}</span>
      </header>
      <OrderFields focus={focus} order={order} />
      <QuotePanel order={order} />
      <ExtraLayers />
    </section>
  );
});

interface OrderProps {
  order(opType: string, clicked?: Clicked): void;
}

const steps = ['stock', 'price', 'num', 'side'];

/** Enter leads from field to field, and from the last one to the button of the side. */
function goOn(event: KeyboardEvent<HTMLElement>, focus: (name: string) => void): void {
  const { target, key, repeat, nativeEvent } = event;
  if (key !== 'Enter' || nativeEvent.isComposing) return;
  const place = (target as HTMLElement).closest<HTMLElement>('[data-field]')?.dataset['field'] ?? '';
  // a key that is still held down orders nothing
  if (place === 'side' && !repeat) return;
  event.preventDefault();
  const next = steps[steps.indexOf(place) + 1];
  if (next && !repeat) focus(next);
}

const OrderFields = observer(function OrderFields({ focus, order }: OrderProps & { focus(name: string): void }) {
  const { stock, price, num, isUnpriced, isTyping, currentStockChange: quote, decimals, side } = quickOrder;
  const unit = quantityUnit(stock);
  const take = (quantity: string) => () => quickOrder.onBtnChangeNum(quantity);
  const sides = [
    { opType: Buy, kind: 'buy', text: '买入' },
    { opType: Sale, kind: 'sell', text: '卖出' },
  ] as const;
  return (
    <form data-steps onKeyDown={(event) => goOn(event, focus)} onSubmit={(event) => event.preventDefault()}>
      <Line name="stock" label="证券代码">
        <StockField
          aria-label="证券代码"
          placeholder={`代码/简称/拼音 (${CODE_KEY})`}
          value={stock}
          search={searchStocks}
          news={CacheStore.stockInfo.onChange}
          onChange={(chosen) => quickOrder.onStockChange(chosen ? chosenStock(chosen) : undefined)}
        />
      </Line>
      <Line name="mode" label="价格类型">
        <PriceTypes />
      </Line>
      <Line name="price" label="价格">
        <PriceField
          aria-label="价格"
          disabled={isUnpriced}
          value={isUnpriced ? '按市价成交' : price === '0' && !isTyping ? '' : price}
          placeholder={stock && !quote ? '等待行情' : ''}
          decimals={decimals}
          step={quickOrder.priceStep}
          min={quote?.maxdownvalue || undefined}
          max={quote?.maxrisevalue || undefined}
          onFocus={({ target }) => target.select()}
          onChange={(text) => quickOrder.typePrice(text)}
          onBlur={() => quickOrder.endTyping()}
        />
      </Line>
      <Line name="num" label="数量">
        <QuantityField
          aria-label="数量"
          stepButtons
          value={num === '0' ? '' : num}
          step={quickOrder.numStep}
          unit={unit}
          onFocus={({ target }) => target.select()}
          onChange={(text) => quickOrder.onNumChange(text || '0')}
        />
      </Line>
      <div className="amounts">
        <Amount label="可买" quantity={quickOrder.canBuyNum} onClick={take} />
        <Amount label="可卖" quantity={quickOrder.canSaleNum} onClick={take} />
        <Amount label="可赎" quantity={quickOrder.discountedHold} onClick={take} />
        <Amount label="缺口" quantity={quickOrder.stockGap} onClick={take} />
      </div>
      <p className="funds">
        <span>可用资金</span>
        <span>{quickOrder.availableFunds === '' ? '--' : formatMoneyDefault(quickOrder.availableFunds, 2)}</span>
      </p>
      <div className="sides">
        {sides.map(({ opType, kind, text }) => (
          <span key={opType} data-field={side === opType ? 'side' : 'other-side'}>
            <Button kind={kind} className={classes(side === opType && 'current')} onClick={() => order(opType)}>
              {text}
            </Button>
          </span>
        ))}
      </div>
    </form>
  );
});

function Line({ name, label, children }: { name: string; label: string; children: ReactNode }) {
  return (
    <div className="line">
      <span>{label}</span>
      <div data-field={name}>{children}</div>
    </div>
  );
}

interface AmountProps {
  label: string;
  quantity: string;
  onClick(quantity: string): () => void;
}

/** How much there is of it: a click makes it the quantity. */
const Amount = ({ label, quantity, onClick }: AmountProps) => (
  <button type="button" tabIndex={-1} disabled={!(Number(quantity) > 0)} onClick={onClick(quantity)}>
    <span>{label}</span>
    <span>{quantity === '' ? '--' : formatQty(Number(quantity))}</span>
  </button>
);

const modes = [PriceMode.LIMIT_PRICE, PriceMode.MARKET_PRICE].map((value) => ({
  value: value as string,
  label: Dict.price_mode[value] ?? value,
}));
const kinds = (names: object) => Object.entries(names).map(([value, label]) => ({ value, label: textOf(label) }));
const ofShanghai = kinds(Dict.st_market_price_sh);
const ofShenzhen = kinds(Dict.market_price_sz);

const PriceTypes = observer(function PriceTypes() {
  const { stock, priceTypeProps } = quickOrder;
  const { priceMode, priceTypeSH, priceTypeSZ } = priceTypeProps;
  const isAtMarket = priceMode === PriceMode.MARKET_PRICE;
  const isOfShanghai = stock?.market === '1';
  return (
    <>
      <Select
        aria-label="价格类型"
        options={takesMarketOrders(stock) ? modes : modes.slice(0, 1)}
        value={priceMode}
        onChange={(value) => quickOrder.onPriceTypeSave({ priceMode: value })}
      />
      {isAtMarket && (
        <Select
          aria-label="市价方式"
          options={isOfShanghai ? ofShanghai : ofShenzhen}
          value={isOfShanghai ? priceTypeSH : priceTypeSZ}
          onChange={(value) => quickOrder.onPriceTypeSave({ [isOfShanghai ? 'priceTypeSH' : 'priceTypeSZ']: value })}
        />
      )}
    </>
  );
});

/** The book: a click on a price takes it, and orders against it where the user has set that. */
const QuotePanel = observer(function QuotePanel({ order }: OrderProps) {
  const { stock, quote, decimals } = quickOrder;
  const { buy, sell } = bookShares(quote);
  const [bids, asks] = [buy, sell].map((share) => (buy || sell ? `${share}%` : '-'));
  const quoted = quotedStock(stock);
  return (
    <OrderBook
      source={quickOrder}
      target={quickOrder.clickTarget(order)}
      title="行情"
      figures={
        <dl>
          {quoteFigures(quote, decimals).map(({ label, text, look }) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd className={look}>{text}</dd>
            </div>
          ))}
        </dl>
      }
    >
      <p className="shares" title={`卖 ${asks}　买 ${bids}`} style={{ '--buy': `${buy || 50}%` } as object}>
        <span>买 {bids}</span>
        <i />
        <span>卖 {asks}</span>
      </p>
      {quoted && (
        <div className="trades">
          <PluginPart
            key={`${quoted.market}:${quoted.code}`}
            part="StockQuote:StockTickDuel"
            {...quoted}
            lastClose={quote?.closeprice ?? 0}
            syncPrice={(_row: HTMLElement, price: string) => quickOrder.takePrice(price)}
          />
        </div>
      )}
    </OrderBook>
  );
});
