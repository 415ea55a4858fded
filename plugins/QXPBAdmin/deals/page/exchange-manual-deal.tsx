/*
 * Lists orders for an administrator, who filters them, chooses one and enters its deal or its
 * confirmation by hand. One store, `deals`, holds the filter, the rows and the chosen order; the
 * observer components draw from it and change it through `set` and `queryTableData`. `askFor` runs
 * an entry: it takes the chosen order, settles its unit, opens the popup, and looks the order up
 * again before each sending, which is stopped if the order has changed. After a success the list
 * is asked for anew.
 */
import { agCacheStore, CacheStore, type MenuPageProps } from '@ob/renderer';
import {
  ADMIN_PAGE_LBM,
  buildStkid,
  formartDate,
  formatIntToTime,
  type GridColumn,
  NOT_SENT,
  numberOf,
  type TradeRow,
  textOf,
  toFixed,
  unitNameOf,
} from '@ob/trade';
import { Button, CheckBox, Input, MultipleCombobox, SingleCombobox, StockInput, toast } from '@ob/ui';
import { makeObservable, observableRef, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { ofDictionary, WorkGrid } from '../../day-end/page/work-grid';
import type { SelectOption } from '../../forms/common/definitions';
import { callAction, dictionaries, formDefinitionApi, getSysVarValue } from '../../page/admin-host';
import {
  ALL_FUNDS,
  canConfirm,
  canDeal,
  changedSince,
  confirmParams,
  dealParams,
  getTableQueryData,
  type HideOption,
  hideOptions,
  isOver,
  manualConfirmForm,
  manualDealForm,
  shownOrders,
  statusColours,
  type TradeUnit,
  unitFor,
} from '../common/manual-deals';
import { askByHand } from './hand-popup';
import './deals.css';

/**
 * Each value is the name of the query parameter that the filter's text is sent as, so it has to be
 * one that the query knows.
 */
const filterTypeOptions: readonly SelectOption[] = [
  { value: 'fundid', label: '产品' },
  { value: 'stkid', label: '证券' },
  { value: 'ordersno', label: '委托序号' },
  { value: 'instrsno', label: '指令序号' },
  { value: 'secuid', label: '股东代码' },
];

const columns: readonly GridColumn[] = [
  { title: 'ordersno', label: '委托序号', width: 80 },
  { title: 'ordergroup', label: '委托批号', width: 80 },
  { title: 'orderdate', label: '委托日期', width: 90 },
  { title: 'ordertime', label: '委托时间', width: 80 },
  { title: 'fundid', label: '产品编号', width: 80 },
  { title: 'projectid', label: '资产单元', width: 80 },
  { title: 'market', label: '交易市场', width: 80 },
  { title: 'stkcode', label: '证券代码', width: 80 },
  { title: 'stkname', label: '证券名称', width: 100 },
  { title: 'bsflag', label: '买卖方向', width: 90 },
  { title: 'orderstatus', label: '委托状态', width: 80 },
  { title: 'orderprice', label: '委托价格', dataType: 'number', width: 90 },
  { title: 'orderqty', label: '委托数量', dataType: 'number', width: 90 },
  { title: 'matchqty', label: '成交数量', dataType: 'number', width: 90 },
  { title: 'cancelqty', label: '撤单数量', dataType: 'number', width: 90 },
  { title: 'subpricetype', label: '价格类型', width: 90 },
  { title: 'hedgeflag', label: '套保标志', width: 80 },
  { title: 'orderlocalid', label: '本地报单编号', width: 150 },
];

/**
 * Makes a new row for display and leaves the stored one with its codes, which canDeal, shownOrders
 * and the forms compare. A time is padded first, since a number has lost its leading zero: 93005
 * becomes 093005.
 */
const viewOf = (row: TradeRow): TradeRow => ({
  ...{ ...row, market: ofDictionary('4', row['market']), bsflag: ofDictionary('50022', row['bsflag']) },
  ...{ subpricetype: ofDictionary('50034', row['subpricetype']), hedgeflag: ofDictionary('50038', row['hedgeflag']) },
  orderstatus: (
    <span className={`order-${statusColours[textOf(row['orderstatus'])] ?? 'plain'}`}>
      {ofDictionary('50004', row['orderstatus'])}
    </span>
  ),
  ordertime: formatIntToTime(textOf(row['ordertime']).padStart(6, '0')),
  orderprice: toFixed(numberOf(row['orderprice']) || 0, 4),
  orderdate: formartDate(textOf(row['orderdate']), '/'),
  look: isOver(row) ? 'is-over' : '',
});

/** The orders that were asked for last, and the one that is chosen. */
class ManualDeals {
  tableData: readonly TradeRow[] = [];
  /** With its codes, not with their names. Every question begins without one. */
  curRow: TradeRow | undefined = undefined;
  isLoading = false;
  stale = '';
  /**
   * Type and value change together: a new type begins with an empty value, or with ALL_FUNDS for
   * products, so a product list is never sent as a security.
   */
  filter = { type: 'fundid', value: ALL_FUNDS };
  hidden: ReadonlySet<HideOption> = new Set();
  preQueryData: TradeRow = {};
  /**
   * Number of the latest question, by which a late answer to an older one is recognised.
   */
  private asked = 0;

  /**
   * observableRef watches the reference alone, so rows, filter and hidden options have to be
   * replaced; changing them in place would redraw nothing.
   */
  constructor() {
    makeObservable(this, {
      ...{ tableData: observableRef, curRow: observableRef, isLoading: observableRef, stale: observableRef },
      ...{ filter: observableRef, hidden: observableRef },
    });
  }

  /**
   * Assigns first and checks the choice afterwards, in one action, so no observer sees a hidden
   * order still chosen. Hiding completed orders while one is chosen clears it, and both entry
   * buttons go grey.
   */
  set(values: Partial<Pick<ManualDeals, 'curRow' | 'filter' | 'hidden'>>): void {
    runInAction(() => {
      Object.assign(this, values);
      // nothing is done with an order that nobody sees
      if (this.curRow && !shownOrders([this.curRow], this.hidden).length) this.curRow = undefined;
    });
  }

  async queryTableData(extra: TradeRow = {}): Promise<void> {
    // The choice is dropped before the wait, so nobody enters a deal for a row that the answer is
    // about to replace.
    runInAction(() => Object.assign(this, { isLoading: true, curRow: undefined }));
    const params = getTableQueryData(this.filter, extra);
    // With questions 1 and 2 under way, answer 1 finds `asked` at 2 and is dropped, even if it
    // comes last. It leaves isLoading alone too, as that belongs to question 2.
    const turn = ++this.asked;
    const { errcode, data } = await ask(params);
    // of before the last deal, or of another question
    if (turn !== this.asked) return;
    // An action doesn't reach past an await, so the changes need one of their own; made together
    // they redraw once. `kid` is the order number as text, by which a row is found again.
    runInAction(() => {
      this.isLoading = false;
      this.preQueryData = params;
      this.stale = errcode ? '委托查询失败' : '';
      this.tableData = data.flat().map((row) => ({ ...row, kid: textOf(row['ordersno']) }));
    });
  }
}

/**
 * Lives as long as the module, so filter and hidden options outlast an unmounted page.
 */
const deals = new ManualDeals();

/** How quantities of a security are counted. */
async function getStkTypeUnitSuffix(market: string, stkcode: string): Promise<TradeUnit> {
  // A trade unit that is missing, zero or no number counts as 1, which leaves quantities as they
  // are.
  const stock = await CacheStore.getStockAsync(market, stkcode);
  // of what isn't known nobody says how it is counted
  return { exchunit: Number(stock?.['tradeunit']) || 1, suffix: stock ? unitNameOf(textOf(stock.stktype)) : '' };
}

/**
 * Serves both the list and the check before sending, so the two versions of an order that are
 * compared come from the same query.
 */
const ask = (params: TradeRow) =>
  formDefinitionApi.callLBMAsync(ADMIN_PAGE_LBM.TRADE_ENTRUST_QUERY, params, { isQuery: true });

/** Why nothing may be entered of an order any more as it was chosen, or ''. */
async function changeOf(order: TradeRow): Promise<string> {
  const ordersno = textOf(order['ordersno']);
  // Asks by the order number with default limits, not with the page's filter, which may not cover
  // this order any more.
  const { errcode, data } = await ask(getTableQueryData({ type: 'ordersno', value: ordersno }));
  // Without an answer nobody can tell whether the order is still as it was, so a failed query
  // stops the sending as a change does.
  if (errcode) return '委托查询失败，未提交，请稍后重试';
  // When no row has exactly this number, `find` gives undefined, which changedSince reports as an
  // order that is gone.
  return changedSince(
    order,
    data.flat().find((row) => textOf(row['ordersno']) === ordersno),
  );
}

async function askFor(kind: 'deal' | 'confirm'): Promise<void> {
  // Kept for the whole entry: the store's choice may be cleared or changed during the waits below,
  // and the form must go on with the order it was opened for.
  const order = deals.curRow;
  if (!order) return;
  // The same unit divides for the form and multiplies in `send`; two different ones would falsify
  // the quantity. With units of 10 and 405 open, unitFor chooses 1 and the form shows 405, not
  // 40.5.
  const unit = unitFor(order, await getStkTypeUnitSuffix(textOf(order['market']), textOf(order['stkcode'])));
  const isDeal = kind === 'deal';
  const title = isDeal ? '人工成交' : '人工确认';
  const isTaken = await askByHand({
    ...{ title, caption: isDeal ? '请输入成交信息' : '请输入确认信息' },
    form: isDeal ? manualDealForm(order, unit) : manualConfirmForm(order, unit),
    // Runs anew for each attempt, so an order that changes between two attempts is noticed.
    async send(filled, add) {
      const errmsg = await changeOf(order);
      // Has the shape of a real answer, so the popup handles it on the same path as one from the
      // server.
      if (errmsg) return { errcode: NOT_SENT, errmsg, data: [] };
      // A deal takes the order's own date, and the system date only where it has none.
      return isDeal
        ? callAction(ADMIN_PAGE_LBM.MANUAL_DEAL, dealParams(filled, unit, order, getSysVarValue('@sysdate')), add)
        : callAction(ADMIN_PAGE_LBM.MANUAL_CONFIRM, confirmParams(filled, order));
    },
  });
  // Nothing was taken, so the rows and the choice stay as they are.
  if (!isTaken) return;
  toast({ type: 'success', content: `${title}成功：委托 ${textOf(order['ordersno'])}` });
  // The entry has changed the order, so its old row mustn't serve for a second one; the new query
  // clears the choice as well.
  await deals.queryTableData();
}

const allFunds = { value: ALL_FUNDS, label: '全部', isOwn: true };

/**
 * The page gives this the filter type as its key, so another type mounts it afresh and local state
 * of the former input is gone.
 */
const FilterInput = observer(function FilterInput() {
  const { filter } = deals;
  const { type, value } = filter;
  const set = (next: string) => deals.set({ filter: { type, value: next } });
  const [funds, setFunds] = useState<readonly SelectOption[]>([]);
  useEffect(() => {
    // Until the products are loaded the options are empty; the choice of all still shows, since
    // allFunds doesn't come from them.
    void agCacheStore.getCacheConfigData(['@fund']).then(() => {
      setFunds(dictionaries.getSelectOptions('@fund', { keyfield: 'fundid', valuefield: 'fundname' }));
    });
  }, []);
  // Several products travel as one text, such as '501,502', which is split again to mark the
  // chosen ones. Choosing none joins to nothing and so falls back to ALL_FUNDS.
  if (type === 'fundid') {
    return (
      <MultipleCombobox
        aria-label="产品"
        options={funds}
        all={allFunds}
        value={value === ALL_FUNDS ? [allFunds] : funds.filter((fund) => value.split(',').includes(fund.value))}
        onSelect={(chosen) => set(chosen.map((fund) => fund.value).join(',') || ALL_FUNDS)}
      />
    );
  }
  // The cached id of a security goes first; one is built from market and code only where the cache
  // has none. An empty code empties the filter.
  if (type === 'stkid') {
    return (
      <StockInput
        stockSetType="all"
        placeholder="代码搜索"
        onInputStock={({ market, stkcode }) =>
          set(stkcode && (textOf(CacheStore.stock(market, stkcode)?.stkid) || buildStkid(market, stkcode)))
        }
      />
    );
  }
  return <Input aria-label="过滤内容" value={value} onChange={set} />;
});

/** Orders of the exchanges, and what is entered of them by hand. */
const ExchangeManualDeal = observer(function ExchangeManualDeal({ isShown }: MenuPageProps) {
  // Asks each time the page comes into view, not just on mounting.
  useEffect(() => {
    if (isShown) void deals.queryTableData();
  }, [isShown]);
  const { tableData, curRow, isLoading, filter, hidden, stale } = deals;
  // Hiding works on the rows already here, so ticking a box needs no query.
  const rows = shownOrders(tableData, hidden);
  // Looks the stored row up by kid, because a row from the grid may carry names where canDeal and
  // the forms need codes.
  const choose = (row: TradeRow) => deals.set({ curRow: tableData.find(({ kid }) => kid === row['kid']) });
  return (
    <div className="universal-page manual-deals">
      <div className="universal-actions">
        <Button className="bg-green" disabled={!canDeal(curRow)} onClick={() => void askFor('deal')}>
          人工成交
        </Button>
        <Button className="bg-blue" disabled={!canConfirm(curRow)} onClick={() => void askFor('confirm')}>
          人工确认
        </Button>
        <SingleCombobox
          aria-label="过滤类型"
          options={filterTypeOptions}
          value={filter.type}
          onSelect={(type) => deals.set({ filter: { type, value: type === 'fundid' ? ALL_FUNDS : '' } })}
        />
        <FilterInput key={filter.type} />
        {(Object.keys(hideOptions) as HideOption[]).map((name) => (
          <CheckBox
            key={name}
            checked={hidden.has(name)}
            onChange={(isOn) => {
              // The name is taken out before it is added, and a new Set is made, since a change
              // inside the old one would go unnoticed.
              const others = [...hidden].filter((one) => one !== name);
              deals.set({ hidden: new Set(isOn ? [...others, name] : others) });
            }}
          >
            {hideOptions[name].label}
          </CheckBox>
        ))}
        <span className="room" />
        <Button kind="main" disabled={isLoading} onClick={() => void deals.queryTableData()}>
          查询
        </Button>
        <Button disabled={isLoading} onClick={() => void deals.queryTableData()}>
          刷新
        </Button>
      </div>
      <WorkGrid
        {...{ keyId: 'ExchangeManualDeal', headers: columns, rows, viewOf, isLoading, stale }}
        gridProps={{
          onClick: (_view, raw) => choose(raw),
          onSelect: (_at, row) => choose(row),
        }}
      />
    </div>
  );
});
export default ExchangeManualDeal;
