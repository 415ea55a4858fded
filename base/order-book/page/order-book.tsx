import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useMemo } from 'react';
import type { CachedQuote } from '../../backend/common/quote/cached-quote';
import { isSuspended, levels } from '../../backend/common/quote/order-quote';
import { volumeOf } from '../../backend/common/quote/quote-values';
import { systemClock } from '../../core/common/clock';
import { formatMoneyDefault } from '../../core/common/format';
import type { Security } from '../../core/common/trade/cache';
import { DETAIL_KEY, openStockDetail, quotedStock } from '../../core/common/trade/quoted-stock';
import { numberOf, textOf } from '../../core/common/trade/row';
import { KCBGrowthLabel } from '../../core/common/vocabulary/enums';
import { PriceLevels, priceLook } from '../../ui/page/display/price-levels';
import { classes } from '../../ui/page/kit/classes';
import { against, BookClicks, type BookTarget } from '../common/book-clicks';
import { type BookLinks, openLinkSettings, stockLinks } from './link-settings';
import './order-book.css';

/** Where a book gets what it shows: the model of an order form is one. */
export interface BookSource {
  readonly stock: { readonly market: string; readonly stkcode: string; readonly name: string } | undefined;
  readonly quote: CachedQuote | undefined;
  /** Why no quotes come: what is shown is old. */
  readonly quoteFault: string;
  readonly decimals: number;
  /** What is known of the security besides. */
  readonly security?: Security | undefined;
}

export interface OrderBookProps {
  source: BookSource;
  /** Where a click on a price goes. Without one the book is only to be looked at. */
  target?: BookTarget | undefined;
  /** The words for its sides: those who buy, and those who sell. */
  optype?: readonly [string, string];
  noDoubleClick?: boolean;
  isOnlySupportSetPrice?: boolean;
  isHideSettings?: boolean;
  /** Stands there while no security is chosen. */
  title?: string;
  /** Behind the name. */
  tools?: ReactNode;
  /** What a click does besides. */
  links?: BookLinks;
  /** What the day's change is counted from, where that isn't the last close. */
  base?: number;
  /** Above the levels, instead of the last price. */
  figures?: ReactNode;
  /** Instead of the day's figures below the levels. */
  children?: ReactNode;
}

/** The five best prices of either side. A click takes one over into the form. */
export const OrderBook = observer(function OrderBook(props: OrderBookProps) {
  const { source, optype, isHideSettings, tools, links = stockLinks, children, title = '五档行情' } = props;
  const { stock, quote, quoteFault, decimals } = source;
  const click = useClicks(props);
  const quoted = quotedStock(stock);
  const close = numberOf(quote?.closeprice) || 0;
  const last = numberOf(quote?.lastprice) || 0;
  const base = props.base ?? close;
  const price = (value: unknown) => (numberOf(value) ? formatMoneyDefault(value, decimals) : '-');
  const look = (value: unknown) => priceLook(numberOf(value) || 0, close);
  const levelOf = (side: 'buy' | 'sale') => (at: (typeof levels)[number]) => {
    const value = numberOf(quote?.[`${side}price${at}`]) || 0;
    const size = numberOf(quote?.[`${side}volume${at}`]) || 0;
    return { price: value, size, texts: [price(value), size ? volumeOf(size).display : '-'] as const };
  };
  const change = last && base ? last - base : 0;
  const day: readonly [string, unknown][] = [
    ['开盘', quote?.openprice],
    ['均价', quote?.avgprice],
    ['最高', quote?.highprice],
    ['最低', quote?.lowprice],
  ];
  return (
    <section className={classes('order-book', quoteFault && 'old')} aria-label="五档行情">
      <header>
        {quoted ? (
          <button
            type="button"
            className="stock"
            tabIndex={-1}
            title={`${stock?.name} ${stock?.stkcode}：行情 ${DETAIL_KEY}`}
            // the form keeps the keys
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => openStockDetail(quoted)}
          >
            {stock?.name}
          </button>
        ) : (
          <b title={stock && `${stock.name} ${stock.stkcode}`}>{stock?.name ?? title}</b>
        )}
        {stock && <span>{stock.stkcode}</span>}
        <GrowthTag security={source.security} />
        {isSuspended(quote) && <span className="tm-tag error">停牌</span>}
        <span className="tools">
          {tools}
          {!isHideSettings && (
            <button type="button" tabIndex={-1} title={links.title} onClick={() => openLinkSettings(links)}>
              ⚙
            </button>
          )}
        </span>
      </header>
      {quoteFault && (
        <p className="fault" role="status">
          {quoteFault}
          {quote?.time ? `，为 ${timeOf(quote.time)} 的价格` : ''}
        </p>
      )}
      {props.figures ?? (
        <div className="last">
          <span className={classes('price', look(last))}>{price(last)}</span>
          {last > 0 && base > 0 && (
            <span className={priceLook(last, base)}>
              {signed(change, decimals)}&emsp;{signed((change / base) * 100, 2)}%
            </span>
          )}
        </div>
      )}
      <PriceLevels
        of={`${stock?.market}:${stock?.stkcode}`}
        buy={levels.map(levelOf('buy'))}
        sale={levels.map(levelOf('sale'))}
        {...{ close, optype }}
        onClick={
          props.target &&
          ((row, { price }) => click(price, row.dataset['bsflag'] === 'buy' ? against.bid : against.ask))
        }
      />
      {children ?? (
        <dl>
          {day.map(([title, value]) => (
            <div key={title}>
              <dt>{title}</dt>
              <dd className={look(value)}>{price(value)}</dd>
            </div>
          ))}
        </dl>
      )}
    </section>
  );
});

function useClicks(props: OrderBookProps) {
  const { source, target, noDoubleClick, isOnlySupportSetPrice, links = stockLinks } = props;
  const clicks = useMemo(
    () => new BookClicks({ clock: systemClock, settings: links.get, noDoubleClick, isOnlySupportSetPrice }),
    [links, noDoubleClick, isOnlySupportSetPrice],
  );
  const { market, stkcode } = source.stock ?? {};
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was clicked before belongs to another security
  useEffect(() => () => clicks.dispose(), [clicks, market, stkcode]);
  return (price: number, opType: string) => {
    if (!target) return;
    clicks.click(target, price, opType);
    if (price > 0) leaveCode(target);
  };
}

/** Who has set a price by mouse types the quantity next: in the code its figures would begin another security. */
export function leaveCode({ form }: Pick<BookTarget, 'form'>): void {
  if (document.activeElement?.closest('[data-field=stock]')) form?.focus('num');
}

/** Companies of the STAR market that still grow towards a profit. */
function GrowthTag({ security }: { security: (Security & { kcbgrowthlabel?: unknown }) | undefined }) {
  const label = security?.isSTI() ? textOf(security.kcbgrowthlabel) : '';
  if (!label) return null;
  const isFirst = label === KCBGrowthLabel.growth1;
  return (
    <span className="tm-tag info" title={isFirst ? '存量科创成长层股票' : '新注册科创成长层股票'}>
      {isFirst ? '成1' : '成'}
    </span>
  );
}

function signed(value: number, decimals: number): string {
  return `${value > 0 ? '+' : ''}${value.toFixed(decimals)}`;
}

/** 20260105103205000 as 10:32:05 */
function timeOf(time: unknown): string {
  return textOf(time).replace(/^\d{8}(\d\d)(\d\d)(\d\d).*$/, '$1:$2:$3');
}
