import type { BookLinks } from '@ob/renderer';
import { type BookSource, OrderBook } from '@ob/renderer';
import type { CachedQuote } from '@ob/trade';
import { formatMoneyDefault, LangUtil, linkSettingsOf, numberOf, textOf } from '@ob/trade';
import { classes, priceLook } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useMemo } from 'react';
import type { OrderModel } from '../../order-entry/common/order-model';
import { configHelper } from '../../query-panels/page/setting-stores';
import { futuresClicks, futuresTarget, riseOf, withLevels } from '../common/futures-book';
import { userId } from './futures-settings';

const { Lang } = LangUtil;

const STORE = 'FuturesHandicapSettingStore';
const store = () => configHelper(`${STORE}_0_${userId()}`);
const names = Object.keys(futuresClicks) as (keyof typeof futuresClicks)[];

export const futuresLinks: BookLinks = {
  get: () => linkSettingsOf(Object.fromEntries(names.map((name) => [name, store().get(name, futuresClicks[name])]))),
  save(settings) {
    for (const name of names) store().set(name, settings[name]);
    store().save();
  },
  ...{ title: Lang('FuturesSetting'), className: `${STORE}_Popup`, buttons: [Lang('Save'), Lang('Abort')] },
};

/** The book of a contract, beside the order form that its prices go to. */
export const FuturesBook = observer(function FuturesBook({ order }: { order: OrderModel }) {
  const { quote, stock, quoteFault, decimals, security } = order;
  const target = useMemo(() => futuresTarget(order), [order]);
  const steps = { priceunit: security?.priceunit ?? 0, precision: decimals };
  const source: BookSource = {
    ...{ stock, quoteFault, quote: quote && withLevels(quote, steps) },
    // whole prices have a decimal here
    decimals: Math.max(1, decimals),
  };
  return (
    <OrderBook
      {...{ source, target, links: futuresLinks }}
      title={Lang('FuturesMarket')}
      base={numberOf(quote?.['presettprice']) || 0}
    >
      <FuturesQuoteSummary quote={quote} decimals={source.decimals} />
    </OrderBook>
  );
});

export function FuturesQuoteSummary({ quote, decimals }: { quote: CachedQuote | undefined; decimals: number }) {
  const close = numberOf(quote?.closeprice) || 0;
  const price = (value: unknown) => (numberOf(value) ? formatMoneyDefault(value, decimals) : '-');
  const rise = quote ? riseOf(quote) : '-';
  const look = (value: unknown) => priceLook(numberOf(value) || 0, close);
  const cells: readonly (readonly [title: string, text: string, look?: string])[] = [
    ['昨收', price(quote?.closeprice)],
    ['今开', price(quote?.openprice), look(quote?.openprice)],
    ['最新价', price(quote?.lastprice), look(quote?.lastprice)],
    ['跌涨', rise, Number.parseFloat(rise) > 0 ? 'up' : Number.parseFloat(rise) < 0 ? 'down' : undefined],
    ['最高', price(quote?.highprice), look(quote?.highprice)],
    ['最低', price(quote?.lowprice), look(quote?.lowprice)],
  ];
  return (
    <dl>
      {cells.map(([title, text, look]) => (
        <div key={title}>
          <dt>{title}</dt>
          <dd className={classes(look)} title={textOf(text)}>
            {text}
          </dd>
        </div>
      ))}
    </dl>
  );
}
