import { host, PB_MENU, User } from '@ob/renderer';
import { accountBusiFlag } from '@ob/trade';
import { Loader } from '@ob/ui';
import { lazy, Suspense } from 'react';
import { tradedAccounts } from '../../data/page/traded-accounts';
import type { QuickOrderProps } from './quick-order';

const Form = lazy(() => import('./quick-order').then(({ QuickOrder }) => ({ default: QuickOrder })));

const QuickOrder = (props: QuickOrderProps) => (
  <Suspense fallback={<Loader tip="加载中..." />}>
    <Form {...props} />
  </Suspense>
);

const { SINGLE_INST_A, SINGLE_INST_KCB, SINGLE_INST_HK, SINGLE_INST_RARQ, SINGLE_INST_LRDB } = PB_MENU;
const { FUND_INST_MM, BOND_INST_ZQMM } = PB_MENU;

/** Whether the user has accounts that he can order for from where he looks at a security. */
function mayOrder(isOnCredit: boolean): boolean {
  const [kind, menus] = isOnCredit
    ? [accountBusiFlag.credit, [SINGLE_INST_RARQ, SINGLE_INST_LRDB]]
    : [accountBusiFlag.stock, [SINGLE_INST_A, SINGLE_INST_KCB, SINGLE_INST_HK, FUND_INST_MM, BOND_INST_ZQMM]];
  return menus.some((menu) => menu in User.PB_USERMENU) && tradedAccounts().some(({ busiflag }) => busiflag === kind);
}

/** For who shows securities: `host.pluginStore.getImpl('PBTrade:QuickOrder')` is the order form for one of them. */
export function offerQuickOrders(): void {
  host.pluginStore.register({ id: 'PBTrade:QuickOrder', api: mayOrder }, QuickOrder);
}
