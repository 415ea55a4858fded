/*
 * Turns account rows into the options of a picker, and separately puts tags on options that exist
 * already. `accountChoices` filters, sorts and labels the rows; `withAccountTags` finds the
 * account of an option again by its `value`, which is the `projectid` that the first one put
 * there. Ids may be numbers or texts, so both functions bring them to one form before they
 * compare.
 */
import type { Account } from '../../../core/common/trade/cache';
import { type TradeRow, textOf } from '../../../core/common/trade/row';
import { asset_path_type } from '../../../core/common/vocabulary/codes';
import type { Choice } from './choices';

/** An account with what the picker tells of it. */
export type PickedAccount = Account & TradeRow & { isUnavailable(): boolean };

export type AccountChoice = Choice & TradeRow;

export interface AccountWishes {
  /** Only products that the user may trade: their ids. */
  tradable?: readonly unknown[];
  onFilter?: (account: PickedAccount) => boolean;
  /** Fields to sort by instead of product and account. */
  sortByKey?: readonly string[];
  extraOptionFields?: readonly string[];
}

/** What counters are called. */
export const pathTexts: Partial<Record<string, string>> = {
  [asset_path_type.uf20]: 'UF2.0',
  [asset_path_type.uf20JG]: 'UF2.0机构',
  [asset_path_type.uft]: 'UFT',
  [asset_path_type.ATP]: 'ATP',
  [asset_path_type.hts]: 'HTS',
};

export function accountChoices(accounts: readonly PickedAccount[], wishes: AccountWishes = {}): AccountChoice[] {
  const { tradable, onFilter, sortByKey = [], extraOptionFields = [] } = wishes;
  // Without `tradable` every account passes this check, but an empty list lets none through.
  const allowed = tradable && new Set(tradable.map(Number));
  // `filter` makes a new array, so sorting in place leaves the caller's list alone. Sorting is
  // stable: the second sort decides, and accounts equal in it keep the order of fund and product.
  // The extra fields are spread first so that they can't replace `value` or `label`.
  return accounts
    .filter((account) => (allowed?.has(Number(account['projectid'])) ?? true) && (onFilter?.(account) ?? true))
    .sort(by(['fundid', 'projectid']))
    .sort(by(sortByKey))
    .map((account) => ({
      ...Object.fromEntries(extraOptionFields.map((field) => [field, account[field]])),
      value: account['projectid'] as string | number,
      label: `${textOf(account['exfundacct'])} ${textOf(account['fundname'])}/${textOf(account['projectname'])}`,
    }));
}

/** What kind of account it is, and what keeps it from trading. */
export function withAccountTags<T extends Choice>(options: readonly T[], accounts: readonly PickedAccount[]): T[] {
  // Without accounts the options themselves go, too, not just their tags.
  if (!accounts.length) return [];
  const byId = new Map(accounts.map((account) => [textOf(account['projectid']), account]));
  return options.map((option) => {
    const account = byId.get(String(option.value));
    return { ...option, tags: account ? tagsOf(account) : [] };
  });
}

function tagsOf(account: PickedAccount): NonNullable<Choice['tags']> {
  // A `pathtype` that the table doesn't have gives no tag, rather than an empty one.
  const path = pathTexts[textOf(account['pathtype'])];
  return [
    { type: 'success', text: account.isCreditAsset() ? '信用' : '普通' },
    ...(path ? [{ type: 'info', text: path }] : []),
    ...(Number(account['isFreeze']) === 1 ? [{ type: 'error', text: '冻结' }] : []),
    ...(account.isUnavailable() ? [{ type: 'disabled', text: '未激活' }] : []),
  ];
}

/**
 * The first field that differs decides; later ones only break ties. With no fields everything is
 * equal, which leaves the order as it was.
 */
function by(fields: readonly string[]): (a: TradeRow, b: TradeRow) => number {
  return (a, b) => {
    for (const field of fields) {
      const order = compare(a[field], b[field]);
      if (order) return order;
    }
    return 0;
  };
}

/** Ids arrive as numbers or as texts of them. */
function compare(a: unknown, b: unknown): number {
  const [x, y] = [Number(a), Number(b)];
  // Numbers are compared only if both sides are numeric: '12' against 9 gives 3. Otherwise both
  // are compared as texts. An empty text counts as 0 here.
  if (!Number.isNaN(x) && !Number.isNaN(y)) return x - y;
  return textOf(a) < textOf(b) ? -1 : textOf(a) > textOf(b) ? 1 : 0;
}
