/*
 * Plays a credit trader's day through the terminal's forms and lists: selling short, returning
 * shares, buying in Hong Kong, moving collateral, repaying and extending contracts. What the page
 * shows is checked against the contracts and instructions that the practice exchange keeps. The
 * tests share one login and run in order, so the books carry over from one to the next. Those that
 * count therefore take their figures just before they act.
 */
import { expect, it } from 'vitest';
import { READING } from '../../../base/core/common/presses';
import { logInFirst, main, placed, practice } from '../logged-in';
import { until } from '../terminal';
import { order, submit, tick } from '../type-orders';

// Orders on credit and for Hong Kong, typed as a trader does, and held against the books of the exchange.

logInFirst(100001, {
  quotesEvery: 200,
  async prepare() {
    await main.getByLabel('证券代码').waitFor();
  },
});

/**
 * Read anew at each call, so a wait that uses it sees contracts come and change.
 */
const contracts = () => [...practice.exchange.credit.contracts.values()].filter(({ projectid }) => projectid === 1034);

it('sells short, and gives back the contract that was picked', async () => {
  await tick('8810340001');
  await main.getByRole('tab', { name: '融资融券' }).click();
  await main.getByText('融券卖出', { exact: true }).first().click();
  await order('600030', '100', 0.95);
  await order('600030', '200', 0.95);
  const open = () => contracts().filter((one) => one.stkcode === '600030' && one.contract_status !== '4');
  // Waits for the quantity, not for a number of contracts: 100 and 200 sold short make 300 owed,
  // however they are split up.
  await until('the contracts', () => open().reduce((sum, one) => sum + one.unrepaid_contract_qty, 0) === 300);

  await main.getByRole('tab', { name: '融券还券' }).click();
  await main.getByText('指定', { exact: true }).click();
  const picker = main.getByRole('region', { name: '融券指定合约信息' });
  await picker.locator('.tm-select').first().click();
  await main.getByRole('option', { name: '普通融券合约' }).click();
  // Taken from the books before anything is returned. The test expects the last row of the picker
  // to be this contract, and the instruction's contract number proves it further down.
  const last = open().at(-1)!;
  await main.getByLabel('证券代码').fill('600030');
  const row = picker.locator('.GridRow', { hasText: '瑶光银行' }).last();
  await row.waitFor();
  // the account has borrowed others too
  const others = contracts().filter(({ stkcode }) => stkcode !== '600030');
  // Without other borrowed shares the wait below would pass at once and show nothing about the
  // filter.
  expect(others.length).toBeGreaterThan(0);
  for (const { stkcode } of others) {
    // Only when the rows of other securities are gone has the list been narrowed to the code, and
    // the tick can't land on a list that still changes.
    await until(`${stkcode} to go`, async () => !(await picker.getByText(stkcode, { exact: true }).count()));
  }
  await row.locator('.check_box').click();
  await main.getByText('已选 1 条', { exact: true }).waitFor();
  // The whole rest of the contract is given back, as only then does it reach status 4 and leave
  // the selection.
  await order('600030', String(last.unrepaid_contract_qty), 1.05);
  expect(placed().at(-1)).toMatchObject({ bsflag: '5B', compact_id_str: last['contract_sno'] });
  await until('the end of the contract', () => last.contract_status === '4');
  await main.getByText('已选 0 条', { exact: true }).waitFor();
});

it('buys shares of Hong Kong, and tells what they cost in yuan', async () => {
  // what is no collateral is nothing for the credit account
  await tick('8810340001', false);
  await tick('8810010001');
  await main.getByRole('tab', { name: '港股通' }).click();
  await order('00003', '500', 1.05);
  expect(placed().at(-1)).toMatchObject({ market: '8', stkcode: '00003', bsflag: '0B', instrqty: 500 });
  await main.getByRole('region', { name: '指令预览' }).getByText('0.9280').waitFor();
});

it('moves collateral once more only for who means it, while nobody knows what became of the first try', async () => {
  await main.getByRole('tab', { name: '担保品' }).click();
  await main.getByRole('button', { name: '担保品划转' }).click();
  const transfer = main.getByRole('dialog', { name: '担保品划转' });
  await transfer.getByRole('button', { name: '划入' }).click();
  const quantity = transfer.getByLabel(/^划转数量/).first();
  // Fills the quantity in again each time, so that the second try is the same request as the
  // first.
  const move = async () => {
    await quantity.fill('200');
    await transfer.getByRole('button', { name: '划转', exact: true }).click();
  };
  // The first request gets no answer, so the terminal can't tell whether it was carried out. The
  // second try then has to ask before it sends.
  practice.faults.add({ kind: 'stall' });
  await move();
  await transfer.getByText('请求可能已执行').waitFor();
  await move();
  await main.getByText('可能重复，请先核对').waitFor();
  // Lets the first answer through while the question is still open.
  practice.faults.clear();
  await transfer.getByText('划转指令已下达').waitFor();
  // his yes comes after the answer
  await main.getByRole('button', { name: '确认', exact: true }).click();
  await transfer.getByText('已到达，本次未下达').waitFor();
  // The lists must be equally long, so a second transfer would fail here as well.
  expect(placed().filter(({ bsflag }) => bsflag === 'RS')).toMatchObject([{ instrqty: 200 }]);
  await main.keyboard.press('Escape');
});

it('gives back borrowed shares and pays off loans, each once: those of one counter, and those that are pushed', async () => {
  // an order that is answered opens its list
  await until('the form to be free', async () => !(await submit().innerText()).includes('处理中'));
  const tab = main.getByRole('radiogroup', { name: '今日记录' }).getByText('信用合约', { exact: true });
  // The click is part of what is repeated: if another list opens over this one, the next round
  // brings it back.
  await until('the contracts', async () => {
    await tab.click();
    return main.getByRole('button', { name: '现券还券', exact: true }).isVisible();
  });
  const { accounts, credit } = practice.exchange;
  // Adds up what is still open in the books: amounts of money for loans, numbers of shares for
  // borrowed securities.
  const owed = (isLoan: boolean, projects: readonly number[]) =>
    projects
      .flatMap((projectid) => credit.open(projectid, isLoan ? '0' : '1'))
      .reduce((sum, one) => sum + one[isLoan ? 'total_unrepaid_contract_amt' : 'unrepaid_contract_qty'], 0);
  const pushed = [...accounts.values()].flatMap(({ project: { busiflag, pathtype, projectid } }) =>
    busiflag === '3' && pathtype === 'm' ? [projectid] : [],
  );
  // Makes sure that the second round sends for many accounts at once, not just for one or two.
  expect(pushed.length).toBeGreaterThan(10);
  for (const { list, projects, fills } of [
    { list: '柜台合约', projects: [1003], fills: ['全部最大未归还总数量', '最大还款'] },
    { list: '两融合约', projects: pushed, fills: ['全部最大数量还券', '全部最大还款'] },
  ]) {
    const [shares, money] = [owed(false, projects), owed(true, projects)];
    await main.getByRole('radiogroup', { name: '信用合约' }).getByText(list, { exact: true }).click();
    // The position picks the caption of the fill button too: the first one of fills is for shares,
    // the second for money.
    for (const [at, title] of ['现券还券', '现金还款'].entries()) {
      await main.getByRole('button', { name: title, exact: true }).click();
      const popup = main.getByRole('dialog', { name: title });
      const send = popup.getByRole('button', { name: title });
      // A round that finds nothing selected presses the fill button and reports false, so the
      // totals are read once more before anything is sent.
      await until('the quantities', async () => {
        // not before the counters have told what is there
        const isEmpty = /已选\s*0/.test(await popup.locator('.GridTotals').innerText());
        if (isEmpty) await popup.getByRole('button', { name: fills[at]! }).click();
        return !isEmpty && send.isEnabled();
      });
      const before = placed().length;
      if (title === '现券还券') {
        // what a filter hides goes out as well
        await popup.getByLabel('证券代码查找').fill('603030');
        if (list === '两融合约') await popup.getByRole('button', { name: '筛选' }).click();
        await send.click();
        const question = main.getByRole('dialog', { name: '还券确认' });
        await question.getByText('未全部展示').waitFor();
        // sooner nobody has read it
        await main.waitForTimeout(READING);
        // The click on the button has only opened the question. Nothing may be in the books before
        // the yes.
        expect(placed().length).toBe(before);
      }
      // The key stays down until the instructions are there. As the wait asks for the exact
      // number, one sent twice would overshoot it and fail the test.
      await main.keyboard.down('Enter');
      // Shares go out as one instruction for each of two securities, money as one for each
      // account. For account 1003 alone that makes two, then one.
      const rows = title === '现券还券' ? 2 : 1;
      await until('the instructions', () => placed().length === before + rows * projects.length);
      await main.keyboard.up('Enter');
      await until('the end of the question', async () => !(await popup.isVisible()));
    }
    // of one security each account has 500 to give back, of the other 200
    const left = shares - 700 * projects.length;
    // With one account the shares owed fall by 700, and the loans to nothing. That there was money
    // owed before is checked too, as a zero would otherwise prove little.
    expect([owed(false, projects), owed(true, projects), money > 0]).toEqual([left, 0, true]);
    await main.locator('.GridCell:visible', { hasText: '手工了结' }).first().waitFor();
  }
});

it('extends a contract by as long as the counter allows', async () => {
  // Keeps the dates themselves, not the contracts, so that later changes to a contract can't alter
  // what it is compared with.
  const before = new Map([...practice.exchange.credit.contracts].map(([kid, one]) => [kid, one['end_date']]));
  const list = main.locator('.list-panel:visible');
  const row = list.locator('.GridRow:not(.isGroup)', { hasText: '部分归还' }).first();
  await row.locator('.check_box').click();
  // Goes back from the panel to the whole page, as a search from the list would find only buttons
  // inside it.
  await list.page().locator('button:visible', { hasText: '展期' }).click();
  const question = main.getByRole('dialog', { name: '两融合约展期', exact: true });
  // The button can be pressed only once the term is known, and an Enter before that would be lost.
  await until('the longest term', () => question.getByRole('button', { name: '确定' }).isEnabled());
  await main.keyboard.press('Enter');
  await main.getByText('两融合约展期申请已提交 1 条成功').waitFor();
  const changed = [...practice.exchange.credit.contracts.values()].filter(
    ({ kid, end_date }) => before.get(kid) !== end_date,
  );
  // One entry means that one contract alone has a new end date, and no other was extended along
  // with it.
  expect(changed.map(({ contract_status }) => contract_status)).toEqual(['1']);
});
