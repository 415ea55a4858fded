/*
 * Checks which tags remain and which comes to the front after each kind of closing, and that an
 * ETF already open gets no second tag.
 */
import { expect, it } from 'vitest';
import { EtfTagStore } from './tag-store';

function open(...codes: string[]) {
  let count = 0;
  const tags = new EtfTagStore(() => String(++count));
  for (const code of codes) tags.addNewTag({ stkcode: code, name: code, market: '1', ofcode: code });
  return { tags, codes: () => tags.tagList.map(({ value }) => value).join(''), active: () => tags.activeTag?.value };
}

// Kind, position, front tag before, codes left, front tag after. Closing e at 4 while it is in
// front leaves abcd, and the last of them, d, moves up; closing a at 0 behind c leaves c in front.
it.each([
  ['current', 2, 'c', 'abde', 'd'],
  ['current', 4, 'e', 'abcd', 'd'],
  ['current', 0, 'a', 'bcde', 'b'],
  ['current', 0, 'c', 'bcde', 'c'],
  ['notCurrent', 1, 'c', 'b', 'b'],
  ['left', 3, 'a', 'de', 'd'],
  ['right', 1, 'e', 'ab', 'b'],
] as const)('closing %s at %i leaves the right ones, and one in front', (kind, index, front, left, active) => {
  const { tags, ...now } = open('a', 'b', 'c', 'd', 'e');
  tags.updateTag(tags.tagList.find(({ value }) => value === front)!);
  expect(tags.closeTag(kind, tags.tagList[index]!, index)).toBe(true);
  expect([now.codes(), now.active()]).toEqual([left, active]);
});

it('one ETF has one tag, and the last one that is closed says so', () => {
  const { tags, codes } = open('a', 'b', 'a');
  expect([codes(), tags.activeTag?.value]).toEqual(['ab', 'a']);
  tags.addNewTag();
  expect(tags.activeTag).toMatchObject({ label: '新套利', value: '' });
  expect(tags.closeTag('all', tags.tagList[0]!, 0)).toBe(false);
});
