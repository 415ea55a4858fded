import { expect, it } from 'vitest';
import { logInFirst, main, practice } from './logged-in';
import { until } from './terminal';

// An approver answers what a manager has placed for a product that wants his consent.

const [MANAGER, APPROVER, APPROVED] = [100001, 100010, 1021];
logInFirst(APPROVER, {
  async prepare() {
    await main.getByRole('tab', { name: '指令管理' }).first().click();
  },
});

function place(stkcode: string, over: object = {}) {
  const line = {
    projectid: APPROVED,
    market: '1',
    stkcode,
    bsflag: '0B',
    qty: 300,
    amount: 0,
    more: {},
    pricemode: '1',
  };
  const [outcome] = practice.exchange.place([{ ...line, price: 0, ...over }], { uid: MANAGER, name: '周明远' });
  expect(outcome?.errmsg).toBe('');
  return [...practice.exchange.instrs.values()].find(({ instrsno }) => instrsno === outcome!['instrsno'])!;
}
const row = (code: string) => main.locator('.instr-manage [role=row]', { hasText: code });

const tab = (name: string) => main.getByRole('tab', { name });
const isWith = ({ awaitlist }: Record<string, unknown>, user: number) =>
  JSON.stringify(awaitlist).includes(String(user));

it('passes all that is ticked, in lists that nobody has opened too, and names them before', async () => {
  const shares = ['600020', '600021', '600022'].map((code) => place(code));
  const block = place('600023', { bsflag: '1I' });
  await row('600022').waitFor();
  await main.getByRole('button', { name: /通过.*\(4\)/ }).waitFor();
  await row('600021').locator('.check_box').click();
  await main.keyboard.press('F10');
  const question = main.getByRole('dialog', { name: '指令审批' });
  await question.getByText('3 条：股票 2 条、大宗交易 1 条').waitFor();
  await main.screenshot({ path: '/tmp/h/run/approve.png' });
  await main.keyboard.press('Enter');
  await main.getByText('通过：成功 3 条').waitFor();
  expect([...shares, block].map((instr) => isWith(instr, 100009))).toEqual([true, false, true, true]);
  await until('the rest', async () => (await main.locator('.instr-manage [role=row]').count()) === 1);
  await tab('已通过').click();
  await row('600020').waitFor();
});
