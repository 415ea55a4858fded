/*
 * Takes over-the-counter fund purchases from the manager's instruction through the dealer's
 * signing dialog to the order, and checks at the practice firm what was ordered. An instruction is
 * placed straight at the firm, ticked and executed in the window, and the dialog is then led from
 * page to page. The records that place returns are read again later, since the firm writes
 * signatures and orders into them.
 */
import { beforeEach, expect, it } from 'vitest';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { logInFirst, main, practice } from './logged-in';
import { until } from './terminal';

// A dealer passes what a manager buys of funds over the counter: nothing of it goes on before all is signed.

const [MANAGER, DEALER, DEALT] = [100001, 100009, 1009];
logInFirst(DEALER, {
  projects: 60,
  async prepare() {
    await main.getByRole('tab', { name: '指令管理' }).first().click();
  },
});
// A fault that a failed test has left unused would otherwise strike in the next one.
beforeEach(() => practice.faults.clear());

function place(stkcode: string) {
  const line = {
    projectid: DEALT,
    market: 'W',
    stkcode,
    bsflag: '03',
    qty: 0,
    amount: 50_000,
    pricemode: '1',
    price: 0,
  };
  // The instruction is given in the manager's name, while the window belongs to the dealer. An
  // empty errmsg means that it was accepted.
  const [outcome] = practice.exchange.place([{ ...line, more: {} }], { uid: MANAGER, name: '周明远' });
  expect(outcome?.errmsg).toBe('');
  return practice.exchange.findInstr(Number(outcome!['instrsno']), 'W', stkcode)!;
}
const row = (code: string) => main.locator('.instr-manage [role=row]', { has: main.getByText(code, { exact: true }) });
const flow = () => main.getByRole('dialog', { name: /通过确认/ });
const next = () => flow().getByRole('button', { name: /^下一步/ });
/** Two presses within a second are one. */
const goOnTo = (text: string) =>
  until(text, async () => {
    // The text is looked for before each press, so the dialog stops on the page that is wanted. A
    // press that was swallowed is made again on the next round.
    if (await flow().getByText(text).count()) return true;
    if (await next().isEnabled()) await next().click();
    return false;
  });

async function execute(...codes: string[]): Promise<void> {
  for (const code of codes) await row(code).locator('.check_box').click();
  await main.keyboard.press('F10');
  // Enter confirms this dialog and must wait until it is there.
  await main.getByRole('dialog', { name: '指令执行' }).waitFor();
  await main.keyboard.press('Enter');
  await flow().waitFor();
}

it('signs, opens the account and orders; what the company refuses stays behind', async () => {
  const [bought, refused] = ['000021', '000035'].map(place);
  await execute('000021', '000035');
  await flow().getByTitle('电子签名约定书').waitFor();
  await goOnTo('确认是本人自主开户');
  await flow().getByText('确认是本人自主开户').click();
  // Set only now, so that it meets one of the two account openings and the other goes through.
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.CMBL_AGREEMENTSIGNREQUEST, text: '证件已过期' });
  await goOnTo('1 家基金公司开户失败');
  await goOnTo('共有 1 基金协议需要签署');
  await flow()
    .getByText(/^已阅读/)
    .click();
  // The button stays disabled for a reading time. goOnTo would not do here: the last press closes
  // the dialog, and no text follows.
  await until('the time to read', () => next().isEnabled());
  await next().click();
  await flow().waitFor({ state: 'detached' });
  await until('the order', () => bought!.orderqty + refused!.orderqty > 0);
  // Which of the two was refused is not fixed, so the one with an order is taken as signed. The
  // other must have neither signature nor order.
  const [gone, kept] = bought!.orderqty ? [bought!, refused!] : [refused!, bought!];
  expect([gone.investfund_sign_status, kept.investfund_sign_status, kept.order_counts]).toEqual([1, 0, 0]);
  await main.getByText('未签署所需协议').waitFor();
});

it('orders nothing when its user leaves the signing', async () => {
  const instr = place('000047');
  await execute('000047');
  await flow().getByRole('button', { name: '取消' }).click();
  await main.getByText('未签署所需协议').first().waitFor();
  // Leaving must undo nothing because nothing was done: no order and no signature at the firm.
  expect([instr.order_counts, instr.investfund_sign_status]).toEqual([0, 0]);
});
