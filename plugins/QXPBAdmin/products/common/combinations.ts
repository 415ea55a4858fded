import { type TradeRow, textOf } from '@ob/trade';
import { trimmed } from './relations';

// Which combinations an account's holdings are sorted into, and which of them orders go to unless they say otherwise.

export type DefaultFlag = 'defaultflag' | 'arbidefaultflag';

export interface AssetCombination extends TradeRow {
  readonly combid: unknown;
  readonly defaultflag: string;
  readonly arbidefaultflag: string;
  /** "1" when the account has it. */
  readonly hasMatch: string;
}

/** Of the account's organisation: first those that it has. */
export function combinationRows(
  answer: readonly TradeRow[],
  known: readonly TradeRow[],
  { orgid, projectid }: TradeRow,
): AssetCombination[] {
  const own = known.filter((one) => textOf(one['projectid']) === textOf(projectid) && Number(one['combid']) > 0);
  return answer
    .map(trimmed)
    .filter((row) => textOf(row['orgid']) === textOf(orgid))
    .map((row) => {
      const relation = own.find(({ combid }) => textOf(combid) === textOf(row['combid']));
      const flag = (name: DefaultFlag) => (textOf(relation?.[name]) === '1' ? '1' : '0');
      return {
        ...{ ...row, combid: row['combid'], kid: textOf(row['combid']), hasMatch: relation ? '1' : '0' },
        ...{ defaultflag: flag('defaultflag'), arbidefaultflag: flag('arbidefaultflag') },
      };
    })
    .toSorted(
      (one, other) => Number(other.hasMatch) - Number(one.hasMatch) || Number(one.combid) - Number(other.combid),
    );
}

/** One at most has a flag. Who has it is there for the account. */
export const reBuildTableData = (
  rows: readonly AssetCombination[],
  combid: unknown,
  flag: DefaultFlag,
): AssetCombination[] =>
  rows.map((row) => {
    if (textOf(row.combid) !== textOf(combid)) return row[flag] === '0' ? row : { ...row, [flag]: '0' };
    const isOn = row[flag] !== '1';
    return { ...row, [flag]: isOn ? '1' : '0', ...(isOn && { hasMatch: '1' }) };
  });

/** Comes to the account, or leaves it: then nothing goes there by itself. */
export const relate = (rows: readonly AssetCombination[], combid: unknown): AssetCombination[] =>
  rows.map((row) => {
    if (textOf(row.combid) !== textOf(combid)) return row;
    return row.hasMatch === '1'
      ? { ...row, hasMatch: '0', defaultflag: '0', arbidefaultflag: '0' }
      : { ...row, hasMatch: '1' };
  });

const fields = ['hasMatch', 'defaultflag', 'arbidefaultflag'] as const;

export function isEqualRowItem(
  one: readonly AssetCombination[],
  other: readonly AssetCombination[],
  combid: unknown,
): boolean {
  const find = (rows: readonly AssetCombination[]) => rows.find((row) => textOf(row.combid) === textOf(combid));
  return fields.every((field) => find(one)?.[field] === find(other)?.[field]);
}

export interface RelationChange extends TradeRow {
  readonly action: 'A' | 'U' | 'D';
  readonly combid: string;
  readonly defaultflag: string;
  readonly arbidefaultflag: string;
}

/** What has to be sent, in an order that never leaves the account without a default on the way. */
export function relationChanges(
  before: readonly AssetCombination[],
  after: readonly AssetCombination[],
  { fundid, projectid }: TradeRow,
): RelationChange[] {
  const changed = after.filter(({ combid }) => !isEqualRowItem(before, after, combid));
  const had = (combid: unknown) => before.find((row) => row.combid === combid)?.hasMatch === '1';
  const changes = changed.map(({ combid, hasMatch, defaultflag, arbidefaultflag }): RelationChange => {
    const action = hasMatch !== '1' ? 'D' : had(combid) ? 'U' : 'A';
    return { action, fundid, projectid, combid: textOf(combid), defaultflag, arbidefaultflag };
  });
  const turn = ({ action, defaultflag }: RelationChange) => (defaultflag === '1' ? 0 : action === 'D' ? 2 : 1);
  return changes.toSorted((one, other) => turn(one) - turn(other));
}

/** Why they can't be saved, or ''. */
export function changesFault(before: readonly AssetCombination[], changes: readonly RelationChange[]): string {
  if (!changes.length) return '请设置新的关系再保存!';
  const current = before.find(({ hasMatch, defaultflag }) => hasMatch === '1' && defaultflag === '1');
  const clears = changes.some(({ combid, defaultflag }) => combid === textOf(current?.combid) && defaultflag !== '1');
  const hasNew = changes.some(({ defaultflag }) => defaultflag === '1');
  return clears && !hasNew ? '不能删除默认组合!' : '';
}
