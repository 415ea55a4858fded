import { sensorsStat } from '@ob/renderer';
import { type BusinessType, PB_MENU } from '@ob/trade';
import { Config } from '../../confirm-popups/page/config';
import { sendOrderBy } from '../../confirm-popups/page/send-order';
import { algorithmRefusal } from '../../disclosures/page/algo-auth-check';
import type { OrderHost } from '../../order-entry/common/order-price';
import { orderRulesRegistry } from '../../rules/page/order-rules';

// What the order forms of bonds stand on besides.

const { bond } = orderRulesRegistry;
const { bondDoOrder } = Config.pageConf;

const trades = sendOrderBy({ entry: bondDoOrder, send: (request) => bond.trade.instrOrderMulti(request) });

/** Where the statistics of use count the button. */
const menus: Readonly<Partial<Record<BusinessType, number>>> = {
  bond_trade: PB_MENU.BOND_INST_ZQMM,
};

export function bondHost(type: BusinessType): Partial<OrderHost> {
  const menu = menus[type];
  return {
    ...{ send: trades, algorithmRefusal },
    pressed: (opType) => menu && sensorsStat.trackBtnClick(opType, 'doOrder', PB_MENU.BOND_INST, menu),
  };
}
