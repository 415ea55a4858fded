import { PBDicts as F, type TradeRow } from '@ob/trade';
import type { PriceChoices } from '../../confirm-popups/common/price-params';
import type { AddOrderRequest } from '../../rules/common/add-orders';

/** The rows of a confirmed chase with the choices for each kind of security, under the names that the firm has for them. */
export function chaseRequest(rows: readonly TradeRow[], chosen: PriceChoices): AddOrderRequest {
  return {
    datas: rows.map((row) => ({ ...row, [F.FN_INSTRPRICE]: row['price'] })),
    ...{ pricemode: chosen.priceMode, pricetype: chosen.priceType },
    ...{ sz_pricetype: chosen.szMktPrice, sh_pricetype: chosen.shMktPrice, bj_pricetype: chosen.ntMktPrice },
    ...{ bond_pricemode: chosen.bondPriceMode, bond_pricetype: chosen.bondPriceType },
    ...{ hk_pricemode: chosen.HKpriceMode, hk_pricetype: chosen.HKpriceType },
    ...{ offsettype: chosen.priceAmend, offset: '0' },
  };
}
