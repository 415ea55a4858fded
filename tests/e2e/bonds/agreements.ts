/*
 * Plays repos and bond loans between two partners through the terminal, and compares what the
 * screen says with the contracts and declarations in the practice exchange. The tests share one
 * login and one exchange, so what an earlier one declares, answers or leaves in doubt is still
 * there for the later ones. Faults put into the exchange make answers late, refused or absent,
 * which brings out the messages and questions about a result that is unknown. The last test loads
 * the page anew and therefore logs in and prepares it again.
 */
import { describe, expect, it } from 'vitest';
import { formatMoneyDefault } from '../../../base/core/common/format';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { costOf, daysLater } from '../../../practice/common/agreements/interest';
import { closeMessages, logInFirst, main, practice } from '../logged-in';
import { doubleClick, logIn, until } from '../terminal';

// Contracts with a partner, from both sides.

const ACCOUNT = 1002;
const lists = () => main.locator('section[aria-label="未结算协议"]:visible');
/**
 * Lists behind other tabs stay in the page but are hidden, so only rows of the open tab count.
 */
const rows = () => lists().locator('.list-tab:not([hidden]) .GridRow');

async function prepare(): Promise<void> {
  await main.getByText('固收指令', { exact: true }).first().click();
  await until('the page', () => main.locator('.order-tabs').isVisible());
}
/** What was refused stays until it is read, and several cover what is below them. */
const closeMessage = () => main.locator('.tm-messages').getByLabel('关闭').first().click();
/**
 * The login is kept because the last test needs its terminal to log in again after a reload.
 */
const login = logInFirst(100001, { projects: 60, quotesEvery: 200, prepare });

/** Contracts fill in the form that declares first, and a day with thousands of contracts is one like others. */
describe('who declares', () => {
  const tab = (name: string) => main.locator('.order-tabs').getByText(name, { exact: true });
  const form = () => main.locator('section[aria-label="申报"]:visible');
  /** Where its last day is none of trading, its user takes another, looks at the form once more and declares it then. */
  const declare = async () => {
    const press = () => form().getByRole('button', { name: /申报/ }).last().click();
    await press();
    const asked = main.getByRole('dialog');
    await asked.waitFor();
    // The dialog is either the question about the declaration or the notice about the last day. In
    // the first case it stays open, and the caller answers it.
    if (!(await asked.innerText()).includes('不是交易日')) return;
    await asked.getByRole('button', { name: '确定' }).click();
    // The notice has to be gone before the second press, which opens the dialog that the caller
    // then reads.
    await asked.waitFor({ state: 'detached' });
    await press();
  };
  // Goes through the book for all accounts of the exchange and keeps market '1', so the counts
  // below cover more than the account under test.
  const contracts = () => {
    const { accounts, contracts: book } = practice.exchange;
    return [...book.rows(new Set(accounts.keys()))].filter(({ market }) => market === '1');
  };

  it('with 5,000 contracts the list opens within a second, and its badge is right', async () => {
    practice.exchange.agreements.fill(ACCOUNT, 5000);
    const times: number[] = [];
    // Each tab is opened twice, and the fastest of the four times is the one that counts below.
    for (const name of ['深圳协议回购', '上海协议回购', '深圳协议回购', '上海协议回购']) {
      const begun = performance.now();
      await tab(name).click();
      await until('the first rows', async () => (await rows().count()) > 5);
      times.push(performance.now() - begun);
      await main.keyboard.press('Escape');
    }
    // others use the machine too
    expect(Math.min(...times)).toBeLessThan(1000);
    // The Swedish locale writes a date as 2025-01-31, which becomes the number 20250131, the form
    // in which bb_matchdate is compared.
    const day = Number(new Date().toLocaleDateString('sv').replaceAll('-', ''));
    // in force, or somebody wants to renew it
    const due = contracts().filter(
      (row) => row['bb_matchdate'] === day && ['1', '4'].includes(String(row['brp_contract_status'])),
    );
    const badge = lists().getByText('到期协议').locator('.count').first();
    await until('the badge', async () => (await badge.innerText()) === String(due.length));
  });

  it('a double click on a contract fills in the form, and a held Enter declares it once', async () => {
    await tab('上海协议回购').click();
    await main.keyboard.press('Escape');
    const row = rows().filter({ hasText: '888888' }).first();
    // The wanted contract may not be among the rows in view. The column header is clicked at most
    // twice, with 300 ms for the list to follow, and not at all if the row is already visible.
    for (let at = 0; at < 2 && !(await row.isVisible()); at++) {
      await lists().getByText('质押券代码', { exact: true }).click();
      await new Promise((done) => setTimeout(done, 300));
    }
    await doubleClick(row);
    await until('the bonds', async () => (await form().innerText()).includes('总成交金额：270,000.00'));
    await declare();
    // a weekend costs its days
    const today = practice.exchange.moment().date;
    // The expected cost is reckoned with the practice exchange's own function, for 270,000 at 2.3%
    // over 20 days from the exchange's date and not from the clock of the machine.
    const { total } = costOf({ amount: 270_000, rate: 0.023, begun: today, due: daysLater(today, 20) });
    const cost = main.getByRole('dialog').getByText(`${formatMoneyDefault(total, 2)} 元`);
    await until('the question', () => cost.isVisible());
    // Both counts are taken while the question is still open, so that the keys below account for
    // the whole difference.
    const [known, running] = [practice.exchange.instrs.size, contracts().length];
    // Pressing a key down again without letting it go counts as a repeat, so this is one Enter
    // held for twenty strokes. Just one new instruction may come of it.
    for (let at = 0; at < 20; at++) await main.keyboard.down('Enter');
    await main.keyboard.up('Enter');
    await until('the contract', () => contracts().length > running);
    expect(practice.exchange.instrs.size - known).toBe(1);
  });

  it('a double click on an instruction fills it in too, once its user has agreed to that', async () => {
    const instrs = main.locator('section[aria-label="今日记录"]:visible .list-tab:not([hidden]) .GridRow');
    await until('the instruction', async () => (await instrs.count()) > 0);
    const rate = form().getByLabel('回购利率');
    // The declared rate is remembered and overwritten with 9.9, so that it shows whether the
    // instruction was filled in: after a refusal 9.9 still stands there, after consent the old
    // rate is back.
    const declared = await rate.inputValue();
    await rate.fill('9.9');
    const question = main.getByRole('dialog').filter({ hasText: '是否确定将指令信息代入至成交申报下单参数内？' });
    await doubleClick(instrs.first());
    await question.getByRole('button', { name: '取消' }).click();
    // The same locator finds the next question too, so the first must be gone before the second
    // double click.
    await question.waitFor({ state: 'detached' });
    expect(Number(await rate.inputValue())).toBe(9.9);
    await doubleClick(instrs.first());
    await question.getByRole('button', { name: '确认' }).click();
    await until('the rate', async () => Number(await rate.inputValue()) === Number(declared));
  });

  it('who goes on with the next one hears that the firm has refused the last one late', async () => {
    await doubleClick(rows().filter({ hasText: '888888' }).first());
    await until('the bonds', async () => (await form().innerText()).includes('总成交金额：270,000.00'));
    // the same as a moment ago would be a key that bounced
    await form().getByLabel('回购利率').fill('2.4');
    await declare();
    const question = main.getByRole('dialog');
    await question.waitFor();
    await until('the trial', () => question.getByRole('button', { name: '确定' }).isEnabled());
    // Both faults concern the same call: its answer comes after 14 seconds, and it is a refusal.
    // The form stops waiting before that and says that the result is unknown.
    practice.faults.add({ kind: 'late', funcid: PB_LBM.INSTR_ORDER_MULTI, ms: 14_000 });
    practice.faults.add({ kind: 'refuse', funcid: PB_LBM.INSTR_ORDER_MULTI, text: '账户已冻结' });
    await main.keyboard.press('Enter');
    await form().getByText('申报结果未知').waitFor({ timeout: 20_000 });
    await form().getByLabel('回购利率').fill('2.5');
    // The user is already at a rate of 2.5 when the refusal of the 2.4 arrives, so it has to show
    // outside the form's own state.
    await main.getByText('被拒 1 条（账户已冻结）').waitFor({ timeout: 15_000 });
    await closeMessage();
  });
});

/** One declaration is taken and one is refused, and the firm's contracts say what the popup said. */
describe('who is asked', () => {
  const popup = () => main.getByRole('dialog');
  const told = (caption: string) => popup().locator('dl > div', { hasText: caption }).locator('dd').first().innerText();
  const contracts = () =>
    [...practice.exchange.contracts.of(ACCOUNT)].map(({ contract, side }) =>
      practice.exchange.contracts.row(contract, side),
    );

  // The name is that of the column whose filter is typed in, such as trade_id.
  const field = (name: string) => lists().locator(`[data-field=${name}] input`);
  /** The first that waits for this account. */
  const waiting = (business: string) =>
    [...practice.exchange.agreements.declarations.values()].find(
      ({ to, terms, state }) =>
        to?.projectid === ACCOUNT && terms.business === business && terms.what === 'begin' && state === 'open',
    )!;

  async function openDeclarations(tab: string): Promise<void> {
    await main.locator('.order-tabs').getByText(tab, { exact: true }).click();
    await until('the lists', () => lists().isVisible());
    await main.keyboard.press('Escape');
    await lists().getByText('非公开行情', { exact: true }).click();
  }
  // Narrows the list down to one declaration. The callers rely on this, since they double click
  // rows() without saying which row.
  async function find(id: string): Promise<void> {
    await field('trade_id').fill(id);
    const ask = lists().getByRole('button', { name: '查询' });
    await until('that it can be asked', () => ask.isEnabled());
    await ask.click();
    await until('what is declared', async () => (await rows().count()) === 1);
  }

  it('who double clicks again while the firm is slow to say what is pledged gets one popup', async () => {
    await openDeclarations('债券借贷');
    await find(waiting('loan').id);
    // Both queries are slow, so the second double click falls into the time in which the first
    // popup is still waiting for its data.
    practice.faults.add({ kind: 'late', funcid: PB_LBM.QUERY_ENTRUST_PLEDGE_BOND_INFO, ms: 3000, times: 2 });
    await doubleClick(rows());
    await doubleClick(rows());
    await popup().first().waitFor();
    // A second popup might come a little after the first, so counting at once would prove nothing.
    await main.waitForTimeout(800);
    expect(await popup().count()).toBe(1);
    await main.keyboard.press('Escape');
  });

  it.each([
    ['深圳协议回购', 'sz'],
    ['债券借贷', 'loan'],
  ])('%s', async (tab, business) => {
    await openDeclarations(tab);
    // Each business needs two open declarations. The first is accepted and thereby no longer open,
    // so waiting finds another one to refuse.
    for (const choice of ['接受', '拒绝'] as const) {
      const isTaken = choice === '接受';
      const declared = waiting(business);
      await find(declared.id);
      await rows().dblclick();
      // These are read before anything is chosen, because the popup is gone once the answer is
      // taken.
      const [number, rate] = await Promise.all(['订单编号', '利率'].map(told));
      expect(number).toBe(declared.id);
      // nothing is chosen yet, and Enter sends nothing
      await main.keyboard.press('Enter');
      await until('the question', () => popup().getByText('请选择接受或拒绝').first().isVisible());
      // The exchange's own object is looked at, so this shows that the Enter did not get through
      // to the firm.
      expect(declared.state).toBe('open');
      const before = contracts().length;
      await popup().getByText(choice, { exact: true }).click();
      const send = popup().getByRole('button', { name: `确认${choice}` });
      // The button is pressed again until the exchange has changed the state. A click that fails,
      // for instance because the button has gone, is ignored, as only the state decides.
      await until(choice, async () => {
        // a second press that comes at once is none
        await send.click({ timeout: 500 }).catch(() => undefined);
        return declared.state === (isTaken ? 'taken' : 'refused');
      });
      expect(contracts().length - before).toBe(isTaken ? 1 : 0);
      // The popup shows a percentage and the contract holds a fraction: 2.3% is compared as 0.023.
      if (isTaken) expect(contracts().at(-1)!['matchprice']).toBeCloseTo(Number.parseFloat(rate!) / 100, 10);
      // The next round works in the list below, so the popup must be out of its way.
      await until('that the popup is gone', async () => (await popup().count()) === 0);
    }
  });

  it('who answers again what may have been answered reads that before an Enter too many agrees to it', async () => {
    await openDeclarations('深圳协议回购');
    await find(waiting('sz').id);
    await rows().dblclick();
    await popup().getByText('拒绝', { exact: true }).click();
    // From here on no answer comes, so the refusal stays in doubt, and answering the same
    // declaration again has to raise a question.
    practice.faults.add({ kind: 'stall' });
    await popup().getByRole('button', { name: '确认拒绝' }).click();
    await popup().getByText('结果未知').first().waitFor({ timeout: 15_000 });
    await main.keyboard.press('Escape');
    await until('that the popup is gone', async () => (await popup().count()) === 0);
    const doubt = popup().getByText('确定再次应答？');
    // Started before the double click and awaited after it. It runs inside the page and looks at
    // each frame, so it presses the button as soon as the question is there, faster than a user
    // could have read it.
    const hurried = main.evaluate(async () => {
      while (!document.querySelector('dialog')?.textContent.includes('确定再次应答？'))
        await new Promise(requestAnimationFrame);
      const buttons = [...document.querySelectorAll<HTMLButtonElement>('dialog button')];
      buttons.find(({ textContent }) => /确定|确认/.test(textContent))!.click();
    });
    await rows().dblclick();
    await hurried;
    await main.waitForTimeout(600);
    // The question still stands and is the only dialog, so the hurried press neither agreed to it
    // nor opened the popup behind it.
    expect([await doubt.count(), await popup().count()]).toEqual([1, 1]);
    await main.keyboard.press('Escape');
    practice.faults.clear();
    // the first one is heard of in the end, above the tabs that are clicked next
    await main.getByText('成功 1 条').waitFor();
    await closeMessages();
  });
});

/**
 * Opens the form that ends a contract early, for the row at this place in the list of contracts
 * not yet due. The tests take different rows, so that what one leaves in doubt does not raise
 * questions in another.
 */
async function stop(at = 0): Promise<void> {
  await main.locator('.order-tabs').getByText('上海协议回购', { exact: true }).click();
  await main.keyboard.press('Escape');
  await lists().getByText('未到期协议').click();
  await rows().nth(at).click();
  await lists().getByRole('button', { name: '提前终止' }).click();
}

it('who hears in the form that the first declaration has arrived is asked there before he sends another', async () => {
  const form = () => main.locator('.repurchase-btnhandler-popup');
  const send = () => form().getByRole('button', { name: '确认' }).click();
  const agree = async () => {
    await main.getByText('确定再次操作？').waitFor();
    // nobody reads it sooner
    await main.waitForTimeout(1000);
    // The form is a dialog as well, so the question is found by its text, and the last match is
    // taken.
    const question = main.locator('dialog', { hasText: '确定再次操作？' }).last();
    await question.getByRole('button', { name: /确定|确认/ }).click();
  };
  await stop(1);
  // contracts of several accounts stand below each other
  const account = await form().locator('dl > div', { hasText: '产品/账户' }).locator('dd').innerText();
  expect(await rows().nth(1).innerText()).toContain(account);
  practice.faults.add({ kind: 'stall' });
  await send();
  await form().getByText('申报结果未知').first().waitFor({ timeout: 15_000 });
  await main.keyboard.press('Escape');
  await stop(1);
  // The first declaration has no known result yet, so the form opens only after this question.
  await agree();
  await form().waitFor();
  practice.faults.clear();
  // its answer comes
  await main.waitForTimeout(3000);
  // By now the first declaration has succeeded, so this press sends nothing and only reports that.
  // The next one is taken as a wish for another declaration and raises a question, which Escape
  // declines.
  await send();
  await form().getByText('上一次相同的提交已成功，未再次提交').first().waitFor();
  await main.waitForTimeout(1000);
  await send();
  await main.getByText('已对该合约提交申报（提前终止）').waitFor();
  await main.keyboard.press('Escape');
  await form().getByText('已取消').first().waitFor();
  await main.keyboard.press('Escape');
});

it('who has closed the form before the firm refuses it hears of that all the same', async () => {
  await stop(2);
  // The refusal is held back for 14 seconds, so that the form first says the result is unknown and
  // can be closed before the firm answers.
  practice.faults.add({ kind: 'late', funcid: PB_LBM.INSTR_ORDER_MULTI, ms: 14_000 });
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.INSTR_ORDER_MULTI, text: '账户已冻结' });
  await main.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await main.getByRole('dialog').getByText('申报结果未知').first().waitFor({ timeout: 15_000 });
  await main.keyboard.press('Escape');
  await main.getByText('提前终止：被拒 1 条（账户已冻结）').waitFor({ timeout: 15_000 });
  await closeMessage();
});

it('who logs in anew while nobody has answered is asked before he ends a contract once more', async () => {
  await stop();
  practice.faults.add({ kind: 'stall' });
  await main.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await main.getByText('正在提交，等待应答…').waitFor();
  // The reload is put off by a timer, so that evaluate returns before the page it runs in goes
  // away.
  await main.evaluate('void setTimeout(() => location.reload())');
  await logIn(login.terminal, 100001);
  await prepare();
  await stop();
  // The page has been loaded anew, and the warning for the same first row still comes, so the
  // doubt outlives the page.
  await main.getByText('已对该合约提交申报（结果未知）').waitFor();
});
