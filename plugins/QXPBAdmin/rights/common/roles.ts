import { type TradeRow, textOf } from '@ob/trade';
import type { SelectOption } from '../../forms/common/definitions';

export interface RoleChange {
  readonly roleid: string;
  readonly action: 'A' | 'D';
}

/** One for each role that is in one list alone. */
export const roleChanges = (current: readonly string[], wanted: readonly string[]): RoleChange[] => [
  ...current.flatMap((roleid): RoleChange[] => (wanted.includes(roleid) ? [] : [{ roleid, action: 'D' }])),
  ...wanted.flatMap((roleid): RoleChange[] => (current.includes(roleid) ? [] : [{ roleid, action: 'A' }])),
];

/** Common roles belong to no organisation. */
export const COMMON_ROLES = '_';

export const isCommonRole = (role: TradeRow | undefined, currentKey: string): boolean =>
  textOf(role?.['roletype']) === '1' || currentKey === COMMON_ROLES;

/** Roles of an organisation that a role can stand below: neither itself nor what stands below it, however deep. */
export function parentOptions(roles: readonly TradeRow[], orgid: string, roleid: string): SelectOption[] {
  const parents = new Map(roles.map((role) => [textOf(role['roleid']), textOf(role['parentroleid'])]));
  const isBelow = (id: string): boolean => {
    const seen = new Set<string>();
    for (let at = id; at && at !== '0' && !seen.has(at); at = parents.get(at) ?? '') {
      if (at === roleid) return true;
      seen.add(at);
    }
    return false;
  };
  return roles.flatMap((role) => {
    const value = textOf(role['roleid']);
    if (textOf(role['orgid']) !== orgid || (roleid && isBelow(value))) return [];
    return [{ value, label: `${value}-${textOf(role['rolename'])}` }];
  });
}
