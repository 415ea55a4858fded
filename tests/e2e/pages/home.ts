import { beforeEach, expect, it, vi } from 'vitest';
import { formatMoneyDefault } from '../../../base/core/common/format';
import { sumOf } from '../../../base/overview/common/asset-classes';
import { changeText, trendOf } from '../../../base/overview/common/trend';
import { logInFirst, main, practice } from '../logged-in';
import { until } from '../terminal';

logInFirst(100001, { projects: 60 });

const section = (name: string) =>
  main.locator('.home-page > * > section, .home-page > section').filter({ hasText: name });

beforeEach(async () => {
  await until('the home page', async () => {
    await main.evaluate("import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.HOMEPAGE))");
    return main.locator('.home-page').isVisible();
  });
});

it('shows what the products are worth, of what they consist and how they went, as the firm’s books have it', async () => {
  // prices move: what the firm told at that moment counts
  const told = vi.spyOn(practice.overview, 'products');
  const trends = vi.spyOn(practice.overview, 'trend');
  const products = section('我的产品');
  // right after the login the product that is looked at is asked for once more, and is newer than the others
  const all = await until('the same figures', async () => {
    told.mockClear();
    await products.getByRole('button', { name: '刷新' }).click();
    const rows = await until('the answer', () => told.mock.results.find(({ value }) => value.length === 5)?.value);
    const sum = products.getByText(formatMoneyDefault(sumOf(rows, 'total_value')), { exact: true });
    return sum.waitFor({ timeout: 1000 }).then(
      () => rows,
      () => undefined,
    );
  });
  for (const { fundname, total_value } of all) {
    await products.getByRole('row').filter({ hasText: fundname }).getByText(formatMoneyDefault(total_value)).waitFor();
  }

  // another one, of which the firm is asked anew
  told.mockClear();
  await products.getByRole('row').filter({ hasText: all[3].fundname }).click();
  const kinds = section('资产分布');
  const [one] = await until('its figures', () => told.mock.results.at(-1)?.value);
  for (const field of ['cash_asset', 'stk_asset', 'bond_asset', 'total_value']) {
    await kinds.getByText(formatMoneyDefault(one[field]), { exact: true }).first().waitFor();
  }

  trends.mockClear();
  const trend = section('资产走势');
  await trend.getByText('近三月').click();
  const rows = await until('its days', () => trends.mock.results[0]?.value);
  const source = { id: '', name: '', colour: '', rows, dayField: 'currdate', valueField: 'total_value' };
  await trend
    .getByRole('button', { pressed: true })
    .getByText(changeText(trendOf([source]).lines[0]!.last))
    .first()
    .waitFor();
  expect(rows.length).toBeGreaterThan(40);
});

it('leads to the functions that the user likes, and says why one can’t be opened', async () => {
  await section('我的收藏').getByRole('button', { name: '全部功能' }).click();
  const card = (name: string) => section('全部功能').getByRole('article').filter({ hasText: name }).last();
  await card('股票期权').getByRole('button', { name: '收藏', exact: true }).click();
  await card('股票期权').getByRole('button', { name: '取消收藏' }).waitFor();
  await card('回单自动发送').getByRole('button', { name: '操作手册' }).click();
  await main.getByText('链接不存在，请联系技术人员。').waitFor();
  await main.keyboard.press('Enter');
  await card('股票期权').getByRole('button', { name: '股票期权' }).click();
  await main.locator('[data-plugin=PBTrade]:visible').getByRole('tab', { name: '股票期权', selected: true }).waitFor();
});
