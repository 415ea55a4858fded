/*
 * Puts together the page for simple orders: a bar with the account and its figures, either one
 * form with its order book or several panels side by side, and the board of lists. One
 * `SimpleDesk` holds the state that they share, and the observers redraw when it changes. The bar
 * writes to the desk, the forms work on its orders, and a double click on a holding comes in as a
 * store event that the panels handle. Shortcuts and listeners work only while the page is shown
 * and its base data has loaded.
 */
import { checkBondInfo, focusToEnd, type MenuPageProps, OrderBook, useActions, useShortcuts } from '@ob/renderer';
import {
  ActionTypes,
  accountBusiFlag,
  balanceForBuying,
  formatMoneyDefault,
  nameOfBalance,
  opTypeConst,
  processLog,
  SYNC_ACCT_DATAFILTER,
  storeEvent,
  type TradeRow,
} from '@ob/trade';
import { AssetSelect, Button, classes, HGROUP, RadioGroup, Switch, Veil, View } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { syncAccounts } from '../../data/page/sync-accounts';
import { exchangeRates, tradeCacheStore } from '../../data/page/trade-data';
import { useLoaded } from '../../data/page/use-loaded';
import { useUser } from '../../data/page/user';
import { useFigures } from '../../fasttrade/page/account-figures';
import { worthOf } from '../../fasttrade/page/fast-lists';
import { ACCOUNTS_KEY, STOCK_FIELD, useCodeField } from '../../order-entry/page/code-field';
import { OrderForm, tellHoldingRefusal } from '../../order-entry/page/order-form';
import type { SimpleOrder } from '../common/simple-order';
import { SimpleDesk } from './simple-desk';
import { chosenPanel, panelNames, SimpleQueryBoard } from './simple-lists';
import '../../order-entry/page/order-page.css';
import '../../order-entry/page/order-panel.css';
import './simple-trade.css';

/**
 * Stands outside the component, so `useLoaded` gets the same function at each render.
 */
const load = () => Promise.all([exchangeRates.queryExchrateFromServer(), checkBondInfo()]);

/** Plain orders in shares for one account. A desk for each user of the window. */
export default function SimpleTradePage({ isShown }: MenuPageProps) {
  // The user is the key of `Desk` below. When he changes, React drops the old desk with its forms
  // and account, and a new one is built.
  const user = useUser();
  const isLoaded = useLoaded(load);
  return (
    <Veil className="simple-trade" loading={!isLoaded} tip="基础信息加载中">
      <Desk key={String(user)} isShown={isShown && isLoaded} />
    </Veil>
  );
}

const Desk = observer(function Desk({ isShown }: { isShown: boolean }) {
  const [desk] = useState(() => new SimpleDesk());
  // Disposing the desk also disposes its orders and accounts, so nothing may use it after this
  // component has gone.
  useEffect(() => () => desk.dispose(), [desk]);
  const { single, panels, isMulti, isThirdShown } = desk;
  return (
    <div id="simpleTrade">
      <TopBar {...{ desk, isShown }} />
      <HGROUP id="simpleTradePage" className="order-page">
        {isMulti ? (
          <View width={isThirdShown ? 780 : 550}>
            <Panels {...{ desk, panels, isShown }} />
          </View>
        ) : (
          <View width={330}>
            <section className={classes('order-panel', single.side.theme)} aria-label="下单">
              <OrderForm order={single} isShown={isShown} />
            </section>
          </View>
        )}
        {!isMulti && (
          <View className="beside-form" width={232}>
            <OrderBook source={single} target={single} isOnlySupportSetPrice isHideSettings />
          </View>
        )}
        <SimpleQueryBoard desk={desk} />
      </HGROUP>
    </div>
  );
});

/**
 * `SimpleDesk` compares with these values and returns them as its `opType`. A value changed here
 * has to be changed there, or the button no longer matches the tab.
 */
const opTypes = [
  { value: opTypeConst.Buy, label: '买入' },
  { value: opTypeConst.Sale, label: '卖出' },
  { value: 'multiTrade', label: '多面板' },
];
/**
 * Accounts of any other business, or of none, don't appear in the account select.
 */
const forShares = new Set<string | undefined>([accountBusiFlag.stock, accountBusiFlag.credit]);

const TopBar = observer(function TopBar({ desk, isShown }: { desk: SimpleDesk; isShown: boolean }) {
  useFigures(isShown);
  const choice = useRef<HTMLDivElement>(null);
  // A hidden page registers no shortcut, so the key doesn't move the focus into a field that
  // nobody sees.
  useShortcuts(isShown ? { [ACCOUNTS_KEY]: () => choice.current?.querySelector('input')?.focus() } : {});
  const { account, isMarginBuy } = desk;
  const worth = account && worthOf(account.projectid);
  const balance = account ? balanceForBuying(account) : '';
  // Which balance counts for buying depends on the account, so both the amount and its label are
  // taken from the same name.
  const money = account?.detail?.[balance];
  // An amount that isn't known yet is undefined and shown as `--`; a real 0 is formatted as money.
  const figures: readonly [string, unknown][] = [
    [nameOfBalance(balance), money],
    ['证券市值', worth?.value],
    ['当日盈亏', worth?.profit],
  ];
  return (
    <header className="simple-top">
      <RadioGroup joined label="交易方式" options={opTypes} value={desk.opType} onChange={(type) => desk.show(type)} />
      <div ref={choice} className="account">
        <AssetSelect
          trade
          aria-label={`交易账户（${ACCOUNTS_KEY}）`}
          onFilter={({ busiflag }) => forShares.has(busiflag)}
          value={account?.projectid as number | undefined}
          onSelect={(id: string | number) => desk.changeFund(id)}
        />
      </div>
      {account?.isCreditAsset() && (
        <label>
          <Switch
            label={isMarginBuy ? '融资买入' : '担保买入'}
            checked={isMarginBuy}
            onChange={(isOn) => desk.changeMarginBuy(isOn)}
          />
          {isMarginBuy ? '融资买入' : '担保买入'}
        </label>
      )}
      <dl>
        {figures.map(([name, amount]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{amount === undefined ? '--' : formatMoneyDefault(amount)}</dd>
          </div>
        ))}
      </dl>
      <Button
        size="s"
        onClick={() => {
          const { FILTER_ORDER_AND_MATCH, FILTER_STOCKHOLD } = SYNC_ACCT_DATAFILTER;
          // Both filters are added into one number, so a single sync asks for orders, matches and
          // holdings together.
          void syncAccounts({ datafilter: FILTER_ORDER_AND_MATCH + FILTER_STOCKHOLD });
        }}
      >
        全部刷新
      </Button>
    </header>
  );
});

interface PanelsProps {
  desk: SimpleDesk;
  panels: readonly SimpleOrder[];
  isShown: boolean;
}

/** Forms side by side, each with the best prices of its security. A holding goes to the one that the user has chosen for it. */
const Panels = observer(function Panels({ desk, panels, isShown }: PanelsProps) {
  const { isThirdShown } = desk;
  const root = useRef<HTMLDivElement>(null);
  /** Where the user is, else the first. */
  const codeField = () => {
    // `closest` finds the panel around the focused element. If the focus is elsewhere, the search
    // runs over the whole root and gives the first code field in it, that of the first panel.
    const current = document.activeElement?.closest('.simple-panels .order-panel');
    return (current ?? root.current)?.querySelector<HTMLInputElement>(STOCK_FIELD);
  };
  useCodeField(codeField, isShown);
  useActions(({ type }) => {
    // The action may arrive while another page is in front, hence the check of `isShown`.
    if (type === ActionTypes.INSTR_STOCK_CODE_INPUT_FOCUS && isShown) focusToEnd(codeField() ?? null);
  });
  useEffect(() => {
    // While the page is hidden nothing listens, so a double click elsewhere doesn't fill in a form
    // here.
    if (!isShown) return;
    const listening = tradeCacheStore.on<TradeRow>(storeEvent.HoldingsDblClick, (holding) => {
      // Read at each double click and not when the listener is set up, so a choice just made in
      // the board counts at once.
      const chosen = chosenPanel();
      // The log counts panels from 1: index 2 is written as 3.
      processLog.info('[simpleTrade][持仓双击]', chosen + 1);
      // The index can't miss, because `chosenPanel` gives 0, 1 or 2 and the desk makes three
      // panels.
      const refusal = panels[chosen]!.takeHolding(holding);
      if (refusal) tellHoldingRefusal(refusal);
      else if (chosen === 2) desk.showThird(true);
    });
    // Runs before the effect is set up again as well, so one holding is never taken by two
    // listeners of this component.
    return () => listening.dispose();
  }, [desk, panels, isShown]);
  return (
    <div ref={root} className="simple-panels">
      {panels.map((order, at) => {
        const isThird = at === 2;
        // The first two panels are always open. Closing the third unmounts its form and book, but
        // its order stays with the desk.
        const isOpen = !isThird || isThirdShown;
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: each has its place
          <section key={at} className={classes('order-panel', !isOpen && 'closed')} aria-label={panelNames[at]}>
            <header>
              {isThird ? (
                <button type="button" aria-expanded={isOpen} onClick={() => desk.showThird(!isOpen)}>
                  {panelNames[at]}
                </button>
              ) : (
                panelNames[at]
              )}
            </header>
            {isOpen && (
              <>
                <OrderForm order={order} isShown={isShown} isAlone={false} />
                <OrderBook source={order} target={order.priceAlone} isOnlySupportSetPrice isHideSettings />
              </>
            )}
          </section>
        );
      })}
    </div>
  );
});
