/*
 * Shows the bills page, the popup with all that one bill says, and the form that corrects it. The
 * list, its buttons and the popups work on the page that bills() finds by name, so a saved
 * correction reloads the list the user sees. A bill is fetched anew before it is edited, while
 * viewing uses the row as listed.
 */
import { PBDicts as F, type TradeRow, textOf } from '@ob/trade';
import { Popup, pageOf } from '@ob/ui';
import { useEffect } from 'react';
import { PageNumbers } from '../../common/page-numbers';
import { latestRecord } from '../../page/latest-record';
import { PagedList } from '../../page/paged-list';
import { openRecord } from '../../page/record-popup';
import { rowButtons } from '../../page/row-buttons';
import { knowSecurity, knowUsers, screenHost } from '../../page/screen-host';
import { billEdit } from '../common/bill-edit';
import { billFields, billText, billTypes, isOfType } from '../common/bill-fields';
import { billList, billValues } from '../common/bill-list';
import './bills.css';

const values = billValues(screenHost);
/**
 * The list's query and PagedList have to share this one object, or turning a page wouldn't change
 * what is asked.
 */
const pages = new PageNumbers();
const bills = () => pageOf('BillsManagement', () => billList(screenHost, pages, { operations, open: show }));

/**
 * Type 1 gives 普通竞价交易明细信息; an unknown type leaves only the general words.
 */
const titleOf = (bill: TradeRow) => `${billTypes[textOf(bill['tradetype'])] ?? ''}交易明细信息`;

/** So many facts stand in a column. */
const COLUMN = 17;

/** All that a bill says. */
function show(bill: TradeRow): void {
  const own = billFields.filter((field) => isOfType(field, textOf(bill['tradetype'])));
  // Zeros and empty values are left out, but words stay, as Number makes NaN of them. Codes are
  // shown in any case, because 0 can be a real one: moneytype 0 is 人民币.
  const isTold = ({ name }: { name: string }) => textOf(bill[name]) !== '' && Number(bill[name]) !== 0;
  const facts = [
    ...[['所属机构', 'orgid'] as const, ['资金账号', F.FN_FUNDACCT] as const, ['标的名称', F.FN_STKNAME] as const].map(
      ([label, field]) => [label, textOf(values[field]?.(bill))] as const,
    ),
    ...own
      .filter((field) => isTold(field) || field.kind === 'code')
      .map((field) => [field.label, `${billText(field, bill[field.name])}${field.suffix ?? ''}`] as const),
  ];
  // 20 facts make columns of 17 and 3. Rounding up leaves no column empty, so each has a first
  // label to serve as its key.
  const columns = Array.from({ length: Math.ceil(facts.length / COLUMN) }, (_, at) =>
    facts.slice(at * COLUMN, (at + 1) * COLUMN),
  );
  Popup.show({
    ...{ title: titleOf(bill), className: 'Standard', buttons: ['关闭'], onBtnClick: () => true },
    content: (
      <div className="bill-facts">
        {columns.map((column) => (
          <dl key={column[0]![0]}>
            {column.map(([label, value]) => (
              <div key={label}>
                <dt>{label}:</dt>
                <dd>{value}</dd>
              </div>
            ))}
          </dl>
        ))}
      </div>
    ),
  });
}

async function edit(shown: TradeRow): Promise<void> {
  // The listed row may be out of date, so the form starts from the bill as it is now. If none
  // comes back, no form opens.
  const bill = await latestRecord(bills(), shown, 'tradesno');
  if (!bill) return;
  // Awaited before billEdit is made from the bill.
  await knowSecurity(bill);
  openRecord({
    ...{ title: titleOf(bill), edit: billEdit(screenHost, bill), columns: 2, width: 760 },
    ...{ done: '票据修改成功', saved: () => bills().reload() },
    latest: () => latestRecord(bills(), bill, 'tradesno'),
  });
}

const operations = (bill: TradeRow) =>
  rowButtons([
    { label: '查看', run: () => show(bill) },
    { label: '修改', run: () => void edit(bill) },
  ]);

/** What each trade was, to be read and corrected. */
export default function BillsManagement() {
  const page = bills();
  useEffect(() => {
    // Users come first, because the list shows the modifier by name. A page that has asked before
    // keeps its rows instead of asking again.
    void knowUsers().then(() => page.hasAsked || page.form?.submit());
  }, [page]);
  return <PagedList {...{ page, pages }} />;
}
