/*
 * Holds the plain name `detailsOf` to baskets; imported rows have theirs as `importDetailsOf`.
 */
import { detailsOf } from '@ob/trade';
import { expect, it } from 'vitest';

it('who asks for the instructions of a basket gets them, not the details of an imported row', () => {
  const members = [{ kid: 'a' }, { kid: 'b' }];
  expect(detailsOf({ instrDetail: members })).toEqual(members);
});
