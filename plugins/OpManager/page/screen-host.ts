import { agCacheStore, CacheStore, firmToday, MsgManager, systemDict, User } from '@ob/renderer';
import { systemClock, type TradeRow, textOf } from '@ob/trade';
import { createAtom } from 'mobx';
import { opManagerApi } from './op-host';

interface Listed {
  readonly market: string;
  readonly stkcode: string;
}

/** Accounts come and go while a page is open, and MobX keeps what its forms offer. */
const accounts = createAtom('accounts');
MsgManager.on(MsgManager.event.cacheAssetsUpdate, () => accounts.reportChanged());

/** What the screens of records stand on. */
export const screenHost = {
  clock: systemClock,
  ask: opManagerApi.ask,
  businessDate: firmToday,
  account: (projectid: unknown) => CacheStore.asset(projectid),
  accounts() {
    accounts.reportObserved();
    return CacheStore.getAllAsset();
  },
  dict: (name: string, code: unknown) => systemDict.nameOf(name, textOf(code)),
  /** Options have a table of their own. */
  security: (of: Listed | '' | undefined) =>
    of ? (CacheStore.stock(of.market, of.stkcode) ?? CacheStore.stockOption.get(of.market, of.stkcode)) : undefined,
  organisations: () =>
    User.PB_USERORG.map(({ orgid, orgname }) => ({ orgid: textOf(orgid), orgname: textOf(orgname) })),
  fundOrganisation: (fundid: unknown) =>
    textOf(CacheStore.data.fund.find((fund) => textOf(fund.fundid) === textOf(fundid))?.orgid),
  userName(userid: unknown) {
    const users = agCacheStore.getAllCacheConfigData()['@user'] ?? [];
    return textOf(users.find((user) => textOf(user['userid']) === textOf(userid))?.['username'] ?? userid);
  },
};

/** Who has changed a record is told by name. */
export const knowUsers = () => agCacheStore.getCacheConfigData(['@user']);

/** Forms ask at once what kind of security it is. */
export const knowSecurity = (row: TradeRow) => CacheStore.getStockAsync(textOf(row['market']), textOf(row['stkcode']));
