import { api, host, OrderBook, Panel, User, useRouterChange } from '@ob/renderer';
import type { BusinessType } from '@ob/trade';
import { type FormControls, HGROUP, TabStrip, VGROUP, View } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ComponentType, type ReactNode, useEffect, useMemo, useState } from 'react';
import type { AlgoSelectionStore } from '../../algorithms/common/algo-store';
import { createAutoOrderHandicap, isChasedAsBond } from '../../algorithms/common/chase-options';
import { algoSelection } from '../../algorithms/page/algo-selections';
import { AlgorithmField } from '../../algorithms/page/algorithm-field';
import { sendOrder } from '../../confirm-popups/page/send-order';
import { menuCaption } from '../../data/page/user';
import { QueryTabs } from '../../query-panels/page/query-tabs';
import type { OrderModel } from '../common/order-model';
import type { OrderHost } from '../common/order-price';
import { type OrderTab, OrderTabStore } from '../common/order-tabs';
import { AccountsPanel } from './accounts/accounts-panel';
import { TradeAccounts, type TradeAccountsOptions } from './accounts/trade-accounts';
import { createOrderHost } from './order-host';
import { OrderPanel } from './order-panel';
import './order-page.css';

export interface OrderPageParts {
  /** What the page remembers is kept under this name: the ticked accounts, the algorithm. */
  readonly catalog: string;
  readonly tabs: readonly OrderTab[];
  /** Its tabs stand across the page: the column of the form has room for three or four. */
  readonly isWide?: boolean;
  /**
   * Of tabs without a form of the machine: what stands above the lists instead of form, book and accounts. A group of panes
   * as the page's own; its tabs stand across the page then.
   */
  readonly panels?: Readonly<Partial<Record<BusinessType, ComponentType<{ isShown: boolean }>>>>;
  /** The kinds of accounts that trade here (`accountBusiFlag`). Without: those for shares and on credit. */
  readonly serving?: readonly string[];
  /** Its tabs have accounts of their own. */
  accountsOf?(type: BusinessType): TradeAccountsOptions;
  /** Its orders are never left to an algorithm. */
  readonly noAlgorithms?: boolean;
  /** What the forms of a tab stand on besides. */
  hostOf?(type: BusinessType): Partial<OrderHost>;
  /** For fields that only forms of this page have. */
  readonly controls?: FormControls;
  /** Behind the tabs of the forms. */
  tools?(order: OrderModel): ReactNode;
  /** Beside the form instead of the five levels. */
  readonly Book?: ComponentType<{ order: OrderModel }>;
  /** What that is called, where it isn't a book. */
  readonly bookName?: string;
  /** Below the form: what else there is to know of its security. */
  details?(order: OrderModel): ReactNode;
  /** Between the book and the accounts, where a form has something there. */
  middle?(order: OrderModel, isShown: boolean): ReactNode;
  /** Panes below the accounts, where a form has something there. Their `height` is in pixels, or they share the room. */
  below?(order: OrderModel): ReactNode;
  /** How high its upper half begins, and what that keeps in a low window because its forms need it. */
  readonly height?: number;
  readonly formHeight?: number;
  /** Instead of the day's lists. A tab with a panel of its own has no order. */
  readonly Lists?: ComponentType<{ order: OrderModel | undefined; isShown: boolean; tab: BusinessType | undefined }>;
}

/** A page that orders: the form, the book and the accounts above, lists below. Each menu's page is a description. */
export const OrderPage = observer(function OrderPage({ parts, isShown }: { parts: OrderPageParts; isShown: boolean }) {
  const {
    catalog,
    panels = {},
    isWide = parts.panels !== undefined,
    height = 404,
    formHeight = 356,
    Lists = QueryTabs,
  } = parts;
  const [stores] = useState(() => orderStores(parts));
  const { algorithm, tabs } = stores;
  const { tabIndex, order, headerListEnum } = tabs;
  const own = headerListEnum.filter((tab) => isHere(tab, parts));
  const thirdMenus = own.map(({ type, menuid }) => ({ menuid, value: type }));
  useRouterChange((_config, type) => tabs.open(type as BusinessType), thirdMenus);
  useEffect(() => {
    // where the user was led before this page was there
    const asked = tabs.headerListEnum.find(({ menuid }) => String(menuid) === host.router.current.paths[1]);
    if (asked && isHere(asked, parts)) tabs.open(asked.type);
  }, [tabs, parts]);
  useEffect(() => algorithm?.setTradeSubType(tabIndex ?? ''), [algorithm, tabIndex]);
  const menu = thirdMenus.find(({ value }) => value === tabIndex)?.menuid;
  useEffect(() => {
    if (isShown && menu) api.setCurrentMenuID(menu);
  }, [isShown, menu]);
  function open(type: BusinessType): void {
    const elsewhere = headerListEnum.find((tab) => tab.type === type && !isHere(tab, parts));
    if (elsewhere) void host.router.navigateTo(elsewhere.menuid);
    else tabs.open(type);
  }
  const more = (tabIndex && taller[tabIndex]) ?? 0;
  const strip = tabIndex && (
    <TabStrip
      className={isWide ? 'order-tabs' : 'as-segments'}
      label="业务"
      tabs={headerListEnum.map(({ type, menuid }) => ({ id: type, label: menuCaption(menuid) }))}
      value={tabIndex}
      onChange={open}
    />
  );
  return (
    <>
      {isWide && headerListEnum.length > 1 && strip}
      <VGROUP id={`${catalog}Page`} className="order-page">
        <Upper height={height + more} minHeight={formHeight + more} {...{ tabIndex, panels, isShown }}>
          <OrderDesk {...{ parts, stores, isShown }} strip={!isWide && strip} />
        </Upper>
        <Lists {...{ order, isShown }} tab={tabIndex} />
      </VGROUP>
    </>
  );
});

/**
 * Forms with rows of their own, which would cover others or what is said below the button: a second row of tabs and some
 * figures, the contracts, and what an issuer takes.
 */
const taller: Readonly<Partial<Record<BusinessType, number>>> = {
  ...{ instr_sti: 64, instr_contract: 32 },
  ...{ fund_redemption: 48, multi_fund_redemption: 48 },
};

/** Whether a tab has its place on this page, or leads to the page of its menu. */
const isHere = ({ type, forms }: OrderTab, { panels = {} }: OrderPageParts) => forms.length > 0 || type in panels;

interface UpperProps {
  /** Read by the group around it. */
  height: number;
  minHeight: number;
  tabIndex: BusinessType | undefined;
  panels: NonNullable<OrderPageParts['panels']>;
  isShown: boolean;
  children: ReactNode;
}

/** The panel that a tab has of its own, or the form with what belongs to it. What was opened lives on behind the others. */
function Upper({ tabIndex, panels, isShown, children }: UpperProps) {
  const [opened, setOpened] = useState<readonly BusinessType[]>([]);
  const isOwn = tabIndex !== undefined && tabIndex in panels;
  if (isOwn && !opened.includes(tabIndex)) setOpened([...opened, tabIndex]);
  return (
    <>
      {!isOwn && children}
      {opened.map((type) => {
        const Own = panels[type]!;
        return (
          <Panel key={type} className="own-panel" hidden={type !== tabIndex}>
            <Own isShown={isShown && type === tabIndex} />
          </Panel>
        );
      })}
    </>
  );
}

interface DeskProps {
  parts: OrderPageParts;
  stores: ReturnType<typeof orderStores>;
  isShown: boolean;
  /** The tabs, where they stand above the form. */
  strip?: ReactNode;
}

/** The form of the open tab, with its book and its accounts. */
export const OrderDesk = observer(function OrderDesk({ parts, stores, isShown, strip }: DeskProps) {
  const { catalog, Book = FiveLevels, middle, below, details, tools, controls, bookName } = parts;
  const { accountsOf, algorithm, tabs } = stores;
  const { order } = tabs;
  const accounts = accountsOf(tabs.tabIndex);
  const between = order && middle?.(order, isShown);
  return (
    <HGROUP id={`${catalog}Page:order`}>
      <View width={330}>
        <OrderPanel
          {...{ tabs, isShown, strip, controls, bookName }}
          tools={order && tools?.(order)}
          details={order && details?.(order)}
        >
          {algorithm && order?.algorithm && <OrderAlgorithm algorithm={algorithm} order={order} />}
        </OrderPanel>
      </View>
      {tabs.showFlag && order && (
        <View className="beside-form" width={232}>
          <Book order={order} />
        </View>
      )}
      {between && <View width={180}>{between}</View>}
      <VGROUP>
        <AccountsPanel {...{ accounts, order }} key={accounts.catalog} />
        {order && below?.(order)}
      </VGROUP>
    </HGROUP>
  );
});

/** What the forms of a page stand on, for as long as it lives. */
export function orderStores({ catalog, tabs, serving, accountsOf: ownOf, noAlgorithms, hostOf }: OrderPageParts) {
  const known = new Map<string, TradeAccounts>();
  const accountsOf = (type = tabs[0]!.type) => {
    const name = ownOf ? type : catalog;
    const isForProfessionals = () => {
      const order = store.getStore(ownOf ? type : store.tabIndex);
      return order?.business.isForProfessionals?.(order) ?? false;
    };
    const accounts = known.get(name) ?? new TradeAccounts(name, { serving, isForProfessionals, ...ownOf?.(type) });
    known.set(name, accounts);
    return accounts;
  };
  const algorithm = noAlgorithms ? undefined : algoSelection(catalog);
  const store = new OrderTabStore(
    tabs,
    ({ type }) => ({ ...createOrderHost(accountsOf(type), sendOrder, type, algorithm), ...hostOf?.(type) }),
    (menuid) => menuid in User.PB_USERMENU,
  );
  return { accountsOf, algorithm, tabs: store };
}

/** Which security is chosen may decide whether clicks go anywhere. */
const FiveLevels = observer(function FiveLevels({ order }: { order: OrderModel }) {
  return <OrderBook source={order} target={order.clickTarget} />;
});

const OrderAlgorithm = observer(function OrderAlgorithm(props: { algorithm: AlgoSelectionStore; order: OrderModel }) {
  const { algorithm, order } = props;
  const { stock, business, form, hasOwnPrices } = order;
  const { opType } = form.values;
  const isBond = isChasedAsBond(stock || undefined);
  const chasing = useMemo(
    () => createAutoOrderHandicap({ opType }, business.type, isBond),
    [opType, business.type, isBond],
  );
  return <AlgorithmField selection={algorithm} options={chasing} market={stock?.market} hasOwnPrices={hasOwnPrices} />;
});
