import { expect, test } from 'vitest';
import { timeOf } from './free-accounts';
import { accountMode, entriesOf, frozenList, selectionFault, type UnfreezeHost, unfrozen } from './unfreeze';

const answer = (more: object) => ({ errcode: 0, errmsg: '', results: [], isUnknown: false, ...more });
const rows = [{ projectid: 1 }, { projectid: 2 }];
const told = (...codes: (number | '')[]) =>
  answer({ results: [codes.map((errorcode, at) => ({ projectid: String(at + 1), errorcode, errmsg: '柜台拒绝' }))] });

test.each([
  ['all of them', told(0, 0), '全部解冻成功', ['-', '-']],
  ['one of them', told(0, -1), '1个资产单元解冻成功，1个资产单元解冻失败', ['-', '柜台拒绝']],
  ['none', told(-1, -1), '全部解冻失败', ['柜台拒绝', '柜台拒绝']],
  [
    'without a word about the second',
    told(0),
    '1个资产单元解冻成功，0个资产单元解冻失败，1个资产单元结果未知',
    ['-', '未返回结果，请重新查询核对'],
  ],
  ['without a result for one', told(0, ''), '1个资产单元解冻成功，1个资产单元解冻失败', ['-', '柜台拒绝']],
  ['refused as a whole', answer({ errcode: 5, errmsg: '忙' }), '全部解冻失败：忙', ['账号解冻失败', '账号解冻失败']],
  ['without an answer', answer({ errcode: 1, errmsg: '未知', isUnknown: true }), '未知', ['未收到答复', '未收到答复']],
])('accounts that are freed, %s', (_, given, text, marks) => {
  const result = unfrozen(rows, given);
  expect([result.text, result.rows.map(({ mark }) => mark)]).toEqual([text, marks]);
});

test('what takes the place of an account that was freed has none of its ticks', async () => {
  const kids = async (...projectids: number[]) => {
    const ask = async () => answer({ results: [projectids.map((projectid) => ({ projectid }))] });
    const host = { accounts: () => [], ask, clock: { now: () => 0 } } as unknown as UnfreezeHost;
    const asked = { accountMode: accountMode.account, projectids: ['1', '2'], custids: [] };
    for await (const told of frozenList(host, async () => undefined).everyRow!(asked))
      return told.map(({ kid }) => kid);
    return [];
  };
  expect((await kids(1, 2)).indexOf((await kids(2))[0])).toBe(1);
});

test('clients count as one each, however many accounts they have', () => {
  const many = (count: number) => Array.from({ length: count }, (_, at) => String(at));
  const asked = { accountMode: accountMode.client, projectids: many(300), custids: ['7', '8'] };
  const accounts = many(300).map((projectid) => ({ projectid, custid: Number(projectid) % 2 ? '7' : '8' }));
  expect(selectionFault(asked)).toEqual({});
  expect(entriesOf(asked, accounts).map((entry) => entry.split(',').length)).toEqual([150, 150]);
  expect(selectionFault({ ...asked, custids: many(101) })).toEqual({ custids: '选择总数不能超过一百个' });
  expect(selectionFault({ ...asked, accountMode: accountMode.account, projectids: [] })).toEqual({
    projectids: '请选择需要查询的资金账户',
  });
});

test.each([
  ['100 accounts', 100, 100, 100],
  ['300 accounts of 80 clients', 300, 80, 80],
  ['300 accounts of 300 clients', 300, 300, 0],
])('of %s the page asks about all at first, or lets its user choose', (_, count, clients, chosen) => {
  const accounts = Array.from({ length: count }, (_, at) => ({ projectid: at + 1, custid: 900 + (at % clients) }));
  const host = { accounts: () => accounts, clock: { now: () => 0 } } as unknown as UnfreezeHost;
  const form = frozenList(host, async () => undefined).query!(() => {});
  const asked = form.values as unknown as Parameters<typeof selectionFault>[0];
  expect(entriesOf(asked, accounts)).toHaveLength(chosen);
  expect(entriesOf(asked, accounts).join().split(',').filter(Boolean)).toHaveLength(chosen && count);
});

test.each([
  [93005, '09:30:05'],
  [0, '00:00:00'],
  ['', ''],
])('the time %s is shown as "%s"', (value, text) => {
  expect(timeOf(value)).toBe(text);
});
