import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ManualClock, type Notice, numTypeConst, PriceMode, PriceType, type Stock, type TradeRow } from '@ob/trade';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { recordsOf, Stock as StockRecord } from '../../../../base/backend/common/base-info/records';
import { stockRows } from '../../../../base/backend/common/base-info/rows';
import { completeRows } from '../../../../base/backend/common/push/instr-fields';
import type { Securities as Names } from '../../../../base/backend/common/push/securities';
import { assetRow } from '../../../../practice/common/base-info/accounts';
import { isStock, stockTable } from '../../../../practice/common/base-info/securities';
import { Securities } from '../../../../practice/common/securities';
import { seedProjects } from '../../../../practice/common/seed-projects';
import { type Practice, startPractice } from '../../../../practice/node/practice';
import { connectApi } from '../../../../practice/node/test-api';
import { TradeRequestService } from '../../data/common/request-service';
import { type BaseInfo, TradeCacheStore } from '../../data/common/trade-cache-store';
import { outcomeOf } from '../common/answers';
import { instrRowOf } from '../common/instr-requests';
import type { OrderInput } from '../common/order-form';
import { createOrderRules } from '../common/registry';

// From ticked accounts to the exchange's books and back, over a real line to the practice firm.

const [FIRST, SECOND, DEALT] = [1001, 1002, 1009];
const clock = new ManualClock(Date.now());
let folder: string;
let practice: Practice;
let securities: Map<string, Stock>;
const accounts = seedProjects().map(assetRow);

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'orders-'));
  practice = await startPractice({ folder });
  const { keys, rows } = stockTable(
    new Securities(Date.now()).of((security) => isStock(security) && security.market < '2'),
  );
  const stocks = recordsOf(StockRecord, stockRows({ columns: keys, rows: rows as unknown[][] }));
  securities = new Map(stocks.map((stock) => [`${stock.market}:${stock.stkcode}`, stock]));
});
afterAll(async () => {
  await practice.stop();
  rmSync(folder, { recursive: true });
});
beforeEach(() => practice.faults.clear());

async function open(account?: string) {
  const line = await connectApi(practice, account, clock);
  const stock = (market: string, code: string) => securities.get(`${market}:${code}`);
  const none = () => undefined;
  const baseInfo: BaseInfo = {
    data: { asset: accounts, fund: [] },
    ...{ stock, getStockInfo: stock, futures: none, bond: none, isContinuousAuction: () => true, isOn: () => true },
  };
  const cache = new TradeCacheStore(baseInfo);
  const names = { nameOf: () => '' } as unknown as Names;
  line.onPush(({ topic, data }) => void cache.receive({ topic, data: completeRows(topic, data, names) }));
  const notices: Notice[] = [];
  const userId = () => Number(line.user.PB_GPARAMS.g_userid);
  const requests = new TradeRequestService({
    ...{ clock, cache, api: line.api, session: line.user, userId, anyFlag: { bsflag: '@', market: '@' } },
    ...{ nextOperator: () => '', machine: () => ({ ip: '', mac: '' }), sendNotice: (notice) => notices.push(notice) },
    ...{ bindPidCounts() {}, bindFixUserFilter() {}, loadModes: () => ({}) },
  });
  requests.subLoadInfo(false);
  await vi.waitFor(() => expect(cache.asset(DEALT)?.detail).toBeDefined(), 5000);
  return { cache, requests, notices, line, rules: createOrderRules({ cache, requests, userId }) };
}

const titles = (notices: Notice[]) => notices.splice(0).map(({ message }) => message['title']);

test('ticked accounts get their instructions, each with the values of the form', async () => {
  const { cache, line, notices, rules } = await open();
  const { common } = rules.instr;
  const input: OrderInput = {
    ...{ market: '1', stkcode: '600000', price: 20.01, num: 300, numType: numTypeConst.NUM_TYPE },
    ...{ opType: 'Buy', bsflag: '0B', priceMode: PriceMode.FOLLOW_PRICE, priceType: PriceType.MATCH_PRICE_ONE },
    funds: [FIRST, SECOND, DEALT].map((projectid) => ({ asset: cache.asset(projectid)! })),
  };
  expect(common.validate(input)).toMatchObject({ result: true });
  const [first] = input.funds!;
  expect(common.calcNumMoneyAvail({ ...input, funds: [first!] }).numAvail).toBeGreaterThan(4_000_000);

  const datas = common.calcOrderData(input).map((row) => instrRowOf(row, '{"TradePanel":{"inputNum":300}}'));
  const answers = await common.instrOrderMulti({ datas, params: { investstrategy: '定投' } });
  expect(answers.map(outcomeOf)).toEqual(['done', 'done', 'done']);
  expect(titles(notices)).toEqual(['指令下达成功', '指令下达成功', '指令下达成功']);

  const booked = answers.map((answer) => {
    const [[row]] = answer.results as [[TradeRow]];
    return practice.exchange.findInstr(Number(row['instrsno']), '1', '600000');
  });
  const same = { bsflag: '0B', instrprice: expect.any(Number), instrqty: 300, pricemode: '3', pricetype: 'A' };
  const common_ = { investstrategy: '定投', instrtype: '1', instrsubtype: '1', instrsource: 'A' };
  const params = { ori_param_value_instr_stk: '{"TradePanel":{"inputNum":300}}' };
  expect(booked).toMatchObject(
    [FIRST, SECOND, DEALT].map((projectid) => ({ projectid, ...same, ...common_, ...params })),
  );

  // and come back as pushes
  await vi.waitFor(() => expect([...cache.getInstr().values()]).toHaveLength(3));
  const instrs = { datas: [...cache.getInstr().values()] };
  await vi.waitFor(() => expect(rules.stock.calcCancelData(instrs).filterData.length).toBeGreaterThan(0));
  line.close();
});
