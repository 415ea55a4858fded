/*
 * Shows the accounts an order can be for, with a header of tools, the grid and a line of sums.
 * `TradeAccounts` holds rows, ticks, search and the limit on what is shown; the optional
 * `OrderModel` holds what is ordered. The panel joins the two: it looks up each account's order
 * row for the grid and derives the columns from the form's business. Ticks and edits go back to
 * these stores, and as an observer the panel renders again when they change. Without an order it
 * shows the accounts' own figures, and when read only it has neither ticks nor sums.
 */
import { host, PB_MENU, User, useShortcuts } from '@ob/renderer';
import { formatMoneyDefault, formatQty, fundMode, PBDicts, processLog, storeEvent, textOf } from '@ob/trade';
import {
  AssetSelect,
  Button,
  Checkbox,
  classes,
  focusRows,
  Icon,
  openSetting,
  RefreshBtn,
  TextField,
  type TreeGrid,
} from '@ob/ui';
import { computed } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react';
import { useRecordsNote } from '../../../data/page/records-note';
import { syncAccounts } from '../../../data/page/sync-accounts';
import { tradeCacheStore } from '../../../data/page/trade-data';
import { missingAccountNotice, tickKeyOf } from '../../common/account-ticks';
import type { OrderModel } from '../../common/order-model';
import { totalsOf } from '../../common/order-totals';
import { ACCOUNTS_KEY } from '../code-field';
import { AccountGrid, type AccountGridParts, columnsFor } from './account-grid';
import { showNotice } from './notice';
import type { TradeAccounts } from './trade-accounts';
import './accounts-panel.css';

/**
 * Kept outside the component so that every render hands the grid the same object. Highest project
 * id first.
 */
const sort = { sortKey: PBDicts.FN_PROJECTID, asc: false };

export interface AccountsPanelProps {
  accounts: TradeAccounts;
  /** What is being ordered for them, where there is a form for it. */
  order: OrderModel | undefined;
  /** To be read only: forms beside it choose their account themselves. */
  readOnly?: boolean;
}

/** The accounts that orders can be for, with their money and what each gets of the order. */
export const AccountsPanel = observer(function AccountsPanel({
  accounts,
  order,
  readOnly = false,
}: AccountsPanelProps) {
  // Used to tell whether this panel is visible, to find its rows, and by the column settings.
  const panel = useRef<HTMLElement>(null);
  const [grid, setGrid] = useState<TreeGrid | null>(null);
  // Changes only with the accounts or the order. What moves in between reaches the rows through
  // the functions, which read observable state when they are called.
  const parts = useMemo((): AccountGridParts => {
    // One map for all rows, made again only when the order data changes, instead of a search
    // through the orders for every account. Without an order it is empty. Of two rows with the
    // same key the later one counts.
    const orders = computed(() => new Map(order?.orderData.map((row) => [tickKeyOf(row), row])));
    return {
      ...{ accounts, orderOf: (id) => orders.get().get(id), unit: () => order?.unit ?? '' },
      // The side with the theme `transfer` is the one where some accounts buy and others sell;
      // `Totals` goes by the same theme.
      isRebalancing: () => order?.side.theme === 'transfer',
    };
  }, [accounts, order]);
  // A double click on a holding elsewhere chooses its account here. A panel that is read only
  // doesn't listen, as its accounts can't be ticked.
  useEffect(() => {
    if (readOnly) return;
    const listening = tradeCacheStore.on(storeEvent.HoldingsDblClickToTradeFund, (projectid) => {
      // other pages have accounts and forms of their own
      if (!panel.current?.checkVisibility()) return;
      processLog.info('[持仓双击]', '[事件接收]', '[账户信息组件]', `projectid: ${textOf(projectid)}`);
      // Nothing was chosen, so the user is told; the notice depends on how many accounts are
      // ticked already.
      if (!accounts.choose(projectid)) void showNotice(missingAccountNotice(accounts.accounts.length));
    });
    // Without this a closed panel would go on hearing the event, and each new one would add
    // another listener.
    return () => listening.dispose();
  }, [accounts, readOnly]);

  const note = useRecordsNote([]);
  // Without an order these wishes are all off, and the grid shows its plain columns.
  const isForProfessionals = order?.business.isForProfessionals?.(order) ?? false;
  const hasCards = order?.business.hasCards ?? false;
  // ticks wait for forms that go by them
  const chosen = order?.business.accountField ? order.funds : accounts.accounts;
  // many securities are no single one's
  const market = order?.business.isRate ? undefined : order?.stock?.market;
  // The checkbox in the header writes the same form field, so ticking it also brings the column of
  // share rates.
  const isShared = order?.form.$('fundMode').value === fundMode.apportion;
  // Focus goes to the rows first, so that the arrow keys work from the first one on.
  const goToRows = () => {
    panel.current?.querySelector<HTMLElement>('.TbodyWrap')?.focus();
    grid?.grid.selectFirst();
  };
  useShortcuts({ [ACCOUNTS_KEY]: () => focusRows(panel.current) });
  const isAgency = User.isFreeAccoutUser();
  // An order says itself what each account gets, so the figures stand in only where there is none.
  const figures = order ? undefined : accounts.figures;
  // The grid gets the same headers until one of the wishes changes.
  const headers = useMemo(
    () => columnsFor({ hasCards, isForProfessionals, isShared, isAgency, figures }),
    [hasCards, isForProfessionals, isShared, isAgency, figures],
  );
  // Keys in the search field. Escape clears a search; when there is none it falls through to the
  // last branch and is left to whatever lies around the panel. Arrow down and Enter go to the
  // rows. Only a key that was used here is stopped.
  function press(event: KeyboardEvent): void {
    if (event.key === 'Escape' && accounts.searched) accounts.search('');
    else if (event.key === 'ArrowDown' || event.key === 'Enter') goToRows();
    else return;
    event.preventDefault();
    event.stopPropagation();
  }
  return (
    <section ref={panel} className="accounts-panel tm-section" aria-label="账户信息">
      <header>
        <b>账户信息</b>
        <small className="hotkey">{ACCOUNTS_KEY}</small>
        <span className={classes('count', !readOnly && !chosen.length && 'none')}>
          {readOnly ? (
            `共 ${accounts.count} 个`
          ) : (
            <>
              已选 <i>{chosen.length}</i> / {accounts.count}
            </>
          )}
          {!readOnly && chosen === accounts.accounts && accounts.hidden > 0 && (
            <em>{accounts.hidden} 个已选账户未显示</em>
          )}
          {note && (
            <em role="status" title={note}>
              资金可能不是最新
            </em>
          )}
        </span>
        {order?.canShare && (
          <Checkbox
            className="share"
            checked={isShared}
            onChange={(isOn) => order.form.set({ fundMode: isOn ? fundMode.apportion : fundMode.copy })}
          >
            <span title="勾选：各账户分摊委托数量；不勾选：每个账户都按委托数量下单">分摊数量</span>
          </Checkbox>
        )}
        {accounts.offered.length > 1 && (
          <AssetSelect
            aria-label="显示的账户"
            isMulti
            mulTitle="全部产品/账户"
            canShowTags={false}
            options={accounts.offered}
            value={accounts.offered.filter(({ value }) => accounts.isOwn(value))}
            onSelect={(chosen) => accounts.limitTo(chosen.map(({ value }) => textOf(value)))}
          />
        )}
        <TextField
          className="search"
          aria-label="搜索账户"
          placeholder="搜索账户"
          value={accounts.searched}
          onChange={(event) => accounts.search(event.target.value)}
          onKeyDown={press}
          suffix={<Icon name="search" size={12} />}
        />
        {User.hasMenu(PB_MENU.FUND_TRANSFER) && (
          <Button size="s" onClick={() => void host.router.navigateTo(PB_MENU.FUND_TRANSFER)}>
            划转
          </Button>
        )}
        <RefreshBtn countNum={30} onClick={() => syncAccounts({ tradeType: accounts.catalog })} />
        <button type="button" className="tm-icon-button" title="栏目设置" onClick={() => openSetting(panel)}>
          <Icon name="columns" />
        </button>
      </header>
      <AccountGrid
        ref={setGrid}
        name={readOnly ? 'trade_fund_shown' : order ? 'trade_fund_instr' : `trade_fund_${accounts.catalog}`}
        className={classes('tradefund', note && 'stale')}
        headers={headers}
        data={accounts.rows}
        map={accounts.map}
        search={accounts.filter}
        reflection={parts}
        sort={sort}
        flatten
        checkable={!readOnly && !order?.business.accountField}
        selectable
        sortable
        keySupport
        paginationVisible={false}
        body={
          accounts.count ? undefined : (
            <p className="accounts-none">{accounts.offered.length ? '没有选择要显示的账户' : '没有可以交易的账户'}</p>
          )
        }
        onToggleCheck={() => void accounts.toggled()}
        onToggleCheckAll={() => void accounts.toggled(true)}
      />
      {!readOnly && <Totals available={accounts.moneyOf(chosen, market)} order={order} />}
    </section>
  );
});

/**
 * `available` is summed by the panel, since it depends on which accounts are chosen and on the
 * market.
 */
interface TotalsProps extends Pick<AccountsPanelProps, 'order'> {
  available: ReturnType<TradeAccounts['moneyOf']>;
}

/**
 * The line of sums below the grid. Available money is always told, the rest only with an order.
 * Where nothing is ordered yet, both money and quantity appear as zero; once one of them is known,
 * the other is left out while it is zero.
 */
const Totals = observer(function Totals({ available, order }: TotalsProps) {
  const { all, bought, sold } = totalsOf(order?.orderData ?? []);
  // Both sides are told only when a rebalancing really sells something.
  const [isSale, isBoth] = [order?.side.theme === 'sell', order?.side.theme === 'transfer' && sold.qty > 0];
  // Say accounts buy 1,000 for 25,222.61 and sell 19,100 for 481,511. Then the first sums tell
  // 25,222.61 and 1,000, and the sold ones follow separately. Taken from `all` they would be
  // 506,733.61 and 20,100, which mixes money spent with money received.
  const told = isBoth ? bought : all;
  return (
    <footer className="accounts-totals tm-sums">
      <span>
        {available.caption}合计 <b>{formatMoneyDefault(available.sum, 2)}</b>
      </span>
      {/* what a basket of shares or a pledge costs isn't nothing, but not told */}
      {order && (told.money > 0 || !told.qty) && (
        <span>
          {order.business.moneyLabel ?? (isSale ? '预计金额' : '预计占用')} <b>{formatMoneyDefault(told.money, 2)}</b>
        </span>
      )}
      {isBoth && (
        <span>
          预计卖出 <b>{formatMoneyDefault(sold.money, 2)}</b>
        </span>
      )}
      {/* issuers who are asked for an amount tell later how many it buys */}
      {order && (told.qty > 0 || !told.money) && (
        <span>
          {isBoth ? '买入' : '分配合计'} <b>{formatQty(told.qty)}</b> {order.unit}
        </span>
      )}
      {isBoth && (
        <span>
          卖出 <b>{formatQty(sold.qty)}</b> {order?.unit}
        </span>
      )}
    </footer>
  );
});
