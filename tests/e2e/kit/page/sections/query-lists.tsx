/*
 * Shows the order, match and holding lists over made-up rows, with no database behind them. Each
 * list's description turns its conditions into a filter and asks the two table queries, which
 * find() answers from arrays in memory. The pages are built once, when the module loads, and the
 * component keeps nothing but the chosen tab.
 */
import { useState } from 'react';
import type { Filter, OrderBy } from '../../../../../base/backend/common/sqlite/filter';
import type { RecordKind } from '../../../../../base/backend/common/sqlite/trade-record-schema';
import { systemClock } from '../../../../../base/core/common/clock';
import { FilterCatalog } from '../../../../../base/lists/common/filter-catalog';
import type { ListDescription } from '../../../../../base/lists/common/list';
import { ListPage } from '../../../../../base/lists/common/list-page';
import { holdQuery, matchQuery, orderQuery, type QueryHost } from '../../../../../base/lists/common/query-pages';
import type { RecordTables } from '../../../../../base/lists/common/record-loader';
import type { SearchItem } from '../../../../../base/lists/common/search-conditions';
import { cancelActions, ListPanel, ListTabs } from '../../../../../base/ui/page/ui-package';

export const title = '本地记录列表';

type Row = Record<string, unknown>;

const codes = ['600519', '600276', '000001'];
const names = ['瑞兰酒业', '南屿医药', '平川银行'];
/**
 * A row follows from its number alone, so the lists look the same on each run. It has the fields
 * of all three kinds at once. Multiples of 7 are the unfinished ones, with 300 of 1000 matched: 14
 * has status 2, while 7, being odd, has 6; the rest have 8.
 */
const record = (at: number): Row => ({
  ...{ kid: `${at}`, ordersno: at + 1, matchsno: at + 1, business_id: `C${at}`, projectid: 1001 + (at % 3) },
  ...{ stkcode: codes[at % 3], stkname: names[at % 3], market: at % 3 < 2 ? '1' : '0', stktype: 'A0' },
  ...{ bsflag: at % 4 ? '0B' : '0S', instr_bsflag: '0B', instrsource: 'K', matchtype: at % 50 ? '0' : '2' },
  ...{ ordertime: 93000000 + at * 1000, matchtime: 93000000 + at * 1000, orderprice: 12.34 + (at % 9), orderqty: 1000 },
  ...{ orderstatus: at % 7 ? '8' : at % 2 ? '6' : '2', matchqty: at % 7 ? 1000 : 300, cancelqty: 0, orderamt: 12340 },
  ...{ matchprice: 12.34 + (at % 9), matchamt: at % 7 ? 12340 : 3702, remark: at % 20 ? '' : '减仓, 见邮件' },
  ...{ schemeid: 0, stkholdqty: 1000 * at, t0stkavl: 800 * at, costprice: 11.2, cost: 11200 * at, baseqty: at },
});
const stored: Partial<Record<RecordKind, Row[]>> = {
  order: Array.from({ length: 1800 }, (_, at) => record(at)),
  match: Array.from({ length: 40 }, (_, at) => record(at)),
  stkhold: Array.from({ length: 3 }, (_, at) => record(at + 1)),
};

/** As much of the tables as these lists need: conditions that are joined by AND. */
function find({ kind, filter = '', orders = [] }: { kind: RecordKind; filter?: Filter; orders?: OrderBy[] }): Row[] {
  // A plain string brings no parameters. An empty one yields no test below, and so lets all rows
  // of the kind through.
  const { text, params } = typeof filter === 'string' ? { text: filter, params: [] } : filter;
  const left = [...params];
  // "(orderstatus IN (?,?) AND projectid = ?)" with 8, 2 and 1001 becomes two tests: the first
  // takes 8 and 2, the second 1001. OR and nested groups aren't understood.
  const tests = text
    .replace(/^\(|\)$/g, '')
    .split(' AND ')
    .flatMap((part) => {
      const [column = '', sign] = part.split(' ');
      // Taken before the return below, so that a skipped condition still uses up its parameters
      // and the next one gets its own. Both sides are compared as text, as a number in a row may
      // be asked for by a string.
      const values = left.splice(0, part.split('?').length - 1).map(String);
      if (!column || column.startsWith('is')) return [];
      return (row: Row) => values.includes(String(row[column])) === (sign !== '!=');
    });
  // Only the first order counts, and its column is compared as a number.
  const [order] = orders;
  const rows = (stored[kind] ?? []).filter((row) => tests.every((passes) => passes(row)));
  if (!order) return rows;
  const direction = order.order === 'DESC' ? -1 : 1;
  const value = (row: Row) => Number(row[order.columnName]);
  // Sorts in place, which leaves the stored array alone because filter() has made a new one.
  return rows.sort((a, b) => direction * (value(a) - value(b)));
}

/**
 * Keys and records come from the same find(), so for the same question they agree in rows and
 * order. The cast covers the tables that are left out.
 */
const tables = {
  getKeys: { query: async (asked: Parameters<typeof find>[0]) => find(asked).map(({ kid }) => kid) },
  getTradeRecord: { query: async (asked: Parameters<typeof find>[0]) => find(asked) },
} as unknown as RecordTables;

/**
 * The numbers 1001 to 1003 are those that record() deals out by at % 3, so each row finds its
 * account.
 */
const accounts = ['普通一号', '信用二号', '机构柜台'].map((projectname, at) => ({
  ...{ projectid: 1001 + at, fundname: '岱宗科技25号', projectname, custid: `10000${at}`, exfundacct: `88100${at}` },
}));
const host: QueryHost = {
  ...{ tables: () => tables, clock: systemClock, accounts: () => accounts, dict: () => '' },
  account: (projectid) => accounts.find((account) => account.projectid === Number(projectid)),
  ...{ instruction: () => undefined, order: () => undefined, trader: () => ({}), stock: () => undefined },
};

const searchList: SearchItem[] = [
  {
    ...{ key: 'orderstatus', label: '委托状态', type: 'select' },
    config: {
      isMulti: true,
      options: [
        { value: '8', label: '已成' },
        { value: '2', label: '已报' },
      ],
    },
  },
  { key: 'stock', label: '证券', type: 'stockInput' },
];
/**
 * Writes the new status into the very objects it is handed and answers with them.
 */
const actions = cancelActions({
  async cancel(orders) {
    for (const order of orders) Object.assign(order, { orderstatus: '6' });
    return orders;
  },
});
const pageOf = (list: ListDescription) => new ListPage(list, new FilterCatalog({}));
const lists = [
  { id: 'order', label: '委托', page: pageOf(orderQuery(host, 'default', { searchList, actions })) },
  { id: 'match', label: '成交', page: pageOf(matchQuery(host, 'multiInstr')) },
  { id: 'hold', label: '持仓', page: pageOf(holdQuery(host, 'multiInstr')) },
];

export default function QueryLists() {
  const [tab, setTab] = useState('order');
  return (
    <div style={{ display: 'flex', height: 420 }}>
      <ListTabs
        label="本地记录"
        value={tab}
        onChange={setTab}
        tabs={lists.map(({ id, label, page }) => ({
          ...{ id, label },
          content: (toolbar) => <ListPanel page={page} toolbar={toolbar} />,
        }))}
      />
    </div>
  );
}
