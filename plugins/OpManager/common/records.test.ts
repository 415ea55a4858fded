/*
 * Exercises the forms for tasks, intentions and bills, and with them trade plans, report checks
 * and paging, without a real connection. taskDesk stands in for the host: it records each request
 * in sent and answers at once, with success or with a given refusal. Most tests fill a form,
 * submit it and compare what was sent or which error is shown. Tests that need other behaviour
 * replace ask, latest or single host functions. Each desk is built within its test, so requests
 * don't carry over from one to the next.
 */
import { TIMED_OUT, type TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { billEdit } from '../bills/common/bill-edit';
import { billFields, billText } from '../bills/common/bill-fields';
import { agentEdit, type FormHost } from '../intentions/common/agent-form';
import { adviceType, directionsOf } from '../intentions/common/trade-agent';
import { reportFault } from '../reports/common/transaction-report';
import { filled, periodsOf, TradePlan } from '../tasks/common/trade-plan';
import { quantitiesFor, type TaskHost, taskEdit } from '../tasks/common/trade-tasks';
import { PageNumbers } from './page-numbers';
import type { OpAnswer } from './risk-base-store';

/**
 * A plain success with one empty result set. Other answers are made by spreading it and overriding
 * the code, the message or isUnknown.
 */
const answer = { errcode: 0, errmsg: '', isUnknown: false, results: [[]] };

/** Two organisations with a product each, and what is sent to the firm. */
function taskDesk(refusal = '') {
  const sent: TradeRow[] = [];
  const accounts = [
    { projectid: 1, fundid: 501, fundacct: '11', fundacctfullname: '甲' },
    { projectid: 2, fundid: 502, fundacct: '22', fundacctfullname: '乙' },
  ];
  const host = {
    clock: { now: () => 0, passed: () => 0, after: () => ({ dispose() {} }) },
    ask: async (_funcid: number, params: TradeRow) => {
      // Recorded before the refusal is decided, so a refused request can be inspected as well.
      sent.push(params);
      return refusal ? { ...answer, errcode: -1, errmsg: refusal } : answer;
    },
    organisations: () => ['1001', '1002'].map((orgid) => ({ orgid, orgname: `机构${orgid}` })),
    accounts: () => accounts,
    // Fund 501 belongs to 1001 and whatever else to 1002, which gives each organisation one
    // account: 11 and 22.
    fundOrganisation: (fundid: unknown) => (fundid === 501 ? '1001' : '1002'),
    // The same share whatever is asked for; tests that need bonds, repos or unknown codes bring
    // their own lookup.
    security: () => ({ stktype: '0', stkcode: '600000', name: '股票' }),
    userName: String,
  } as TaskHost;
  return { host, sent };
}

const stock = { market: '1', stkcode: '600000', name: '股票' };
const period = { begindate: '20240105', deadline: '20240205' };

test('a record that nobody has touched goes back as it came, whatever was shown of it', async () => {
  const { host, sent } = taskDesk();
  // Chosen so that careless handling would show: lists in descending order, a price with four
  // decimals, a remark with blanks around it, and quantities as text.
  const raw = {
    ...{ tasksno: '7', orgid: '1002,1001', fundacct: '22,11', market: '1', stkcode: '600000', stkid: '600000SS' },
    ...{ bsdirection: 'B', tasktradetype: '3', bidtradeqty: '0.1', blocktradeqty: '0.2', tradeqty: '0.3' },
    ...{ begindate: '20240105', deadline: '20240205', limitprice: '21.9965', remark: ' 备注 ', initialholdqty: '500' },
  };
  expect(await taskEdit(host, raw).form.submit()).toBe(true);
  // The lists keep their order although a newly typed task has them sorted. Quantities go out as
  // numbers, while the price stays the text it was, with all its decimals.
  expect(sent).toMatchObject([
    {
      ...{ cmd: 'U', tasksno: '7', orgid: '1002,1001', fundacct: '22,11', stkid: '600000SS', limitprice: '21.9965' },
      ...{ initialholdqty: 500, bidtradeqty: 0.1, blocktradeqty: 0.2, tradeqty: 0.3, remark: ' 备注 ' },
    },
  ]);
});

test('a task is offered no account that is still to be activated, but shows those that it has', () => {
  const { host } = taskDesk();
  // Both accounts are put under fund 501, so the organisation can't be what removes one. They
  // differ in status only: '0' for account 11 and '1' for 22.
  const accounts = host.accounts().map((one, at) => ({ ...one, fundid: 501, fundacctstatus: String(at) }));
  const { form } = taskEdit({ ...host, accounts: () => accounts });
  form.set({ orgid: ['1001'] });
  // toMatchObject compares the length of arrays too, so this also proves that 22 isn't offered.
  expect(form.$('fundacct').props).toMatchObject({ options: [{ value: '11' }] });
  const raw = { tasksno: 7, orgid: '1001', fundacct: '11,22' };
  const { form: changed } = taskEdit({ ...host, accounts: () => accounts }, raw);
  // An existing record that already names 22 still has it among the options, the greater number
  // first.
  expect(changed.$('fundacct').props).toMatchObject({ options: [{ value: '22' }, { value: '11' }] });
});

test('a record that others have changed since it was opened is not saved over their change', async () => {
  const { host, sent } = taskDesk();
  const raw = { tasksno: 7, orgid: '1001', fundacct: '11', market: '1', stkcode: '600000', stkid: '600000SS' };
  const task = { ...raw, bsdirection: 'B', tasktradetype: '1', bidtradeqty: 100, tradeqty: 100, ...period };
  const edit = taskEdit(host, task);
  edit.form.set({ remark: '尽快' });
  // One change to a figure and one to the security itself. Both have to stop the save before
  // anything is sent, so sent is still empty after the second round.
  for (const change of [{ tradeqty: 50 }, { stkcode: '600001', stkid: '600001SS' }]) {
    edit.latest = async () => ({ ...task, ...change });
    expect([await edit.form.submit(), sent]).toEqual([false, []]);
    expect(edit.form.errorMsg).toContain('已被修改');
  }
  // The remark is altered while submit waits for the latest record. The request must carry 尽快, as
  // it stood when submit was called. The quantity comes back as '100' where the task had 100,
  // which mustn't count as a change.
  edit.latest = async () => {
    // what is typed until the answer comes isn't what was sent
    edit.form.set({ remark: '尽' });
    return { ...task, tradeqty: '100' };
  };
  expect([await edit.form.submit(), sent]).toMatchObject([true, [{ remark: '尽快' }]]);
});

test('who sends a new record again after a silence is asked by the way out, and here only when it is another one', async () => {
  const { host } = taskDesk();
  // A placeholder until the promise below is made. The executor runs at once, so tell already
  // resolves later when the request is sent.
  let tell = (_: OpAnswer) => {};
  const later = new Promise<OpAnswer>((resolve) => (tell = resolve));
  // A silence: the outcome is unknown, and later may still bring the real answer.
  host.ask = async () => ({ ...answer, errcode: TIMED_OUT, errmsg: '未收到答复', isUnknown: true, later });
  const edit = taskEdit(host);
  edit.form.set({ orgid: ['1001'], stock, bsdirection: 'S', tasktradetype: '1', ...period });
  edit.form.set({ fundacct: ['11'], bidtradeqty: '100' });
  await edit.form.submit();
  // Read before the remark changes. Sending the very same record again isn't beside the doubtful
  // one; with another remark it is.
  const same = edit.isBesideDoubtful;
  edit.form.set({ remark: '尽快' });
  expect([edit.isDoubtful, same, edit.isBesideDoubtful]).toEqual([true, false, true]);
  // the firm has it after all, as is heard while its user reads that nobody knows
  const { text, cameSince } = edit.doubt;
  // The text and cameSince were taken before this answer, as a dialog already open would have
  // them. That older cameSince must come to name the edit, while a doubt read afresh speaks of
  // success and has nothing new to report.
  tell(answer);
  await vi.waitFor(() => expect(cameSince([edit])).toEqual([edit]));
  const { doubt } = edit;
  expect([text, doubt.text, doubt.cameSince([edit])]).toEqual([
    '此前有一次提交没有收到答复，可能已经生效。请先在列表中核对，确定再次提交？',
    '此前有一次提交已成功。请先在列表中核对，确定再次提交？',
    [],
  ]);
  // what is refused after that isn't meant
  host.ask = async () => ({ ...answer, errcode: -1, errmsg: '后台忙' });
  // A clear refusal says nothing about the earlier submission, so the text about its success has
  // to stay.
  await edit.form.submit();
  expect(edit.doubt.text).toMatch(/^此前有一次提交已成功/);
  // of the one that goes out next nobody knows again
  host.ask = async () => ({ ...answer, errcode: TIMED_OUT, isUnknown: true });
  // A new silence opens the question again, and the text goes back to saying that no answer came.
  await edit.form.submit();
  edit.form.set({ remark: '不急' });
  expect(edit.doubt.text).toContain('没有收到答复');
});

test('a new record that the firm has, as is heard late, is not taken for another one that was sent after it', async () => {
  const { host } = taskDesk();
  // Collects one resolver for each submission, so the late answers can be given one by one in the
  // order of sending.
  const tell: ((told: OpAnswer) => void)[] = [];
  host.ask = async () => {
    const later = new Promise<OpAnswer>((resolve) => tell.push(resolve));
    return { ...answer, errcode: TIMED_OUT, errmsg: '未收到答复', isUnknown: true, later };
  };
  const edit = taskEdit(host);
  edit.form.set({ orgid: ['1001'], stock, bsdirection: 'S', tasktradetype: '1', ...period });
  edit.form.set({ fundacct: ['11'], bidtradeqty: '100' });
  await edit.form.submit();
  edit.form.set({ remark: '尽快' });
  await edit.form.submit();
  edit.form.set({ remark: '不急' });
  const told: string[] = [];
  for (const hear of tell) {
    hear(answer);
    // Lets the callbacks of the resolved promise run before the doubt is read.
    await new Promise((resolve) => setTimeout(resolve));
    told.push(edit.doubt.text);
  }
  // Hearing that the first went through settles nothing about the second, so the text changes only
  // after the second answer.
  expect(told).toEqual([expect.stringContaining('没有收到答复'), expect.stringContaining('已成功')]);
});

test('a task adds up exactly, sorts its lists, and keeps what was typed when it is refused', async () => {
  const { host, sent } = taskDesk('后台忙');
  const { form } = taskEdit(host);
  form.set({ orgid: ['1002', '1001'], stock, bsdirection: 'S', tasktradetype: '3', ...period });
  // Plain floating point makes 0.30000000000000004 of 0.1 and 0.2; the form has to show 0.3.
  form.set({ fundacct: ['22', '11'], bidtradeqty: '0.1', blocktradeqty: '0.2' });
  expect(form.$('tradeqty').value).toBe('0.3');
  expect(await form.submit()).toBe(false);
  expect([form.errorMsg, form.$('bidtradeqty').value]).toEqual(['后台忙', '0.1']);
  // Chosen as 1002 before 1001 and 22 before 11, they are sent in ascending order.
  expect(sent).toMatchObject([{ cmd: 'A', orgid: '1001,1002', fundacct: '11,22', tradeqty: 0.3 }]);

  // Account 22 belongs to 1002 and goes with it. With no organisation left the account isn't
  // dropped, but its field is disabled.
  form.set({ orgid: ['1001'] });
  expect(form.$('fundacct').value).toEqual(['11']);
  form.set({ orgid: [] });
  expect([form.$('fundacct').value, form.$('fundacct').disabled]).toEqual([['11'], true]);
});

test.each([
  ['1', { bidtradeqty: '1', blocktradeqty: '', tradeqty: '' }],
  ['2', { bidtradeqty: '', blocktradeqty: '2', tradeqty: '' }],
  ['3', { bidtradeqty: '1', blocktradeqty: '2', tradeqty: '3' }],
  ['4', { bidtradeqty: '', blocktradeqty: '', tradeqty: '' }],
])('trading in way %s leaves %o', (type, left) => {
  // The typed total of 9 fits none of the ways. quantitiesFor gives only the fields to change,
  // which are laid over what was typed: way 3 makes the total 1 + 2 = 3, the others blank it.
  const typed = { bidtradeqty: '1', blocktradeqty: '2', tradeqty: '9' };
  expect({ ...typed, ...quantitiesFor(type, typed) }).toEqual(left);
});

// The flags are compared as one string, so their order counts as well as their presence.
test.each([
  ['a repo', 'G', false, 2, '0R 0Q'],
  ['a share', '0', false, 1, '0B 0S'],
  ['a bond', '1', false, 2, '3B 3S'],
  ['a share on credit', '0', true, 1, '0B 0S 4B 4S 5B 5S'],
] as const)('%s can go these ways', (_what, stktype, isCredit, type, flags) => {
  const options = directionsOf({ stktype, stkcode: '600000' }, isCredit, type);
  expect(options.map(({ value }) => value).join(' ')).toBe(flags);
});

test('an intention for a bond on credit begins with the code that bonds have there', () => {
  const { host } = taskDesk();
  const bonds = { ...host, isCredit: () => true, account: () => ({ projectid: 1 }), businessDate: () => '20240105' };
  const security = () => ({ stktype: '1', stkcode: '010107' });
  // The request says 0S, yet for a bond on credit the form has to start with 3S, the flag of the
  // same direction among those for bonds.
  const request = { advicesno: 7, projectid: 1, market: '1', stkcode: '010107', bsflag: '0S' };
  const { form } = agentEdit({ ...bonds, security } as unknown as FormHost, { type: adviceType.intention, request });
  expect(form.$('bsflag').value).toBe('3S');
});

test('who has chosen to sell sells, whatever is typed after that, and nothing is chosen for him', () => {
  const { host } = taskDesk();
  // 600000 may stand bare, as it becomes the same string key; 010107 needs quotes to keep its
  // leading zero.
  const kinds: Record<string, string> = { 600000: '0', '010107': '1', 204001: 'G' };
  const security = (of?: { stkcode: string }) => of && { stktype: kinds[of.stkcode], stkcode: of.stkcode };
  const more = { security, isCredit: () => false, account: () => undefined, businessDate: () => '20240105' };
  const { form } = agentEdit({ ...host, ...more } as unknown as FormHost, { type: adviceType.request });
  const directionWith = (stkcode: string) => {
    // Emptied first, so each step also passes through having no security at all, and the choice
    // has to survive that.
    form.set({ stock: undefined });
    form.set({ stock: { ...stock, stkcode } });
    return form.$('bsflag').value;
  };
  expect(directionWith('600000')).toBe('');
  form.set({ bsflag: '0S' });
  // The sale follows from share to bond and back as 0S, 3S, 0S. The repo has no such direction, so
  // the choice is dropped there and isn't brought back by the next share.
  expect(['600000', '010107', '600000', '204001', '600000'].map(directionWith)).toEqual(['0S', '3S', '0S', '', '']);
});

// Both submissions end unknown. Repeating a change to task 7 can't create a second record, so only
// the new one is doubtful.
test('a new record that nobody has answered for may be there already, a changed one is none the more', async () => {
  const silent = { ...taskDesk().host, ask: async () => ({ ...answer, errcode: 1, errmsg: '未知', isUnknown: true }) };
  const raw = { tasksno: '7', orgid: '1001', fundacct: '11', market: '1', stkcode: '600000', bsdirection: 'B' };
  const task = { ...raw, tasktradetype: '4', tradeqty: 5, begindate: '20240105', deadline: '20240205' };
  const changed = taskEdit(silent, task);
  const made = taskEdit(silent);
  made.form.set({ orgid: ['1001'], stock, tasktradetype: '4', ...period });
  made.form.set({ fundacct: ['11'], tradeqty: '5' });
  expect([await changed.form.submit(), await made.form.submit()]).toEqual([false, false]);
  expect([changed.isDoubtful, made.isDoubtful]).toEqual([false, true]);
});

test('a plan is edited as the firm has it now', async () => {
  const { host } = taskDesk();
  // planqty is what the plan says and is set by the test. matchqty grows with each answer, so no
  // two answers are alike and a comparison that included it would always find a change.
  let [planqty, matchqty] = [5, 0];
  const entry = { plantype: '1', planname: '2024年', groupname: '202401' };
  const ask = vi.fn(async (..._: unknown[]) => ({
    ...answer,
    results: [[{ ...entry, planqty, matchqty: ++matchqty }]],
  }));
  const plan = new TradePlan({ ...host, ask } as TaskHost, { begindate: 20240105, deadline: 20240110, tradeqty: 9 });
  await plan.load();
  // Changed after loading and before editing: edit has to read again and show 7, not the 5 loaded
  // first.
  planqty = 7;
  await plan.edit();
  expect([plan.isEditing, plan.total]).toEqual([true, 7]);
  planqty = 8;
  // The firm's figure is now 8 while the user edits 7. Sending is refused, and the 7 stays on
  // screen.
  expect([await plan.send('U'), plan.fault, plan.total]).toEqual([
    false,
    expect.stringContaining('在打开之后已被修改'),
    7,
  ]);
  // what is traded meanwhile is no change of the plan, and who only looks at it is shown the other one
  plan.read();
  // The first deletion finds that the plan on show is out of date, shows the 8 and sends nothing;
  // only the second, made in view of the 8, goes through.
  expect([await plan.send('D'), plan.total, await plan.send('D')]).toEqual([false, 8, true]);
  // whoever looks at the weeks before the months are gone doesn't delete the weeks
  const deleted = plan.send('D');
  // The switch comes while the deletion is still under way. The request must keep the plantype it
  // began with, '1', and nothing may go out for '2'.
  plan.choose('2');
  await deleted;
  expect(ask).toHaveBeenCalledWith(expect.anything(), expect.objectContaining({ cmd: 'D', plantype: '1' }), false);
  expect(ask).not.toHaveBeenCalledWith(expect.anything(), expect.objectContaining({ plantype: '2' }), false);
});

/**
 * As the firm sends it: figures are text, with more decimals than a list shows, a matchtime of '0'
 * and a time without its leading zero.
 */
const bill = {
  ...{ tradesno: '5', market: '1', stkcode: '600000', stkname: '股票', stkid: '600000SS', tradedate: '20240105' },
  ...{
    orgid: '1001',
    fundacct: '11',
    tradetype: '3',
    tradeway: '1',
    tradesource: '9',
    moneytype: '0',
    bsdirection: 'B',
  },
  ...{
    matchqty: '100',
    matchamt: '1234.5678',
    matchprice: '12.345678',
    tradefee: '5.0049',
    intramt: '0',
    clearamt: '0',
  },
  ...{ maxmatchprice: '0', minmatchprice: '0', remark: '', direction: 'B', hedgeflag: '0', modifyoperid: '1' },
  ...{ ordertime: '93000', matchtime: '0', utterrate: '0.00001234567', premiumrate: '0.03125' },
  ...{ rivalname: '甲', rivalbrokerid: '1', rivalbrokderorg: '' },
};

test('a bill that nobody has touched loses no figure, no unknown code and no empty time', async () => {
  const { host, sent } = taskDesk();
  const { form } = billEdit(host, bill);
  // No caption is known for source 9, so the code serves as its own label and can stay selected.
  expect(form.$('tradesource').props).toMatchObject({ options: expect.arrayContaining([{ value: '9', label: '9' }]) });
  expect(await form.submit()).toBe(true);
  // These four aren't sent back. The rest is split in two, as the fields of this kind of trade
  // travel in param_dzjy.
  const { market: _, stkcode: __, stkname: ___, modifyoperid: ____, ...told } = bill;
  const { ordertime, matchtime, utterrate, premiumrate, rivalname, rivalbrokerid, rivalbrokderorg, ...common } = told;
  const param_dzjy = { ordertime, matchtime, utterrate, premiumrate, rivalname, rivalbrokerid, rivalbrokderorg };
  // toEqual also fails on additional fields, so nothing that isn't expected here may slip into the
  // request.
  expect(sent).toEqual([{ cmd: 'U', ...common, param_dzjy }]);
});

test('a bill is saved whatever the firm tells of the fields of other kinds, and not over what a colleague has corrected', async () => {
  const { host, sent } = taskDesk();
  // Both fields belong to other kinds of trade, and having them in the record mustn't look like a
  // change. A fee of 6 in place of 5.0049 is one, and nothing is sent.
  const edit = billEdit(host, { ...bill, rpm: '0', algoendtime: '0' });
  edit.latest = async () => ({ ...bill, rpm: '0', algoendtime: '0', tradefee: '6' });
  expect([await edit.form.submit(), sent]).toEqual([false, []]);
  edit.latest = async () => ({ ...bill, rpm: '0', algoendtime: '0' });
  expect([await edit.form.submit(), sent.length]).toEqual([true, 1]);
});

test('a bill keeps its currency with its security, and no account of another organisation', () => {
  const { host } = taskDesk();
  const row = { stktype: '0', stkcode: '600001', name: '股票' };
  // 600001 brings a currency and 10006001 is known without one. Any other code, 600000 included,
  // is unknown to this lookup.
  const known: Record<string, typeof row> = { 600001: { ...row, ...{ money_type: '2' } }, 10006001: row };
  const { form } = billEdit({ ...host, security: (of) => (of ? known[of.stkcode] : undefined) }, bill);
  // A new object for the same security: the bill's own currency stays, though the lookup knows
  // nothing of it.
  form.set({ stock: { ...stock } });
  expect(form.$('moneytype').value).toBe('0');
  form.set({ stock: { ...stock, stkcode: '600001' } });
  expect(form.$('moneytype').value).toBe('2');
  // A known security without a currency gives '0', an unknown one leaves the field empty for the
  // user.
  form.set({ stock: { ...stock, stkcode: '10006001' } });
  expect(form.$('moneytype').value).toBe('0');
  form.set({ stock: { ...stock, stkcode: '600002' } });
  expect(form.$('moneytype').value).toBe('');
  // Account 11 belongs to 1001, so it can't stay with 1002.
  form.set({ orgid: '1002' });
  expect(form.$('fundacct').value).toBe('');
});

test('percents go as fractions, times as figures, and only the fields of the kind go with it', async () => {
  const { host, sent } = taskDesk();
  const { form } = billEdit(host, bill);
  // The fraction 0.03125 is shown as 3.125 percent, and 93000 gets its leading zero to make six
  // digits.
  expect([form.$('premiumrate').value, form.$('ordertime').value]).toEqual(['3.125', '093000']);
  form.set({ premiumrate: '12.5', matchtime: '150000', matchamt: '1234.5' });
  await form.submit();
  // What was edited goes as numbers, 12.5 percent as 0.125.
  expect(sent[0]).toMatchObject({ matchamt: 1234.5, param_dzjy: { premiumrate: 0.125, matchtime: 150000 } });

  form.set({ premiumrate: '' });
  expect([await form.submit(), form.errorMsg]).toEqual([false, '请输入溢价率']);
  // Kind 3 can't go without a premium rate; kind 1 doesn't ask for it, so the same empty field no
  // longer stops the bill. The untouched ordertime is still sent as the text it came as, the
  // edited matchtime as a number.
  form.set({ tradetype: '1' });
  expect(await form.submit()).toBe(true);
  expect(sent[1]).toMatchObject({ tradetype: '1', param_ptjj: { ordertime: '93000', matchtime: 150000 } });
  expect(sent[1]).not.toHaveProperty('param_dzjy');
});

test.each([
  ['matchprice', 12.3, '12.3'],
  ['tradefee', 1234.567, '1,234.57'],
  ['tradefee', undefined, '0'],
  ['progressrate', undefined, '-'],
  ['utterrate', 0.00001234567, '0.001235%'],
  ['tradesource', '9', '9'],
])('a list shows %s %s as %s', (name, value, text) => {
  // Each field has its own way of being shown: the fee is rounded to two decimals with separators,
  // a missing fee is 0 but missing progress a dash, and 0.00001234567 becomes 0.001235 percent.
  expect(billText(billFields.find((field) => field.name === name)!, value)).toBe(text);
});

test('a question with something new begins at the first page, one with less stays', () => {
  const pages = new PageNumbers();
  pages.of({ orgid: '1001', remark: 'a' });
  // Page 3 with 50 rows lasts while the question brings nothing new, even when the remark is left
  // out. Another orgid is new, which resets both the page and the size, to 1 and 100.
  pages.go(3, 50);
  expect(pages.of({ orgid: '1001', remark: 'a' })).toMatchObject({ current_page: 3, page_size: 50 });
  expect(pages.of({ orgid: '1001' })).toMatchObject({ current_page: 3 });
  expect(pages.of({ orgid: '1002' })).toMatchObject({ current_page: 1, page_size: 100 });
});

test.each([
  ['', {}],
  ['', { begin_date: '20230104', end_date: '20240104' }],
  ['查询的数据日期范围不能超过1年', { begin_date: '20230103', end_date: '20240104' }],
  ['请输入对应的查询日期区间', { end_date: '' }],
  ['起始日期大于结束日期，请检查', { begin_date: '20240104', end_date: '20240103' }],
  ['请输入小于当天的查询日期', { end_date: '20240105' }],
  ['', { end_date: '', intraday: true }],
  ['请输入正确的证券代码', { market: ['0'], stock: { market: '1', stkcode: '600000' } }],
])('the report says "%s" to %o', (fault, asked) => {
  // A valid question to start from; each row overrides some of it. Today is 20240105, so an end
  // date of that day is already too late. From 20230104 to 20240104 is just within a year, one day
  // more isn't.
  const form = { intraday: false, begin_date: '20240102', end_date: '20240104', market: [], stock: '' as const };
  // The faults come by field. Joining them makes a second, unexpected fault fail the comparison
  // too.
  expect(Object.values(reportFault({ ...form, ...asked }, '20240105')).join()).toBe(fault);
});

test('a plan has the weeks of each month, and an entry fills one of them only', () => {
  // 29 January 2024 is a Monday. Its week runs on into February and is cut at the end of the
  // month, so each part falls under its own month; the last week ends with the plan.
  const weeks = periodsOf('2', 20240129, 20240212);
  const days = weeks.map(({ name, periods }) => [name, ...periods.map((one) => `${one.startdate}-${one.enddate}`)]);
  expect(days).toEqual([
    ['2024年1月', '20240129-20240131'],
    ['2024年2月', '20240201-20240204', '20240205-20240211', '20240212-20240212'],
  ]);
  // Months are grouped by year in the same way, two groups for a span across New Year.
  const months = periodsOf('1', 20231215, 20240212);
  expect(months.map(({ periods }) => periods.map(({ name }) => name))).toEqual([['202312'], ['202401', '202402']]);

  const entry = { planname: 'a', groupname: 'b', plantype: '1', planqty: '5' };
  const period = { name: 'b', startdate: 1, enddate: 1, value: '', originValue: '' };
  // Three periods share one name, but the entry fills just the first of them. The second entry,
  // with a quantity of 0, leaves no figure behind.
  const [group] = filled([{ name: 'a', periods: [period, period, period] }], [entry, { ...entry, planqty: '0' }], '1');
  expect(group!.periods.map(({ value }) => value)).toEqual(['5', '', '']);
});
