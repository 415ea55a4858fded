import { splitList, type TradeRow, textOf } from '@ob/trade';

/** What an administrator does with users, and what the dialogs are called. */
export const operations = {
  add: '新增用户信息',
  modify: '修改用户信息',
  status: '设置用户状态',
  pwd: '重置用户密码',
  netaddr: '用户登录网点设置',
  right: '用户执行菜单权限设置',
  orgidacl: '用户机构访问权限设置',
  specialRight: '用户业务操作权限设置',
  assignRoles: '设置用户角色',
  copyPermissions: '复制权限',
  operateRight: '产品操作权限设置',
} as const;
export type UserOperation = keyof typeof operations;

const SYSTEM_MANAGER = '8888';

/** Why it can't be done with this user, or ''. */
export function operationFault(operation: UserOperation, user: TradeRow | undefined): string {
  if (operation === 'add') return '';
  if (!user) return '请先选中一条数据!';
  const isKept = operation === 'status' || operation === 'pwd';
  return isKept && textOf(user['userid']) === SYSTEM_MANAGER ? `不能对8888账户【${operations[operation]}】` : '';
}

/** Organisations that a user may see, by what the firm says of them: these, or all but these. */
export function visibleOrganisations({ orgid_many, orgid_direct }: TradeRow, all: readonly string[]): string[] {
  const many = splitList(orgid_many);
  return textOf(orgid_direct) === '1' ? all.filter((orgid) => !many.includes(orgid)) : many;
}

export const withStatus = (rows: readonly TradeRow[], states: readonly string[]): TradeRow[] =>
  rows.filter(({ status }) => !states.length || states.includes(textOf(status)));
