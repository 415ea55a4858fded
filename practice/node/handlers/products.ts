/*
 * Answers administrators about products, fund accounts, shareholder accounts and combinations, and
 * hands changes on to accountDesk and combinations. Lists are filtered here, mostly with isIn.
 * What accountDesk or combinations give back, a refusal or a row, becomes the reply by way of
 * answered, doneOr, fromPlatform or a plain refuse. Requests that open an account or ask the
 * counter go through clear first, so accountDesk gets their passwords deciphered.
 */
import { isRecord, numberOf, splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { ADMIN_PAGE_LBM } from '../../../base/core/common/vocabulary/admin-function-ids';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { fundAccountOf, shareholderRows } from '../../common/base-info/accounts';
import type { Project } from '../../common/seed-projects';
import { doneOr, fromPlatform, type Handlers, type Reply, refuse } from '../calls';
import type { Firm } from '../firm';
import { forAdmins } from './back-office';

// Products, their accounts and combinations, as administrators look at them.

/** The nodes of a tree: products above their accounts, or accounts at the counter above what uses them. */
function relationRows(projects: readonly Project[], accounts: readonly TradeRow[], isByAccount: boolean) {
  // Keyed by group, so a product with three projects gives one parent and three children. All
  // parents precede the children in the result.
  const tops = new Map<string, object>();
  const rows = projects.map((project) => {
    const { fundid, fundname, projectid, projectname } = project;
    const fundacct = fundAccountOf(project);
    // Where accountDesk has no such account, brokerid and fundaccttype stay undefined and the
    // project still gets its row.
    const { fundaccttype, brokerid } = accounts.find((one) => one['fundacct'] === fundacct) ?? {};
    const group = isByAccount ? fundacct : `F${fundid}`;
    const account = { orgid: '1001', fundacct, brokerid, fundaccttype };
    const head = isByAccount ? account : { orgid: '1001', fundid, fundname };
    // The first project of a group makes the parent, and '#' as parenid marks it as a root.
    if (!tops.has(group)) tops.set(group, { ...head, nodeid: group, parenid: '#', nodetype: 1 });
    // In the tree by product, fundid 12 with projectid 34 gives the node F12#34 under F12. The
    // group is part of the id, which ties it to the parent.
    const node = { nodeid: `${group}#${projectid}`, parenid: group, nodetype: 2 };
    return { ...account, fundid, fundname, projectid, projectname, ...node };
  });
  return [...tops.values(), ...rows];
}

/**
 * An empty list lets everything through, and so does one that has '0' or '*' in it. Whole entries
 * are compared: a list of 3 and 5 admits 5 but not 35.
 */
const isIn = (list: unknown, value: unknown) => {
  const codes = splitList(list);
  return !codes.length || codes.includes('0') || codes.includes('*') || codes.includes(textOf(value));
};

export const productHandlers: Handlers = {
  [ADMIN_PAGE_LBM.QUERY_ASSET_FUND_RELATION]: forAdmins(({ params }, { projects, accountDesk }) => {
    const rows = relationRows(projects, accountDesk.accounts, textOf(params['type']) === '2');
    const names = ['orgid', 'fundid', 'filterfundid', 'projectid', 'fundacct'];
    const fits = (row: object) =>
      names.every((name) => {
        // filterfundid is a second condition on fundid, so a row must be in both lists.
        const field = name === 'filterfundid' ? 'fundid' : name;
        const value = (row as Record<string, unknown>)[field];
        // Parents don't have all of these fields; a product, for one, has no projectid. A field
        // that is undefined passes, or else any filter on it would remove the parents.
        return value === undefined || isIn(params[name], value);
      });
    return { sets: [rows.filter(fits)] };
  }),
  [ADMIN_PAGE_LBM.QUREY_ASSET_COMB_RELATION]: forAdmins(({ params }, { combinations }) => {
    const projectid = numberOf(params['projectid']);
    // The reply has two sets in either case; without a projectid the second one is empty.
    return { sets: [combinations.all, projectid ? combinations.of(projectid) : []] };
  }),
  [ADMIN_PAGE_LBM.SET_ASSET_COMB_RELATION]: forAdmins(({ params }, { combinations }) => {
    // relate gives a text when it refuses; anything empty means that the change was made.
    const refusal = combinations.relate(params);
    return refusal ? refuse(-1, refusal) : {};
  }),
  [ADMIN_PAGE_LBM.QUERY_FUND_ACCOUNT]: forAdmins(({ params }, { accountDesk }) => {
    const names = ['brokerid', 'brokerorg', 'fundaccttype', 'trademode'];
    // For these a part of the text is enough: 88 finds 10886. An empty parameter filters nothing,
    // since every text contains the empty one.
    const parts = ['fundacct', 'fundacctname', 'exfundacct'];
    const fits = (row: TradeRow) =>
      names.every((name) => isIn(params[name], row[name])) &&
      parts.every((name) => textOf(row[name]).includes(textOf(params[name]).trim()));
    return { sets: [accountDesk.accounts.filter(fits)] };
  }),
  [ADMIN_PAGE_LBM.QUERY_SHARE_HOLDER_ACCOUNT]: forAdmins(({ params }, { projects }) => ({
    sets: [
      shareholderRows(projects)
        .filter((row) => isIn(params['market'], row['market']) && isIn(params['secuid'], row['secuid']))
        .map((row) => ({ ...row, fundacct: fundAccountOf(row as { projectid: number }) })),
    ],
  })),
  [ADMIN_PAGE_LBM.QUERY_ACCOUNT_TEMPLATE]: forAdmins(({ params }, { accountDesk }) => ({
    sets: [accountDesk.templatesOf(params['brokerid'])],
  })),
  [ADMIN_PAGE_LBM.QUERY_COUNTER_FUND_ACCOUNT]: forAdmins(({ params }, { accountDesk, logins }) =>
    answered(accountDesk.counterAccount(clear(params, logins))),
  ),
  [ADMIN_PAGE_LBM.QUERY_COUNTER_CLIENT]: forAdmins(({ params }, { accountDesk, logins }) =>
    answered(accountDesk.counterClient(clear(params, logins))),
  ),
  [ADMIN_PAGE_LBM.QUERY_COUNTER_SEATS]: forAdmins(({ params }, { accountDesk, logins }) => {
    const { refusal, rows } = accountDesk.seats(clear(params, logins));
    return refusal ? refuse(-1, refusal) : { sets: [rows] };
  }),
  [ADMIN_PAGE_LBM.OPEN_ACCOUNT]: forAdmins(({ params }, { accountDesk, logins }) =>
    answered(accountDesk.open(clear(params, logins))),
  ),
  [ADMIN_PAGE_LBM.EDIT_BROKER]: forAdmins(({ params }, { accountDesk }) => doneOr(accountDesk.editBroker(params))),
  [ADMIN_PAGE_LBM.EDIT_BROKER_INFO]: forAdmins(({ params }, { accountDesk }) =>
    doneOr(accountDesk.editBrokerInfo(params)),
  ),
  /** The same without the counter's data: the service platform answers in its own words. */
  [PB_LBM.FAST_OPEN_ACCOUNT_INTERFACE]: forAdmins(({ params }, { accountDesk, logins }) => {
    // A body that isn't a record is opened as an empty one. fromPlatform gets both values in
    // either case, so a missing refusal becomes '' and a missing row null.
    const { refusal = '', row } = accountDesk.open(clear(isRecord(params['body']) ? params['body'] : {}, logins));
    return fromPlatform(refusal, row ?? null);
  }),
};

/** Passwords come enciphered. */
const clear = (params: TradeRow, logins: Firm['logins']): TradeRow => ({
  ...params,
  ...(params['password'] !== undefined && { password: logins.decrypt(textOf(params['password'])) }),
  ...(params['trdpwd'] !== undefined && { trdpwd: logins.decrypt(textOf(params['trdpwd'])) }),
});
/**
 * The row decides: a refusal is looked at only when there is none. Standing below the handlers
 * does no harm, because they reach it only when they are called.
 */
const answered = ({ refusal, row }: { refusal?: string; row?: TradeRow }): Reply =>
  row ? { sets: [[row]] } : refuse(-1, refusal ?? '');
