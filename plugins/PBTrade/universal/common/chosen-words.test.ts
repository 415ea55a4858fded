import { instrSource } from '@ob/trade';
import { expect, test } from 'vitest';
import { DescribedBusinesses } from '../../../../practice/common/described-businesses';
import { chosenWords, wordsOf } from './chosen-words';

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

test('votes that are shared out among candidates are told beside the name of one', () => {
  const practice = new DescribedBusinesses();
  practice.describe('00', (form) => {
    const fields = form.children![0]!.children!;
    Object.assign(fields[1]!, { component: 'input:num', option: undefined });
    return form;
  });
  const { config_info } = practice.rows().find(({ bsflag }) => bsflag === '00')!;
  const shared = new Map([['00', { bsflag: '00', markets: [], config_info: String(config_info) }]]);
  const told = (from: typeof forms) => wordsOf(from, { ...vote, instrqty: 5000 }, ['price', 'instrqty']);
  expect([told(shared), told(new Map())]).toEqual(['议案一 5,000', '']);
});
