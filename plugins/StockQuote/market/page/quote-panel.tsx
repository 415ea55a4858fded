/*
 * Shows one security at a time from a given list: a header with its name and figures, a small
 * intraday chart, and the counts of members that rise, stand still and fall. The outer component
 * holds the choice and opens the menu that changes it; the inner one asks for the quote of the
 * chosen security and draws it. A new choice goes through the outer state and mounts the inner
 * part afresh.
 */
import { IntradayPanel } from '@ob/charts';
import { isSameStock, openStockDetail, type QuotedStock, type QuoteRecord } from '@ob/trade';
import { classes, Icon, Menu, priceLook } from '@ob/ui';
import { type CSSProperties, useState } from 'react';
import { signed } from '../../side/common/signed';
import { useQuote } from '../../side/page/use-quote';
import './market.css';

export interface QuotePanelProps {
  /** What the user can choose from. */
  stocks: readonly QuotedStock[];
  /** Which of them is shown first. */
  defaultStock?: number;
  style?: CSSProperties;
}

/** An index with its day, and how many of its members rise and fall. */
export function QuotePanel({ stocks, defaultStock = 0, style }: QuotePanelProps) {
  // Read only on mount, so a later `defaultStock` does not move the choice. A position outside the
  // list falls back to the first: 5 in a list of three gives `stocks[0]`. An empty list leaves
  // nothing to show.
  const [stock, setStock] = useState(() => stocks[defaultStock] ?? stocks[0]);
  if (!stock) return null;
  // Each option carries its stock as `one`, which is how the menu's callback gets the object to
  // choose without looking it up by title.
  const options = stocks.map((one) => ({ title: one.name, checked: isSameStock(one, stock), one }));
  return (
    <section className="quote-panel" style={style} aria-label={stock.name}>
      <IndexQuote
        key={`${stock.market}:${stock.code}`}
        stock={stock}
        choose={(event) => Menu.show(event, { options }, ({ one }) => setStock(one))}
      />
    </section>
  );
}

interface IndexQuoteProps {
  stock: QuotedStock;
  choose(event: React.MouseEvent): void;
}

/**
 * Its parent keys it by market and code, so no state of the former security is carried into the
 * next. On a failure the figures stay in place, marked `old`, and the header's tooltip tells the
 * reason.
 */
function IndexQuote({ stock, choose }: IndexQuoteProps) {
  const { quote, failure } = useQuote(stock.market, stock.code);
  const { name, code } = stock;
  return (
    <>
      <header>
        <button type="button" className="choice" aria-haspopup="menu" onClick={choose}>
          {name} <small>({code})</small>
          <Icon name="down" size={12} />
        </button>
        <button
          type="button"
          className={classes('figures', failure && 'old')}
          title={failure ? `行情中断：${failure}` : `查看${name}走势`}
          onClick={() => openStockDetail(stock)}
        >
          <IndexFigures quote={quote} />
        </button>
      </header>
      <IntradayPanel {...stock} type="little" isSmall />
      <footer className={classes(failure && 'old')}>
        <span>
          涨:<b className="up">{quote?.rfstat?.rise ?? '-'}</b>
        </span>
        <span>
          平:<b>{quote?.rfstat?.draw ?? '-'}</b>
        </span>
        <span>
          跌:<b className="down">{quote?.rfstat?.fall ?? '-'}</b>
        </span>
      </footer>
    </>
  );
}

/**
 * Price and change both take their colour from the price against `closeprice`, so the two cannot
 * disagree.
 */
function IndexFigures({ quote }: { quote: QuoteRecord | undefined }) {
  if (!quote) return '-';
  const { now, closeprice, rise, risepercent } = quote;
  return (
    <>
      <b className={priceLook(now.value, closeprice.value)}>{now.display}</b>
      <span className={priceLook(now.value, closeprice.value)}>
        {signed(rise)} {signed(risepercent)}
      </span>
    </>
  );
}
