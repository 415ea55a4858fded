import { sensorsStat } from '@ob/renderer';
import { type BusinessType, opTypeConst, PB_MENU } from '@ob/trade';
import { pledgeEditing } from '../../confirm-popups/common/bond-pledge';
import type { PopupConfig } from '../../confirm-popups/common/popup-config';
import { Config } from '../../confirm-popups/page/config';
import { askedIn, sendOrderBy, withoutCompliance } from '../../confirm-popups/page/send-order';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { SendOrder } from '../../order-entry/common/contracts';
import type { OrderHost } from '../../order-entry/common/order-price';
import { pledgeRequest } from '../../rules/common/pledge-orders';
import { orderRulesRegistry } from '../../rules/page/order-rules';

// What the order forms of bonds stand on besides.

const { bond } = orderRulesRegistry;
const { bondDoOrder, pledgeDoOrder, PledgeOut } = Config.pageConf;

/** Repos go out like bonds. */
const trades = sendOrderBy({ entry: bondDoOrder, send: (request) => bond.trade.instrOrderMulti(request) });

/** Who wants no question about his orders in bonds wants none here, either: pledges have no switch of their own. */
const pledges = (entry: PopupConfig) =>
  sendOrderBy({
    ...{ ...withoutCompliance, entry: bondDoOrder, requestOf: pledgeRequest },
    confirm: askedIn(
      entry,
      pledgeEditing(bond.pledge, (projectid) => tradeCacheStore.asset(projectid)),
    ),
    send: (request) => bond.pledge.instrOrderMulti(request),
  });
const [pledgeIn, pledgeOut] = [pledges(pledgeDoOrder), pledges(PledgeOut)];
const sendPledge: SendOrder = (request, about) =>
  (request.datas?.[0]?.['opType'] === opTypeConst.BondPledgeOut ? pledgeOut : pledgeIn)(request, about);

/** Where the statistics of use count the button. */
const menus: Readonly<Partial<Record<BusinessType, number>>> = {
  ...{ bond_trade: PB_MENU.BOND_INST_ZQMM, bond_buyback: PB_MENU.BOND_INST_ZNHG, bond_pledge: PB_MENU.BOND_INST_CRK },
};

export function bondHost(type: BusinessType): Partial<OrderHost> {
  const menu = menus[type];
  return {
    send: type === 'bond_pledge' ? sendPledge : trades,
    pressed: (opType) => menu && sensorsStat.trackBtnClick(opType, 'doOrder', PB_MENU.BOND_INST, menu),
  };
}
