/*
 * Turns the stored list of favourite codes into buttons that choose a security and get the order
 * form ready. Found stocks are kept in state, and their quotes are watched while the page is
 * shown.
 */
import { processLog } from '@ob/trade';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { quoteWatch } from '../../data/page/trade-data';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import type { FastDesk } from './fast-host';

/** The securities that the trader has most to do with. Their prices are there before they are chosen. */
export const Favourites = observer(function Favourites({ desk, isShown }: { desk: FastDesk; isShown: boolean }) {
  const codes = desk.settings.values['fav_stock_list'] ?? '';
  const [stocks, setStocks] = useState<readonly ChosenSecurity[]>([]);
  useEffect(() => {
    // Set when the codes change or the component goes, so that a slow answer to an earlier search
    // can't replace a newer list.
    let isLeft = false;
    desk.favourites(codes).then(
      (found) => isLeft || setStocks(found),
      (error: unknown) => processLog.error('[fast][fav] the favourites can not be found', error),
    );
    return () => {
      isLeft = true;
    };
  }, [desk, codes]);
  // The cleanup removes exactly the quotes this run added, on hiding as well as on a new list.
  useEffect(() => {
    if (!isShown) return;
    for (const { market, stkcode } of stocks) quoteWatch.add(market, stkcode);
    return () => {
      for (const { market, stkcode } of stocks) quoteWatch.remove(market, stkcode);
    };
  }, [stocks, isShown]);
  if (!stocks.length) return null;
  const { trade } = desk;
  // When two markets share a code, the button adds the name to tell them apart.
  const isShared = ({ stkcode }: ChosenSecurity) => stocks.filter((one) => one.stkcode === stkcode).length > 1;
  return (
    <nav aria-label="常用代码">
      {stocks.map((stock) => (
        <button
          key={stock.market + stock.stkcode}
          type="button"
          tabIndex={-1}
          title={stock.name}
          aria-pressed={trade.stock?.stkcode === stock.stkcode && trade.stock.market === stock.market}
          onClick={async () => {
            // The form is prepared and focused only after the choice has succeeded.
            if (!(await trade.choose(stock))) return;
            trade.prepare(trade.active);
            trade.now.focusPrice();
          }}
        >
          {isShared(stock) ? `${stock.stkcode} ${stock.name}` : stock.stkcode}
        </button>
      ))}
    </nav>
  );
});
