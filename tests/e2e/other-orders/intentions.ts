import { beforeEach, expect, it } from 'vitest';
import { logInFirst, main, practice } from '../logged-in';
import { doubleClick, press, until } from '../terminal';

// What a manager wants done, from his word to the books of the exchange and back.

const ACCOUNT = 1001;
const today = () => Number(new Date().toLocaleDateString('sv').replaceAll('-', ''));
const wish = { projectid: ACCOUNT, market: '1', stkcode: '600001', bsflag: '0B', qty: 3000 };
const advise = (name: string) => practice.exchange.advise({ ...wish, name, deadline: today() });
const inbox = () => main.getByLabel('交易意向INBOX');
const rowOf = (name: string) => inbox().getByRole('row').filter({ hasText: name });
const panel = () => main.getByLabel('意向执行');

logInFirst(100001, {
  projects: 60,
  quotesEvery: 200,
  async prepare() {
    await main.getByRole('tab', { name: '交易意向' }).click();
    await inbox().getByRole('row').nth(1).waitFor();
  },
});
beforeEach(() => practice.faults.clear());

async function take(name: string): Promise<void> {
  await doubleClick(rowOf(name));
  await panel().getByText(name).waitFor();
  await until('a price', async () => Number(await panel().getByLabel('委托价格').inputValue()) > 0);
}

it('the hands begin in the inbox, and take an intention out of it without a mouse', async () => {
  // they come there with the rows
  await until('the inbox to have the focus', () => inbox().evaluate((box) => box.contains(document.activeElement)));
  await press(main, 'ArrowDown', 'Enter');
  const price = panel().getByLabel('委托价格');
  await until('the price to have the focus', () => price.evaluate((box) => box === document.activeElement));
});

it('an intention becomes an instruction, and what is left of it falls', async () => {
  const advicesno = advise('分批建仓');
  await take('分批建仓');
  expect(await panel().getByLabel('委托数量').inputValue()).toBe('3,000');
  await panel().getByLabel('委托数量').fill('1000');
  await panel().getByRole('button', { name: '证券买入' }).click();
  await main.getByRole('dialog', { name: '下单确认' }).getByRole('button', { name: '确定' }).click();
  await rowOf('分批建仓').getByText('1,000/3,000').waitFor();
  const placed = [...practice.exchange.instrs.values()];
  expect(placed).toMatchObject([{ advicesno, projectid: ACCOUNT, stkcode: '600001', instrqty: 1000 }]);

  // the lists follow the intention in the form
  const records = main.locator('.list-tab:visible', { has: main.getByText('下达时间') });
  await records.getByText(String(placed[0]!.instrsno)).waitFor();
  advise('另一意向');
  await take('另一意向');
  await records.getByText('没有找到匹配的结果').waitFor();
});

it('one that its manager takes back leaves the inbox, and is not ordered any more', async () => {
  const advicesno = advise('将撤销');
  await take('将撤销');
  practice.exchange.changeAdvice(advicesno, { status: '3' });
  await rowOf('将撤销').waitFor({ state: 'detached' });
  const before = practice.exchange.instrs.size;
  await panel().getByRole('button', { name: '证券买入' }).click();
  await panel().getByText('交易意向已撤销，未下达指令').waitFor();
  expect(practice.exchange.instrs.size).toBe(before);
});
