/*
 * Stalls the practice firm so that a sent order stays unanswered, lets the session end by logout,
 * by another login or by a reload, and checks what the page then says about the order. Orders in
 * doubt gather behind a card, where the user can declare that they never arrived. The tests share
 * one login and one exchange and build on each other, so a fault has to be cleared before later
 * orders can be answered, and what one test leaves in doubt is still there for the next.
 */
import { expect, it } from 'vitest';
import { logInFirst, main, placed, practice } from './logged-in';
import { logIn, press, until } from './terminal';
import { submit, tick } from './type-orders';

// An order has left, and its user leaves before anybody has answered.

const login = logInFirst(100001, {
  projects: 24,
  quotesEvery: 200,
  // The code field stands for a page that is ready to take orders.
  async prepare() {
    await main.getByLabel('证券代码').waitFor();
  },
});

const question = () => main.getByRole('dialog', { name: '下单确认' });
const card = () => main.locator('[data-card=unknown-orders]');
/**
 * Settles one order. The card disappears when none is left in doubt, so with two of them the last
 * wait would not end.
 */
async function callOff(): Promise<void> {
  await card().getByLabel('查看提醒').click();
  await main.getByRole('dialog', { name: '待核实指令' }).getByRole('button', { name: '确认未到达' }).click();
  await card().waitFor({ state: 'detached' });
}
/**
 * Logs out through the page and in again at the same terminal, whose program keeps running.
 */
async function logInAnew(): Promise<void> {
  await main.getByLabel('退出登录').click();
  await main.getByText('确定要退出当前用户').waitFor();
  await main.keyboard.press('Enter');
  await logIn(login.terminal, 100001);
}
/**
 * The quantity is a target for the holding, not an amount to buy: what is already on its way
 * counts towards it. Returns right after the click, as the form may answer with a question or with
 * a refusal.
 */
async function wantInAll(quantity: string): Promise<void> {
  // the answer to an earlier order takes the ticks away
  await until('the form to be free', async () => !(await submit().innerText()).includes('处理中'));
  await tick('8810010001');
  await main.locator('.order-form').getByText('调仓', { exact: true }).click();
  await main.getByLabel('证券代码').fill('600036');
  // The quote arrives after the code is entered; until then the price isn't above 0 and the form
  // lacks a part of the order.
  await until('a price', async () => Number(await main.getByLabel('委托价格').inputValue()) > 0);
  await main.locator('[data-field=num] input').fill(quantity);
  await submit().click();
}

it('a target isn’t ordered again after a new login, until its user says that the first order never arrived', async () => {
  practice.faults.add({ kind: 'stall' });
  await wantInAll('30000');
  await until('the trial', () => question().getByRole('button', { name: '确定' }).isEnabled());
  await main.keyboard.press('Enter');
  await main.getByText('正在等待应答').waitFor();
  await logInAnew();
  // Lifted after the new login, so that the first session has ended without an answer. The empty
  // placed() further down shows that its order didn't get through.
  practice.faults.clear();

  await card().waitFor();
  await wantInAll('30000');
  // The order in doubt is counted as if it were on its way: 30000 wanted and 30000 under way leave
  // nothing to order.
  await main.getByText('在途指令成交后即达到目标数量').waitFor();
  // Taken while the order is still listed as lost. The late arrival below has to carry this very
  // id.
  const msgid = await main.evaluate<string>(
    `import('@ob/renderer').then(({ host }) => host.pluginStore.getImpl('PBTrade:PBCacheStore').untold.lost[0].id)`,
  );
  await callOff();
  // a second later the form has reckoned anew
  await until('the same order', async () => {
    // Clicked again at each try, since the form may still reckon with the order that was just
    // called off.
    await submit().click();
    return question().getByText('30,000').first().isVisible();
  });
  await press(main, 'Escape');
  expect(placed()).toEqual([]);

  // the first one had waited somewhere all the same
  await logInAnew();
  await main.getByLabel('证券代码').waitFor();
  const line = { projectid: 1001, market: '1', stkcode: '600036', bsflag: '0B', qty: 30_000, amount: 0, price: 0 };
  // The id is nested as JSON text in the instruction. By it the page recognises the order that its
  // user had called off; the same code and quantity alone would be just another instruction.
  const more = { ori_param_value_instr_stk: JSON.stringify({ Base: { msgid } }) };
  practice.exchange.place([{ ...line, pricemode: '1', more }], { uid: 100001, name: '周明远' });
  await main.getByText('已确认未到达的指令现已到达').first().waitFor();
});

it('who has called off an order hears when it arrives all the same, also where no record had said what one would show', async () => {
  practice.faults.add({ kind: 'stall' });
  // A second account beside the one that wantInAll ticks.
  await tick('8810020001');
  await wantInAll('90000');
  await until('the trial', () => question().getByRole('button', { name: '确定' }).isEnabled());
  await main.keyboard.press('Enter');
  await main.getByText('正在等待应答').waitFor();
  // as after records that are complete, and show nothing of it
  await main.evaluate(`import('@ob/renderer').then(({ host }) => {
    const { untold } = host.pluginStore.getImpl('PBTrade:PBCacheStore');
    for (const { id } of untold.unanswered(performance.now())) untold.lose(id);
  })`);
  // the same question comes with every order, and says how it ends
  await wantInAll('200000');
  await question().getByText('在“待核实指令”中确认后不再询问').waitFor();
  await press(main, 'Escape');
  await card().getByLabel('查看提醒').click();
  const rows = main.getByRole('dialog', { name: '待核实指令' }).getByRole('row');
  // The row is found anew by its position at each use, so this shows whether another has moved up
  // into its place.
  const callOffAt = (at: number) => rows.nth(at).getByRole('button', { name: '确认未到达' });
  await callOffAt(0).click();
  // nothing has come below the pointer
  await until('the first to be settled', () => callOffAt(0).isDisabled());
  // The settled row stays, disabled, and the other is still second. A second click at the same
  // spot can't settle the wrong one.
  expect([await rows.count(), await callOffAt(1).isEnabled()]).toEqual([2, true]);
  await callOffAt(1).click();
  await card().waitFor({ state: 'detached' });
  // Lifted after both are called off. The orders that were held up now arrive, which brings the
  // notice.
  practice.faults.clear();
  await main.getByText('已确认未到达的指令现已到达').first().waitFor();
});

it('an order that was just sent when another login ended the session is in doubt after the next one', async () => {
  practice.faults.add({ kind: 'stall' });
  await wantInAll('120000');
  await until('the trial', () => question().getByRole('button', { name: '确定' }).isEnabled());
  await main.keyboard.press('Enter');
  await main.getByText('正在等待应答').waitFor();
  // The page is told that its session has expired and leaves by a reload, without the logout of
  // logInAnew. The timer lets this call return before the page goes.
  await main.evaluate(`import('@ob/renderer').then(({ MsgManager, host }) => {
    MsgManager.emit(MsgManager.event.basePbtrade, { type: 'trade.session.expired' });
    setTimeout(() => host.wayOut.leave({ closeSystem: false, isAgreed: true }, () => location.reload()));
  })`);
  await logIn(login.terminal, 100001);
  practice.faults.clear();
  await card().waitFor();
});

it('who comes back after a reload in the middle of a split order is told that the rest of it never left', async () => {
  await main.getByRole('tab', { name: '股票期权' }).click();
  // The options page has a search field and an account panel of its own beside the hidden ones of
  // the first page, hence :visible.
  await main.locator('[aria-label=搜索账户]:visible').fill('8810050001');
  const account = main.locator('.accounts-panel:visible .GridRow');
  await until('the account', async () => (await account.count()) === 1);
  await account.locator('.check_box').click();
  await main.getByText('限价拆单：').click();
  // Six in units of 2 make three parts. The long interval leaves two of them unsent when the page
  // is reloaded.
  await main.locator('input[name=unit-2]').fill('2');
  await main.locator('input[name=interval-2]').fill('9000');
  const field = (name: string) => main.locator(`.order-form:visible [data-field=${name}] input`);
  await field('stock').fill('10006006');
  await until('a price', async () => Number(await field('price').inputValue()) > 0);
  await field('num').fill('6');
  await field('num').press('Enter');
  await until('the trial', () => question().getByRole('button', { name: '确定' }).isEnabled());
  await main.keyboard.press('Enter');
  // The note about the remaining parts has to be stored before the reload, as the next page knows
  // of them from there.
  await until('what the next page finds', () =>
    main.evaluate(`import('@ob/renderer').then(({ host }) => host.privateStorage.getItem('Trade::LeftWork')?.work)`),
  );
  // Put off by a timer, because a reload within the call would take away the page that has to
  // answer it.
  await main.evaluate('void setTimeout(() => location.reload())');
  await logIn(login.terminal, 100001);
  await main.getByText('期权拆单在窗口关闭或重新加载时尚未发送完毕').first().waitFor();
  // One part of 2 out of 6 has arrived, and neither the reload nor the new login has sent another.
  // Orders of earlier tests are filtered out.
  expect(placed().filter(({ stkcode }) => stkcode === '10006006')).toMatchObject([{ instrqty: 2 }]);
});
