/*
 * Draws the option board of one underlying and one expiry day, calls on the left and puts on the
 * right of the strike. The choice of both is kept as state and checked against the current series
 * in every render. It then drives two hooks: one subscribes to the board's lines, the other
 * follows the underlying's last price, which decides which cells are in the money. Both let go of
 * their subscriptions when the board is no longer seen. The choices themselves are drawn through a
 * portal into the toolbar that the parent hands in.
 */
import { CacheStore } from '@ob/renderer';
import { Exchange, formatMoneyDefault, marketType, numberOf, type TradeRow, textOf } from '@ob/trade';
import { classes, Empty, priceLook, RadioGroup, Select } from '@ob/ui';
import { useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { quoteWatch, tradeCacheStore } from '../../data/page/trade-data';
import type { BoardLine } from '../../rules/common/option-boards';
import { optionBoards } from '../../rules/page/order-rules';
import { dayText } from '../common/option-series';
import { optionSeries } from './contracts';
import './t-quote.css';

/**
 * Markets without an entry go into the request under their own value.
 */
const exchanges: Readonly<Record<string, number>> = {
  [marketType.sh]: Exchange.SSE,
  [marketType.sz]: Exchange.SZSE,
};

/** What both sides tell of a contract, from the strike outwards. */
const columns: readonly { readonly title: string; readonly field: string; readonly kind: 'price' | 'size' | 'text' }[] =
  [
    { title: '最新价', field: 'nowPrice', kind: 'price' },
    { title: '涨跌幅', field: 'roc', kind: 'text' },
    { title: '买价', field: 'buyprice', kind: 'price' },
    { title: '买量', field: 'buyvol', kind: 'size' },
    { title: '卖价', field: 'sellprice', kind: 'price' },
    { title: '卖量', field: 'sellvol', kind: 'size' },
    { title: '持仓量', field: 'totalLongPosition', kind: 'size' },
  ];
/**
 * For the call side, so that the latest price stands next to the strike on both sides.
 * `toReversed` copies, which leaves `columns` in order for the puts.
 */
const outwards = columns.toReversed();

export interface TQuoteProps {
  /** Nobody else costs a quote. */
  isSeen: boolean;
  /** Where its choices stand. */
  toolbar: Element | null;
  /** The contract that is ordered, as its code. */
  chosen?: string | undefined;
  /**
   * Gets the whole quote row. Without it cells are not marked as clickable.
   */
  onSelect?(quote: TradeRow): void;
}

/** Calls and puts beside each other, a line for each exercise price. A click takes the contract over. */
export function StockOptionTQuote({ isSeen, toolbar, chosen, onSelect }: TQuoteProps) {
  // `id` and `day` hold what was picked and may be outdated. An id that is gone falls back to the
  // first series, a day that the series lacks to its first day. The initial '' matches no day, so
  // the first is taken; a day picked earlier survives a change of underlying if the new one has it
  // too. The hooks stand before the early return because React needs them in the same order in
  // every render, hence they accept an undefined underlying.
  const series = optionSeries();
  const [id, setId] = useState(series[0]?.id);
  const [day, setDay] = useState('');
  const current = series.find((one) => one.id === id) ?? series[0];
  const expireDate = current?.days.find((one) => one === day) ?? current?.days[0] ?? '';
  const { lines, fault } = useBoard(isSeen, current?.underlying, expireDate);
  const { last, close, isOld } = useLastPrice(isSeen, current?.underlying);
  if (!current) return <Empty title="没有期权合约" />;
  const nameOf = ({ underlying: { market, stkcode } }: typeof current) =>
    `${textOf(CacheStore.getStockInfo(market, stkcode)?.stkname)} ${stkcode}`;
  return (
    <div className={classes('t-quote', fault && 'old')}>
      {toolbar &&
        createPortal(
          <div className="t-quote-tools">
            <Select
              aria-label="期权标的"
              options={series.map((one) => ({ value: one.id, label: nameOf(one) }))}
              value={current.id}
              onChange={setId}
            />
            <b className={classes(priceLook(last, close), isOld && 'old')} title={isOld ? '行情中断' : undefined}>
              {last ? formatMoneyDefault(last, 3) : '--'}
            </b>
            <RadioGroup
              joined
              label="到期日"
              options={current.days.map((value) => ({ value, label: dayText(value) }))}
              value={expireDate}
              onChange={setDay}
            />
            {fault && lines.length > 0 && <span className="fault">{fault}，价格为中断前的行情</span>}
          </div>,
          toolbar,
        )}
      {lines.length ? (
        <table>
          <thead>
            <tr>
              <th colSpan={columns.length} className="call">
                认购
              </th>
              <th />
              <th colSpan={columns.length} className="put">
                认沽
              </th>
            </tr>
            <tr>
              {outwards.map(({ title }) => (
                <th key={title}>{title}</th>
              ))}
              <th className="strike">行权价</th>
              {columns.map(({ title }) => (
                <th key={title}>{title}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {lines.map((line) => {
              // With a last price of 2.95 the call at 2.9 and the put at 3.0 are inside; at a
              // strike of exactly 2.95 neither is. A missing price is 0, which would put every put
              // inside, hence the extra `last > 0` there.
              const strike = Number(line.exercisePrice);
              return (
                <tr key={line.exercisePrice}>
                  {sideOf(line.callQuote, { columns: outwards, isInside: last > strike, chosen, onSelect })}
                  <td className="strike">{line.exercisePrice}</td>
                  {sideOf(line.putQuote, { columns, isInside: last > 0 && last < strike, chosen, onSelect })}
                </tr>
              );
            })}
          </tbody>
        </table>
      ) : (
        <Empty title={fault ? `${fault}，恢复后自动显示期权行情` : '行情加载中'} />
      )}
    </div>
  );
}

interface Side extends Pick<TQuoteProps, 'chosen' | 'onSelect'> {
  readonly columns: typeof columns;
  /** Exercised now it would bring something. */
  readonly isInside: boolean;
}

/**
 * Gives a cell for each column even without a quote, so that a strike with a call but no put keeps
 * the table aligned.
 */
function sideOf(quote: TradeRow | undefined, { columns: shown, isInside, chosen, onSelect }: Side) {
  const isChosen = quote !== undefined && textOf(quote['code']) === chosen;
  return shown.map(({ field, kind }) => {
    // Missing or unreadable numbers become 0, which is shown as '-' for prices and sizes.
    const value = numberOf(quote?.[field]) || 0;
    const text = kind === 'text' ? textOf(quote?.[field]) : kind === 'size' ? String(value || '-') : priceText(value);
    // Prices are coloured against the contract's own previous close. The change in percent takes
    // the colour of the latest price, and sizes have none.
    const moved =
      kind === 'size'
        ? undefined
        : priceLook(kind === 'text' ? numberOf(quote?.['nowPrice']) || 0 : value, numberOf(quote?.['closeprice']) || 0);
    return (
      <td
        key={field}
        className={classes(moved, isInside && 'inside', isChosen && 'chosen', quote && onSelect && 'pick')}
        title={quote && `${textOf(quote['code'])}`}
        onClick={() => quote && onSelect?.(quote)}
      >
        {quote ? text : ''}
      </td>
    );
  });
}

const priceText = (value: number) => (value ? formatMoneyDefault(value, 4) : '-');

/**
 * `fault` is empty while quotes arrive. Lines may stand beside a fault: they are then the last
 * ones known.
 */
interface Board {
  readonly lines: readonly BoardLine[];
  readonly fault: string;
}
const none: Board = { lines: [], fault: '' };

/** The prices of one day's contracts, as long as they are seen. */
function useBoard(
  isSeen: boolean,
  underlying: { market: string; stkcode: string } | undefined,
  expireDate: string,
): Board {
  // Taken apart into strings, so that the effect compares values: a new `underlying` object with
  // the same content doesn't subscribe again.
  const { market = '', stkcode: code = '' } = underlying ?? {};
  const key = [market, code, expireDate].join();
  // The key is stored with the lines to tell which choice they belong to.
  const [board, setBoard] = useState<Board & { key: string }>({ ...none, key });
  useEffect(() => {
    if (!isSeen || !code) return;
    // The same object must go to `subscribeQuote` and `unsubscribeQuote`, so it is made once per
    // effect.
    const request = { exchange: String(exchanges[market] ?? market), code, expireDate, version: '', subscribe: true };
    // Strikes are compared as numbers, since as text "10" would come before "9".
    optionBoards.subscribeQuote(request, (lines, fault) =>
      setBoard({ key, fault, lines: lines.toSorted((a, b) => Number(a.exercisePrice) - Number(b.exercisePrice)) }),
    );
    return () => optionBoards.unsubscribeQuote(request);
  }, [isSeen, market, code, expireDate, key]);
  // Right after another underlying or day is picked, the state still holds the former board. Its
  // key differs, so an empty board is shown instead of prices under the wrong heading.
  return board.key === key ? board : none;
}

/**
 * The count carries no meaning: raising it renders again, and the price is then read afresh from
 * the store. A `last` of 0 means that there is no price.
 */
function useLastPrice(isSeen: boolean, underlying: { market: string; stkcode: string } | undefined) {
  const { market = '', stkcode = '' } = underlying ?? {};
  const [, setCount] = useState(0);
  useEffect(() => {
    if (!isSeen || !stkcode) return;
    const heard = () => setCount((count) => count + 1);
    const watching = quoteWatch.follow({ market, stkcode }, heard, heard);
    return () => watching.dispose();
  }, [isSeen, market, stkcode]);
  const quote = tradeCacheStore.quote(market, stkcode);
  return { last: numberOf(quote?.lastprice) || 0, close: numberOf(quote?.closeprice) || 0, isOld: quote?.isOld };
}
