/*
 * Pins the shared names and codes by count, uniqueness and spelling, then exercises the functions
 * that work with them: market names, message ids, the action dispatcher and the list of what is
 * loading. The dispatcher and the loading list start afresh in each test. The message counter
 * doesn't: it lives in its module and runs on for as long as the module is loaded.
 */
import { describe, expect, it } from 'vitest';
import { applyLoadReport, type LoadProgress, type LoadReport, loadCaption, statusMapping } from './base-cache';
import { ActionDispatcher } from './dispatcher';
import {
  amountQueryByPlatform,
  amountQueryByPlatformObop,
  boardCode,
  Exchange,
  LimitUpFormulaType,
  QuoteExchange,
  SensorsCustomEvent,
} from './enums';
import { ActionTypes, storeEvent } from './events';
import { BINARY_CALLS, PB_LBM, PB_MSG } from './function-ids';
import { PBDicts } from './pbdicts';
import { fixMarket, genCodeKey, genL2MsgId, quoteSubKeys } from './quote-sub-keys';
import { BusinessType, TradeBSFlag } from './trade-types';

describe('the tables', () => {
  // A numeric enum has a key for each name and another for each number. `ActionTypes` therefore
  // counts double: 103 actions, numbered from 0 to 102, give 206 keys.
  it.each([
    ['field names', PBDicts, 1359],
    ['functions', PB_LBM, 456 + 220],
    ['business flags', TradeBSFlag, 230],
    ['trade types', BusinessType, 71],
    ['boards', boardCode, 51],
    ['analytics events', SensorsCustomEvent, 23],
    ['cache events', storeEvent, 85],
    ['actions, both ways', ActionTypes, 2 * 103],
  ])('hold every entry: %s', (_name, table, count) => {
    expect(Object.keys(table)).toHaveLength(count);
  });

  // `PB_LBM` can't be listed here, because some of its functions go by two names, as the spelling
  // test below shows.
  it.each([
    ['codes', Object.values(TradeBSFlag)],
    ['binary functions', Object.values(BINARY_CALLS)],
    ['cache events', Object.values(storeEvent)],
  ])('give no two names the same value: %s', (_name, values) => {
    // A set keeps equal values once, so a single duplicate makes it smaller than the list.
    expect(new Set<unknown>(values).size).toBe(values.length);
  });

  // Values are compared strictly, so case counts: `0k` and `0K` are two businesses. Where an enum
  // gives one number two names, reading it by number yields the name assigned last, which is why
  // the two exchange enums can answer differently for 111.
  it.each([
    ['fund conversion is not upper case', TradeBSFlag.JJZH, '0k'],
    ['another business is', TradeBSFlag.WXXJRG, '0K'],
    ['a field by its plain name', PBDicts.FN_T0STKAVL, 't0stkavl'],
    ['a field of the terminal', PBDicts.FN_EX_INSTRSTATUS, 'FN_EX_INSTRSTATUS'],
    ['a display text', PBDicts.FN_MARKET_S, '4_s'],
    ['a matched share', PBDicts.FN_MATCHQTY_INSTRQTY, 'j/H'],
    ['near names stay apart', PBDicts.FN_BOND_NUM_PLEDGE_OUT, 'FN_IMPAWN_OUT_AVL'],
    ['two names of one function', PB_LBM.BATCH_INSTR_REJECT_APPROVE, PB_LBM.BATCH_INSTR_APPROVE_REJECT],
    ['a binary function', PB_LBM.CMBL_QUERYREQUEST_65, PB_LBM.DATAQUERY_STATISTICS],
    ['notices tell "e" from "E"', PB_MSG.NOTICE_SUB_TYPE.NOTICE_EXCEPTION, 'E'],
    ['an exchange number reads as its later name', Exchange[111], 'NEEQSECT'],
    ['the quote client counts otherwise', QuoteExchange[111], 'NEEQ'],
    ['a formula type reads both ways', LimitUpFormulaType[LimitUpFormulaType.TPQTY], 'TPQTY'],
    ['an action reads both ways', ActionTypes[68], 'STATUSBAR_SEND_MARQUEE_MSG'],
    ['the last action', ActionTypes.REJECT_ORDER_SINGLE_INSTR, 102],
    ['most cache events begin so', storeEvent.StockChange, 'CacheStockChange'],
    ['this one does not', storeEvent.LoadingFinished, 'loadingFinished'],
    ['no open platform for this counter', amountQueryByPlatformObop.a, amountQueryByPlatform.a],
  ])('keep their spelling: %s', (_name, value, expected) => {
    expect(value).toBe(expected);
  });
});

// Codes are looked up as text, so 1 and `'1'` are the same. A market code such as `'0'` and an
// exchange number such as `'105'` both lead to `sz`. A name, or a code in neither table such as
// `'I'`, comes back unchanged.
it.each([
  [1, 'sh'],
  ['0', 'sz'],
  ['G', 'szgt'],
  ['105', 'sz'],
  ['sz', 'sz'],
  ['I', 'I'],
])('quote engines know market %s as %s', (market, name) => {
  expect(fixMarket(market)).toBe(name);
});

// Both directions share one object, so this holds only while no code is spelled like another
// entry's name; the code would overwrite it.
it('names of markets and exchanges give their codes, and codes their names', () => {
  const { MarketType, ExchangeType } = quoteSubKeys;
  expect([MarketType.sz, MarketType[0], MarketType.NT, MarketType[9]]).toEqual([0, 'sz', 9, 'NT']);
  expect([MarketType.DCE, MarketType['D'], ExchangeType.sh, ExchangeType[105]]).toEqual(['D', 'DCE', 101, 'sz']);
});

it('tells quote engines the security, and numbers what it tells them', () => {
  expect(genCodeKey('600000', 101)).toBe('600000.sh');
  // This expects the first id of the module's counter. An earlier call to `genL2MsgId` in this
  // file, in whatever test, would shift both numbers.
  expect(genL2MsgId()).toBe('1');
  // `stkcode` and `market` step in for the missing `code` and `exchange`. The market is written as
  // given, so `0` doesn't become `sz`.
  expect(genL2MsgId({ stkcode: '000001', market: '0' }, 'sub-')).toBe('sub-000001:0_2');
});

describe('the dispatcher', () => {
  it('stamps an action with its source and finishes it before the next one', () => {
    const dispatcher = new ActionDispatcher();
    const heard: string[] = [];
    dispatcher.register(({ source, action }) => {
      heard.push(`first ${source} ${action.type}`);
      // This action is sent while `open` is still being delivered. It has to wait until the second
      // handler has heard `open`, otherwise the handlers would see the two actions in different
      // orders.
      if (action.type === 'open') dispatcher.handlePluginAction({ type: ActionTypes.LOGIN_SUCCESS });
    });
    dispatcher.register(({ source, action }) => heard.push(`second ${source} ${action.type}`));
    dispatcher.handleViewAction({ type: 'open' });
    expect(heard).toEqual([
      'first VIEW_ACTION open',
      'second VIEW_ACTION open',
      'first PLUGIN_ACTION 81',
      'second PLUGIN_ACTION 81',
    ]);
  });

  it('lets handlers come and go during a delivery', () => {
    const dispatcher = new ActionDispatcher();
    const heard: string[] = [];
    // The handler may name `leaving` before its declaration, because it runs only when the first
    // action is sent, and by then both constants are set.
    const once = dispatcher.register(() => {
      heard.push('once');
      once.dispose();
      leaving.dispose();
      dispatcher.register(() => heard.push('late'));
    });
    const leaving = dispatcher.register(() => heard.push('leaving'));
    dispatcher.register(() => heard.push('stays'));
    dispatcher.handleViewAction({ type: 'a' });
    dispatcher.handleViewAction({ type: 'b' });
    // Action `a` reaches `once` and `stays`: `leaving` is skipped although it was registered when
    // the delivery began, and `late` has to wait. Action `b` then reaches `stays` and `late`.
    expect(heard).toEqual(['once', 'stays', 'stays', 'late']);
  });
});

describe('the list of what is loading', () => {
  // Folds the reports in order into an empty list, as if they had arrived one after another.
  const progressOf = (...reports: LoadReport[]) => reports.reduce<LoadProgress>(applyLoadReport, { entries: [] });
  const lines = ({ entries }: LoadProgress) =>
    entries.map((entry) => `${loadCaption(entry)} ${statusMapping[entry.status]}`);

  it('has one entry for each query and market, the newest first', () => {
    const funcid = PB_LBM.QUERY_STOCK_INFO;
    const progress = progressOf(
      { funcid, market: '0', status: statusMapping.progressing },
      { funcid, market: '1', status: statusMapping.progressing },
      { funcid, market: '0', status: statusMapping.success },
    );
    // The third report updates the entry for market 0 where it stands, instead of moving it to the
    // top or adding a third line.
    expect(lines(progress)).toEqual(['证券信息 上交所 progressing', '证券信息 深交所 success']);
    // `latest` must be the very object in the list, not a copy, and it follows the last report
    // even when that entry isn't the first.
    expect(progress.latest).toBe(progress.entries[1]);
  });

  it('finds named items by their name, and takes an error number for a failure', () => {
    const item = { name: '资产单元流水全部', funcid: PB_LBM.CACHE_ASSET };
    const progress = progressOf(
      { type: 'customize', payload: [{ ...item, status: statusMapping.pushing }] },
      { funcid: PB_LBM.QUERY_DICT, status: -109999 },
      { type: 'customize', payload: [{ ...item, status: statusMapping.pushingDone }] },
    );
    // The second report of the named item changes its entry in place, below the dictionary that
    // was reported in between. The status -109999 is shown as `fail`.
    expect(lines(progress)).toEqual(['字典信息 fail', '资产单元流水全部 pushingDone']);
  });
});
