/*
 * Puts the list of product shares on a page and opens the popup that edits one of them. Both the
 * row's button and opening the row lead to edit, which fetches the latest record before it shows a
 * form, and reloads the list once that is saved.
 */
import { CacheStore } from '@ob/renderer';
import { type TradeRow, textOf } from '@ob/trade';
import { ListPanel, pageOf } from '@ob/ui';
import { latestRecord } from '../../page/latest-record';
import { openRecord } from '../../page/record-popup';
import { rowButtons } from '../../page/row-buttons';
import { screenHost } from '../../page/screen-host';
import { mayEdit, type SharesHost, sharesCatalog, sharesEdit, sharesList } from '../common/product-shares';

const host: SharesHost = {
  ...screenHost,
  // Read from the cache at each call, with the ids made texts as the filters compare them.
  products: () =>
    CacheStore.data.fund.map(({ fundid, fundname, orgid }) => ({
      ...{ value: textOf(fundid), label: fundname, orgid: textOf(orgid) },
    })),
};

const products = () =>
  pageOf(
    'ProduceManagement',
    () => sharesList(host, { edit: (row) => void edit(row), operation }),
    () => sharesCatalog(host),
  );

async function edit(shown: TradeRow): Promise<void> {
  const row = await latestRecord(products(), shown, 'fundid');
  // Without a latest record there is nothing to edit, and no popup opens.
  if (!row) return;
  openRecord({
    ...{ title: '编辑产品份额', edit: sharesEdit(host, row), done: '修改成功', saved: () => products().reload() },
    latest: () => latestRecord(products(), row, 'fundid'),
  });
}

const operation = (row: TradeRow) =>
  rowButtons([{ label: '编辑', run: () => void edit(row), disabled: !mayEdit(row) }]);

/** How many shares products have, and what they own outside the system. */
export default function ProduceManagement() {
  return <ListPanel page={products()} hasTicks={false} />;
}
