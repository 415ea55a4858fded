/*
 * Checks which profit figures the fund list shows, and which pass its premium filter, under
 * different validity flags. The open() helper feeds one record to a real EtfProfits and builds the
 * list on it, so lookup, validity and formatting are tested together.
 */
import { expect, it } from 'vitest';
import type { EtfInfo } from '../../common/etf-store';
import { type FundListHost, fundFilters, fundList } from './fund-list';
import { EtfProfits } from './profits';

const fund = { ofstkid: '510050SS', etfcode0: '510050', ofname: '上证50ETF' } as EtfInfo;

function open(validflag: string) {
  const profits = new EtfProfits();
  profits.update({
    ...{ stkid: fund.ofstkid, sno: '9', validflag },
    ...{ premium_profit: 12.5, discount_profit: -30, diopv: 2.9304 },
  });
  const row = { ofstkid: fund.ofstkid };
  const { values, orders } = fundList({ profits } as unknown as FundListHost);
  const shown = ['premium_profit', 'discount_profit', 'diopv'].map((field) => values[field]!(row));
  return { profits, row, shown, orders };
}

it.each([
  ['0', '-', '-', '-'],
  ['1', '-', '-', '2.9304'],
  ['2', '12.50', '-', '2.9304'],
  ['4', '-', '-30.00', '-'],
  ['5', '-', '-30.00', '2.9304'],
  ['7', '12.50', '-30.00', '2.9304'],
])('of a profit with the flag %s it shows only what is valid', (flag, ...shown) => {
  expect(open(flag).shown).toEqual(shown);
});

it('what isn’t valid lies in no range', () => {
  const passes = (flag: string, range: [string, string]) => {
    const { profits, row } = open(flag);
    return fundFilters(profits).premium.test({ premium_profit: range })?.(row);
  };
  // The premium is 12.5: under 13, so true, and not above it, so false. Flag 4 makes it invalid,
  // and even the range up to 13 refuses it. With both ends empty there is no test at all.
  expect([passes('2', ['', '13']), passes('2', ['13', '']), passes('4', ['', '13']), passes('4', ['', ''])]).toEqual([
    ...[true, false, false, undefined],
  ]);
});
