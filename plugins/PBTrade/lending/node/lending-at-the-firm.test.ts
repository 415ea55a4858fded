import { IMPORT_STATE, ImportRows, PB_LBM, type TradeRow, textOf } from '@ob/trade';
import { expect, it, vi } from 'vitest';
import { GridData } from '../../../../base/ui/common/grid/row-store';
import { type ApplyDesk, LendingApplyForm } from '../common/apply-form';
import { LendingBatchImport } from '../common/apply-import';
import type { LendingOutcome } from '../common/connector';
import { LendingExtendSettings } from '../common/contract-extend';
import { genDurationOptions } from '../common/durations';
import { SecurityMerge } from '../common/source-merge';
import { supplySource, supplyTabs } from '../common/supply';
import { boxes, clock, days, decide, hub, log, practice, rules, service, startLender } from './lender.testing';

startLender();

/** 1010 is the second credit account. */
const CLIENT = '20505';
const stock = { stkcode: '600020', market: '1', name: '凤梧银行' };
const agreed: string[] = [];
let isAgreed = true;
const agrees = async (_title: string, text: string) => {
  agreed.push(text);
  return isAgreed;
};
const told: LendingOutcome[] = [];
const desk = (): ApplyDesk => ({ service, hub, rules, days, agrees, told: (outcome) => told.push(outcome) });
const lender = () => practice.exchange.lender;
const demandsFor = (code: string) => [...lender().demands.values()].filter(({ security }) => security.code === code);

async function supply(day: 0 | 1): Promise<TradeRow[]> {
  const rows = new GridData(undefined, { noRenderLazy: true });
  const quotes = vi.fn(async () => [{ market: '1', stkcode: '600020', lastprice: '10.5', closeprice: '10' }]);
  const host = { service, clock, clientId: () => '', quotes };
  const source = supplySource(host, supplyTabs[day]!).open({ rows, accepts: () => true, tell() {} });
  source.ask?.({ condition: { text: '', params: [] }, sort: [] });
  await vi.waitFor(() => expect(rows.some(({ quotechange }) => quotechange === '+5.00%')).toBe(true));
  source.dispose();
  return [...rows.value];
}

it('reads more than two thousand sources page by page, or none and says so', async () => {
  const rows = await supply(0);
  const offered = lender().offers.T0;
  expect([rows.length, rows.length > 2000]).toEqual([offered.length, true]);
  const own = rows.filter(({ stkcode }) => stkcode === '600020');
  const left = offered.filter(({ security }) => security.code === '600020').reduce((sum, one) => sum + one.left, 0);
  expect(own.map((row) => row['totalStockNum'])).toEqual(own.map(() => left));

  const interface_id = PB_LBM.SECURITIESLENDING_T0_QUOTE_DETAIL;
  for (const _ of [1, 2]) {
    practice.faults.add({ kind: 'refuse', funcid: interface_id, after: 2, text: '{"message":"维护中"}' });
    const { errcode, errmsg } = await service.fetchAllLendingPages({ interface_id });
    expect([errcode !== 0, errmsg]).toEqual([true, '维护中']);
  }
  // who has heard it isn't stopped again by a list that asks by itself
  expect(boxes).toEqual(['维护中']);
});

it('tells who may borrow by groups, and calls nobody closed while it does not know', async () => {
  expect(hub.getAssetsList().length).toBeGreaterThan(50);
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.SECURITIESLENDING_BORROWERQUERY, after: 1 });
  await hub.fetchAllBorrowerQuery();
  const unknown = hub.getAssetsList().at(-1)!.custid;
  expect([hub.whiteListState, hub.isRefused(unknown), hub.checkWhiteListErrorMsg(CLIENT)]).toEqual([
    'failed',
    false,
    '',
  ]);
  expect(hub.checkWhiteListErrorMsg(unknown)).toContain('未能查询');
  await hub.fetchAllBorrowerQuery();
  const closed = hub.getAssetsList().filter(({ custid }) => hub.isRefused(custid));
  expect(closed.map(({ custid }) => lender().serves(custid))).toEqual(closed.map(() => false));
  expect([closed.length > 0, hub.checkWhiteListErrorMsg(closed[0]!.custid)]).toEqual([
    true,
    '所选产品账户尚未开通Stavel服务，请联系您的客户经理',
  ]);
});

it('borrows as the form says: the rates are the lender’s, each term of today is a demand, and a refusal is none of success', async () => {
  const apply = new LendingApplyForm(desk(), { clientId: CLIENT, stock, demandNum: '3000' });
  const rateOf = (days: string) => apply.form.values.durations.find(({ duration }) => duration === days)!;
  await vi.waitFor(() => expect(rateOf('7').lastRate).toBe('7'));
  apply.tick('7', true);
  apply.tick('28', true);
  expect([rateOf('28').rate, apply.onValidate()]).toEqual(['7.25', { isBlock: false, errMsg: '' }]);
  const before = demandsFor('600020').length;
  expect(await apply.form.submit()).toBe(true);
  const sent = demandsFor('600020').slice(before);
  expect(sent.map(({ terms, qty }) => [qty, terms])).toEqual([
    [3000, [{ days: 7, rate: 0.07 }]],
    [3000, [{ days: 28, rate: 0.0725 }]],
  ]);
  expect(log.slice(-2).map(({ diy1, projectid, diy3 }) => [diy1, projectid, diy3])).toEqual([
    ['new_demand', '1010', '3000'],
    ['new_demand', '1010', '3000'],
  ]);
  // what has gone out isn't there for the next Enter
  expect([apply.form.values.demandNum, apply.form.values.durations.some(({ checked }) => checked)]).toEqual([
    '',
    false,
  ]);

  // the same again is asked about, by what the lender says now
  isAgreed = false;
  const again = new LendingApplyForm(desk(), {
    ...{ clientId: CLIENT, stock, demandNum: '3000', durations: genDurationOptions('7', '7') },
  });
  await vi.waitFor(() => expect(again.form.values.durations[1]!.lastRate).toBe('7'));
  await again.form.submit();
  expect([agreed.at(-1), again.outcomes]).toEqual(['存在重复的券源申请，确认是否继续?', []]);
  isAgreed = true;

  decide();
  const { credit } = practice.exchange;
  expect(
    credit.loans
      .of(1010, 20240105)
      .filter(({ code }) => code === '600020')
      .map(({ qty, days }) => [qty, days]),
  ).toEqual([
    [3000, 7],
    [3000, 28],
  ]);
  expect(credit.reserved.get('1010_1_600020')?.enable_qty).toBe(6000);

  const odd = new LendingApplyForm(desk(), {
    clientId: CLIENT,
    stock,
    demandNum: '150',
    durations: genDurationOptions('7', '7'),
  });
  await vi.waitFor(() => expect(odd.form.values.durations[1]!.lastRate).toBe('7'));
  await odd.form.submit();
  expect(odd.outcomes).toEqual([{ state: 'refused', reason: 'demandNum应为100的整数倍：150' }]);
  expect(odd.form.values.demandNum).toBe('150');

  // what is filled in meanwhile is the next one
  const early = new LendingApplyForm(desk(), {
    ...{ clientId: CLIENT, stock, demandNum: '500', durations: genDurationOptions('7', '7') },
  });
  await vi.waitFor(() => expect(early.form.values.durations[1]!.lastRate).toBe('7'));
  const going = early.form.submit();
  await early.take({ stock: { stkcode: '600100', market: '1', name: '' }, demandNum: 900 });
  await going;
  expect([demandsFor('600020').at(-1)?.qty, early.form.values.demandNum]).toEqual([500, '900']);

  // a change keeps the rate that was offered, and knows what the others are now
  const change = new LendingApplyForm(desk(), {
    ...{ id: '1', clientId: CLIENT, stock, demandNum: '300', durations: genDurationOptions('7', '6.5') },
  });
  await vi.waitFor(() => expect(change.form.values.durations[3]!.rate).toBe('7.25'));
  expect(change.form.values.durations[1]).toMatchObject({ rate: '6.5', lastRate: '7' });
});

it('asks before it sends what nobody could compare, and says nothing else of that', async () => {
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.SECURITIESLENDING_DEMANDGET });
  const durations = genDurationOptions('7', '7');
  const apply = new LendingApplyForm(desk(), { clientId: CLIENT, stock, demandNum: '800', durations });
  await vi.waitFor(() => expect(apply.form.values.durations[1]!.lastRate).toBe('7'));
  const told = boxes.length;
  isAgreed = false;
  await apply.form.submit();
  isAgreed = true;
  expect([agreed.at(-1), boxes.length - told]).toEqual(['未能核对是否有重复的券源申请，确认是否继续?', 0]);
  expect(demandsFor('600020').some(({ qty }) => qty === 800)).toBe(false);
});

it('never takes silence for an answer', async () => {
  practice.faults.add({ kind: 'lose', funcid: PB_LBM.SECURITIESLENDING_DEMANDPOST });
  const durations = genDurationOptions('7', '7');
  const apply = new LendingApplyForm(desk(), { clientId: CLIENT, stock, demandNum: '700', durations });
  await vi.waitFor(() => expect(apply.form.values.durations[1]!.lastRate).toBe('7'));
  const submitted = apply.form.submit();
  await vi.waitFor(() => expect(demandsFor('600020').at(-1)!.qty).toBe(700));
  clock.advance(120_000);
  await submitted;
  expect(apply.outcomes).toMatchObject([{ state: 'unknown' }]);

  // granted meanwhile, it isn't among those that the lender is still to answer: whoever wants the same again is asked
  decide();
  const before = demandsFor('600020').length;
  isAgreed = false;
  const again = new LendingApplyForm(desk(), { clientId: CLIENT, stock, demandNum: '700', durations });
  await vi.waitFor(() => expect(again.form.values.durations[1]!.lastRate).toBe('7'));
  await again.form.submit();
  const doubt = '此前相同的券源申请结果未知，可能已受理，确认是否继续?';
  expect([agreed.at(-1), demandsFor('600020').length]).toEqual([doubt, before]);
  const merge = new SecurityMerge({ service, hub, rules, days }, [{ stockCode: '600020', duration: 7 }], 'T0', CLIENT);
  merge.type(merge.lines[0]!, { borrow_num: '700' });
  merge.type(merge.lines[0]!, { borrow_rate: '7' });
  const questions: string[] = [];
  const asking = async (question: string) => questions.push(question) === 1;
  // he means what he was told that nobody knows, and not what the lender has granted
  expect([await merge.mayRepeat(asking), questions]).toEqual([false, [doubt, '存在重复的券源申请，确认是否继续?']]);
  merge.type(merge.lines[0]!, { borrow_num: '800' });
  expect([await merge.mayRepeat(asking), questions.length]).toEqual([true, 2]);
  // so in the form
  isAgreed = true;
  agreed.length = 0;
  await again.form.submit();
  expect(agreed).toEqual([doubt, '存在重复的券源申请，确认是否继续?']);
});

it('takes sources as they are offered, each at the rate of its own security; what was refused stays', async () => {
  const offered = await supply(1);
  const [weeks, free] = ['7', '1-182'].map((term) => offered.filter(({ duration }) => duration === term));
  const rows = [weeks![0]!, free![0]!, weeks![1]!, free![1]!];
  const merge = new SecurityMerge({ service, hub, rules, days }, rows, 'T1', CLIENT);
  expect(merge.beginDate).toBe('20240108');
  const [first, any, third, last] = merge.lines as [never, never, never, never] & typeof merge.lines;
  merge.type(any, { borrow_duration: '45' });
  await merge.checkDuration(any);
  await vi.waitFor(() => expect(merge.lines.slice(0, 3).every(({ lastRate }) => lastRate)).toBe(true));
  const asked = merge.lines.map(
    ({ row, borrow_duration: term }) => lender().rates(textOf(row['stockCode']), [Number(term) || 1])![0]!.rate,
  );
  expect(merge.lines.slice(0, 3).map(({ lastRate }) => Number(lastRate))).toEqual(
    asked.slice(0, 3).map((rate) => Number((rate * 100).toFixed(3))),
  );
  for (const line of [first, any, third]) merge.type(line, { borrow_num: '200' });
  expect([await merge.submitData(), merge.errorTips]).toEqual([undefined, '请输入需融券借入的数量。']);
  merge.type(last, { borrow_num: '150', borrow_duration: '3', borrow_rate: '9' });
  const before = lender().demands.size;
  expect(await merge.submitData()).toMatchObject({ total: 4, success: 3, fail: 1, unknown: 0 });
  expect([lender().demands.size - before, merge.lines.map(({ refusal }) => refusal)]).toEqual([
    3,
    ['demandNum应为100的整数倍：150'],
  ]);
  merge.tick(new Set());
  expect([await merge.submitData(), merge.errorTips]).toEqual([undefined, '请勾选需融入的券源。']);
});

it('sends the right rows of a sheet though others are wrong, and again only what was refused', async () => {
  const batch = new LendingBatchImport({ service, hub, rules, days, agrees });
  const headers = ['客户编号', '证券代码', '借入数量', '借入期限', '可接受最高费率', '专项融券日'];
  const clients = hub.getAssetsList().filter(({ custid }) => lender().serves(custid));
  const codes = [...new Set(lender().offers.T0.map(({ security }) => security.code))];
  const wrong: readonly TradeRow[] = [
    ...[{ 客户编号: '' }, { 客户编号: '99999' }, { 客户编号: '30505' }, { 证券代码: '60A' }, { 证券代码: '凤梧' }],
    ...[
      { 借入数量: '0' },
      { 借入数量: '1.5' },
      { 借入期限: '183' },
      { 可接受最高费率: '' },
      { 专项融券日: '2024-1-8' },
    ],
    ...[{ 专项融券日: '20240230' }, { 借入期限: 'x' }],
  ];
  const rows = Array.from({ length: 500 }, (_, at) => ({
    ...{ 客户编号: clients[at % clients.length]!.custid, 证券代码: codes[at % codes.length]!, 借入数量: '100' },
    ...{ 借入期限: '14', 可接受最高费率: '9', 专项融券日: '20240108', ...(at % 40 === 3 && wrong[(at - 3) / 40]) },
  }));
  expect(() => batch.begin(['证券代码'])).toThrow('导入模板无数据或错误，请确认。');
  batch.begin(headers);
  const imported = new ImportRows(batch.spec);
  imported.shown.open({ rows: new GridData(), accepts: () => true, tell() {} });
  imported.read([{ name: '', headers, rows }]);
  const count = (state: string) => imported.rows.filter((row) => row[IMPORT_STATE] === state).length;
  await vi.waitFor(() => expect([count('ready'), count('faulty')]).toEqual([488, 12]), 20_000);
  expect(imported.rows[0]!['heightRate']).not.toBe('');
  // one is refused by the lender, of one nobody hears
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.SECURITIESLENDING_DEMANDPOST, text: '{"message":"额度不足"}' });
  practice.faults.add({ kind: 'lose', funcid: PB_LBM.SECURITIESLENDING_DEMANDPOST, after: 10 });
  const before = lender().demands.size;
  const sent = imported.send([]);
  await vi.waitFor(() => expect(count('done')).toBe(486), 20_000);
  clock.advance(120_000);
  await sent;
  expect([count('done'), count('refused'), count('unknown'), count('faulty')]).toEqual([486, 1, 1, 12]);
  expect(lender().demands.size - before).toBe(487);
  await imported.send([]);
  expect([lender().demands.size - before, count('done'), count('unknown')]).toEqual([488, 487, 1]);

  // a row that stands there twice is asked about
  const again = { ...rows[0], 借入数量: '300' };
  imported.read([{ name: '', headers, rows: [again, again] }]);
  await vi.waitFor(() => expect(count('ready')).toBe(2));
  [isAgreed, agreed.length] = [false, 0];
  await imported.send([]);
  expect([agreed, count('ready')]).toEqual([['存在重复的券源申请，确认是否继续?'], 2]);

  // and a sheet that is chosen once more when the lender has granted it
  for (const questions of [0, 1]) {
    imported.read([{ name: '', headers, rows: [again] }]);
    await vi.waitFor(() => expect(count('ready')).toBe(1));
    agreed.length = 0;
    await imported.send([]);
    expect(agreed).toHaveLength(questions);
    for (const demand of lender().demands.values()) if (demand.qty === 300) demand.status = 'SUCCESS';
  }
  isAgreed = true;
}, 60_000);

it('extends contracts with the rate that they have then, past days on which nobody trades', async () => {
  const { credit } = practice.exchange;
  const loan = credit.loans.of(1010, 20240105).find(({ code, days: term }) => code === '600020' && term === 7)!;
  const row = {
    ...{ kid: 'x', client_id: CLIENT, projectid: 1010, cashcompact_id: loan.compactId, valid_date: String(loan.end) },
    ...{ refoccuped_rate: '0.07', left_compact_amount: loan.qty, stkcode: loan.code, gt: '1' },
  };
  const settings = new LendingExtendSettings({ service, days }, [row, { ...row, kid: 'y', cashcompact_id: '1' }]);
  // a Friday and 29 days are a Saturday
  settings.setTop({ extendDay: '29' });
  const proposed = settings.propose();
  expect(proposed.map(({ date, moved }) => [date, moved])).toEqual([
    ['20240210', '20240212'],
    ['20240210', '20240212'],
  ]);
  await settings.batchApply(proposed, true);
  const [first] = settings.lines;
  expect([first!.durationNum, first!.compactExpiredDate, first!.rate]).toEqual(['31', '20240212', 0.0725]);
  expect(settings.notesOf(first!).map(({ msg }) => msg)).toEqual(['费率由7%调整为7.25%']);
  const summary = await settings.submit();
  expect(summary).toMatchObject({ total: 2, success: 1, fail: 1, failReason: [{}, { failReason: '合约不存在：1' }] });
  decide();
  expect([loan.end, loan.rate]).toEqual([20240212, 0.0725]);
  // who declines the other day gets a date and days that say the same
  settings.newDateOnChange(first!, '20240211');
  expect([first!.durationNum, settings.movedDate('20240211')]).toEqual(['30', '20240212']);
});
