/*
 * Runs forms and lists without a server or a screen and checks what they show and what they send.
 * Field descriptions go into a FormBox, which is edited as a user would do it or filled with
 * updateFormData as a page would, and is then read through getFormParams, valueOf and the props of
 * its controls. Lists run on a UniversalQueryStore made from a writtenPage, whose `call` is a
 * function of the test that answers from local data or notes what it was asked. Records and days
 * are variables that a test changes between two calls, so the order of its lines matters.
 */
import type { TradeRow } from '@ob/trade';
import { autorun } from 'mobx';
import { expect, test } from 'vitest';
import { Dictionaries } from '../../common/dictionaries';
import { transValueByLbmout } from './columns';
import { formatCtrlStyles } from './ctrl-styles';
import type { LbminField, LbmoutField } from './definitions';
import { formDefinitionOf, formFieldInfoOf } from './definitions';
import { FormBox } from './form-box';
import { formConfigOf, getFormConfigByFormaction } from './form-config';
import { placesOf } from './layout';
import { PagedRows } from './paged-rows';
import { UniversalQueryStore } from './universal-query';
import { writtenPage } from './written-page';

/**
 * Each organisation has one product of its own, so a filter by orgid leaves exactly one row and a
 * wrong filter shows at once. The fundid is a number and the orgid a string, which also tests that
 * codes are compared and sent as text.
 */
const tables = {
  '@org': [
    { orgid: '1001', orgname: '上海' },
    { orgid: '2001', orgname: '深圳' },
  ],
  '@fund': [
    { fundid: 1, fundname: '一号', orgid: '1001' },
    { fundid: 2, fundname: '二号', orgid: '2001' },
  ],
};
/**
 * Only '50078' has items, any other name gives an empty list. `stock` answers with the same name
 * whatever it is asked, so a test of it shows that the lookup happened, not which security was
 * looked up.
 */
const dicts = new Dictionaries({
  items: (name) => (name === '50078' ? [{ subitem: '1', subitemname: '正常' }] : []),
  rows: (name) => tables[name as keyof typeof tables],
  stock: () => ({ name: '浦东银行' }),
});
/**
 * The action type decides how empty values go out, what is offered and which rules run at the
 * start. Tests pass '1' for questions and '3' for adding; the default '4' stands for changing a
 * stored record.
 */
const boxOf = (lbmin: LbminField[], initFormData = {}, actiontype = '4') =>
  new FormBox({ lbmin, initFormData, actiontype, dicts });

/**
 * With scale=2 the control shows a hundred times what is stored: 0.05 is read as 5. Four decimals
 * are kept of the fraction, so two are left for the percentage.
 */
const share: LbminField = {
  ...{ paramname: 'share', caption: '费率', ctrltype: '2', paramtype: 'F', datalen: 8, declen: 4 },
  ctrlstyle: 'scale=2',
};

// The strings are compared exactly, so a way through the percentage and back that gave "0.0500"
// would fail. The value '5' guards against guessing from its size that it is a percentage already.
test.each(['0.05', '5', '0.0005', '0'])('a stored share of %s is sent as it came when nobody touched it', (stored) => {
  expect(boxOf([share], { share: stored }).getFormParams()).toEqual({ share: stored });
});

test('percents are read and typed, fractions are sent', () => {
  const box = boxOf([share], { share: '0.05' });
  expect(box.valueOf('share')).toBe('5');
  // `edit` takes what the user types, which is in percent here: 12.5 / 100 = 0.125.
  box.form.$('share').edit('12.5');
  expect(box.getFormParams()).toEqual({ share: '0.125' });
});

/**
 * The rule in `valuelist` filters the rows of fundid by the organisations chosen. Its last part,
 * after "#?", holds for other cases and sets an empty filter, so that all products are offered
 * again.
 */
const org: LbminField = {
  ...{ paramname: 'orgid', caption: '机构', ctrltype: '5', paramtype: 'S', dictitem: '@org' },
  valuelist: '<D>fundid&>:0|FilterText=orgid={*orgid}#?|FilterText=',
};
const fund: LbminField = { paramname: 'fundid', caption: '产品', ctrltype: '3', paramtype: 'S', dictitem: '@fund' };

test('choosing an organisation offers its products, and empties what was chosen of another', () => {
  // The product is given as the number 1 and read back as '1': the box holds codes as text.
  const box = boxOf([org, fund], { orgid: '1001', fundid: 1 });
  const offered = () => box.optionsOf(fund).map(({ value }) => value);
  expect([box.valueOf('fundid'), offered()]).toEqual(['1', ['1']]);
  // Product 1 belongs to 1001, so it can't stay once 2001 is chosen. If it did, the form would
  // send an organisation with a product that its own list no longer offers.
  box.form.$('orgid').edit(['2001']);
  expect([box.valueOf('fundid'), offered()]).toEqual(['', ['2']]);
  box.form.$('orgid').edit(['1001', '2001']);
  expect(offered()).toEqual(['1', '2']);
  // No organisation means no limit. A filter filled with an empty list would leave nothing to
  // choose from.
  box.form.$('orgid').edit([]);
  expect(offered()).toEqual(['1', '2']);
});

test.each([
  ['a choice that its list no longer has', { ctrltype: '3', dictitem: '1|甲;2|乙' }, '7'],
  ['several choices of which one is gone', { ctrltype: '5', dictitem: '1|甲;2|乙' }, '1,7'],
  ['a number that was left out of a list', { ctrltype: '3', paramtype: 'I', dictitem: '1|甲' }, '0'],
  ['a day that was left out', { ctrltype: 'b', paramtype: 'D' }, '0'],
  ['a security', { ctrltype: 'o' }, '600000'],
  ['a number below 0', { ctrltype: '2', paramtype: 'F', declen: 2, ctrlstyle: 'minus=true' }, '-1.5'],
])('%s is saved as it came when nobody touched it', (_, field, stored) => {
  // Nothing is edited between making the box and reading it. The stored value must pass the check
  // and come out letter for letter even where the control couldn't produce it: of '1,7' the list
  // knows only 1, and dropping 7 would change a record that the user merely opened.
  const box = boxOf([text('a', field)], { a: stored });
  expect([box.formVerify(), box.getFormParams()]).toEqual([true, { a: stored }]);
});

test('a choice that is gone is seen as long as it stands there, and a day that is missing is none', () => {
  const gone = text('a', { ctrltype: '3', dictitem: '1|甲' });
  const box = boxOf([gone, text('b', { ctrltype: 'b', paramtype: 'D', allownull: '0' })], { a: '7', b: '0' });
  // The options depend on the present value, so the props are read anew on each call instead of
  // being kept from the start.
  const offered = () => (box.form.$('a').props as { options: { value: string }[] }).options.map(({ value }) => value);
  // The stored 7 is added behind the entries of the list, or the control would look empty. A day
  // of '0' reads as '', and since allownull '0' demands a day here, formVerify gives false.
  expect([offered(), box.valueOf('b'), box.formVerify()]).toEqual([['1', '7'], '', false]);
  box.form.$('a').edit('1');
  expect(offered()).toEqual(['1']);
  // Emptying the field must not bring 7 back: it was offered for being the value, not for having
  // been stored once.
  box.updateFormData({ a: '' });
  expect(offered()).toEqual(['1']);
});

test('where the first choice means all, it stands alone', () => {
  const ctrlstyle = 'topitemtext=*|全部;mutextopitem=true';
  const box = boxOf([text('a', { ctrltype: '5', dictitem: '1|甲;2|乙', ctrlstyle })], { a: '1' });
  // Both codes arrive together, as from a list with several ticks. With mutextopitem the '*' of
  // the top item displaces the 1, so '*' is sent and not '1,*'.
  box.form.$('a').edit(['1', '*']);
  expect(box.getFormParams()).toEqual({ a: '*' });
});

test('numbers below 0 can be typed where the firm takes them', () => {
  const propsOf = (ctrlstyle: string) => {
    const field = text('a', { ctrltype: '2', paramtype: 'I', ctrlstyle });
    return boxOf([field]).form.$('a').props;
  };
  expect(propsOf('minus=true')).toMatchObject({ minus: true });
  expect(propsOf('')).toMatchObject({ minus: false });
});

test('values that a page puts in because of another one change nothing else', () => {
  // The handler uses `box` before the next line has made it. That works because it runs at the
  // edit, when the box exists, and not while the fields are described.
  const begin = text('begin', { onChange: () => box.updateFormData({ orgid: '2001', fundid: 2 }) });
  const box: FormBox = boxOf([begin, org, fund], {});
  // The rule of orgid would empty fundid when the organisation changes. Both values come from the
  // page in one call, within the edit of a third field, and both must survive it.
  box.form.$('begin').edit('x');
  expect(box.getFormParams()).toMatchObject({ orgid: '2001', fundid: '2' });
  // The exception must end with the page's own update: an organisation chosen by hand afterwards
  // empties the product again.
  box.form.$('orgid').edit(['1001']);
  expect(box.valueOf('fundid')).toBe('');
});

test('what is added begins with what its defaults mean for others', () => {
  const kind = text('kind', {
    ctrltype: '4',
    dictitem: '1|甲;2|乙',
    valuelist: '<B>paid&1|checked=true#?|checked=false',
  });
  const paid = text('paid', { ctrltype: '6' });
  // Nothing is given for `paid`, so when adding, the rule of `kind` fills it: 1 ticks it, any
  // other kind clears it. When changing, on the last line, the stored '0' stands although kind 1
  // would tick it; opening a record must not alter it.
  expect(boxOf([kind, paid], { kind: '1' }, '3').getFormParams()).toEqual({ kind: '1', paid: '1' });
  expect(boxOf([kind, paid], { kind: '2' }, '3').getFormParams()).toEqual({ kind: '2', paid: '0' });
  expect(boxOf([kind, paid], { kind: '1', paid: '0' }, '4').getFormParams()).toEqual({ kind: '1', paid: '0' });
});

test('a form that is made while it is drawn follows what is chosen in it', () => {
  const kind = text('kind', { valuelist: '<B>rate&1|readonly=true#?|readonly=false' });
  const rate = text('rate', { ctrltype: '2', paramtype: 'F', declen: 4 });
  let box: FormBox | undefined;
  const seen: unknown[] = [];
  // The box is made inside the reaction that reads it, as happens when a component creates it
  // while drawing. `??=` keeps that one box when the reaction runs again; a new one would start
  // from kind 2 and lose the edit.
  const drawing = autorun(() => {
    box ??= boxOf([kind, rate], { kind: '2', rate: '0.05' });
    seen.push(box.form.$('rate').disabled);
  });
  // autorun has run once by now, so the box is there. The edit makes it run a second time, and
  // `drawing()` then ends it. Two entries in `seen` also prove that there was no needless third
  // run.
  box!.form.$('kind').edit('1');
  drawing();
  expect(seen).toEqual([false, true]);
});

test('a table that was loaded anew offers its new rows where somebody is choosing', () => {
  let rows = [{ orgid: '1001', orgname: '上海' }];
  // The callback reads the variable whenever it is asked, so replacing the array below is enough
  // to give the dictionary new rows.
  const changing = new Dictionaries({ items: () => [], rows: () => rows, stock: () => undefined });
  const box = new FormBox({ lbmin: [text('a', { ctrltype: '3', dictitem: '@org' })], dicts: changing });
  const seen: number[] = [];
  const watching = autorun(() => seen.push((box.form.$('a').props as { options: [] }).options.length));
  rows = [...rows, { orgid: '2001', orgname: '深圳' }];
  // MobX can't notice that a plain variable was replaced. renewChoices is what makes the options
  // be worked out again, and the reaction sees 2 instead of 1.
  box.renewChoices(new Map());
  watching();
  expect(seen).toEqual([1, 2]);
});

test('values that a page puts in change nothing else', () => {
  const box = boxOf([org, fund], {});
  // The same promise as inside a handler, here for a call from outside any edit and on an empty
  // form.
  box.updateFormData({ orgid: '2001', fundid: 2 });
  expect(box.getFormParams()).toEqual({ orgid: '2001', fundid: '2' });
});

// The pair runs from start to end whatever the order of the fields, and a third day beside it,
// `begin`, is left out. A single day makes no pair.
test.each([
  [
    ['begin', 'enddate', 'startdate'],
    ['startdate', 'enddate'],
  ],
  [
    ['openday', 'closeday'],
    ['openday', 'closeday'],
  ],
  [['openday'], undefined],
])('days of %s are asked for from one to the other', (names, pair) => {
  const days = names.map((paramname) => ({ paramname, ctrltype: 'b' }));
  expect(boxOf(days).datePair).toEqual(pair);
});

test('all that can be chosen is no limit in a question, and a list elsewhere', () => {
  const all = { orgid: '2001,1001' };
  // Both organisations of the table are chosen. In a question that equals no condition, so '' is
  // sent; when adding, the codes themselves are the value. They go out in the order of the list,
  // not in the order given.
  expect(boxOf([org], all, '1').getFormParams()).toEqual({ orgid: '' });
  expect(boxOf([org], all, '3').getFormParams()).toEqual({ orgid: '1001,2001' });
});

/**
 * Tables of test.each are built while the module loads, the bodies of tests run later. Tests above
 * may therefore use `text` in their bodies, but a table above that called it would fail, as a
 * const can't be read before its line.
 */
const text = (paramname: string, more = {}): LbminField => ({ paramname, caption: '名称', paramtype: 'S', ...more });

test('what is missing goes out as the firm wants it, but not in questions', () => {
  const fields = [text('a', { paramtype: 'I' }), text('b', { datalen: 1 }), text('c'), text('d', { paramtype: 'D' })];
  // When saving, what is empty depends on the type: '0' for numbers and days, one blank for a text
  // of length 1, '' for other texts. A question sends '' for all four, because a 0 would be a
  // condition of its own.
  expect(boxOf(fields, {}, '3').getFormParams()).toEqual({ a: '0', b: ' ', c: '', d: '0' });
  expect(boxOf(fields, {}, '1').getFormParams()).toEqual({ a: '', b: '', c: '', d: '' });
});

// Length is counted with two for a Chinese character, so 测试 has 4 and exceeds 3. The two styles of
// brackets belong to different messages and are compared literally.
test.each([
  ['an empty one', text('a', { allownull: '0' }), '', '【名称】不能为空'],
  ['one that its style wants', text('a', { ctrlstyle: 'nullable=false' }), '', '【名称】不能为空'],
  ['0 where a number is needed', text('a', { allownull: 0, paramtype: 'I' }), '0', '【名称】不能为零'],
  [
    'too long a number',
    text('a', { ctrltype: '2', paramtype: 'I', datalen: 3 }),
    '1234',
    '[名称]长度4超过限制长度(最大为3)',
  ],
  ['too long a text', text('a', { datalen: 3 }), '测试', '[名称]长度4超过限制长度(最大为3)'],
  ['less than the least', text('a', { paramtype: 'I', ctrlstyle: 'min=10' }), '5', '【名称】不能小于10'],
])('%s is refused, and said at its field', (_, field, value, fault) => {
  // The array is evaluated from left to right, so `error` is read after formVerify has checked the
  // field.
  const box = boxOf([field], { a: value });
  expect([box.formVerify(), box.form.$('a').error]).toEqual([false, fault]);
});

test('what the firm says of a control is read in any case', () => {
  // Names lose their capitals and "False" becomes the boolean false. The one setting `max` fills
  // both `max` and `maxvalue`, so a reader of either finds the limit. The top item is split at "|"
  // into its code and its text, and the label shows both.
  expect(formatCtrlStyles('Max=100;NULLABLE=False;topitemtext=*|全部')).toMatchObject({
    ...{ max: '100', maxvalue: '100', nullable: false, topitem: { value: '*', label: '* - 全部' } },
  });
});

test.each([
  [{ datatype: 'F', displayformat: '#,##0.00%', scale: 2 }, { v: 0.125 }, '12.50%'],
  [{ datatype: 'L' }, { v: '202601050000000123' }, '202601050000000123'],
  [{ datatype: 'S', displayformat: 'HMS' }, { v: 93000 }, '09:30:00'],
  [{ datatype: 'S', displayformat: 'Y-M-D' }, { v: '20260105' }, '2026-01-05'],
  [{ datatype: 'S', dictitem: '@org' }, { v: '2001' }, '深圳'],
  [{ datatype: 'S', dictitem: '@org' }, { v: '1001,2001' }, '上海, 深圳'],
  [{ datatype: 'S', dictitem: '@org' }, { v: '0', orgid: '1001' }, '0'],
  [{ datatype: 'S', dictitem: '@org' }, { v: '', orgid: '1001' }, '上海'],
  [{ datatype: 'S', dictitem: '50078' }, { v: '9' }, '9'],
  [{ datatype: 'S', dictitem: '50078' }, { v: '@' }, '全部'],
  [{ datatype: 'S', dictitem: '@if' }, { v: 0 }, '是'],
  [{ datatype: 'S', dictitem: '@if' }, { v: '0' }, '否'],
  [{ datatype: 'S', dictitem: '@stock' }, { v: '', market: '1', stkcode: '600000' }, '浦东银行'],
])('a cell of %j says what its column means', (column, row, said) => {
  // The row is handed over whole and not just its cell, because some columns look at other values
  // of it, such as market and stkcode.
  expect(transValueByLbmout(row, { fieldname: 'v', ...column } as LbmoutField, dicts)).toBe(said);
});

test('fields without places follow each other, and places that begin at 0 move by one', () => {
  const five = Array.from({ length: 5 }, (_, at) => text(String(at)));
  // Each string is the row followed by the column. With three columns the fourth field starts row
  // 2, so the fifth is at '22'.
  expect(placesOf(five, 3).map(({ gridRow, gridColumn }) => gridRow + gridColumn)).toEqual([
    '11',
    '12',
    '13',
    '21',
    '22',
  ]);
  // The results are grid lines, and the end line isn't covered. '1 / 3' is two columns wide, so
  // endcol 2 counts itself in, while '1 / 2' is one row high, so endrow 2 doesn't.
  const [place] = placesOf([text('a', { begincol: 1, endcol: 2, beginrow: 1, endrow: 2 })]);
  expect(place).toEqual({ gridColumn: '1 / 3', gridRow: '1 / 2' });
});

test('each action of a written page has its own fields, and what the page writes of them counts', () => {
  // The fields are taken as the firm describes them, under the lbmid 7, and the page then writes
  // its own ctrlstyle over a copy. The result must follow the page's text: enabled has to be
  // false.
  const described = formFieldInfoOf({ errcode: 0, data: [[{ lbmid: 7, paramname: 'id' }]] }).lbmin['7']!;
  const page = writtenPage({
    ...{ key: 'a', title: 'a', columns: [], query: { caption: '查询', funcid: 1 } },
    modify: { caption: '修改', funcid: 2, fields: described.map((one) => ({ ...one, ctrlstyle: 'enabled=false' })) },
    others: [{ caption: '详细信息', funcid: 3, fields: [text('phone')] }],
  });
  // getFormConfigByFormaction takes the fields of an action itself before those listed by action
  // type. Without that order, two actions of one type would share a list. The query has no fields
  // and gets an empty one.
  const fields = page.formaction.map((action) => getFormConfigByFormaction(action, page).lbmin);
  expect(fields).toMatchObject([
    [],
    [{ paramname: 'id', ctrlstyles: { enabled: false } }],
    [{ paramname: 'phone', ctrlstyles: { enabled: true } }],
  ]);
});

test('a page whose last record is gone gives way to the one before it', async () => {
  // With 30 rows a page, 61 records leave exactly one on page 3, so taking one away empties that
  // page.
  let count = 61;
  const page = writtenPage({ key: 'a', title: 'a', columns: [], query: { caption: '查询', funcid: 1 } });
  const store = new UniversalQueryStore(page, {
    clock: { now: () => 0 },
    // Answers like a server: the rows of the page asked for, and the total in a second list. Past
    // the end the slice is empty but the total is still told.
    async call(_funcid, { current_page, page_size }) {
      const from = (Number(current_page) - 1) * Number(page_size);
      const rows = Array.from({ length: count }, (_, id) => ({ id })).slice(from, from + Number(page_size));
      return { errcode: 0, errmsg: '', data: [rows, [{ total: count }]] };
    },
  });
  store.updataQueryData({ current_page: 3 });
  // The last argument false keeps the page that was set; the 3 expected below depends on it.
  await store.doFormAction(store.searchAction!, {}, false);
  expect([store.queryData['current_page'], store.rows.length]).toEqual([3, 1]);
  // With 60 records page 3 has no rows. The store must ask again for page 2, which holds 30,
  // instead of showing an empty list.
  count--;
  await store.doFormAction(store.searchAction!, {}, false);
  expect([store.queryData['current_page'], store.rows.length]).toEqual([2, 30]);
  // Now no page has rows. Stepping back has to come to an end and leave an empty list.
  count = 0;
  await store.doFormAction(store.searchAction!, {}, false);
  expect(store.rows).toEqual([]);
});

test('a record is changed as the firm has it now, and never over what a colleague has made of it meanwhile', async () => {
  const records = [{ id: 1, name: '甲', count: 1 }];
  const fields = ['id', 'name'].map((paramname) => ({ paramname }));
  const page = writtenPage({
    ...{ key: 'a', title: 'a', columns: [{ fieldname: 'id' }], query: { caption: '查询', funcid: 1 } },
    modify: { caption: '修改', funcid: 2, fields },
  });
  const store = new UniversalQueryStore(page, {
    clock: { now: () => 0 },
    // Function 2 writes the record, any other one lists. The list hands out copies; with the
    // records themselves, a colleague's change would appear in the store's rows at once and
    // nothing would be left to compare.
    async call(funcid, { id, name }) {
      if (funcid === 2) records[0] = { ...records[0]!, id: Number(id), name: String(name) };
      return { errcode: 0, errmsg: '', data: funcid === 2 ? [] : [records.map((record) => ({ ...record }))] };
    },
  });
  await store.doFormAction(store.searchAction!);
  const [listed] = store.rows;
  records[0]!.name = '乙';
  // The row was listed with 甲 and has been changed to 乙 since. `latest` asks again, so the form
  // opens with what is stored now.
  const opened = await store.latest(listed!);
  expect(opened).toMatchObject({ row: { name: '乙' } });
  const { row } = opened as { row: TradeRow };
  const [, modify] = page.formaction;
  // `row` is what the user saw on opening. changeFrom compares the stored record with it before it
  // writes, so it must be the opened row and not the one listed earlier.
  const change = (name: string) => store.changeFrom(row, modify!, { id: 1, name });
  // what the form doesn't show moves by itself
  Object.assign(records[0]!, { name: '丙', count: 2 });
  // The name is 丙 and no longer the 乙 that was seen, so the change is refused and 丙 stays
  // untouched.
  expect([(await change('丁')).errmsg, records[0]!.name]).toEqual([expect.stringContaining('已被修改'), '丙']);
  // With the name back at 乙 the change goes through, though count is still 2 instead of 1. Only id
  // and name are fields of the form, and a value that it doesn't show must not block it.
  records[0]!.name = '乙';
  expect([(await change('丁')).errcode, records[0]!.name]).toEqual([0, '丁']);
});

test.each([
  ['a name that it has', { paramname: 'name' }, false],
  ['an amount that it hasn’t', { paramname: 'amount' }, true],
  ['a word for the firm that nobody fills in', { paramname: 'action', ctrlstyle: 'visible=false' }, false],
])('a record that is changed by %s', (_, field, isAdded) => {
  const modify = { caption: '修改', funcid: 2, fields: [field] };
  const page = writtenPage({ key: 'a', title: 'a', columns: [], query: { caption: '查询', funcid: 1 }, modify });
  const call = async () => ({ errcode: 0, errmsg: '', data: [] });
  const store = new UniversalQueryStore(page, { clock: { now: () => 0 }, call });
  // The record has id and name. A visible field without a value in the record, like amount, makes
  // the answer true. A hidden one doesn't count, since nobody can have filled it in.
  expect(store.addsTo({ id: 1, name: '甲' }, page.formaction[1]!)).toBe(isAdded);
});

/** A list of what stands in `records` whenever it asks, which it has done once. */
async function listOf(records: readonly TradeRow[]): Promise<UniversalQueryStore> {
  // The columns follow the order of keys in the first record, so the first key written in a test
  // is the first column. The tests below rely on that.
  const columns = Object.keys(records[0]!).map((fieldname) => ({ fieldname }));
  const page = writtenPage({ key: 'a', title: 'a', columns, query: { caption: '查询', funcid: 1 } });
  const store = new UniversalQueryStore(page, {
    clock: { now: () => 0 },
    // Copies again, so that changes to `records` reach the store only when it asks.
    call: async () => ({ errcode: 0, errmsg: '', data: [records.map((record) => ({ ...record }))] }),
  });
  await store.doFormAction(store.searchAction!);
  return store;
}

test('a record whose first column says nothing of its own is found again though it has changed', async () => {
  const records = [
    { orgid: 1, name: '甲', count: 1 },
    { orgid: 1, name: '乙', count: 1 },
  ];
  const store = await listOf(records);
  const [, second] = store.rows;
  // Both rows have orgid 1, so the first column can't tell them apart. The count has changed, and
  // the name has to identify the row.
  records[1]!.count = 2;
  expect(await store.latest(second!)).toMatchObject({ row: { name: '乙', count: 2 } });
  // The newcomer has the same name but orgid 2. A search by name alone would find it first, as it
  // stands at the top.
  records.unshift({ orgid: 2, name: '乙', count: 5 });
  expect(await store.latest(second!)).toMatchObject({ row: { orgid: 1, name: '乙' } });
  // This removes the record looked for. One row with its name and one with its orgid remain, and
  // neither may be taken for it: the answer is a refusal.
  records.pop();
  expect(await store.latest(second!)).toEqual({ refusal: expect.stringContaining('已不在列表中') });
});

test('who has chosen a record hasn’t chosen the one that is in its state now', async () => {
  const records = [
    { orgid: 1, state: 'on', id: 7, name: '甲' },
    { orgid: 1, state: 'off', id: 8, name: '乙' },
  ];
  const store = await listOf(records);
  const [, second] = store.rows;
  records.pop();
  // The first record now has the orgid and state of the one that was chosen, which is gone. Its id
  // and name differ, so it is another record; accepting it would let the user change the wrong
  // one.
  records[0]!.state = 'off';
  expect(await store.latest(second!)).toEqual({ refusal: expect.stringContaining('已不在列表中') });
  // nor one of the next page
  const { kid } = store.rows[0]!;
  records[0] = { orgid: 1, state: 'off', id: 9, name: '丙' };
  records.push({ orgid: 1, state: 'on', id: 10, name: '丁' });
  store.updataQueryData({ current_page: 2 });
  await store.doFormAction(store.searchAction!, {}, false);
  // The row in the first place of page 2 is another record with the same orgid and state. If it
  // got the same `kid`, a choice held by that key would pass over to it.
  expect(store.rows.map((row) => row['kid'])).not.toContain(kid);
});

test('a record is looked for where it came from: another question of the page has others', async () => {
  const page = writtenPage({
    key: 'a',
    title: 'a',
    columns: [{ fieldname: 'id' }],
    query: { caption: '查询', funcid: 1 },
  });
  const store = new UniversalQueryStore(page, {
    clock: { now: () => 0 },
    // The id of the only row is the number of the function that was called, so each row tells
    // which question it came from.
    call: async (id) => ({ errcode: 0, errmsg: '', data: [[{ id }]] }),
  });
  const search = store.searchAction!;
  // The page's own search runs first in each round, so that its number 1 is there to be confused
  // with. The second case differs in its action type too.
  for (const own of [{ callid: 2 }, { callid: 3, actiontype: '2' }]) {
    await store.doFormAction(search);
    await store.doFormAction({ ...search, ...own });
    expect(await store.latest(store.rows[0]!)).toMatchObject({ row: { id: own.callid } });
  }
});

test('choices that nobody has touched go out as those of a form do', async () => {
  const sent: object[] = [];
  // The values stand in `params` and pass through no form, yet a list must go out joined by commas
  // and an empty one as ''.
  const page = writtenPage({
    ...{ key: 'a', title: 'a', columns: [] },
    query: { caption: '查询', funcid: 1, params: { kinds: ['1', '2'], orgid: [] } },
  });
  const store = new UniversalQueryStore(page, {
    clock: { now: () => 0 },
    async call(_funcid, params) {
      sent.push(params);
      return { errcode: 0, errmsg: '', data: [[]] };
    },
  });
  await store.doFormAction(store.searchAction!);
  expect(sent).toMatchObject([{ kinds: '1,2', orgid: '' }]);
});

test('rows of another question are seen from their first page on, those of the same stay where they are', () => {
  const data = (count: number) => Array.from({ length: count }, (_, id) => ({ id }));
  const rows = new PagedRows({ data: data(90), question: 'one' });
  // The result isn't waited for: the page must have changed when `go` returns, as the next lines
  // already depend on it.
  void rows.go(3);
  // The question is the same, so one more row leaves page 3 in view, which begins with id 60. A
  // different question starts again at id 0, even with just as many rows.
  rows.describe({ data: data(91), question: 'one' });
  expect(rows.gridData[0]).toMatchObject({ id: 60 });
  rows.describe({ data: data(91), question: 'another' });
  expect(rows.gridData[0]).toMatchObject({ id: 0 });
});

test('pages and actions of menus that the user lacks are not there, and defaults reach their actions', () => {
  const action = (actionid: number, actiontype: string, more = {}) => ({
    ...{ actionid, actiontype, pageid: 1, callid: 7, actionname: '增加(&A)', ...more },
  });
  const pages = [
    { formid: 5, pageid: 1, authorityid: '0' },
    { formid: 5, pageid: 2, authorityid: 99 },
  ];
  // Nobody has menu 99 here, so the third action and the second page drop out. An authorityid of
  // '0', or none, means that no menu is needed.
  const actions = [action(1001, '3'), action(1002, '4'), action(1003, '2', { authorityid: 99 })];
  const definition = formDefinitionOf({ errcode: 0, data: [[{ formid: 5 }], pages, [], actions] });
  // The lbmid 7 is the callid of the actions, which links the field to them. Its default is split
  // by action number: 1001 gets A, 1002 gets B, and neither becomes a common default.
  const field = { lbmid: 7, paramname: 'action', defaultvalue: '1001=A;1002=B' };
  const config = formConfigOf(definition, formFieldInfoOf({ errcode: 0, data: [[field]] }), {
    hasMenu: () => false,
    getSysVarValue: (word) => word,
  });
  expect(config.formpageList.map(({ key }) => key)).toEqual(['5-1']);
  expect(config.formpageList[0]?.formaction).toMatchObject([
    { actionnameShow: '增加(A)', defaultParams: { action: 'A' } },
    { actionid: 1002, defaultParams: { action: 'B' } },
  ]);
});

test('a question that was narrowed by one of a list can be asked without it again', () => {
  const offered = (actiontype: string, ctrlstyle = '', dictitem = '1|甲;2|乙') => {
    const box = boxOf([text('a', { ctrltype: '3', dictitem, ctrlstyle })], { a: '1' }, actiontype);
    const { options, emptiedAs } = box.form.$('a').props as { options: { value: string }[]; emptiedAs?: string };
    // Joining shows an empty code as nothing before the first comma: ',1,2' stands for '', 1 and
    // 2.
    return [options.map(({ value }) => value).join(), emptiedAs];
  };
  // A question gets an entry for no condition, unless a top item or the list itself has '*' for
  // it. When changing there is no such entry, but `emptiedAs` still allows emptying until
  // nullable=false forbids it.
  expect(offered('1')).toEqual([',1,2', '']);
  expect(offered('1', 'topitemtext=*|全部')).toEqual(['*,1,2', '']);
  expect(offered('1', '', '*|全部;1|甲')).toEqual(['*,1', '']);
  expect(offered('4')).toEqual(['1,2', '']);
  expect(offered('4', 'nullable=false')).toEqual(['1,2', undefined]);
});

// When saving, an empty number goes out as 0. Where 0 is a choice of its own, 正常 here, emptying
// would silently choose it, so `emptiedAs` is undefined. A question sends '' and has no such
// conflict.
test.each([
  ['0|正常;1|停用', '4', undefined],
  ['1|正常;2|停用', '4', ''],
  ['0|正常;1|停用', '1', ''],
])('one of the numbers %s can be left out unless that is one of them', (dictitem, type, emptied) => {
  const box = boxOf([text('a', { ctrltype: '3', paramtype: 'I', dictitem })], { a: '1' }, type);
  expect((box.form.$('a').props as { emptiedAs?: string }).emptiedAs).toBe(emptied);
});

test('of two fields that empty each other the one that is filled in stays', () => {
  const several = (name: string, other: string, valuelist = `<D>${other}&?|visible=true`) =>
    text(name, { ctrltype: '5', dictitem: '1|甲;2|乙', valuelist });
  const box = boxOf([several('account', 'customer'), several('customer', 'account')], {}, '1');
  const choose = (name: string, code: string) => {
    box.form.$(name).edit([code]);
    return box.getFormParams();
  };
  // The three steps run in order on one box. Filling one field empties the other, and that change
  // must not trigger the other's rule in turn, or the value just chosen would vanish too.
  expect([choose('account', '1'), choose('customer', '2'), choose('account', '2')]).toEqual([
    { account: '1', customer: '' },
    { account: '', customer: '2' },
    { account: '2', customer: '' },
  ]);
});

test('a record that is about all says so, and is about those alone that are chosen instead', () => {
  const box = boxOf([text('a', { ctrltype: '5', dictitem: '1|甲;2|乙' })], { a: '@' });
  const { options } = box.form.$('a').props as { options: { label: string }[] };
  // '@' isn't in the list of the field, so it is added at the end with a readable label.
  expect([options.at(-1)?.label, box.getFormParams()]).toEqual(['全部', { a: '@' }]);
  // The other way round than with an exclusive top item: here the single choice displaces '@', as
  // the user narrows a record that was about all.
  box.form.$('a').edit(['@', '1']);
  expect(box.getFormParams()).toEqual({ a: '1' });
});

test('where a choice makes a number a percentage, it is read, typed and saved as one', () => {
  const kind = text('kind', {
    ctrltype: '4',
    dictitem: '1|比例;2|金额',
    valuelist: '<B>most&1|scale=2;suffixmsg=%#?|scale=0',
  });
  const most = text('most', { ctrltype: '2', paramtype: 'F', declen: 4 });
  const box = boxOf([kind, most], { kind: '1', most: '0.05' });
  expect([box.valueOf('most'), box.getFormParams()]).toEqual(['5', { kind: '1', most: '0.05' }]);
  // Kind and number arrive together, and the number must be read by the scale of the new kind. By
  // the old one 500 would be shown as 50000.
  box.updateFormData({ kind: '2', most: '500' });
  expect([box.valueOf('most'), box.getFormParams()]).toEqual(['500', { kind: '2', most: '500' }]);
  box.updateFormData({ kind: '1', most: '0.2' });
  expect([box.valueOf('most'), box.getFormParams()]).toEqual(['20', { kind: '1', most: '0.2' }]);
});

test('what a tick means for other fields holds', () => {
  const isPaid = text('isPaid', { ctrltype: '6', valuelist: '<B>rate&1|enabled=true#?|enabled=false' });
  const box = boxOf([isPaid, text('rate')], { isPaid: '1' });
  expect(box.form.$('rate').disabled).toBe(false);
  // The control gives a boolean, while the rule is written for '1'. The box has to translate it
  // before it looks for the case.
  box.form.$('isPaid').edit(false);
  expect(box.form.$('rate').disabled).toBe(true);
});

test('a choice limits or closes another field, whichever word the firm has for that', () => {
  const valuelist = '<B>most&1|maxvalue=10#2|readonly=true#?|readonly=false';
  const kind = text('kind', { ctrltype: '4', dictitem: '1|甲;2|乙;3|丙', valuelist });
  const most = text('most', { ctrltype: '2', paramtype: 'I' });
  const box = boxOf([kind, most], { kind: '1', most: '11' });
  // `most` is 11 and the limit of kind 1 is 10, so the field is at fault without anybody having
  // touched it.
  expect(box.form.$('most').fault).toContain('10');
  box.updateFormData({ kind: '2' });
  expect(box.form.$('most').disabled).toBe(true);
  // Kind 3 has no case of its own and takes the one after "?". `most` is still 11, so the absence
  // of a fault shows that the limit of kind 1 is gone and not merely that the value fits.
  box.updateFormData({ kind: '3' });
  expect([box.form.$('most').disabled, box.form.$('most').fault]).toEqual([false, undefined]);
});

test('who asks for today still does when a new day has begun since, and any other day stays', async () => {
  let today = '20260105';
  const asked: TradeRow[] = [];
  const lbmin = ['startdate', 'enddate'].map((paramname) => text(paramname, { ctrltype: 'b' }));
  const onSubmit = (params: TradeRow) => asked.push(params);
  const box = new FormBox({ lbmin, actiontype: '1', dicts, today: () => today, onSubmit });
  const ask = async (startdate: string, later: string) => {
    // The values are put in first and the day changes after that, as on a page left open past
    // midnight. The box can then know that enddate was today when it was set.
    box.updateFormData({ startdate, enddate: today });
    today = later;
    await box.form.submit();
  };
  await ask('20260105', '20260106');
  // This question runs from 20260105 to 20260106 and is sent on 20260107. It goes out as it
  // stands, though its end was today when it was put in: a span that began earlier doesn't move.
  await ask('20260105', '20260107');
  expect(asked).toEqual([
    { startdate: '20260106', enddate: '20260106' },
    { startdate: '20260105', enddate: '20260106' },
  ]);
});

test('who asks for today before trading begins means the day before, though the calendar has gone on', async () => {
  // Two separate sources: `today` is the day the box goes by, `calendar` is where the defaults
  // come from. The test moves one without the other.
  let [today, calendar] = ['20260105', '20260105'];
  const asked: TradeRow[] = [];
  const days = () => ({ startdate: calendar, enddate: calendar });
  const box = new FormBox({
    lbmin: ['startdate', 'enddate'].map((paramname) => text(paramname, { ctrltype: 'b' })),
    ...{ actiontype: '1', dicts, initFormData: days(), defaults: days, today: () => today },
    onSubmit: (params) => asked.push(params),
  });
  // The defaults would now say 20260106, but `today` hasn't changed, so the first question keeps
  // 20260105. The new defaults count from the moment that `today` moves on.
  calendar = '20260106';
  await box.form.submit();
  today = '20260106';
  await box.form.submit();
  expect(asked.map(({ startdate, enddate }) => [startdate, enddate])).toEqual([
    ['20260105', '20260105'],
    ['20260106', '20260106'],
  ]);
});

test('a box that nobody has ticked narrows no question, unless the firm says that it does', () => {
  const asked = (defaultvalue: string, actiontype = '1') =>
    boxOf([text('a', { ctrltype: '6', defaultvalue })], {}, actiontype).getFormParams();
  // Without a default an unticked box sends '' in a question, that is no condition, while '0'
  // would exclude the ticked records. A default of '0' makes that condition wanted. When changing,
  // an empty box means '0'.
  expect([asked(''), asked('0'), asked('1'), asked('', '4')]).toEqual([{ a: '' }, { a: '0' }, { a: '1' }, { a: '0' }]);
});

test('a page that stays open overnight begins with the new day', () => {
  let today = '20260105';
  const action = { actionid: 1001, actiontype: '3', pageid: 1, callid: 7, actionname: '增加' };
  const definition = formDefinitionOf({
    errcode: 0,
    data: [[{ formid: 5 }], [{ formid: 5, pageid: 1 }], [], [action]],
  });
  const fields = formFieldInfoOf({ errcode: 0, data: [[{ lbmid: 7, paramname: 'day', defaultvalue: '{@sysdate}' }]] });
  // The default is kept as a getter that calls getSysVarValue on each reading. Anything that
  // copies it with a plain spread on the way to the store would freeze the first day.
  const [page] = formConfigOf(definition, fields, { hasMenu: () => true, getSysVarValue: () => today }).formpageList;
  const store = new UniversalQueryStore(page!, {
    clock: { now: () => 0 },
    call: async () => ({ errcode: 0, errmsg: '', data: [] }),
  });
  const begins = () => store.getFormactionReParams(page!.formaction[0]!, undefined);
  expect(begins()).toEqual({ params: { day: '20260105' } });
  today = '20260106';
  // Same store and same action, nothing rebuilt: only reading the default again can give the new
  // day.
  expect(begins()).toEqual({ params: { day: '20260106' } });
});

test('a question that begins with today is asked for today, unless its user has chosen a day', async () => {
  let today = '20260105';
  const asked: unknown[] = [];
  const box = new FormBox({
    ...{ lbmin: [text('day', { ctrltype: 'b' })], actiontype: '1', dicts, initFormData: { day: today } },
    ...{ defaults: () => ({ day: today }), onSubmit: ({ day }: TradeRow) => asked.push(day) },
  });
  // The day still equals the default that the form began with, so it follows the default to
  // 20260106. The day typed below differs from it and stays 20260102, although the date changes
  // once more.
  today = '20260106';
  await box.form.submit();
  box.form.$('day').edit('20260102');
  today = '20260107';
  await box.form.submit();
  expect(asked).toEqual(['20260106', '20260102']);
});

test('each question of a page is its own: its next pages are asked for there, and nothing of it stays in the next one', async () => {
  const query = { caption: '查询', funcid: 1 };
  const page = writtenPage({ key: 'a', title: 'a', columns: [{ fieldname: 'id' }], query });
  const asked: unknown[] = [];
  const store = new UniversalQueryStore(page, {
    clock: { now: () => 0 },
    async call(funcid, { status, current_page }) {
      asked.push([funcid, status, current_page]);
      return { errcode: 0, errmsg: '', data: [[{ id: 1 }], [{ total: 90 }]] };
    },
  });
  const search = store.searchAction!;
  // This question borrows the page's search but has another function and a condition of its own.
  await store.doFormAction({ ...search, callid: 2 }, { status: '9' });
  store.updataQueryData({ current_page: 2 });
  // `again` has to repeat function 2 with status 9 on page 2, not the page's own search.
  await store.again();
  // An empty set of conditions replaces the old one instead of being added to it, so status is
  // undefined, and the page goes back to 1.
  await store.doFormAction(search, {});
  expect(asked).toEqual([
    [2, '9', 1],
    [2, '9', 2],
    [1, undefined, 1],
  ]);
});

test('after a question that failed, a record is not looked up by the one before it with the conditions of the other', async () => {
  const query = { caption: '查询', funcid: 1 };
  const page = writtenPage({ key: 'a', title: 'a', columns: [{ fieldname: 'id' }], query });
  const asked: unknown[] = [];
  const store = new UniversalQueryStore(page, {
    clock: { now: () => 0 },
    async call(funcid, { status }) {
      asked.push([funcid, status]);
      // Function 1 gives errcode 0 and succeeds; function 2 gives 1 and fails, though it sends a
      // row as well.
      return { errcode: funcid - 1, errmsg: '', data: [[{ id: 1 }]] };
    },
  });
  const search = store.searchAction!;
  await store.doFormAction(search, { status: '1' });
  await store.doFormAction({ ...search, callid: 2 }, { status: '9' });
  // The lookup is the third call noted. It must pair function 2 with its own status 9; function 1
  // with status 9 would be a question that nobody asked. As function 2 fails again, the answer is
  // a refusal.
  expect(await store.latest(store.rows[0]!)).toHaveProperty('refusal');
  expect(asked).toEqual([
    [1, '1'],
    [2, '9'],
    [2, '9'],
  ]);
});

test('a field that the terminal has no control for keeps nothing from being saved, and its value', () => {
  const unknown = text('a', { ctrltype: 'z', allownull: '0' });
  // allownull '0' would refuse an empty field, but without a control nobody could fill it in and
  // the form could never be saved. A value that is there still goes out unchanged.
  expect(boxOf([unknown], {}).formVerify()).toBe(true);
  expect(boxOf([unknown], { a: 'x' }).getFormParams()).toEqual({ a: 'x' });
});
