import { expect, it } from 'vitest';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { logInFirst, main, placed, practice } from '../logged-in';
import { until } from '../terminal';
import { confirm } from '../type-orders';

// Quotes of the fixed-income platforms are answered while they change. The firm's books say which one it was.

const [ACCOUNT, LOGIN] = [1001, '8810010001'];

logInFirst(100001, {
  projects: 60,
  quotesEvery: 200,
  async prepare() {
    await main.getByText('固收指令', { exact: true }).first().click();
    await until('the page', () => main.locator('.order-tabs').isVisible());
  },
});

const quotes = () => main.locator('section[aria-label="平台行情"]:visible');
const rows = () => quotes().locator('.list-tab:not([hidden]) .GridRow');
const question = (name: string) => main.getByRole('dialog', { name });
const platform = (name: string) => main.locator('.order-tabs').getByText(name, { exact: true }).click();

/** What the question says beside a caption. */
const told = (name: string, caption: string) =>
  question(name).locator('dl > div', { hasText: caption }).locator('dd').innerText();

it('of 2,000 quotes that change meanwhile the clicked one is answered, with the figures of its question', async () => {
  await platform('上海固收平台');
  await until('the quotes', async () => (await rows().count()) > 5);
  await openSale();
  await answerBuying();
  const [bond, price, number] = await Promise.all(
    ['代码/名称', '价格', '订单编号'].map((caption) => told('点击成交确认', caption)),
  );
  const shown = await rows().first().innerText();
  await until('other quotes', async () => (await rows().first().innerText()) !== shown);
  await confirm('点击成交确认', '确认');
  expect(placed().at(-1)).toMatchObject({
    ...{ projectid: ACCOUNT, bsflag: 'FB', instrqty: 10, instrprice: Number(price) },
    ...{ stkcode: bond!.slice(0, 6), contractno: number },
  });
  await until('the trade', () => placed().at(-1)!['matchqty'] === 10);
});

async function answerBuying(): Promise<void> {
  await main.keyboard.type(LOGIN);
  await until('the account', () => main.getByRole('option', { name: LOGIN }).isVisible());
  await main.keyboard.press('Enter');
  await question('点击成交确认').getByText('买入', { exact: true }).click();
}

it('an answer can’t be left while it is on its way, and a refusal that comes after all patience is told', async () => {
  await platform('上海固收平台');
  await openSale();
  await answerBuying();
  const button = question('点击成交确认').getByRole('button', { name: '确认' });
  await until('the trial', () => button.isEnabled());
  const before = placed().length;
  practice.faults.add({ kind: 'late', funcid: PB_LBM.INSTR_ORDER_MULTI, ms: 12_000 });
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.INSTR_ORDER_MULTI, text: '账户已冻结' });
  await main.keyboard.press('Enter');
  await main.keyboard.press('Escape');
  await question('点击成交确认').getByRole('button', { name: '取消' }).click();
  expect(await question('点击成交确认').innerText()).toContain('正在下达，等待应答…');
  await main.getByText('点击成交确认：结果未知 1 条', { exact: false }).waitFor({ timeout: 15_000 });
  await main.getByText('点击成交确认：被拒 1 条（账户已冻结）').waitFor({ timeout: 10_000 });
  expect(placed().length).toBe(before);
});

/** Opens the newest quote of a bond that others both buy and sell, and that the firm has on no black list. */
async function openSale(): Promise<void> {
  const offers = () => practice.exchange.agreedTrades.offers.all('click');
  /** What the list has kept from when it was last seen is gone. */
  const isStill = (text: string) =>
    offers().some(([one, other]) => other && text.startsWith(one!.security.code) && text.includes(timeText(one!.time)));
  await until('the question of a sale', async () => {
    const found = (await rows().allInnerTexts()).find((text) => !/^\d{4}13/.test(text) && isStill(text));
    if (!found) return false;
    const row = rows().filter({ hasText: found.slice(0, 6) });
    // others come before it all the time
    await row.dblclick({ timeout: 2000 }).catch(() => undefined);
    const answer = question('点击成交确认');
    if (await answer.getByText('买入', { exact: true }).isVisible()) return true;
    // the sale has gone meanwhile, and it asks about the purchase alone
    if (await answer.getByText('卖出', { exact: true }).isVisible()) await main.keyboard.press('Escape');
    return false;
  });
}
const timeText = (time: number) =>
  String(time)
    .padStart(6, '0')
    .replace(/(..)(..)(..)/, '$1:$2:$3');

it('in Shenzhen a declaration is found by its number and bond, and confirmed', async () => {
  await platform('深圳固收平台');
  // its form is the longest: nothing of it is cut on a low screen
  const overhang = () => main.locator('.order-form:visible').evaluate((form) => form.scrollHeight - form.clientHeight);
  await main.setViewportSize({ width: 1366, height: 768 });
  await expect.poll(overhang).toBe(0);
  const field = (name: string) => quotes().locator(`[data-field=${name}] input`);
  await field('projectid').fill(LOGIN);
  await until('the account', () => main.getByRole('option', { name: LOGIN }).isVisible());
  await main.keyboard.press('Enter');
  await field('cbpconfer_id').fill('8801');
  await field('stock').fill('148002');
  await main.keyboard.press('Enter');
  await quotes().getByRole('button', { name: '查询' }).click();
  await until('the declaration', async () => (await rows().count()) === 1);
  await rows().dblclick();
  await confirm('协商成交确认', '确认');
  expect(placed().at(-1)).toMatchObject({ projectid: ACCOUNT, bsflag: 'BP', stkcode: '148002', instrqty: 1000 });
  await until('that it is gone', async () => (await rows().count()) === 0);
});

it('a trade there is taken back once the other side wants that too', async () => {
  const traded = placed().at(-1)!;
  await until('the trade', () => traded.matchqty === 1000);
  const row = main.locator('.bond-lists .GridRow:visible', { hasText: String(traded.stkcode) });
  await row.locator('.check_box').click();
  // who has to wait for what is checked first is told why
  practice.faults.add({ kind: 'late', funcid: PB_LBM.QUERY_FIXEDINCOME_PRICE_UNIT, ms: 3000 });
  await main.getByRole('button', { name: '交易解除' }).click();
  await main.getByText('交易解除：正在查询证券交易信息').waitFor();
  expect(await question('交易解除确认').count()).toBe(0);
  await until('the question', () => question('交易解除确认').getByRole('button', { name: '确定' }).isEnabled());
  // its number is what is typed first; an Enter just when a late question comes isn't meant for it
  await main.keyboard.type('8899', { delay: 100 });
  await main.keyboard.press('Enter');
  await until('the declaration', () => placed().at(-1) !== traded);
  const { stkcode, instrprice } = traded;
  expect(placed().at(-1)).toMatchObject({ bsflag: 'CE', instrqty: 1000, stkcode, instrprice, cbpconfer_id: '8899' });
  await until('that both agree', () => placed().at(-1)!.matchqty === 1000);
  // who wants it once more reads that first, and no Enter is quick enough to agree to it
  for (const box of await row.locator('.check_box').all()) await box.click();
  const before = placed().length;
  await main.getByRole('button', { name: '交易解除' }).click();
  await question('交易解除确认').waitFor();
  await main.keyboard.press('Enter');
  await question('交易解除确认').getByText('1笔成交已申报解除，可能重复，请先核对').waitFor();
  await main.keyboard.press('Escape');
  expect(placed().length).toBe(before);
});
