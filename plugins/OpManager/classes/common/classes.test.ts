/*
 * Tests the class editors, the reading of files, saving and the search against a pretended firm.
 * open() gives each test that needs one its own clock, store and firm, whose members and failures
 * the test changes between steps. Requests to save are collected in firm.sent, so a test can check
 * both what was sent and that nothing was. Time passes only when a test advances the clock.
 */
import { ManualClock, type TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { type OpAnswer, RiskBaseStore } from '../../common/risk-base-store';
import { findClasses } from './classify-search';
import { ComposeClassifyEditor, RatingClassifyEditor } from './composed-editors';
import {
  CodeClassifyEditor,
  CreditCodeClassifyEditor,
  companyOf,
  memberOf,
  readCompanies,
  readSecurities,
  type SecurityLookup,
  withNames,
} from './list-editors';
import { saveClass } from './save-class';

/**
 * Each argument is one table of the answer.
 */
const told = (...results: TradeRow[][]): OpAnswer => ({ errcode: 0, errmsg: '', isUnknown: false, results });
const failed: OpAnswer = { errcode: -1, errmsg: '后台忙', isUnknown: false, results: [] };
/**
 * Numbers are numeric here but compared as text in row(), so the store has to turn them into text.
 * Orgid '@' belongs to all organisations; 11 to 14 are the parts that ratings are made of.
 */
const classes: TradeRow[] = [
  { class_sno: 1, class_type: '2', orgid: '@', class_name: '公司黑名单' },
  { class_sno: 7, class_type: '2', orgid: '1001', class_name: '银行' },
  { class_sno: 8, class_type: '2', orgid: '2001', class_name: '外部' },
  { class_sno: 11, class_type: '6', orgid: '@', class_name: '债项评级', class_category: '1' },
  { class_sno: 12, class_type: '7', orgid: '@', class_name: '全部评级机构', class_category: '1' },
  { class_sno: 13, class_type: '8', orgid: '@', class_name: '全部信用评级', class_category: '1' },
  { class_sno: 14, class_type: '8', orgid: '@', class_name: 'AAA', class_category: '1' },
];

function open() {
  const clock = new ManualClock(0);
  const firm = { members: [{ market: '1', stkcode: '600000' }] as TradeRow[], isDown: false, sent: [] as TradeRow[] };
  // A firm that is down fails before anything is recorded. Every action other than 81 counts as a
  // save; a query with a query_type gets the members, all else the classes.
  const riskInfoQryApi = vi.fn(async (request: TradeRow) => {
    if (firm.isDown) return failed;
    if (request['action_type'] !== 81) firm.sent.push(request['risk_stkctrlclass_upd'] as TradeRow);
    // Object(undefined) is {}, so a request without this query can be taken apart too.
    const { query_type } = Object(request['risk_stkctrlclass_qry']);
    return told(query_type ? firm.members : classes);
  });
  const store = new RiskBaseStore({
    clock,
    riskInfoQryApi,
  });
  const orgs = [
    { value: '1001', label: '上海' },
    { value: '2001', label: '深圳' },
  ];
  // The user declines to overwrite, unless a test says otherwise.
  const ask = vi.fn(async () => false);
  const save = { riskInfoQryApi, store, ask };
  return { ...{ clock, firm, store, riskInfoQryApi, save, ask }, host: { clock, store, orgs } };
}
const row = async ({ store }: ReturnType<typeof open>, sno: string) =>
  (await store.getStockClassify()).find(({ class_sno }) => class_sno === sno)!;

test('classes are asked for once, again after a change, and stay when that fails', async () => {
  const at = open();
  await at.store.getStockClassify();
  await at.store.getStockClassify();
  expect(at.riskInfoQryApi).toHaveBeenCalledTimes(1);
  at.firm.isDown = true;
  // Three changes in a row lead to one request, once the clock has moved 300 ms: two in all with
  // the first.
  for (let i = 0; i < 3; i++) at.store.classesChanged();
  at.clock.advance(300);
  await vi.waitFor(() => expect(at.store.fault).toBe('证券分类加载失败：后台忙'));
  expect(at.riskInfoQryApi).toHaveBeenCalledTimes(2);
  // The failed request leaves the old list in place.
  expect(at.store.stockClassify).toHaveLength(classes.length);
});

test('a class whose members did not load is not saved, nor one over what a colleague has saved meanwhile', async () => {
  const at = open();
  // The row is read while the firm still answers. The classes are then in the store, so it is the
  // question for members that fails in open().
  const editor = new CodeClassifyEditor(at.host, await row(at, '7'));
  at.firm.isDown = true;
  await editor.open();
  expect([editor.isReady, editor.fault]).toEqual([false, '证券分类加载失败：后台忙']);
  at.firm.isDown = false;
  expect(await saveClass(editor, at.save)).toBe(false);
  await editor.open();
  editor.add(memberOf({ market: '1', stkcode: '600001' }));
  // A new array, as a colleague would have left it. It differs from what open() remembered, so
  // saving has to ask first.
  at.firm.members = [...at.firm.members, { market: '0', stkcode: '000002' }];
  expect(await saveClass(editor, at.save)).toBe(false);
  // Once for both attempts: the first was refused for its missing members, before any question.
  expect(at.ask).toHaveBeenCalledOnce();
  expect(at.firm.sent).toEqual([]);
  at.ask.mockResolvedValue(true);
  expect(await saveClass(editor, at.save)).toBe(true);
  // The user's own list wins: the added 600001 and the old 600000 are sent, and the colleague's
  // 000002 is not.
  expect(at.firm.sent).toMatchObject([
    { class_sno: 7, class_type: 50, risk_custom_classify_list: [{ stkcode: '600001' }, { stkcode: '600000' }] },
  ]);
});

// The first column is both the title and the expected error. 外部 is taken in 2001 but free in 1001,
// so the last row gets past the name and fails for want of securities.
test.each([
  ['请输入分类名称', '', '1001'],
  ['分类名称与已有分类重复，请重新输入分类名称', '公司黑名单', '1001'],
  ['分类名称与已有分类重复，请重新输入分类名称', '外部', '2001'],
  ['请输入证券代码', '外部', '1001'],
])('%s', async (error, classifyName, org) => {
  const at = open();
  const editor = new CodeClassifyEditor(at.host);
  // Without this, each case would be refused because the members aren't loaded.
  await editor.open();
  editor.change({ classifyName, org });
  expect([await editor.validate(), editor.error]).toEqual([false, error]);
  // The message goes by itself after three seconds.
  at.clock.advance(3000);
  expect(editor.error).toBe('');
});

test('a file brings what can be traded, once, and says what is wrong with each other row', async () => {
  // 110001 and 733001 differ only in frzstkid: where the three ids agree it can be traded,
  // otherwise not. IF2401 expired on 20240115, before the 20240120 that the lookup calls today.
  const known: Readonly<Record<string, TradeRow>> = {
    600000: { name: '东岭银行', trdid: '0' },
    110001: { name: '转债', trdid: '5', stkid: 'a', frzstkid: 'a', linkstkid: 'a' },
    733001: { name: '申购', trdid: '5', stkid: 'a', frzstkid: 'b', linkstkid: 'a' },
    IF2401: { name: '股指', expiredate: '20240115' },
  };
  // Answers stand in the order of the question, with undefined for a code that isn't known.
  const lookup: SecurityLookup = {
    securities: async (wanted) => wanted.map(({ stkcode }) => known[stkcode]),
    today: () => '20240120',
  };
  const codes = ['600000', '999999', '110001', '733001', 'IF2401', '600000'];
  const { successData, errorData } = await readSecurities(
    codes.map((stkcode) => ({ market: '1', stkcode })),
    lookup,
  );
  expect(successData.map(({ kid, name }) => [kid, name])).toEqual([
    ['1:600000', '东岭银行'],
    ['1:110001', '转债'],
  ]);
  // Rows count from 1. The second 600000 is reported as a repeat in row 6, while the first is
  // kept.
  expect(errorData.map(({ index, reason }) => [index, reason])).toEqual([
    [2, '证券代码不存在'],
    [4, '证券不可交易'],
    [5, '证券不可交易'],
    [6, '与前面的行重复'],
  ]);
});

test('a code that is there already is said to be so for five seconds from the last one', async () => {
  const at = open();
  const editor = new CodeClassifyEditor(at.host);
  const stock = memberOf({ market: '1', stkcode: '600000' });
  expect([editor.add(stock), editor.add(stock)]).toEqual([true, false]);
  at.clock.advance(4000);
  editor.add(stock);
  // Eight seconds after the first repeat but only four after the last, so the notice still stands.
  // One more second ends it.
  at.clock.advance(4000);
  expect([editor.isDouble, editor.selected.length]).toEqual([true, 1]);
  at.clock.advance(1000);
  expect(editor.isDouble).toBe(false);
});

test('250 companies are looked up in three questions', async () => {
  // Only the first number of each question gets a name. Names at 0, 100 and 200 thus show where
  // the questions begin, and that the members keep their order.
  const query = vi.fn(async (numbers: readonly string[]) => new Map([[numbers[0]!, '东岭']]));
  const members = Array.from({ length: 250 }, (_, at) => companyOf(String(at), ''));
  const named = await withNames(members, query);
  expect(query.mock.calls.map(([numbers]) => numbers.length)).toEqual([100, 100, 50]);
  expect(named.filter(({ name }) => name).map(({ code }) => code)).toEqual(['0', '100', '200']);
});

test('a file of companies says which are unknown, and takes the place of the others only when the firm could be asked', async () => {
  const at = open();
  const editor = new CreditCodeClassifyEditor(at.host);
  await editor.open();
  editor.change({ classifyName: '新' });
  editor.add(companyOf('91310000MA0000009X', '原有'));
  // The two differ in the last character, and the firm will know only the first.
  const [known, mistyped] = ['91310000MA0000001A', '91310000MA0000001B'];
  // In turn: a known code in small letters, an empty row, an unknown code, the first one again,
  // and one that is too short.
  const rows = [known.toLowerCase(), '', mistyped, known, '9131'].map((compcode) => ({ compcode }));
  const down = async () => Promise.reject(new Error('后台忙'));
  await expect(editor.replace(readCompanies(rows, down))).rejects.toThrow('后台忙');
  expect(editor.selected.map(({ name }) => name)).toEqual(['原有']);

  // Not awaited yet, so that the save below falls into the middle of the reading.
  const reading = editor.replace(readCompanies(rows, async () => new Map([[known, '东岭']])));
  // what is saved now would be the old list
  expect([await saveClass(editor, { ...at.save, ask: at.ask }), at.firm.sent]).toEqual([false, []]);
  const { errorData } = await reading;
  // The empty row and the repeat aren't reported but still count, hence rows 3 and 5. The unknown
  // code of full length is kept without a name, the short one is dropped.
  expect(errorData.map(({ index, stkcode, isKept = false }) => [index, stkcode, isKept])).toEqual([
    [3, mistyped, true],
    [5, '9131', false],
  ]);
  expect(editor.selected.map(({ code, name }) => [code, name])).toEqual([
    [known, '东岭'],
    [mistyped, ''],
  ]);
});

test('a member that is told without a name is saved again', async () => {
  const at = open();
  const member = { comb_mode: '1', comb_type: '1', orgid: '@' };
  // Number 9 has no name and isn't among the classes either. It goes by its number, and has to be
  // sent back like the other.
  at.firm.members = [
    { ...member, sub_class_sno: 1, class_name: '公司黑名单' },
    { ...member, sub_class_sno: 9 },
  ];
  const editor = new ComposeClassifyEditor(at.host, await row(at, '7'));
  await editor.open();
  expect(await saveClass(editor, at.save)).toBe(true);
  expect(at.firm.sent).toMatchObject([
    { risk_compose_classify: { union_list: [{ class_sno: 1 }, { class_sno: 9 }], except_list: [] } },
  ]);
});

test('a kind of rating that the firm does not list any more is asked for, not replaced', async () => {
  const at = open();
  const part = (comb_type: string, sub_class_sno: number) => ({ comb_mode: '3', comb_type, sub_class_sno });
  // 99 isn't in the firm's list. Dropping it silently would save another class than the one that
  // was opened.
  at.firm.members = [part('3', 99), part('3', 12), part('5', 14)];
  const editor = new RatingClassifyEditor(at.host, await row(at, '7'));
  await editor.open();
  // The elements are evaluated in order, so the error is read after the save has been refused.
  expect([await saveClass(editor, at.save), editor.error, at.firm.sent]).toEqual([false, '请选择评级类型', []]);
});

test('a class made of classes says what it is, and counts no empty rows', async () => {
  const at = open();
  const editor = new ComposeClassifyEditor(at.host);
  await editor.open();
  editor.change({ classifyName: '新' });
  const part = (sno: string, name: string, orgid = '@') => ({ sno, name, orgid });
  editor.choose('unionList', 0, part('7', '银行', '1001'));
  // Adds an empty row, which neither the preview nor the count of classes may include.
  editor.addSelect('unionList');
  expect([editor.classifyPreview, await editor.validate(), editor.error]).toEqual([
    ...['( 银行 )', false, '请添加至少2个证券分类'],
  ]);
  // The editor starts with the first organisation, 1001, so a class of 2001 doesn't fit.
  editor.choose('exceptList', 0, part('8', '外部', '2001'));
  await editor.validate();
  expect(editor.error).toBe('外部分类的所属机构与当前选择的所属机构不一致，请重新选择证券分类');
  // Position 0 again, so it replaces 外部 rather than joining it.
  editor.choose('exceptList', 0, part('1', '公司黑名单'));
  // Turns the difference into an intersection: the sign becomes & and the second list is sent as
  // inter_list.
  editor.combine('2');
  expect([editor.classifyPreview, await editor.validate()]).toEqual(['( 银行 ) & 公司黑名单', true]);
  expect(editor.getFormData()).toMatchObject({
    ...{ class_type: 51, class_source: 48, class_sno: '' },
    risk_compose_classify: { comb_mode: 50, union_list: [{ class_sno: 7 }], inter_list: [{ class_sno: 1 }] },
  });
});

test('a class by ratings comes back as it was saved', async () => {
  const at = open();
  // Members of comb_type 3 come back in inter_list, the one of comb_type 5 in not_list.
  at.firm.members = [
    { comb_mode: '3', comb_type: '3', sub_class_sno: 11 },
    { comb_mode: '3', comb_type: '3', sub_class_sno: 12 },
    { comb_mode: '3', comb_type: '5', sub_class_sno: 14 },
  ];
  const editor = new RatingClassifyEditor(at.host, await row(at, '7'));
  await editor.open();
  expect(editor.formData.credit_grade).toEqual({ action_type: '2', chosen: ['14'] });
  const numbers = (...all: number[]) => all.map((class_sno) => ({ class_sno }));
  expect(editor.getFormData()).toMatchObject({
    ...{ class_type: '4', v_creditrating_type: '11' },
    risk_compose_classify: { comb_mode: 51, inter_list: numbers(11, 12), union_list: [], not_list: numbers(14) },
  });
});

// Case and blanks don't matter. Latin letters and digits have to match at the start or end of
// their run: 'cd' ends abcd, but 'bc' and 's3' lie inside. '300' also finds 别的, by its number
// 1300.
test.each([
  ['hs300', ['HS300成分', 'HS 300']],
  ['s3', []],
  ['bc', []],
  ['cd', ['abcd']],
  ['300', ['HS300成分', 'HS 300', '别的']],
  ['行', ['银行']],
  ['', ['银行', 'abcd', 'HS300成分', 'HS 300', '别的']],
])('“%s” finds %j', (query, names) => {
  // The first row gets number 1300, the others 1 to 4. Results come in numeric order, so 别的 is
  // last; sorted as text, 1300 would come right after 1.
  const rows = ['别的', '银行', 'abcd', 'HS300成分', 'HS 300'].map((class_name, at) => ({
    ...{ class_name, class_sno: at ? String(at) : '1300' },
  }));
  expect(findClasses(rows, query).map(({ class_name }) => class_name)).toEqual(names);
});
