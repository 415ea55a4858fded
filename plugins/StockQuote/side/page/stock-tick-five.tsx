import { isIndexCode } from '@ob/charts';
import type { QuoteLevel, QuoteRecord, QuoteValue } from '@ob/trade';
import { Menu, type PriceLevel, PriceLevels } from '@ob/ui';
import { type MouseEvent, useLayoutEffect } from 'react';
import { priceMenu } from '../../detail/common/chart-menu';
import { openQuickOrder, useQuickOrders } from '../../quick-orders/page/quick-orders';

export interface StockTickFiveProps {
  stock?: QuoteRecord | undefined;
  market: string;
  code: string;
  /** The words for its sides: those who buy, and those who sell. */
  optype?: readonly [string, string];
  /** Gets the row that is clicked: it has `data-price` and `data-bsflag`, "buy" or "sale". */
  syncPrice?(row: HTMLElement): void;
  onDoubleClick?(row: HTMLElement): void;
  /** It stands among orders: they need no menu. */
  NoContextmenu?: boolean;
  /** The panel may have another height. */
  resizeScrollbar?(): void;
}

const LEVELS = [0, 1, 2, 3, 4];

/** The five best prices of either side. An index has none. */
export function StockTickFive(props: StockTickFiveProps) {
  const { stock, market, code, optype, syncPrice, onDoubleClick, NoContextmenu, resizeScrollbar } = props;
  const ordersOf = useQuickOrders();
  useLayoutEffect(() => resizeScrollbar?.());
  if (!stock || isIndexCode(market, code)) return null;
  const side = (price: 'bid' | 'ask', size: 'bidSize' | 'askSize') =>
    LEVELS.map((at) => levelOf(stock.buysales[at]?.[price], stock.buysales[at]?.[size]));
  const offer = (event: MouseEvent<HTMLElement>, { texts: [price] }: PriceLevel) => {
    event.preventDefault();
    const orders = ordersOf();
    if (!orders.length) return;
    Menu.show(event, { className: 'ContextMenu', options: priceMenu(price, orders) }, ({ order }) => {
      if (order) openQuickOrder(order, { market, code, name: stock.name }, price);
    });
  };
  return (
    <PriceLevels
      of={`${stock.market}:${stock.code}`}
      buy={side('bid', 'bidSize')}
      sale={side('ask', 'askSize')}
      close={stock.closeprice.value}
      optype={optype}
      onClick={syncPrice}
      onDoubleClick={onDoubleClick}
      onMenu={NoContextmenu ? undefined : offer}
    />
  );
}

function levelOf(price: QuoteLevel['bid'] | undefined, size: QuoteValue | undefined): PriceLevel {
  const isThere = Boolean(price?.value);
  return {
    ...{ price: price?.value ?? 0, size: size?.value ?? 0 },
    texts: [isThere ? price!.display : '--', size?.value ? size.display : '0'],
  };
}
