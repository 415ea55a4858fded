import { exportAnswerOf, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { findAccounts } from '../../../../practice/common/back-office/account-batches';
import { seedProjects } from '../../../../practice/common/seed-projects';
import { Dictionaries } from '../../common/dictionaries';
import { AssetQueryStore, assetBatch, assetOptionsOf } from './asset-batch';
import { limitFault, outcomesOf, settingsOf } from './batch';
import { userBatch, withUserTexts } from './user-batch';

const some = (count: number) => Array.from({ length: count }, (_, at) => 1000 + at).join();

test.each([
  [userBatch, { orgid: some(100) }, ''],
  [userBatch, { orgid: some(101) }, '机构选择总数不能超过一百个'],
  [assetBatch, { fundacct: some(100) }, ''],
  [assetBatch, { fundacct: some(101) }, '资金账号选择总数不能超过一百个'],
])('the firm is asked about a hundred at most', (batch, params, refusal) => {
  expect(limitFault(batch, params)).toBe(refusal);
});

test('what a template leaves empty stays as it is, and 0 is a value', () => {
  const filled = { status: '', pwdvaliddays: '0', spright: '', noticeinfo: '1,2' };
  expect(settingsOf(userBatch, filled)).toEqual({ pwdvaliddays: '0', noticeinfo: '1,2' });
});

test('a record is done when the firm says so, and unknown when it says nothing', () => {
  const rows = [1, 2, 3].map((userid) => ({ userid }));
  const data = [
    { userid: '1', errorCode: '0', errorMsg: '成功' },
    { userid: '2', errorCode: '-1', errorMsg: '已注销' },
  ];
  const states = (answer: Parameters<typeof outcomesOf>[2]) =>
    outcomesOf(userBatch, rows, answer).map((one) => one.state);
  expect(states({ errorCode: '0', errorMsg: '', data })).toEqual(['done', 'refused', 'unknown']);
  expect(outcomesOf(userBatch, rows, { errorCode: '0', errorMsg: '', data })[0]!.reason).toBe('');
  expect(states({ errorCode: '5', errorMsg: '无权限' })).toEqual(['refused', 'refused', 'refused']);
});

test.each([
  ['none in time', { errcode: -109999, errmsg: '超时' }, 'unknown'],
  ['none at all', undefined, 'unknown'],
  ['an empty one', {}, 'unknown'],
  ['no record', '<html>', 'unknown'],
  ['one that can’t be read', { errcode: -1, errmsg: 'json解析报错，请检查', isUnreadable: true }, 'unknown'],
  ['one of the way there: it wasn’t sent', { errcode: -1, errmsg: '会话已失效', isUnsent: true }, 'refused'],
  ['the back end’s refusal, in JSON', { errno: -1, errmsg: '没有权限', data: [] }, 'refused'],
  ['the firm’s refusal', { errorCode: '5', errorMsg: '无权限' }, 'refused'],
])('a change whose answer is %s', (_what, answer, state) => {
  expect(outcomesOf(userBatch, [{ userid: 1 }], exportAnswerOf(answer))).toMatchObject([{ state }]);
});

test.each([
  [{ opendate: '20260110', pwdvaliddays: 30 }, '2026/01/10', '2026-02-09'],
  [{ opendate: '20260110', pwdvaliddays: 0 }, '2026/01/10', '永不过期'],
  [{ opendate: 0, pwdvaliddays: '' }, '', '永不过期'],
  [{ pwdvaliddays: 30 }, '', ''],
])('how long a password holds', (user, opendate_dict, pwdvaliddays_dict) => {
  const dicts = new Dictionaries({ items: () => [], rows: () => [], stock: () => undefined });
  expect(withUserTexts(user, dicts)).toMatchObject({ opendate_dict, pwdvaliddays_dict });
});

test('what can be chosen of accounts, products and clients', () => {
  const options = assetOptionsOf({
    '@fund': [{ fundid: 5, fundname: '云', orgid: '1001' }],
    '@asset': [1, 2, 3].map((projectid) => ({ projectid, projectname: `单元${projectid}`, fundid: 5 })),
    '@fundacctlink': [
      { projectid: 1, fundacct: 'a' },
      { projectid: 2, fundacct: 'a' },
      { projectid: 2, fundacct: 'b' },
    ],
    '@fundacct': [
      { fundacct: 'a', exfundacct: 'A', fundacctname: '甲', custid: '9' },
      { fundacct: 'b', exfundacct: 'B', fundacctname: '乙', custid: '9' },
    ],
  });
  expect(options.assetOptions).toMatchObject([
    { value: '1', label: '1 - 单元1', orgid: '1001', exfundacct: 'A', custid: '9' },
    { value: '2', exfundacct: 'B' },
    { value: '3', exfundacct: '', custid: '' },
  ]);
  expect(options.exfundacctMap).toEqual({ A: 'A-甲', B: 'B-乙' });
  expect(options.custidOptions).toEqual([{ value: '9', label: '9', orgid: '1001', fundid: '5', projectid: '1' }]);
  expect([options.fundMapFromCache, options.assetMapFromCache['2']]).toEqual([{ 5: '云' }, '单元2']);
});

test('what isn’t chosen limits nothing, also for accounts that were opened since', () => {
  const known = [{ projectid: 1001, custid: '20501' }];
  const store = new AssetQueryStore(() => known, { flowtypes: ['0'], usertype: '1' });
  expect(store.paramsFor({})).toMatchObject({ projectids: ['1001'], custids: ['20501'] });
  known.push({ projectid: 1002, custid: '20501' }, { projectid: 1003, custid: '20502' });
  const found = (params: TradeRow) =>
    findAccounts(seedProjects(3), store.paramsFor(params)).map(({ projectid }) => projectid);
  expect(found({ projectids: '1002,1003', custids: '', fundacct: '' })).toEqual([1002, 1003]);
  expect(found({ projectids: '', custids: '', fundacct: '' })).toEqual([1001, 1002, 1003]);
});
