/*
 * Walks `repoRateWarning` through values at and just above its limits, and through a bond whose
 * price is zero.
 */
import { expect, test } from 'vitest';
import { repoRateWarning } from './repo-rate-warning';

/**
 * At a price of 100 this is 1200 / (10 × 100) = 1.2, exactly the limit; 1210 gives 1.21 and is
 * told.
 */
const terms = { matchamt: 1200, instrqty: 10 };

test.each([
  ['1', 5, terms, undefined, ''],
  ['1', 5.01, terms, undefined, '偏离原因'],
  ['0', 8, terms, 100, ''],
  ['0', 8.01, terms, 100, '中证估值 = 100.0000'],
  ['0', 8, { ...terms, matchamt: 1210 }, 100, '中证估值 = 100.0000'],
  ['0', 2, terms, 0, '（仅供参考）\n质押债券中证估值为空'],
])('market %s at %d %% with %o and a bond worth %s', (market, rate, own, dirtyprice, told) => {
  const warning = repoRateWarning(
    { market, bsflag: '0b', ...own },
    rate,
    dirtyprice === undefined ? undefined : { dirtyprice },
  );
  expect(told ? warning.includes(told) : warning === '').toBe(true);
});
