/*
 * Follows a combobox from typing to picking: options are filtered, `multipleChoices` puts a group
 * entry in front, and `pickChoice` works out the next selection from what is shown. The width of
 * the list is checked apart from that. The options mix text and number values and hold a disabled
 * one, since these take different branches.
 */
import { expect, it } from 'vitest';
import {
  type Choice,
  filterChoices,
  menuWidth,
  multipleChoices,
  pickChoice,
  searchAll,
  selectedChoices,
} from './choices';

const all: Choice = { value: '-1', label: '全部账户' };
const options: Choice[] = [
  { value: 'a', label: '66012807 云舟一号' },
  { value: 'b', label: '66012811 云舟二号' },
  { value: 3, label: '澄海增强', disabled: true },
  { value: 40, label: 'Alpha' },
];
const values = (choices: readonly Choice[]) => choices.map(({ value }) => value);

it('finds by label, value and initials', () => {
  const initials = (label: string) => (label.includes('澄海') ? 'chzq' : '');
  // '3' finds the value 3 by equality, not every label with that digit. Labels are matched with
  // their case, so 'alpha' misses 'Alpha'; only the initials are compared in lower case.
  const cases: [string, (string | number)[]][] = [
    ['', ['a', 'b', 3, 40]],
    ['云舟', ['a', 'b']],
    ['CHZ', [3]],
    ['3', [3]],
    ['40', [40]],
    ['alpha', []],
    ['Alp', [40]],
  ];
  for (const [text, found] of cases)
    expect([text, values(filterChoices(options, text, { initials }))]).toEqual([text, found]);
  expect(values(multipleChoices(options, '云舟', { all }))).toEqual([searchAll.value, 'a', 'b']);
  expect(values(multipleChoices(options, '', { all }))).toEqual(['-1', 'a', 'b', 3, 40]);
  expect(multipleChoices([], '', { all })).toEqual([]);
});

it('picks one, all, or all that was found, and never what is disabled', () => {
  const pick = (picked: Choice, selection: Choice[], text = '') =>
    values(pickChoice(picked, { options, shown: multipleChoices(options, text, { all }), selection, all }));
  const [a, b, closed] = options as [Choice, Choice, Choice];
  expect(pick(a, [b])).toEqual(['b', 'a']);
  expect(pick(a, [a, b])).toEqual(['b']);
  expect(pick(all, [a])).toEqual(['a', 'b', 40]);
  expect(pick(all, [a, b, options[3]!])).toEqual([]);
  // The selection is first put in the order of the options, which gives 'a', 40; the missing 'b'
  // is then added at the end.
  expect(pick(searchAll, [options[3]!, a], '云舟')).toEqual(['a', 40, 'b']);
  expect(pick(searchAll, [a, b, options[3]!], '云舟')).toEqual([40]);
  expect(pick(closed, [a])).toEqual(['a']);
  // "All" stands for each option, the disabled 3 included, so taking 'a' away leaves the other
  // three.
  expect(pick(a, [all])).toEqual(['b', 3, 40]);
  expect(values(selectedChoices(options, [{ value: 'gone', label: '' }, b]))).toEqual(['b']);
});

it('who ticks the only one he knows has not ticked all, where that means others too', () => {
  const [a] = options as [Choice];
  // With `isOwn` this entry no longer stands for the options: picking 'a' while it is selected
  // adds 'a' instead of taking it away.
  const everybody = { ...all, isOwn: true };
  const pick = (picked: Choice, selection: Choice[]) =>
    values(pickChoice(picked, { options: [a], shown: [everybody, a], selection, all: everybody }));
  expect(pick(a, [everybody])).toEqual(['a']);
  expect(pick(a, [a])).toEqual([]);
  expect(pick(everybody, [a])).toEqual([]);
});

it('the list is as wide as its widest option really is', () => {
  const measure = (text: string) => text.length * 6.1;
  // By the estimate of 12 a character the second option is wider, 110 against 52, so it alone is
  // measured: 8 + 24.4 + 10 + 12.2 + 8 + 12 = 74.6, rounded up to 75.
  expect(
    menuWidth(
      [
        { value: 1, label: 'ab' },
        { value: 2, label: 'abcd', tags: ['信用'] },
      ],
      measure,
    ),
  ).toBe(75);
  expect(menuWidth([], measure)).toBeUndefined();
});
