import { instrSource } from '@ob/trade';
import { expect, test } from 'vitest';
import { DescribedBusinesses } from '../../../../practice/common/described-businesses';
import { chosenWords } from './chosen-words';

const forms = new Map(
  new DescribedBusinesses()
    .rows()
    .map(({ bsflag, config_info }) => [
      String(bsflag),
      { bsflag: String(bsflag), markets: [], config_info: String(config_info) },
    ]),
);
const vote = { instrsource: instrSource.universal, bsflag: '00', instrprice: 1, instrqty: 2 };

test('who approves a vote reads what is voted on, and how', () => {
  const told = (instr: object) => [
    chosenWords(forms, { ...instr }, 'price'),
    chosenWords(forms, { ...instr }, 'instrqty'),
  ];
  expect(told(vote)).toEqual(['议案一', '反对']);
  expect(told({ ...vote, bsflag: '0B', instrsource: 'A' })).toEqual(['', '']);
  expect(told({ ...vote, bsflag: '0Z', instrqty: 200 })).toEqual(['', '']);
});
