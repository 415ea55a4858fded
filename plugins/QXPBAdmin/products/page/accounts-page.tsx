/*
 * Lists the fund accounts and offers two ways to open a new one, with a form or fast. The page is
 * a configuration that UniversalQuery draws: fields, columns, the query's function and the two
 * extra actions. Both actions run through `opening`, which refreshes what an opened account makes
 * stale.
 */
import { agCacheStore } from '@ob/renderer';
import { ADMIN_PAGE_LBM } from '@ob/trade';
import type { LbminField, LbmoutField } from '../../forms/common/definitions';
import { writtenPage } from '../../forms/common/written-page';
import { UniversalQuery } from '../../forms/page/universal-query';
import { openFast } from './fast-open-account';
import { openAccount } from './open-account';

// Accounts with money at brokers, and where new ones are opened.

const fields: readonly LbminField[] = [
  { paramname: 'fundacct', caption: '资金账号', ctrltype: '0', paramtype: 'S' },
  { paramname: 'fundacctname', caption: '账号名称', ctrltype: '0', paramtype: 'S' },
  { paramname: 'brokerid', caption: '经纪商', ctrltype: '3', dictitem: '@broker', paramtype: 'S' },
  { paramname: 'fundaccttype', caption: '账号类型', ctrltype: '3', dictitem: '81234', paramtype: 'S' },
].map((field, begincol) => ({ ...field, beginrow: 0, begincol }));

const columns: readonly LbmoutField[] = [
  { fieldname: 'fundacct', displayname: '资金账号', displaywidth: 16 },
  { fieldname: 'fundacctname', displayname: '账号名称', displaywidth: 16 },
  { fieldname: 'exfundacct', displayname: '外部资金账号', displaywidth: 16 },
  { fieldname: 'fundaccttype', displayname: '账号类型', dictitem: '81234' },
  { fieldname: 'brokerid', displayname: '经纪商', dictitem: '@broker' },
  { fieldname: 'orgid', displayname: '所属机构', dictitem: '@org', displaywidth: 16 },
  { fieldname: 'custid', displayname: '客户代码' },
  { fieldname: 'opendate', displayname: '开户日期', displayformat: 'Y-M-D' },
];

/** Others choose from the accounts that there are. */
const reload = () => agCacheStore.getCacheConfigData(['@fundacct'], true);
/**
 * Ties an opening dialog to the page: `open` gets a callback to run when an account was opened,
 * and `again` repeats the page's query.
 */
const opening = (open: (doAction: () => Promise<void>) => void) => (again: () => Promise<void>) =>
  open(async () => {
    // The choices elsewhere and the list here are renewed side by side, and the callback ends when
    // both are done.
    await Promise.all([reload(), again()]);
  });

/**
 * Built once when the module loads, so every render hands over the same configuration.
 */
const page = writtenPage({
  ...{ key: 'FundAccounts', title: '资金账号', columns, hasExport: true },
  query: { caption: '查询', funcid: ADMIN_PAGE_LBM.QUERY_FUND_ACCOUNT, fields },
  others: [
    {
      ...{ caption: '开户', funcid: ADMIN_PAGE_LBM.OPEN_ACCOUNT },
      // The broker of the chosen row is passed on to the form; with no row chosen it is undefined.
      open: (row, again) => opening((done) => openAccount(row?.['brokerid'], done))(again),
    },
    { caption: '快速开户', funcid: ADMIN_PAGE_LBM.OPEN_ACCOUNT, open: (_row, again) => opening(openFast)(again) },
  ],
});

export default function AccountsPage() {
  return <UniversalQuery config={page} />;
}
