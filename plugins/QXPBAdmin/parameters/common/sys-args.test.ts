/*
 * Runs SysArgs against a practice back office held in memory, so that each save, refusal and
 * reload goes the whole way and both sides can be compared afterwards. Most tests choose whose
 * parameters to show, type values with edit, send what getModifiedParamsList finds, and then look
 * at the page and at the stored values. Choosing has to come first, because typed values count as
 * changes only beside loaded parameters. The last two tests check the plain functions that build
 * the groups and the tree of organisations.
 */
import type { TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { SystemParameters } from '../../../../practice/common/back-office/system-parameters';
import { COMPANY, groupsOf, initTreeNode, SysArgs } from './sys-args';

/**
 * The default is built anew at each call, so no test sees another's changes. Pages made by one
 * firm's args share its parameters, as two administrators do.
 */
const firm = (
  parameters = new SystemParameters(
    () => [{ orgid: '1001' }],
    () => [],
  ),
) => ({
  parameters,
  args: (isSystemPage = false) =>
    new SysArgs({
      isSystemPage,
      dicts: { getDictSubItemName: (dictitem, code) => (String(dictitem).includes('|') ? `类型${code}` : '') },
      // Names exist here for a dictitem with "|" in it; for others the empty answer makes the page
      // show the bare code.
      query: async (orgid) => ({ errcode: 0, errmsg: '', data: parameters.describe(orgid) }),
      async modify(record) {
        // An empty text means that the change was made; any other is the reason for refusing it.
        const errmsg = parameters.change(record as TradeRow);
        return { errcode: errmsg ? -1 : 0, errmsg };
      },
      changed() {},
    }),
});
const ids = { password: '60101', orders: '99406', interval: '99042', kinds: '910326', until: '911404' };

test('of two administrators who change one parameter the second is refused, reads why, and sees the new value', async () => {
  const { parameters, args } = firm();
  const [one, other] = [args(), args()];
  await Promise.all([one.choose(COMPANY), other.choose(COMPANY)]);
  one.edit({ [ids.orders]: '7' });
  other.edit({ [ids.orders]: '8', [ids.interval]: '90' });
  // Sent with the old value 5, which still holds, so 7 is stored. The other page still believes in
  // 5, and its 8 is refused for that.
  await one.updateSysArgs(one.getModifiedParamsList());
  const { results, rows } = await other.updateSysArgs(other.getModifiedParamsList());
  // Orders was typed first but comes second: keys that look like whole numbers are listed in
  // ascending order, so 99042 goes before 99406. The index in rows[1] below rests on this too.
  expect(results.map(({ paramid, errcode }) => [paramid, errcode])).toEqual([
    [ids.interval, 0],
    [ids.orders, -1],
  ]);
  expect(rows[1]).toMatchObject({
    oldvalue: '5',
    newvalue: '8',
    message: expect.stringContaining('已被他人修改为“7”'),
  });
  expect([99406, 99042].map((id) => parameters.valueOf(id))).toEqual(['7', '90']);
  // A refused value is kept for the reload only while the stored one is what it was typed over.
  // Here 5 has become 7, so the typed 8 is dropped.
  expect(other.valueOf(ids.orders)).toBe('7');
  expect(other.getModifiedParamsList()).toEqual([]);
});

test.each([
  ['several that are chosen, in another order', ids.kinds, '12,11', false],
  ['one of them less', ids.kinds, '11', true],
  ['a password in which parts change their places', ids.password, 'b,aaaaaaa', true],
  ['what was typed back', ids.orders, '5', false],
  ['a text in which parts change their places', ids.until, 'b,a', true],
])('%s: whether that is a change', async (_what, paramid, value, isChange) => {
  const { parameters, args } = firm();
  const page = args();
  // Both changes name the value they replace in dictitem, and must come before choose: the page
  // compares with what it loaded.
  parameters.change({ paramid: ids.password, paramvalue: 'aaaaaaa,b', dictitem: 'practice', action: 'U' });
  parameters.change({ paramid: ids.until, paramvalue: 'a,b', dictitem: '160000', action: 'U' });
  await page.choose(COMPANY);
  page.edit({ [paramid]: value });
  expect(page.getModifiedParamsList().length > 0).toBe(isChange);
});

test('no table shows a password, old or new', async () => {
  const page = firm().args();
  await page.choose(COMPANY);
  page.edit({ [ids.password]: 'geheim99', [ids.kinds]: '12' });
  const { results, rows } = await page.updateSysArgs(page.getModifiedParamsList());
  // The results still hold the password as it was sent; only the rows made for tables mask it.
  expect(results).toContainEqual(expect.objectContaining({ paramvalue: 'geheim99', dictitem: 'practice', errcode: 0 }));
  expect(rows).toContainEqual(expect.objectContaining({ oldvalue: '类型11, 类型12', newvalue: '类型12' }));
  expect(JSON.stringify([rows, page.findable])).not.toMatch(/geheim99|practice/);
});

test('an organisation has values of its own until they are cleared, and what was typed elsewhere stays', async () => {
  const { parameters, args } = firm();
  const page = args();
  await page.choose('1001');
  page.edit({ [ids.orders]: '9' });
  await page.updateSysArgs(page.getModifiedParamsList());
  expect([parameters.valueOf(99406, '1001'), parameters.valueOf(99406)]).toEqual(['9', '5']);
  // Typed but not saved. Deleting the other parameter reloads the page, and this value is carried
  // over.
  page.edit({ [ids.interval]: '120' });
  expect(await page.deleteOrgSysArgs(ids.orders)).toBe('');
  expect([page.valueOf(ids.orders), page.valueOf(ids.interval)]).toEqual(['5', '120']);
});

test('what an organisation has of its own isn’t called removed while the page is loading, or when no answer came', async () => {
  const { parameters, args } = firm();
  parameters.change({ paramid: ids.orders, orgid: '1001', paramvalue: '9', dictitem: '5', action: 'U' });
  const { host } = args() as unknown as { host: ConstructorParameters<typeof SysArgs>[0] };
  const page = new SysArgs({
    ...host,
    async modify(record) {
      // The change is really made before the answer says otherwise, so the reload at the end finds
      // the company's 5 again.
      await host.modify(record);
      return { errcode: -109999, errmsg: '数据查询超时' };
    },
  });
  await page.choose('1001');
  // Not awaited on purpose: isLoading is set before getSysArgs first waits, so the delete below
  // meets a page that is loading and sends nothing.
  const loading = page.getSysArgs();
  expect(await page.deleteOrgSysArgs(ids.orders)).toContain('正在加载，未删除');
  await loading;
  expect(page.valueOf(ids.orders)).toBe('9');
  expect(await page.deleteOrgSysArgs(ids.orders)).toContain('结果未知');
  expect(page.valueOf(ids.orders)).toBe('5');
});

test('what the firm refuses stays typed, and one that fails keeps no other back', async () => {
  const { parameters, args } = firm();
  const page = args();
  await page.choose(COMPANY);
  page.edit({ [ids.orders]: 'viele', [ids.interval]: '70' });
  const { results } = await page.updateSysArgs(page.getModifiedParamsList());
  expect(results.filter(({ errcode }) => errcode)).toHaveLength(1);
  expect(parameters.valueOf(99042)).toBe('70');
  // Nobody else changed orders, so the stored value is still 5 and the refused text is put back
  // after the reload.
  expect(page.getModifiedParamsList()).toMatchObject([{ paramid: ids.orders, paramvalue: 'viele', dictitem: '5' }]);
});

test('what was saved is saved, also when the firm can’t be asked again', async () => {
  const { parameters, args } = firm();
  let isDown = false;
  const { host } = args() as unknown as { host: ConstructorParameters<typeof SysArgs>[0] };
  const query: typeof host.query = (orgid) =>
    isDown ? Promise.resolve({ errcode: -1, errmsg: '数据库忙', data: [] }) : host.query(orgid);
  const page = new SysArgs({ ...host, query });
  await page.choose(COMPANY);
  page.edit({ [ids.orders]: '9', [ids.interval]: 'viele' });
  isDown = true;
  await page.updateSysArgs(page.getModifiedParamsList());
  expect([parameters.valueOf(99406), page.valueOf(ids.orders), page.fault]).toEqual([
    ...['9', '9', '系统参数加载失败：数据库忙'],
  ]);
  // valueOf would give the typed 9 in any case. That orders is missing here shows that the page
  // took 9 over as the stored value without a reload.
  expect(page.getModifiedParamsList().map(({ paramid }) => paramid)).toEqual([ids.interval]);
});

test('groups with something to show, by the page; the programs are no administrator’s', () => {
  const groups = [
    { groupid: '10', parentgroupid: '0', groupname: '其他' },
    { groupid: '2', parentgroupid: '0', groupname: '系统设置' },
    { groupid: '21', parentgroupid: '2', groupname: '密码' },
    { groupid: '101', parentgroupid: '10', groupname: '杂项' },
    { groupid: '102', parentgroupid: '10', groupname: '没有参数' },
    { groupid: '4', parentgroupid: '0', groupname: '程序' },
    { groupid: '41', parentgroupid: '4', groupname: '程序' },
  ];
  const params = ['21', '101', '41'].map((groupid) => ({ paramname: groupid, groupid }));
  const shown = (isSystemPage: boolean) =>
    groupsOf(groups, params, isSystemPage).map((one) => [one.groupid, one.children.map(({ groupid }) => groupid)]);
  // Groups are sorted by number, so 2 precedes 10, which text order would reverse. Group 102 has
  // no parameters and is left out.
  expect(shown(false)).toEqual([
    ['2', ['21']],
    ['10', ['101']],
  ]);
  // Group 4 isn't filtered by its id on this page; it drops out because its name isn't that of the
  // system settings.
  expect(shown(true)).toEqual([['2', ['21']]]);
});

test('organisations stand below their own, at any depth', () => {
  const rows = [
    { orgid: '3', orgname: '', orglongname: '三', parentorgid: '2' },
    { orgid: '1', orgname: '一', parentorgid: '' },
    { orgid: '2', orgname: '二', parentorgid: '1' },
    { orgid: '9', orgname: '无主', parentorgid: '8' },
  ];
  // Organisation 3 is found although its row precedes its parent's, and takes its long name for
  // want of a short one. Array lengths are compared too, so 9, whose parent 8 is unknown, would
  // fail this if it appeared at the top.
  expect(initTreeNode(rows)[0]!.children).toMatchObject([
    { key: COMPANY },
    { title: '(1) 一', children: [{ title: '(2) 二', children: [{ title: '(3) 三', children: [] }] }] },
  ]);
});
