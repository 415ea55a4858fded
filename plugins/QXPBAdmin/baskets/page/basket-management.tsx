/*
 * Shows the baskets above and the constituents of the focused one below. Focusing a row stores it
 * as state, and its indexid and righttype then pick a page from a map outside the component.
 */
import { User } from '@ob/renderer';
import { type TradeRow, textOf } from '@ob/trade';
import { Empty, ResizePanel } from '@ob/ui';
import { useState } from 'react';
import type { FormPageConfig } from '../../forms/common/form-config';
import { UniversalQuery } from '../../forms/page/universal-query';
import { basketPage, constituentPage } from '../common/basket-pages';

/**
 * Outlives the component, so pages are still there when the user comes back; entries are not
 * removed.
 */
const constituents = new Map<string, FormPageConfig>();
/** One of each, so that what was found stays. Another way of weighing is another page. */
function constituentsOf(basket: TradeRow): FormPageConfig {
  // Basket 7 changed from kind 1 to 2 goes from '7:1' to '7:2' and gets a page that checks
  // weights, where the kept one would still check quantities.
  const key = `${textOf(basket['indexid'])}:${textOf(basket['righttype'])}`;
  const known = constituents.get(key) ?? constituentPage(basket);
  constituents.set(key, known);
  return known;
}

/** Baskets, and below them what the chosen one holds. */
export default function BasketManagement() {
  // Made once for each mount, with the user's id as it is then.
  const [baskets] = useState(() => basketPage(User.PB_USERINFO.uid));
  const [basket, setBasket] = useState<TradeRow>();
  const indexid = textOf(basket?.['indexid']);
  return (
    <div className="admin-panes">
      <ResizePanel position="bottom" height="50%" minHeight={160}>
        <UniversalQuery config={baskets} onFocus={setBasket} />
      </ResizePanel>
      {basket ? (
        <UniversalQuery
          key={`${indexid}:${textOf(basket['righttype'])}`}
          config={constituentsOf(basket)}
          about={{ indexid, indexname: basket['indexname'] }}
        />
      ) : (
        <Empty title="选择上方的篮子，查看其成分" />
      )}
    </div>
  );
}
