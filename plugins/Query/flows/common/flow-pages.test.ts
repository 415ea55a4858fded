/*
 * Runs the page questions of flow-pages against a fake host that records each request and gives
 * prepared answers. The cases follow a question from the chosen days and accounts to the system
 * that gets it, then from the answer to the rows and the record for the next page. Refusals, row
 * keys and the filling up of sparse pages are checked as well.
 */
import { PB_LBM, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { INCREMENT_PAGESIZE, only } from '../../common/query-pages';
import {
  type FlowHost,
  type FlowValues,
  queryFundFlowPage,
  queryOptionClearingPage,
  queryRtgsPage,
  queryStockBonusFlow,
} from './flow-pages';

/**
 * Lies outside the range in the question below, so the intraday case shows that the chosen dates
 * are dropped.
 */
const today = '20260930';
/**
 * The cases move the split around this August range, or replace single values of it.
 */
const asked: FlowValues = {
  ...{ funds: { accountMode: 1, projectids: [], custids: ['A'] }, dates: { begin: '20260801', end: '20260831' } },
  ...{ intraday: false, input_stock: { market: '1', stkcode: '600000' } },
};

/** Tells what it was asked, and answers with these. */
function firm({ splitDate = '20260901', answers = [] as TradeRow[] } = {}) {
  // Both ways of asking write here, so an empty list proves that neither system was asked.
  const heard: [id: number, params: TradeRow][] = [];
  const host = {
    // Both projects belong to the chosen customer A, which is why the requests are expected to
    // carry accounts '1,2'.
    assets: () => [1, 2].map((projectid) => ({ projectid, custid: 'A' })),
    businessDate: () => today,
    splitDate: () => splitDate,
    async askTables(funcid: number, params: TradeRow) {
      heard.push([funcid, params]);
      // The serial number tells who answered: 1 comes from here, 2 from askSystem when no prepared
      // answer is left.
      return [[{ serial_no: 1 }], [{}]];
    },
    async askSystem({ interface_id, body }: { interface_id: number; body: TradeRow }) {
      heard.push([interface_id, body]);
      return answers.shift() ?? { errorCode: '0', data: { list: [{ serial_no: 2 }] } };
    },
  } as unknown as FlowHost;
  return { host, heard };
}

// Each case gives a name, changed values, the split day, the function number expected and the days
// expected. A range that begins on the split day itself already belongs to the later side.
test.each<[string, Partial<FlowValues>, string, number, number[]]>([
  ['ends before the split', {}, '20260901', PB_LBM.QUERY_FUND_FLOW, [20260801, 20260831]],
  ['begins on it', {}, '20260801', PB_LBM.ACCOUNT_ROLLOVER_OBOP_ZJBD, [20260801, 20260831]],
  ['is split by nothing', {}, '', PB_LBM.ACCOUNT_ROLLOVER_OBOP_ZJBD, [20260801, 20260831]],
  ['is today', { intraday: true }, '20260901', PB_LBM.ACCOUNT_ROLLOVER_OBOP_ZJBD, [20260930, 20260930]],
])('a range that %s is asked where it is kept', async (_, values, splitDate, id, [begin_date, end_date]) => {
  const { host, heard } = firm({ splitDate });
  const { rows } = await queryFundFlowPage(host, { ...asked, ...values })(undefined);
  expect(heard).toMatchObject([[id, { begin_date, end_date, accounts: '1,2', request_num: INCREMENT_PAGESIZE }]]);
  expect(rows).toMatchObject([{ serial_no: id === PB_LBM.QUERY_FUND_FLOW ? 2 : 1 }]);
});

// The split on 15 August falls inside 1 to 31 August, so neither side has the whole range.
test('a range across the split is refused: half of it would look like all', async () => {
  const { host, heard } = firm({ splitDate: '20260815' });
  await expect(queryFundFlowPage(host, asked)(undefined)).rejects.toThrow('请选择正确的日期区间');
  expect(heard).toEqual([]);
});

test('an older system goes on from the record that it has told, and its refusals are none of its rows', async () => {
  // As long as a full page, so that a further page is to be expected.
  const full = Array.from({ length: INCREMENT_PAGESIZE }, (_, serial_no) => ({ serial_no }));
  const { host, heard } = firm({
    answers: [
      { errorCode: '0', data: { list: full, dspPosBasePageInfo: { position_str: '7' } } },
      { errorCode: '0', rtgsSettInfoList: full, position_str: '8' },
      { errorCode: '12', errorMsg: '查询系统忙' },
    ],
  });
  // The prepared answers are used up in order: this question takes the first and the third, the
  // RTGS question the second.
  const ask = queryFundFlowPage(host, asked);
  const { next } = await ask(undefined);
  expect(next).toEqual({ position_str: '7' });
  // Matched loosely because the record here is the whole answer without its rows, so it holds more
  // than the position.
  expect((await queryRtgsPage(host, asked)(undefined)).next).toMatchObject({ position_str: '8' });
  await expect(ask(next)).rejects.toThrow('查询系统忙');
  expect(heard.at(-1)![1]).toMatchObject({ position_str: '7', accounts: '1,2' });
});

test('rows are known by their positions, and by none where the firm tells none', async () => {
  const { host } = firm();
  // Without a position the key of the second row would be '-20260801-', the same for others of
  // that day, so it gets none.
  const rows = [{ position_str: '7', init_date: 20260801, fund_account: '88' }, { init_date: 20260801 }];
  const ask = queryOptionClearingPage({ ...host, askTables: async () => [rows] }, asked);
  expect((await ask(undefined)).rows.map(({ kid }) => kid)).toEqual(['7-20260801-88', undefined]);
});

test('what holders got is asked for by page, of one security or of all', async () => {
  const { host, heard } = firm();
  await queryStockBonusFlow(host, asked)(undefined);
  await queryStockBonusFlow(host, { ...asked, input_stock: '' })(undefined);
  expect(heard.map(([, { stock_params, current_page }]) => [stock_params, current_page])).toEqual([
    [{ markets: '1', stkcode: '600000' }, 1],
    [{ markets: '', stkcode: '' }, 1],
  ]);
});

test('of rows that are rare so many are looked for that the list can be scrolled for others', async () => {
  // A quarter of each page is kept. From page 1, three pages give 75 rows and 4 comes next; from
  // page 4, the two that remain give 50 and the end is reached.
  const page = Array.from({ length: 100 }, (_, sno) => ({ sno }));
  const ask = only<number>(
    ({ sno }) => Number(sno) < 25,
    async (next = 1) => ({ rows: page, next: next < 5 ? next + 1 : undefined }),
  );
  const [first, second] = [await ask(undefined), await ask(4)];
  expect([first.rows.length, first.next, second.rows.length, second.next]).toEqual([75, 4, 50, undefined]);
});
