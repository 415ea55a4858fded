/*
 * Shows in the title bar how many things are in the cart, and opens the cart's page on a click.
 * The number comes from one query when the component mounts or the user changes, and after that
 * from the events of the store.
 */
import { useEffect, useState } from 'react';
import { toldOf } from '../../../backend/common/ask';
import { api } from '../../../backend/page/backend';
import { processLog } from '../../../core/common/process-log';
import { numberOf } from '../../../core/common/trade/row';
import { PB_LBM } from '../../../core/common/vocabulary/function-ids';
import { PB_MENU } from '../../../core/common/vocabulary/menus';
import { globalEventBus } from '../../../host/common/event-bus';
import { Icon } from '../../../ui/page/kit/icons';
import { Badge } from '../../../ui/page/kit/states';
import { useServices } from './services';

/** What the user has put aside in the store of funds. */
export function ShoppingCart() {
  const { host, user } = useServices();
  const { uid } = user.PB_USERINFO;
  const [count, setCount] = useState(0);
  const isThere = user.hasMenu(PB_MENU.SHOPPING_CART);
  useEffect(() => {
    if (!isThere) return;
    // Goes false with the first event or with the cleanup. If the store says 3 while the query is
    // under way and the answer then has 2 rows, the 3 stays.
    let isLatest = true;
    // the store tells of each change: that is newer than what was asked for before
    const changes = globalEventBus.addEventListener('shopping-cart-nums', (told) => {
      isLatest = false;
      setCount(numberOf(told));
    });
    void api.callLBMAsync(PB_LBM.SHOPPING_CART, { userid: uid }, { isQuery: true }).then((answer) => {
      const { errcode, errmsg, data } = toldOf(answer);
      // After an error the number stays as it was, 0 at the start.
      if (errcode) processLog.warn('[ShoppingCart] not known how much is in it', errcode, errmsg);
      else if (isLatest) setCount(data.length);
    });
    // An answer for the user before must not set the number of the next one.
    return () => {
      isLatest = false;
      changes.dispose();
    };
  }, [isThere, uid]);
  if (!isThere) return null;
  return (
    <span className="panel-button">
      <button
        type="button"
        className="bare"
        title="购物车"
        aria-label={`购物车，${count} 件`}
        onClick={() => void host.router.navigateTo(PB_MENU.SHOPPING_CART)}
      >
        <Badge count={count}>
          <Icon name="cart" size={16} />
        </Badge>
      </button>
    </span>
  );
}
