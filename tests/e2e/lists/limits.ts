import { beforeEach, expect, it } from 'vitest';
import { logInFirst, main, practice } from '../logged-in';
import { until } from '../terminal';

// Securities at a limit: nobody sells there, or nobody buys. An order that follows the empty side has the last price, and
// not the other end of the day.

const ACCOUNT = 1056;
logInFirst(100001, {
  projects: 60,
  async prepare() {
    await main.locator('.order-form:visible').waitFor();
    const accounts = main.locator('.accounts-panel:visible');
    await accounts.getByLabel('搜索账户').fill(`88${ACCOUNT}0001`);
    const row = accounts.locator('.GridRow');
    await until('the account', async () => (await row.count()) === 1);
    await row.locator('.check_box').click();
  },
});
beforeEach(() => practice.faults.clear());

const form = () => main.locator('.order-form:visible');
async function choose(label: string, option: string): Promise<void> {
  await form().getByLabel(label, { exact: true }).click();
  await main.getByRole('option', { name: option, exact: true }).click();
}
/** What the account has most of. */
function held(): string {
  const own = [...practice.exchange.accounts.get(ACCOUNT)!.holdings.values()];
  const shares = own.filter(({ stkcode, schemeid }) => /^60.*[1-46-9]$/.test(stkcode) && !schemeid);
  return shares.sort((one, other) => other.stkholdqty - one.stkholdqty)[0]!.stkcode;
}

it.each([
  ['买入', 'rise', '600002'],
  ['调仓', 'rise', '600004'],
  ['卖出', 'fall', ''],
] as const)('%s', async (side, kind, given) => {
  const code = given || held();
  practice.faults.add({ kind, code });
  await form().getByText(side, { exact: true }).click();
  await form().getByLabel('证券代码').fill(code);
  const { securities, prices } = practice.exchange['host'];
  const { last } = prices.quote(securities.get('1', code)!);
  const price = () => form().getByLabel('委托价格').inputValue();
  await until('the last price', async () => Number(await price()) === last);
  await choose('价格类型', '跟盘价');
  await choose('盘口', '对方一档');
  await form().getByLabel('委托数量').fill('100');
  const before = practice.exchange.orders.size;
  await form().locator('button[type=submit]').click();
  const yes = main.getByRole('dialog', { name: '下单确认' }).getByRole('button', { name: '确定' });
  await until('the trial', () => yes.isEnabled());
  await main.keyboard.press('Enter');
  await until('the order', () => practice.exchange.orders.size > before);
  expect([...practice.exchange.orders.values()].at(-1)).toMatchObject({ stkcode: code, orderprice: last, matchqty: 0 });
  await yes.waitFor({ state: 'detached' });
});
