import { beforeEach, expect, it } from 'vitest';
import { logInFirst, main, practice, tidyUp } from './logged-in';
import { until } from './terminal';

// The line is lost before the user's last key: nothing that he was told is unsent reaches the firm when it is back.

const USER = 100001;
logInFirst(USER, {
  projects: 60,
  quotesEvery: 200,
  async prepare() {
    await main.getByLabel('证券代码').waitFor();
    known = [];
  },
});
beforeEach(async () => {
  await tidyUp();
  // what wasn't sent stays in hand
  for (const box of await main.locator('.list-tab:visible .GridRow.checked .check_box').all()) await box.click();
});

/** What the firm had after the step before, and what this one has placed there itself. */
let known: string[] = [];
let own = 0;

/** Waits at the exchange: the market doesn't come to its price. */
function place(stkcode: string): number {
  own++;
  const { securities, prices } = practice.exchange['host'];
  const price = prices.quote(securities.get('1', stkcode)!).lowest;
  const line = {
    projectid: 1001,
    market: '1',
    stkcode,
    bsflag: '0B',
    qty: 100,
    amount: 0,
    more: {},
    pricemode: '2',
    price,
  };
  const [outcome] = practice.exchange.place([line], { uid: USER, name: '周明远' });
  expect(outcome?.errmsg).toBe('');
  return Number(outcome!['instrsno']);
}
const row = (number: number) => main.locator('.list-tab:visible [role=row]', { hasText: String(number) });
const tick = async (number: number) => {
  await row(number).locator('.check_box').click();
};
const dialog = (name: string) => main.getByRole('dialog', { name });

/** Each brings an action up to its last key. */
const steps: Record<string, () => Promise<void>> = {
  async 下单() {
    await main.locator('.accounts-panel .GridRow .check_box').nth(3).click();
    await main.getByLabel('证券代码').focus();
    await main.keyboard.type('600036');
    await until('a price', async () => Number(await main.getByLabel('委托价格').inputValue()) > 0);
    for (const key of ['Enter', 'Enter', '2', '0', '0', 'Enter']) await main.keyboard.press(key);
    await until('the trial', () => dialog('下单确认').getByRole('button', { name: '确定' }).isEnabled());
  },
  async 撤单() {
    await tick(place('600001'));
    await main.keyboard.press('F5');
    await dialog('撤单确认').getByText('已选 1 / 1').waitFor({ state: 'attached' });
  },
  async 追单() {
    await tick(place('600002'));
    await main.keyboard.press('F6');
    await dialog('追单确认').getByText('已选 1 / 1').waitFor({ state: 'attached' });
    await until('the quotes', () => dialog('追单确认').getByRole('button', { name: /^追单/ }).isEnabled());
  },
  async 补单() {
    const number = place('600003');
    practice.exchange.cancelInstr(number, '600003SS');
    await until('the cancelled one', async () => (await row(number).innerText()).includes('已撤销'));
    await tick(number);
    await main.getByRole('button', { name: '补单' }).click();
    await dialog('补单确认').getByText('通过 1').waitFor({ state: 'attached' });
    await until('the trial', () => dialog('补单确认').getByRole('button', { name: /^补单/ }).isEnabled());
  },
  async 担保品划转() {
    await main.getByRole('tab', { name: '担保品' }).click();
    await main.getByRole('button', { name: '担保品划转' }).click();
    // out of the credit account: the other one holds no collateral
    await dialog('担保品划转').getByRole('button', { name: '划入' }).click();
    await dialog('担保品划转')
      .getByLabel(/^划转数量/)
      .first()
      .fill('100');
    await dialog('担保品划转').getByRole('button', { name: '划转' }).focus();
  },
  async 期权拆单() {
    await main.getByText('股票期权', { exact: true }).first().click();
    await main.locator('[aria-label=搜索账户]:visible').fill('8810530001');
    const account = main.locator('.accounts-panel:visible .GridRow');
    await until('the account', async () => (await account.count()) === 1);
    await account.locator('.check_box').click();
    await main.getByText('限价拆单：').click();
    await main.locator('input[name=unit-2]').fill('2');
    const field = (name: string) => main.locator(`.order-form:visible [data-field=${name}] input`);
    await field('stock').fill('10006006');
    await until('a price', async () => Number(await field('price').inputValue()) > 0);
    await field('num').fill('6');
    await field('num').press('Enter');
    await until('the trial', () => dialog('下单确认').getByRole('button', { name: '确定' }).isEnabled());
  },
};
const told = (name: string) => {
  if (name === '下单') return main.locator('.order-form').getByText('请求未发送');
  if (name === '担保品划转') return main.locator('.credit-transfer > p').getByText('请求未发送');
  return main.getByText(new RegExp(`${name}：.*未发送 \\d 条（`));
};

/** Each instruction, its state and how often it was ordered. */
const books = () => {
  const orders = [...practice.exchange.orders.values()].map(({ instrsno }) => instrsno);
  return [...practice.exchange.instrs.values()].map(
    ({ instrsno, instrstkstatus }) =>
      `${instrsno} ${instrstkstatus} ${orders.filter((number) => number === instrsno).length}`,
  );
};
/** What was told unsent doesn't come later, either. */
function expectNoMore(): void {
  expect(books().slice(0, known.length)).toEqual(known);
  expect(books()).toHaveLength(known.length + own);
}

/** What comes late shows in the next step. A second try of that one alone has a new firm, where it would never come. */
const ONE_TRY = { retry: 0 };

it.each(Object.entries(steps))('%s', ONE_TRY, async (name, prepare) => {
  own = 0;
  await prepare();
  expectNoMore();
  const before = books();
  practice.faults.add({ kind: 'drop', ms: 600_000 });
  const light = main.locator('.connection [role=status]');
  await until('the outage', async () => (await light.innerText()).includes('连接中断'));
  await main.keyboard.press('Enter');
  await told(name).waitFor({ timeout: 25_000 });
  practice.faults.clear();
  await until('the line', async () => !(await light.innerText()).includes('连接中断'), 30_000);
  expect(books()).toEqual(before);
  if (name === '补单') {
    await main.getByRole('button', { name }).click();
    await until('the trial', () => dialog('补单确认').getByRole('button', { name: /^补单/ }).isEnabled());
    await main.keyboard.press('Enter');
    await main.getByText('补单：成功 1 条').waitFor();
    expect(books()).toHaveLength(before.length + 1);
  }
  known = books();
});

it('nothing of it goes out once the line has stood for a while', ONE_TRY, async () => {
  own = 0;
  await main.waitForTimeout(2000);
  expectNoMore();
});
