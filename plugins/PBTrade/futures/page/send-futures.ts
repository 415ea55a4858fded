import { Config } from '../../confirm-popups/page/config';
import { sendOrderBy } from '../../confirm-popups/page/send-order';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { futuresRequest } from '../common/futures-orders';

/** What the buttons of a futures form do. */
export const sendFutures = sendOrderBy({
  ...{ entry: Config.pageConf.FuturesDoOrder, requestOf: futuresRequest },
  send: (request) => orderRulesRegistry.futures.instrOrderMulti(request),
});
