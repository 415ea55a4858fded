/*
 * Keeps, for each user, one desk for shares and one for bonds, each with its own accounts and
 * ticks. What has been sent is remembered in a single record shared by both, and a change in it
 * renews both plans. Components reach this state through issueDesks(), so it survives their
 * unmounting.
 */
import { firmToday } from '@ob/renderer';
import { PBDicts as F } from '@ob/trade';
import { type GridColumn, GridSelected } from '@ob/ui';
import { newIssues, tradeCacheStore } from '../../data/page/trade-data';
import { perUser } from '../../data/page/user';
import { TradeAccounts } from '../../order-entry/page/accounts/trade-accounts';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { IssueDesk, type IssueKind } from '../common/issue-desk';
import { Subscribed } from '../common/subscribed';

// What the user has filled in on the tabs for new shares and new bonds, and what he has sent from there.

const quota = (title: string, label: string): GridColumn => ({
  ...{ title, label, width: 88, minWidth: 78, dataType: 'nullableNumber', dataTypeParam: 0 },
});
/** Bonds have no quotas. */
const quotas = [
  quota(F.FN_EX_LIMIT_QTY_SH, '沪市额度'),
  quota(F.FN_EX_LIMIT_QTY_STI, '科创板额度'),
  quota(F.FN_EX_LIMIT_QTY_SZ, '深市额度'),
];

export interface OpenDesk {
  readonly desk: IssueDesk;
  readonly accounts: TradeAccounts;
  readonly ticks: GridSelected;
}

export const issueDesks = perUser(
  () => {
    // Made before the desks because they need it, while its changed callback names desks that are
    // declared further down. It must not be called before both exist, or reading them throws.
    const subscribed = new Subscribed({
      ...{ instructions: () => tradeCacheStore.getInstr().values(), today: firmToday },
      unknown: () => tradeCacheStore.untold.doubtfulSides(),
      changed() {
        for (const { desk } of [ipo, ipo_bond]) desk.renew();
      },
    });
    const open = (kind: IssueKind, figures: readonly GridColumn[] = []): OpenDesk => {
      const accounts = new TradeAccounts(kind, { figures });
      const host = { issues: newIssues, accounts, rules: orderRulesRegistry.ipo, subscribed };
      const [desk, ticks] = [new IssueDesk(kind, host), new GridSelected()];
      // Ticks are filtered through the desk's rows, so a tick on an issue that is no longer listed
      // doesn't reach the desk, and the keys come in the order of the rows.
      ticks.onTicks(() =>
        desk.tick((desk.rows ?? []).flatMap(({ kid }) => (ticks.isTicked(`${kid}`) ? `${kid}` : []))),
      );
      return { desk, accounts, ticks };
    };
    const [ipo, ipo_bond] = [open('ipo', quotas), open('ipo_bond')];
    return { subscribed, ipo, ipo_bond };
  },
  ({ ipo, ipo_bond }) => {
    for (const { accounts } of [ipo, ipo_bond]) accounts.dispose();
  },
);
