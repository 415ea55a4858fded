/*
 * Shows and changes the fundshare and extfundvalue of the products to which the user's projects
 * belong. sharesOf makes the rows for both handlers, from starting figures worked out of the
 * fundid and from what firm.productShares holds. Setting writes to that map, so the next query
 * shows the new figures.
 */
import { numberOf, textOf } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { fundRows } from '../../common/base-info/accounts';
import { projectIds } from '../../common/seed-projects';
import { type Handlers, type Reply, refuse } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';

export const productShareHandlers: Handlers = {
  /** What products consist of that no counter tells. */
  [PB_LBM.PRODUCT_ASSETINFO_QUERY]({ params, session }, firm): Reply {
    const [orgid, fundid] = [textOf(params['orgid']), textOf(params['fundid'])];
    const rows = sharesOf(session, firm).filter(
      (row) => (!orgid || row.orgid === orgid) && (!fundid || String(row.fundid) === fundid),
    );
    return { sets: [rows] };
  },

  [PB_LBM.PRODUCT_ASSETINFO_SET]({ params, session }, firm): Reply {
    const fundid = numberOf(params['fundid']);
    const [fundshare, extfundvalue] = [numberOf(params['fundshare']), numberOf(params['extfundvalue'])];
    if (!sharesOf(session, firm).some((row) => row.fundid === fundid)) return refuse(-1, '没有该产品的操作权限');
    // Negating the comparison refuses NaN along with zero and less. The extfundvalue may be zero
    // or negative but has to be finite.
    if (!(fundshare > 0) || !Number.isFinite(extfundvalue)) return refuse(-1, '份额或净资产有误');
    firm.productShares.set(fundid, { fundshare, extfundvalue });
    return { sets: [[]] };
  },
};

/** Nobody has told yet what every third product owns elsewhere. */
function sharesOf({ user }: Session, { projects, organisations, productShares }: Firm) {
  const own = new Set(projectIds(user.projects));
  return fundRows(projects.filter(({ projectid }) => own.has(projectid))).map((fund) => {
    const [fundid, orgid] = [Number(fund['fundid']), textOf(fund['orgid'])];
    // Fundid 7 starts with 10,000,007 shares and 1,750,003.5, fundid 9 with 10,000,009 and 0. The
    // stored pair is spread after these in the row and so replaces both.
    const begun = { fundshare: 10_000_000 + fundid, extfundvalue: fundid % 3 ? 250_000.5 * fundid : 0 };
    const orgname = organisations.rows().find((one) => one.orgid === orgid)?.orgname ?? '';
    const right09 = fundid % 5 ? '1' : '';
    return {
      ...{ orgid, orgname, fundid, fundname: fund['fundname'] },
      ...begun,
      ...productShares.get(fundid),
      right09,
    };
  });
}
