/*
 * Shows accounts with their money above and the holdings of the chosen one below, and opens the
 * forms that correct either. Searching and choosing go through one AdjustedBooks, and the page
 * redraws from its fields. The buttons work on what is chosen there, and after each form the books
 * are queried again with the last search.
 */
import { agCacheStore, type MenuPageProps } from '@ob/renderer';
import { ADMIN_PAGE_LBM, formatMoneyDefault, type GridColumn, type TradeRow, textOf } from '@ob/trade';
import { Button, Empty, ResizePanel, toast } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { businessDay } from '../../day-end/common/steps';
import { dayEndHost } from '../../day-end/page/host';
import { ofDictionary, WorkGrid } from '../../day-end/page/work-grid';
import { type LbminField, plainAction } from '../../forms/common/definitions';
import { askForAction } from '../../forms/page/action-popup';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { callAction } from '../../page/admin-host';
import { AdjustedBooks } from '../common/adjusted-books';
import { financeFields, financeValues, moneytypeOf, type SecurityAdjustType } from '../common/fields';
import { askForSecurity } from './security-adjust-popup';
import './adjustments.css';

const searched: readonly LbminField[] = [
  {
    ...{ paramname: 'fundid', caption: '产品', ctrltype: '5', paramtype: 'S', dictitem: '@fund' },
    valuelist: '<D>projectid&>:0|FilterText=fundid={*fundid}#?|FilterText=',
  },
  { paramname: 'projectid', caption: '资产单元', ctrltype: '5', paramtype: 'S', dictitem: '@asset' },
];

const assetColumns: readonly GridColumn[] = [
  { title: 'fundid', label: '产品编号', width: 90 },
  { title: 'fundname', label: '产品名称', width: 180 },
  { title: 'projectid', label: '资产单元代码', width: 110 },
  { title: 'projectname', label: '资产单元名称', width: 160 },
  { title: 'moneytype', label: '币种', width: 80 },
  { title: 'fundbal', label: '资金余额', dataType: 'money', width: 160 },
  { title: 'fundavl', label: '可用资金', dataType: 'money', width: 160 },
];
const holdingColumns: readonly GridColumn[] = [
  { title: 'market', label: '交易市场', width: 90 },
  { title: 'stkcode', label: '证券代码', width: 90 },
  { title: 'stkname', label: '证券名称', width: 140 },
  { title: 'secuid', label: '股东代码', width: 130 },
  { title: 'lastqty', label: '昨日持仓', dataType: 'number', width: 110 },
  { title: 'stkholdqty', label: '当前持仓', dataType: 'number', width: 110 },
  { title: 'instrstkavl', label: '可用数量', dataType: 'number', width: 110 },
  { title: 'frozenqty', label: '冻结数量', dataType: 'number', width: 110 },
];

/**
 * Makes a copy for display. Names and formatted amounts stay out of the row itself, whose raw
 * moneytype is compared and sent later.
 */
const viewOfAsset = (row: TradeRow): TradeRow => ({
  ...{ ...row, moneytype: ofDictionary('900033', row['moneytype']) },
  ...{ fundbal: formatMoneyDefault(row['fundbal'], 2), fundavl: formatMoneyDefault(row['fundavl'], 2) },
});
const viewOfHolding = (row: TradeRow): TradeRow => ({ ...row, market: ofDictionary('4', row['market']) });

/**
 * Made once for the module, so the search and the choice outlast an unmounted page.
 */
const books = new AdjustedBooks(dayEndHost);

async function adjustMoney(day: Promise<string>): Promise<void> {
  // Read before the first await: the form is about the account that was chosen at the press, even
  // if another is chosen while the day is on its way.
  const row = books.asset;
  if (!row) return;
  const { '@asset': assets = [] } = await agCacheStore.getCacheConfigData(['@asset']);
  // Both sides are compared as numbers, so an id that the cache holds as text is found too.
  const assetOf = (projectid: number) => assets.find((one) => Number(one['projectid']) === projectid);
  const sent = await askForAction({
    action: {
      ...plainAction('资金调整'),
      // another account may have been chosen since
      prepare(params) {
        // The form lets the account be changed but not the currency. Opened on an account in
        // currency '1' and switched to one that is listed in '0' alone, it would send a pair that
        // doesn't exist, so account and currency must match one listed row together.
        const [projectid, moneytype] = [textOf(params['projectid']), textOf(params['moneytype'])];
        const isListed = books.assets.some(
          (one) => textOf(one['projectid']) === projectid && moneytypeOf(one) === moneytype,
        );
        // Parameters go on to be sent; a text instead of them is the reason why nothing is.
        return isListed ? params : '该资产单元不在列表中，或币种与所显示的不同，未提交：请关闭后在列表中选中它再调整';
      },
    },
    ...{ fields: financeFields(row['projectid'], assetOf), row, subject: '' },
    params: financeValues(row, await day),
    send: (params, add) => callAction(ADMIN_PAGE_LBM.FINANCE_ADJUST, params, add),
  });
  if (sent) toast({ type: 'success', content: '资金调整成功' });
  // Also after a form that was closed without sending: the list is brought up to date either way,
  // and query chooses the same account again.
  await books.query();
}

/**
 * Serves both buttons. The type decides the form's fields and the message, while the holding is
 * the one chosen at the press.
 */
async function adjustSecurity(type: SecurityAdjustType): Promise<void> {
  if (!books.holding) return;
  const isTaken = await askForSecurity(type, books.holding);
  if (isTaken) toast({ type: 'success', content: type === 'adjust' ? '证券调整成功' : '证券冻结信息已更新' });
  await books.query();
}

/** The books of accounts, corrected by hand. */
const AdjustmentsPage = observer(function AdjustmentsPage({ isShown }: MenuPageProps) {
  // Runs at the first showing and each time the page is shown again, as the books may have changed
  // meanwhile. Without arguments it repeats the last search.
  useEffect(() => {
    if (isShown) void books.query();
  }, [isShown]);
  // Read while drawing, inside the observer, which is what makes the page redraw when one of them
  // is replaced.
  const { assets, holdings, asset, holding, isLoading, stale, staleHoldings } = books;
  const [isOpening, setOpening] = useState(false);
  // who presses again while the firm is slow wants one form, and not to correct the money twice
  function openMoney(): void {
    // The button is busy from the press until the business day has come or failed. finally covers
    // both; without it a failure would leave the button busy for good.
    setOpening(true);
    void adjustMoney(businessDay(dayEndHost).finally(() => setOpening(false)));
  }
  // The upper grid shows that it is loading only while it has no rows, so a refresh leaves the old
  // accounts on view. The lower one needs a chosen account and otherwise gives way to a hint.
  return (
    <div className="universal-page book-adjustments">
      <ResizePanel position="bottom" height="50%" minHeight={160} className="admin-panel">
        <ConfigableFormBox
          className="search-box col-4"
          {...{ keyId: 'adjustments', lbmin: searched, actiontype: '1', isShowBtn: true, isLoading }}
          onBtnClick={(params) => books.query(params)}
          leftBtns={
            <Button className="bg-blue" disabled={!asset} busy={isOpening} onClick={openMoney}>
              资金调整
            </Button>
          }
        />
        <WorkGrid
          {...{ keyId: 'adjustAssets', headers: assetColumns, rows: assets, viewOf: viewOfAsset, stale }}
          isLoading={isLoading && !assets.length}
          gridProps={{ onSelect: (_at, row) => void books.choose(row) }}
        />
      </ResizePanel>
      <section className="admin-panel">
        <header>
          <b>证券持仓</b>
          {asset && (
            <span>
              {textOf(asset['fundname'])} {textOf(asset['projectname'])} {textOf(asset['projectid'])}
            </span>
          )}
          <span className="room" />
          <Button size="s" className="bg-blue" disabled={!holding} onClick={() => void adjustSecurity('adjust')}>
            证券调整
          </Button>
          <Button size="s" className="bg-red" disabled={!holding} onClick={() => void adjustSecurity('freeze')}>
            证券冻结
          </Button>
        </header>
        {asset ? (
          <WorkGrid
            {...{ keyId: 'adjustHoldings', headers: holdingColumns, rows: holdings, viewOf: viewOfHolding }}
            stale={staleHoldings}
            gridProps={{
              // Clicking and selecting both end in the same choice. The raw row is passed, not the
              // view, and chooseHolding looks it up by kid among the current holdings.
              onClick: (_view, raw) => books.chooseHolding(raw),
              onSelect: (_at, row) => books.chooseHolding(row),
            }}
          />
        ) : (
          <Empty title="请先选择资产单元" />
        )}
      </section>
    </div>
  );
});
export default AdjustmentsPage;
