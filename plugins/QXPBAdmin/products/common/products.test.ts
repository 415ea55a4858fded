/*
 * Checks the rules for combinations, trees, search, relation groups and opening an account on
 * small rows written out here. The combination test has its own rows, while the tree and search
 * tests share `caches`. Only functions that turn data into data are called, so nothing is drawn or
 * sent.
 */
import { expect, test } from 'vitest';
import {
  type AssetCombination,
  changesFault,
  combinationRows,
  reBuildTableData,
  relate,
  relationChanges,
} from './combinations';
import { clientKey, openFields, openParams, withoutClient } from './open-account';
import { productLevels, productsFound } from './product-search';
import { fundAccountTree, isBelow, productTree, relationRows } from './relations';

const unit = { orgid: '1001', fundid: 501, projectid: 1001 };
/**
 * The blanks around the column's name are meant: the rows expected below are read by plain
 * `combid`, so combinationRows has to cope with them.
 */
const all = [1, 2, 3].map((combid) => ({ ' combid ': combid, combname: `组合${combid}`, orgid: '1001' }));
/**
 * The second relation is of asset unit 1002. Combination 3 must therefore come out as not related
 * for 1001, though it is a default elsewhere.
 */
const known = [
  { projectid: 1001, combid: 2, defaultflag: '1', arbidefaultflag: '0' },
  { projectid: 1002, combid: 3, defaultflag: '1', arbidefaultflag: '1' },
];

test('an account has one default combination, which only another one replaces', () => {
  // Combination 4 is of another organisation and must drop out. The related one, 2, comes before 1
  // and 3.
  const rows = combinationRows([...all, { combid: 4, orgid: '2001' }], known, unit);
  expect(rows.map(({ combid, hasMatch, defaultflag }) => [combid, hasMatch, defaultflag])).toEqual([
    [2, '1', '1'],
    [1, '0', '0'],
    [3, '0', '0'],
  ]);
  // Gives the fault and the changes in short: 'U20' is action U for combination 2 with default
  // flag 0, and 'A31' adds 3 as the default.
  const sent = (after: readonly AssetCombination[]) => {
    const changes = relationChanges(rows, after, unit);
    const told = changes.map(({ action, combid, defaultflag }) => `${action}${combid}${defaultflag}`);
    return [changesFault(rows, changes), told.join()];
  };
  expect(sent(rows)).toEqual(['请设置新的关系再保存!', '']);
  // Taking the default from 2 without giving it to another does make a change, but changesFault
  // refuses it.
  expect(sent(reBuildTableData(rows, 2, 'defaultflag'))).toEqual(['不能删除默认组合!', 'U20']);
  expect(sent(relate(rows, 2))).toEqual(['不能删除默认组合!', 'D20']);
  // the new one goes first: the account is never without
  expect(sent(reBuildTableData(rows, 3, 'defaultflag'))).toEqual(['', 'A31,U20']);
  // Once 3 is the default, 2 may go altogether: the same step that was refused above passes, as
  // the addition precedes the removal.
  expect(sent(relate(reBuildTableData(rows, 3, 'defaultflag'), 2))).toEqual(['', 'A31,D20']);
});

/**
 * Product 502 names 501 as the one above it but has another kind, so productTree nests it while
 * productLevels sets it apart. Ids are numbers in some rows and text in others, and one name has
 * blanks around it, to see that neither matters.
 */
const caches = {
  funds: [
    {
      fundid: 501,
      fundname: '一号',
      pervfundid: '0',
      fundtype: '1',
      status: '1',
      orgid: '1001',
      operation_tags: '1,8',
    },
    { fundid: 502, fundname: '二号', pervfundid: 501, fundtype: '2', status: '2', orgid: '1001', operation_tags: '' },
  ],
  assets: [
    { projectid: 1001, projectname: ' 普通 ', fundid: '501' },
    { projectid: 1002, projectname: '信用', fundid: '502' },
  ],
  fundAccounts: [{ fundacct: '88', fundacctname: '资金', brokerid: 1, fundaccttype: '2' }],
  brokers: [{ brokerid: 1, brokername: '本部' }],
  accountTypes: [
    { subitem: '1', subitemname: '普通' },
    { subitem: '2', subitemname: '期货' },
  ],
};

test('trees show what belongs to what, also kinds without accounts', () => {
  // An entry with children becomes a list that starts with its title, and one without becomes the
  // bare title. That is why '普通' stands alone below the broker: the kind is there with no
  // accounts.
  const titles = (entry: { title: string; children?: readonly unknown[] }): unknown =>
    entry.children?.length ? [entry.title, ...entry.children.map((one) => titles(one as typeof entry))] : entry.title;
  expect(titles(productTree(caches))).toEqual([
    '全部产品',
    ['(501) 一号', '(1001) 普通', ['(502) 二号', '(1002) 信用']],
  ]);
  expect(titles(fundAccountTree(caches))).toEqual(['全部资金账号', ['本部', '普通', ['期货', '(88) 资金']]]);
  // Kind 2 gets no name here, so its branch must fall back to '未分类'.
  const [top] = productLevels({ ...caches, nameOfType: (type) => (type === '1' ? '私募' : '') });
  expect(titles(top!)).toEqual([
    '全部产品',
    ['私募', ['(501) 一号', '(1001) 普通']],
    ['未分类', ['(502) 二号', '(1002) 信用']],
  ]);
  // The key of a kind holds the broker and the account type, 1 and 2 here; both must match.
  expect(isBelow({ brokerid: 1, fundaccttype: '2' }, 'type-1#2')).toBe(true);
  expect(isBelow({ brokerid: 1, fundaccttype: '1' }, 'type-1#2')).toBe(false);
});

test.each([
  [{ fundstatus: '1', orgid: '*' }, [501]],
  [{ fundstatus: '*', operation_tags: ['!'] }, [502]],
  [{ fundstatus: '*', operation_tags: '8,!' }, [501, 502]],
  [{ fundid: '502' }, [502]],
])('products are found by %j', (search, ids) => {
  expect(productsFound(caches.funds, search).map(({ fundid }) => fundid)).toEqual(ids);
});

test('relations stand below the record that they are about', () => {
  // The children come before and after their parent, and one has blanks in a column's name.
  // Sorting puts F1 first, as its missing projectid counts as 0, then F1#1 and F1#2; F1 itself is
  // no row but the head of both.
  const rows = relationRows([
    { nodeid: 'F1#2', parenid: 'F1', ' fundid ': 1, projectid: 2 },
    { nodeid: 'F1', parenid: '#', fundid: 1, fundname: '一号' },
    { nodeid: 'F1#1', parenid: 'F1', fundid: 1, projectid: 1 },
  ]);
  expect(rows.map(({ kid, group, head }) => [kid, group, (head as { fundname: string }).fundname])).toEqual([
    ['F1#1', 'F1', '一号'],
    ['F1#2', 'F1', '一号'],
  ]);
});

test('an account is opened with the seats of its own client', () => {
  expect(openFields).toHaveLength(15);
  const form = { brokerid: '1', brokerorg: '102', exfundacct: '66', fundacctname: '一号' };
  // The seat has no brokerorg of its own: the 102 expected at the end of its text comes from the
  // form.
  const seat = { market: '1', secuid: 'B1', mainflag: '1', creditflag: '0', kid: 'x' };
  expect(openParams(form, [seat])).toMatchObject({ ...form, action: 'A' });
  expect(JSON.stringify(openParams(form, [seat])['secuiddetail'])).toContain('"1","B1","1","","","","","102"');
  expect(clientKey({ ...form, exfundacct: '67' })).not.toBe(clientKey(form));
});

test('nothing that a counter said of one client is sent of another', () => {
  const filled = {
    custid: 'c1',
    brokerorg: 102,
    fundacctname: '一号',
    fundacctfullname: '一号全称',
    opendate: '20240315',
  };
  // Here brokerorg is text where the counter gave a number, and it must still be cleared. The full
  // name was changed by hand and stays. The remark equals the filled account name, but under a
  // field that the counter didn't fill, so it stays too.
  const form = { ...filled, brokerorg: '102', fundacctfullname: '自定名称', exfundacct: '67', remark: '一号' };
  expect({ ...form, ...withoutClient(form, filled, { opendate: '20260105' }) }).toEqual({
    ...{ custid: '', brokerorg: '', fundacctname: '', fundacctfullname: '自定名称', opendate: '20260105' },
    ...{ exfundacct: '67', remark: '一号' },
  });
});
