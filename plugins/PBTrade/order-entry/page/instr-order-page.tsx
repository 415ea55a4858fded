import { api, host, User, useRouterChange } from '@ob/renderer';
import { type BusinessType, isBondStkType } from '@ob/trade';
import { HGROUP, VGROUP, View } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useMemo, useState } from 'react';
import { algoSelection } from '../../algorithms/page/algo-selections';
import { AlgorithmField } from '../../algorithms/page/algorithm-field';
import { sendOrder } from '../../confirm-popups/page/send-order';
import { QueryTabs } from '../../query-panels/page/query-tabs';
import type { MenuPageProps } from '../../screens/page/menu-pages';
import { createAutoOrderHandicap } from '../common/chase-options';
import { areChosen } from '../common/contract-orders';
import { hongKong } from '../common/hong-kong-orders';
import { InstrOrderTabStore } from '../common/order-tabs';
import { AccountsPanel } from './accounts/accounts-panel';
import { TradeAccounts } from './accounts/trade-accounts';
import { OrderBook } from './book/order-book';
import { ContractPicker } from './contract-picker';
import { creditDesk } from './credit-desk';
import { HongKongPreview } from './hong-kong-preview';
import { createOrderHost } from './order-host';
import { OrderPanel } from './order-panel';
import './instr-order-page.css';

/** The page for single securities: the form, the book and the accounts above, the day's lists below. */
export default observer(function InstrOrderPage({ isShown }: MenuPageProps) {
  const [accounts] = useState(() => new TradeAccounts('instr'));
  const [algorithm] = useState(() => algoSelection('instr'));
  const [tabs] = useState(
    () =>
      new InstrOrderTabStore(
        ({ type }) => {
          const credit = type === 'instr_contract' ? creditDesk(type) : undefined;
          return createOrderHost(accounts, sendOrder, type, algorithm, credit);
        },
        (menuid) => menuid in User.PB_USERMENU,
      ),
  );
  const thirdMenus = tabs.headerListEnum.map(({ type, menuid }) => ({ menuid, value: type }));
  useRouterChange((_config, type) => tabs.open(type as BusinessType), thirdMenus);
  useEffect(() => {
    // where the user was led before this page was there
    const asked = tabs.headerListEnum.find(({ menuid }) => String(menuid) === host.router.current.paths[1]);
    if (asked) tabs.open(asked.type);
  }, [tabs]);
  const { tabIndex } = tabs;
  useEffect(() => algorithm.setTradeSubType(tabIndex ?? ''), [algorithm, tabIndex]);
  const menu = thirdMenus.find(({ value }) => value === tabs.tabIndex)?.menuid;
  useEffect(() => {
    if (isShown && menu) api.setCurrentMenuID(menu);
  }, [isShown, menu]);
  // a tab whose forms are to come orders nothing: no price may be clicked into a form that isn't seen
  const order = tabs.forms.length ? tabs.store : undefined;
  const [opType, isBond] = [
    order?.form.values.opType,
    isBondStkType(order?.stock?.stktype ?? '', order?.stock?.stkcode),
  ];
  const chasing = useMemo(
    () => createAutoOrderHandicap({ opType }, tabIndex ?? 'instr_trade', isBond),
    [opType, tabIndex, isBond],
  );
  const contracts = order && areChosen(order) ? order.credit?.contracts(order.form.values.opType) : undefined;
  return (
    <VGROUP id="instrPage" className="instr-order-page">
      <HGROUP id="instrPage:order" height={404}>
        <View width={330}>
          <OrderPanel tabs={tabs} isShown={isShown} onOpen={(type) => tabs.open(type)}>
            {order?.algorithm && (
              <AlgorithmField
                selection={algorithm}
                options={chasing}
                market={order.stock?.market}
                hasOwnPrices={order.hasOwnPrices}
              />
            )}
          </OrderPanel>
        </View>
        {tabs.showFlag && order && (
          <View width={232}>
            <OrderBook source={order} target={order} />
          </View>
        )}
        <VGROUP>
          <AccountsPanel accounts={accounts} order={order} />
          {contracts && <ContractPicker store={contracts} height={contracts.showFlag ? undefined : 32} />}
          {order?.business === hongKong && <HongKongPreview order={order} />}
        </VGROUP>
      </HGROUP>
      <QueryTabs />
    </VGROUP>
  );
});
