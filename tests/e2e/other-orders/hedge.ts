import { beforeEach, expect, it } from 'vitest';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { logInFirst, main, practice } from '../logged-in';
import { until } from '../terminal';

// Hedges from the form to the books of the exchange: both legs, or none.

const [SHARES, FUTURES] = [1001, 1004];
logInFirst(100001, {
  projects: 60,
  quotesEvery: 200,
  async prepare() {
    await main.getByRole('tab', { name: '期现对冲' }).click();
    await main.getByLabel('现货账户').waitFor();
  },
});

let before = 0;
beforeEach(() => {
  practice.faults.clear();
  before = practice.exchange.instrs.size;
});
const placed = () => [...practice.exchange.instrs.values()].slice(before);
const form = () => main.getByLabel('期现下单');
const field = (name: string) => form().getByLabel(name, { exact: true });
const press = (name: string) => form().getByRole('button', { name }).click();

/** Types until the one that is meant can be taken, and takes it. */
async function choose(name: string, text: string): Promise<void> {
  if ((await field(name).inputValue()) === text) return;
  await field(name).fill(text);
  await main.getByRole('option').first().waitFor();
  await field(name).press('Enter');
  await until(`${name} ${text}`, async () => !(await main.getByRole('option').count()));
}

async function open(basket: string): Promise<void> {
  await form().getByText('多空开仓').click();
  await choose('现货账户', '东岭银行1号/普通一号');
  await choose('期货账户', '东岭银行1号/期货');
  await choose('标的代码', basket);
  await field('现货数量').fill('2');
  await choose('期货合约', 'IF');
  await field('期货手数').fill('2');
  await until('prices', async () => Number((await field('指令价格').inputValue()).replaceAll(',', '')) > 0);
  await until('what the shares cost', async () => /约 [1-9]/.test(await form().innerText()));
}

async function confirm(): Promise<void> {
  const dialog = main.getByRole('dialog', { name: '下单确认' });
  await dialog.getByRole('button', { name: '确定' }).click();
  await dialog.waitFor({ state: 'detached' });
}

it('tries a hedge out, sends both legs as one, and carries them out', async () => {
  await open('蓝筹十只');
  await field('现货联动').fill('50');
  await field('期货联动').fill('1');
  await press('试算');
  const steps = main.getByRole('dialog', { name: '期现单试算' });
  await steps.getByText('当现货成交达到50%时，触发期货下单1手').waitFor();
  expect(await steps.getByRole('row').count()).toBe(3);
  await steps.getByRole('button', { name: '确定' }).click();
  expect(placed()).toEqual([]);

  await press('开仓下单');
  await confirm();
  await until('both legs', () => placed().length === 11);
  const [shares, futures] = [SHARES, FUTURES].map((id) => placed().filter(({ projectid }) => projectid === id));
  expect([shares!.length, futures!.length]).toEqual([10, 1]);
  expect(new Set(placed().map(({ hedgeuuid, schemeid }) => `${hedgeuuid} ${schemeid}`)).size).toBe(1);
  await until('the orders of the shares', () => shares!.every(({ orderqty }) => orderqty === 200));
});

it('says why the firm does not take a hedge, of which nothing is ordered then', async () => {
  await open('大盘二十');
  await form().getByText('同时期现').click();
  await press('开仓下单');
  await confirm();
  await form().getByText('600013：风控禁止').waitFor();
  expect(placed()).toEqual([]);
});

it('a hedge whose answer is lost goes out once, and is known by the records of both legs', async () => {
  await open('蓝筹十只');
  await form().getByText('同时期现').click();
  practice.faults.add({ kind: 'drop', funcid: PB_LBM.HEDGE_INSTR_ORDER });
  await press('开仓下单');
  await confirm();
  await until('the orders of both legs', () => placed().filter(({ orderqty }) => orderqty > 0).length === 11);
  await until('the form to be free', async () => !(await form().innerText()).includes('处理中'));
  expect([placed().length, await form().getByText('不要重复下单').count()]).toEqual([11, 0]);
});

it('closes an open hedge with both halves', async () => {
  await form().getByText('多空平仓').click();
  await choose('期现组合', '10019');
  await form().getByText('同时期现').click();
  await until('the lots', async () => (await field('期货手数').inputValue()) === '2');
  await until('what the shares bring', async () => /约 [1-9]/.test(await form().innerText()));
  await press('平仓下单');
  await confirm();
  await until('both legs', () => placed().length === 3);
  const sold = placed().map(({ bsflag, instrqty, schemeid }) => `${bsflag} ${instrqty} ${schemeid}`);
  expect(sold.sort()).toEqual(['0S 3000 10019', '0S 3000 10019', '1X 2 10019']);
});

it('F5 cancels on the side of the lists in which the user is', async () => {
  await open('蓝筹十只');
  await form().getByText('同时期现').click();
  await field('指令价格').fill('4500');
  await press('开仓下单');
  await confirm();
  const futures = await until('the futures at the exchange', () =>
    placed().find(({ projectid, orderqty }) => projectid === FUTURES && orderqty > 0),
  );
  const side = main.getByRole('region', { name: '期货', exact: true });
  await side
    .locator('.GridRow', { hasText: String(futures['instrsno']) })
    .locator('.check_box')
    .click();
  await main.keyboard.press('F5');
  await main.getByRole('dialog', { name: '撤单确认' }).getByText('IF', { exact: false }).first().waitFor();
  await main.keyboard.press('Enter');
  await until('the cancelled futures', () => futures.instrstkstatus === '3');
});
