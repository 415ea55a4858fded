/*
 * Checks the address of the analysis page, the visitor's fields added to it, and the condition for
 * showing its entry. The page's address travels encoded inside the proxy's, so expected values are
 * built by encoding the inner address once more.
 */
import { expect, test, vi } from 'vitest';
import { needShowAnalysisEntry, postInvestmentUrl, withVisitor } from './post-investment';

vi.mock('./process-log', () => ({ processLog: { info: () => {} } }));

const params: Record<number, string> = {
  911516: 'https://report.example/fund?id={custid}',
  911508: 'c1',
  911501: 'https://web.example/',
};
const visitor = { name: '李 伟', orgId: 7, orgName: 'A&B', grade: 1 };
const visit = '&name=%E6%9D%8E%20%E4%BC%9F&role=e&orgid=7&orgname=A%26B&grade=1';

test('the page is reached through the login proxy, and learns who comes', () => {
  const url = postInvestmentUrl('9 9', (id) => params[id])!;
  const target = 'https://report.example/fund?id=9%209';
  const proxy = 'https://web.example/LoginProxy?target_client_id=c1&code=code&target=';
  expect(url).toBe(proxy + encodeURIComponent(target));
  expect(withVisitor(url, visitor)).toBe(proxy + encodeURIComponent(target + visit));
  // The `?` before the `#` doesn't count: the fields go to the end of the fragment, which has no
  // query yet, so they start with `?` instead of `&`.
  const single = 'https://report.example/?x=1#/fund';
  expect(withVisitor(proxy + encodeURIComponent(single), visitor)).toBe(
    proxy + encodeURIComponent(`${single}?${visit.slice(1)}`),
  );
  expect(postInvestmentUrl(9, () => undefined)).toBeUndefined();
});

// Tags are compared whole, so "18,28" doesn't match although both contain an 8.
test.each([
  ['1,8', true],
  ['18,28', false],
  [undefined, false],
])('an organisation with the tags %s is analysed: %s', (org_operation_tags, shown) => {
  expect(needShowAnalysisEntry({ org_operation_tags }, () => true)).toBe(shown);
  expect(needShowAnalysisEntry({ org_operation_tags }, () => false)).toBe(false);
});
