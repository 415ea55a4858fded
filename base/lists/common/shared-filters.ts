/*
 * Builds the filters for accounts and securities that lists have in common. `stockFilter` fills in
 * the usual caption, placeholder and columns for `securityFilter`, and what an entry passes in
 * `more` overrides them, such as the set of securities to search. `sharedFilters` joins these with
 * the account filters, for which it takes the accounts as a function.
 */
import { stkType_const } from '../../core/common/vocabulary/codes/markets';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { accountFilters, type FilterAccount } from './account-filters';
import { type FieldFilter, type SecuritySet, type SecuritySpec, securityFilter } from './list-filter';

const overTheCounter: SecuritySet = { stockSetType: 'otc', stockType: [stkType_const.jj, stkType_const.cwlc] };

/** By a security that is searched for. Its choice is kept under `field`. */
export const stockFilter = (field: string, more: Partial<SecuritySpec> = {}): FieldFilter =>
  securityFilter({
    ...{ field, name: '证券', placeholder: '代码/名称/拼音', isShown: true, code: F.FN_STKCODE, market: F.FN_MARKET },
    ...more,
  });

/**
 * Each has a `field` of its own, so a choice made in one isn't taken for that of another.
 */
export const securityFilters = {
  stock: stockFilter('stock'),
  otcStock: stockFilter('otcStock', { from: overTheCounter }),
  futures: stockFilter('ftstock', { name: '合约', placeholder: '期货查找', from: { stockSetType: 'ft' } }),
  stockOptionStock: stockFilter('stockOptionStock', { from: { stockSetType: 'all' } }),
  stockAll: stockFilter('stockAll', { from: { stockSetType: 'all' } }),
};

/** What the lists of every plugin can be filtered by. */
export const sharedFilters = (accounts: () => readonly FilterAccount[]) => ({
  ...accountFilters(accounts),
  ...securityFilters,
});
export type SharedFilterKey = keyof ReturnType<typeof sharedFilters>;
