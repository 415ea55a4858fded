/*
 * Shows the component securities of one ETF in a modal popup. The members are requested first and
 * the cash entry is dropped; only then is the list built, on a source that delivers the finished
 * rows once. One set of ticks is shared by the list and the code locator in its toolbar. Closing
 * the popup disposes the list page.
 */
import { errorText, type ListDescription, type TradeRow, textOf } from '@ob/trade';
import { GridSelected, ListPanel, newList, Popup, ShowMessageBox } from '@ob/ui';
import type { SearchFilterKey } from '../../lists/common/filters';
import { createCatalog } from '../../lists/page/filter-host';
import { CASH } from '../../order-entry/common/template-members';
import { membersOf } from './basket-desk';
import { CodeLocator } from './code-locator';

const describe = (rows: readonly TradeRow[]): ListDescription<SearchFilterKey> => ({
  name: 'EtfMembers',
  source: {
    open(target) {
      target.rows.replace(rows, target.accepts);
      // The rows are fixed when the popup opens, so there is no subscription to end.
      return { dispose() {} };
    },
  },
  columns: [
    { title: 'stkcode', label: '证券代码', width: 100, sortable: true },
    { title: 'stkname', label: '证券名称', width: 140, sortable: true },
    { title: 'qty', label: '数量', width: 110, dataType: 'number', dataTypeParam: 0, sortable: true },
  ],
  ...{ values: {}, filters: [], sort: { sortKey: 'stkcode', asc: true }, empty: '没有成分证券' },
});

/** What an ETF consists of, without the part that is paid in money. */
export async function showEtfMembers(etf: TradeRow): Promise<void> {
  const { market, stkcode, stkname, chaneltype } = etf;
  const code = { market: textOf(market), stkcode: textOf(stkcode), chaneltype };
  try {
    const members = (await membersOf('etf', code)).filter((row) => textOf(row['stkcode']) !== CASH);
    // Market and code together form the kid, so equal codes in two markets stay distinct: market
    // '1' with code '600000' gives '1:600000'.
    const rows = members.map((row) => ({ ...row, kid: `${textOf(row['market'])}:${textOf(row['stkcode'])}` }));
    const page = newList(describe(rows), createCatalog({ tabIndex: 'EtfMembers' }));
    const ticks = new GridSelected();
    Popup.show({
      ...{ title: `ETF ${textOf(stkname)}`, modal: true, buttons: ['关闭'], style: { width: 560 } },
      // it leads to the next security
      disableEnter: true,
      content: (
        <div className="etf-members">
          <ListPanel {...{ page, ticks }} hasTicks={false} tools={<CodeLocator ticks={ticks} />} />
        </div>
      ),
      onBtnClick: () => true,
      popupWillClose: () => page.dispose(),
    });
  } catch (error) {
    // A failed request ends as a message, and no popup is opened.
    ShowMessageBox('ETF', errorText(error));
  }
}
