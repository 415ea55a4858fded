/*
 * Assembles the condition order page: an OrderPage whose panel is a desk with two tabs, the live
 * list and an import sheet, and whose lower part is ConditionLists. The accounts can be shown
 * beside the desk or hidden. The desk also decides when the user hears of unfinished orders: it
 * tells the popup code whether the page is seen and calls it when the page comes into view.
 */
import { type MenuPageProps, PB_MENU } from '@ob/renderer';
import { BusinessType } from '@ob/trade';
import { Button, HGROUP, ImportPanel, ListPanel, ListTabs, View } from '@ob/ui';
import { useEffect, useRef, useState } from 'react';
import { useUser } from '../../data/page/user';
import { AccountsBeside } from '../../order-entry/page/accounts/accounts-beside';
import { OrderPage, type OrderPageParts } from '../../order-entry/page/order-page';
import { conditionTips } from '../common/condition-import';
import { conditionSheet } from './condition-desk';
import { ConditionLists, conditionPage } from './condition-lists';
import { followUnfinished, remindOfUnfinished, tellNews } from './unfinished-popup';
import './conditions.css';

type Tab = 'orders' | 'sheet';
/** For as long as the window lives. */
let areAccountsShown = true;

/** The firm's condition orders, or a sheet of new ones, beside the accounts that they are for. */
function Desk({ isShown }: { isShown: boolean }) {
  const [tab, setTab] = useState<Tab>('orders');
  const [hasAccounts, setAccounts] = useState(areAccountsShown);
  // A ref, because the callbacks below are asked long after the render that made them, and must
  // answer with the present state rather than the isShown they were created with.
  const isSeen = useRef(isShown);
  useEffect(() => {
    isSeen.current = isShown;
    if (!isShown) return;
    tellNews();
    // Not awaited: it loads first and asks isSeen only afterwards, so a user who has left the page
    // in the meantime isn't interrupted.
    void remindOfUnfinished(() => isSeen.current);
  }, [isShown]);
  // Subscribes once per mount. On unmount isSeen is set to false before disposing, since a load
  // already under way can't be called back and would otherwise still find the page seen.
  useEffect(() => {
    const following = followUnfinished(() => isSeen.current);
    return () => {
      isSeen.current = false;
      following.dispose();
    };
  }, []);
  const toggle = (
    <Button
      size="s"
      onClick={() => {
        // Both are needed: the state redraws this desk, and the module's variable gives the next
        // mount its starting value.
        areAccountsShown = !hasAccounts;
        setAccounts(!hasAccounts);
      }}
    >
      {hasAccounts ? '收起账户' : '账户信息'}
    </Button>
  );
  const orders = (
    <View className="condition-desk">
      <ListTabs
        label="条件单"
        value={tab}
        onChange={(id) => setTab(id as Tab)}
        tabs={[
          {
            id: 'orders',
            label: '条件单',
            content: (toolbar) => <ListPanel page={conditionPage()} toolbar={toolbar} tools={toggle} />,
          },
          { id: 'sheet', label: '表格导入', content: () => <Sheet /> },
        ]}
      />
    </View>
  );
  // Showing or hiding the accounts changes the outermost element, so React mounts the lists anew.
  // The chosen tab survives because its state is held in Desk, above that element.
  return hasAccounts ? (
    <HGROUP id="conditionPage:order">
      {orders}
      <View width={420}>
        <AccountsBeside name={BusinessType.condition_order} />
      </View>
    </HGROUP>
  ) : (
    orders
  );
}

const Sheet = () => (
  <ImportPanel
    spec={conditionSheet}
    supportType={['xls', 'xlsx']}
    templateName={conditionTips.templateName}
    tipsConfig={conditionTips}
  />
);

/**
 * The tab has no forms; Desk stands under the tab's own type in panels.
 */
const parts: OrderPageParts = {
  catalog: 'condition_order',
  tabs: [{ type: 'condition_order', menuid: PB_MENU.CONDITION_ORDER, forms: [] }],
  panels: { condition_order: Desk },
  noAlgorithms: true,
  ...{ height: 420, formHeight: 260, Lists: ConditionLists },
};

/** Orders that the firm keeps until a price is reached. */
export default function ConditionPage({ isShown }: MenuPageProps) {
  const user = useUser();
  // The user as key makes React discard the whole page when another one takes over, so no tab or
  // other component state passes from one to the next.
  return <OrderPage key={String(user)} parts={parts} isShown={isShown} />;
}
