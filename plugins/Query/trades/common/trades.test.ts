/*
 * Tests the lists of this folder against hosts that answer from fixed rows. Two tests read a
 * description's sums or a converted record directly; the others submit the form of a real
 * `ListPage` through `asked`, so that form, paging, row identity and shown values are tested
 * together. `common` holds what every host needs, and `counters` adds the counters of quote repos.
 */
import {
  asset_path_type,
  DetailRecordType,
  PBDicts as F,
  FilterCatalog,
  getInstrStatus,
  type KeptAccount,
  ListPage,
  PB_LBM,
  type TradeRow,
  viewOf,
} from '@ob/trade';
import { expect, test } from 'vitest';
import { INCREMENT_PAGESIZE } from '../../common/query-pages';
import { detailRecord } from './detail-records';
import type { FundTradeHost } from './fund-trades';
import { type QuoteRepoHost, quoteRepoMatches, quoteRepoOrders } from './quote-repos';
import { detailScreens, tradeDetails } from './trade-details';

/**
 * Two accounts, so that joined account lists and questions per account can be told from those of a
 * single one.
 */
const assets = [1, 2].map((projectid) => ({
  ...{ projectid, custid: 'A', fundname: '产品', projectname: String(projectid), exfundacct: `88${projectid}` },
  ...{ pathtype: asset_path_type.uf20, isCreditAsset: () => false },
}));
/**
 * Months count from 0, so this is 5 January 2026 at 10, the same day as `businessDate`.
 */
const common = {
  clock: { now: () => new Date(2026, 0, 5, 10).getTime() },
  assets: () => assets as readonly KeptAccount[],
  // Rows carry the id as text and the accounts as a number, hence the conversion.
  account: (id: unknown) => assets.find(({ projectid }) => projectid === Number(id)),
  accounts: () => assets,
  // No code has a caption here, so lists fall back to what they show without one.
  dict: () => '',
  mostAccounts: () => 100,
  isTradeDay: () => true,
  businessDate: () => '20260105',
};

/**
 * The form has to be seen and set before it is submitted. `values` comes last and may replace the
 * accounts; the note is polled because rows may still arrive after `submit` is done.
 */
async function asked(list: ConstructorParameters<typeof ListPage>[0], values: object) {
  const page = new ListPage(list, new FilterCatalog({}));
  page.see(true);
  page.form!.set({ funds: { accountMode: 0, projectids: [1, 2], custids: [] }, ...values });
  await page.form!.submit();
  await expect.poll(() => page.note).not.toBe('查询中...');
  return page;
}
const days = { begin: '20260101', end: '20260102' };

test('numbers that begin anew each day leave every record its own row, and baskets their own groups', async () => {
  const row = { projectid: '1', instrsno: '7', market: '1', stkcode: '600000', bsflag: '0B', td_matchamt: '20.5' };
  const params: TradeRow[] = [];
  const host: FundTradeHost = {
    ...common,
    fundName: () => '',
    async askTables(funcid, asked) {
      params.push({ funcid, ...asked });
      // The same instruction number on two days, the case in which a row's identity needs its
      // date.
      const rows = ['20260101', '20260102'].map((directdate) => ({ ...row, directdate }));
      // The third row differs from the first in its security alone. The total says 2 on purpose,
      // to show that it comes from the answer and isn't counted from the rows.
      return [[{ total_count: '2' }], [...rows, { ...rows[0], stkcode: '600001' }]];
    },
  };
  const list = tradeDetails(detailScreens.stock, 'instr')(host);
  const page = await asked(list, { dates: days });
  expect([page.rows.size, page.total]).toEqual([3, 2]);
  // The first and third rows share day and number, so three rows make two groups.
  const groups = page.rows.filter(() => true).map((one) => list.group!(one).id);
  expect(new Set(groups).size).toBe(2);
  const [first = {}] = page.rows.filter(() => true);
  const other = tradeDetails(detailScreens.block, 'instr')(host);
  // The operation is made in two ways, by the values of a single row and by those of a group; both
  // have to end in the same text.
  const operations = [viewOf(other)(first), other.groupValues!([first], {})].map(
    (view) => view[F.FN_EX_CURRENT_INSTROPERTYPE],
  );
  expect(operations).toEqual(['下单', '下单']);
  // a grid would give a record without a number that of its row
  expect(other.columns.filter(({ dataType }) => dataType === 'sno')).toEqual([]);
  expect(params).toMatchObject([
    {
      ...{ funcid: PB_LBM.DATAQUERY_DETAILINFO_STOCK_INSTR, instrtype: DetailRecordType.instr, accounts: '1,2' },
      conditions: { begin_date: 20260101, end_date: 20260102, page_size: INCREMENT_PAGESIZE, current_page: 1 },
    },
  ]);
  const security = { market: '8', stkcode: '00001' };
  // The second question of this host, so its conditions are in `params[1]`. For the current day
  // both dates go out as 0.
  await asked(list, { dates: { begin: '', end: '' }, intraday: true, input_stock: security });
  expect(params[1]!['conditions']).toMatchObject({ begin_date: 0, end_date: 0, markets: '8', stkcode: '00001' });
});

test('what was discarded is in no sum of trades, and dollars are in their own', () => {
  // The sums are called directly, so `askTables` may answer with nothing.
  const list = tradeDetails(detailScreens.stock, 'match')({ ...common, fundName: () => '', askTables: async () => [] });
  const rows = [
    { matchtype: '0', matchamt: '10.5', market: '1' },
    { matchtype: '2', matchamt: '70', market: '1' },
    { matchtype: '0', matchamt: '8', market: '8' },
  ];
  // Adds up each sum over all rows: the first takes 10.5 and leaves out the discarded 70, the
  // second takes the 8 of market '8'.
  const sums = Object.values(list.sums!).map((of) => rows.reduce((sum, row) => sum + Number(of(row)), 0));
  expect(sums).toEqual([10.5, 8]);
});

test('an instruction gets the names that lists know it by: its price mode is told where others have its price type', () => {
  const told = { price: '10.5', pricetype: '2', td_matchqty: '20', instrqty: '20', matchexcutestatus: '3' };
  // The basket arrives as one text with commas: its second part becomes the id, its third the
  // name.
  const record = detailRecord('instr', { ...told, bastketid: '3,88,沪市三百' });
  expect(record).toMatchObject({
    ...{ [F.FN_INSTRPRICE]: '10.5', [F.FN_PRICEMODE]: '2', [F.FN_PRICETYPE]: '', [F.FN_MATCHQTY]: 20 },
    ...{ [F.FN_BASTKETID]: '88', [F.FN_BASTKETNAME]: '沪市三百', [F.FN_EX_INSTRSTATUS]: getInstrStatus(told) },
  });
});

/**
 * Answers by `businessid`; a number without an entry fails as a busy counter would.
 */
function counters(answers: Readonly<Record<number, readonly TradeRow[]>>): QuoteRepoHost {
  return {
    ...common,
    codesOf: () => ({ 6: '已撤', 8: '已成' }),
    async ask(_funcid, params = {}) {
      const { businessid, projectid } = params as { businessid: number; projectid: number };
      const rows = answers[businessid];
      if (!rows) return { errcode: 1, errmsg: '柜台忙', data: [], more: [] };
      // Only the first account has rows, otherwise the second would repeat each of them.
      return { errcode: 0, errmsg: '', data: projectid === 1 ? [...rows] : [], more: [] };
    },
  };
}
/**
 * `exchange_type` '2' matters: quantities are divided by 100 unless it is '1'.
 */
const order = { init_date: 20260102, fund_account: '881', entrust_no: 1, entrust_status: '8', exchange_type: '2' };

test('orders of quote repos are completed from their trades, by day and number, in their own units', async () => {
  const answers = {
    332620: [],
    339601: [
      { ...order, entrust_balance: '12345' },
      { ...order, entrust_no: 2, entrust_status: '6' },
    ],
    339603: [
      { ...order, init_date: 20260101, end_date: 1 },
      { ...order, end_date: 20260401 },
    ],
  };
  const list = quoteRepoOrders(counters(answers));
  // State '8' leaves out the second order, which has '6'.
  const page = await asked(list, { dates: days, kinds: ['8'] });
  // The order takes the end date of its own day's trade and not the 1 from the day before; 12345
  // is shown as 123.45.
  expect(page.rows.filter(() => true).map(viewOf(list))).toMatchObject([
    { end_date: '2026-04-01', [F.FN_ORDERQTY]: 123.45, postpone_flag: '-' },
  ]);
});

test('trades whose counter fails are no empty list', async () => {
  // With no answers at all the very first question fails, and its message has to reach the note.
  const page = await asked(quoteRepoMatches(counters({})), { dates: days });
  expect(page.note).toContain('柜台忙');
});
