import type { TradeRow } from '../../base/core/common/trade/row';
import type { Security } from './securities';
import type { Project } from './seed-projects';

// What the firm knows of products that are bought over the counter. The last digit of the code says what one is like: 3 is
// being issued, 5 has limits that contradict each other, 7 names a range instead of a benchmark, 9 no size.

const QUARTER = 91 * 86_400_000;

/** The product, its last report, its terms and its limits. */
export function fundProductSets({ code }: Security, project: Project | undefined, now: number): TradeRow[][] {
  const [digit, number] = [Number(code) % 10, Number(code)];
  const isOfBonds = digit % 2 === 0;
  const end = Math.floor(now / QUARTER) * QUARTER;
  const amounts = (who: string) => ({
    ...{ [`${who}_subscribe_single_min`]: '1,000.00', [`${who}_subscribe_first_min`]: '10,000.00' },
    ...{ [`${who}_purchase_single_min`]: '100.00', [`${who}_purchase_first_min`]: '1,000.00' },
    ...{ [`${who}_subscribe_single_max`]: '5,000,000.00', [`${who}_subscribe_day_max`]: '0.00' },
    ...{ [`${who}_purchase_single_max`]: '5,000,000.00', [`${who}_purchase_day_max`]: digit === 5 ? '500.00' : '0.00' },
  });
  return [
    [
      {
        ...{ secuType: 2200, psecuType: isOfBonds ? 3303 : 3302, assetsType: 2, wealthType: 22, fundType: '' },
        ...{ prodStatus: digit === 3 ? '1' : '0', investor_type: project && !project.isProfessional ? '1' : '0' },
      },
    ],
    [digit === 9 ? { endFundAssetNav: '' } : { endFundAssetNav: 52_000_000 + number * 1_000_000, endDate: end }],
    [
      digit === 7
        ? { otcDetail: { minCompref: 0.03, maxCompref: 0.05 } }
        : { perfBen: isOfBonds ? 0.035 : 0.062, issSize: digit === 9 ? '' : 50_000_000 },
    ],
    [{ status: 9999, min_amount: '100.00', ...amounts('person'), ...amounts('organ') }],
  ];
}
