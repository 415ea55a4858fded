/*
 * Searches users by several filters and applies a set of settings to one user per call. Checking
 * is split in two: settingsFault judges names and values without regard to the user, while
 * changeUser judges only whether this user may be changed by this person. Since changeUser does
 * not look at the values, settingsFault has to come first.
 */
import { splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import type { BatchResult } from './account-batches';
import { accountDictionaries } from './account-desk';
import type { Staff } from './staff';
import { type Employee, SYSTEM_MANAGER, staffDictionaries, userStates } from './staff-records';

// Users as administrators find them, and settings that many of them get at once.

export const jobs = [
  { jobid: '1', jobname: '投资经理岗' },
  { jobid: '2', jobname: '交易岗' },
  { jobid: '3', jobname: '风控岗' },
  { jobid: '4', jobname: '运营岗' },
];

export const userDictionaries = {
  11009: [5, '用户级别', { 1: '一级', 2: '二级', 3: '三级' }],
  14002: [5, '用户状态', { 0: '正常', 1: '冻结', 2: '注销' }],
  50067: [5, '通知方式', { 1: '短信', 2: '邮件', 3: '站内消息' }],
  900020: [5, '用户类型', staffDictionaries[12002]],
} as const;

/**
 * Defaults of a found row. What staff.rowOf gives is spread after them and replaces them.
 */
const usual = {
  userlevel: '1',
  noticeinfo: '1,3',
  operation_tags: '1',
  jobid: '1',
  opendate: '20240110',
  canceldate: 0,
};

export function findUsers(users: readonly Employee[], staff: Staff, asked: TradeRow): TradeRow[] {
  const [organisations, types] = [splitList(asked['orgid']), splitList(asked['usertype'])];
  const [name, status] = [textOf(asked['username']).trim(), textOf(asked['status'])];
  // A filter left empty lets everyone through, and one user type in common is enough. The space
  // between code and name stops matches across the two: code "12" with name "3A" is not found by
  // "23".
  return users
    .map((user): TradeRow => ({ ...usual, ...staff.rowOf(user) }))
    .filter(
      (row) =>
        (!organisations.length || organisations.includes(textOf(row['orgid']))) &&
        (!types.length || splitList(row['usertype']).some((one) => types.includes(one))) &&
        (!status || row['status'] === status) &&
        `${textOf(row['usercode'])} ${textOf(row['username'])}`.includes(name),
    );
}

/**
 * Also the list of what may be set at all, since settingsFault refuses a name without an entry
 * here.
 */
const known: Readonly<Record<string, (value: string) => boolean>> = {
  status: (value) => Object.values<string>(userStates).includes(value),
  pwdvaliddays: (value) => /^\d+$/.test(value) && Number(value) <= 730,
  spright: (value) => splitList(value).every((one) => one in staffDictionaries[50078]),
  jobid: (value) => splitList(value).every((one) => jobs.some(({ jobid }) => jobid === one)),
  userlevel: (value) => value in userDictionaries[11009][2],
  noticeinfo: (value) => splitList(value).every((one) => one in userDictionaries[50067][2]),
  operation_tags: (value) => splitList(value).every((one) => one in accountDictionaries[70032]),
};

/** Why these settings can't be made, whoever gets them, or ''. */
export function settingsFault(settings: TradeRow): string {
  const all = Object.entries(settings);
  const wrong = all.find(([name, value]) => !known[name]?.(textOf(value)));
  return wrong ? `${wrong[0]}不正确：${textOf(wrong[1])}` : all.length ? '' : 'settings不能为空';
}

export function changeUser(user: Employee | undefined, settings: TradeRow, by: Employee): BatchResult {
  const refuse = (errorMsg: string) => ({ errorCode: '-1', errorMsg });
  // These two have fields of their own on the user; the rest is merged into details, where names
  // not given keep their values.
  const { status, spright, ...details } = settings;
  if (!user) return refuse('用户不存在');
  if (status !== undefined && user.uid === SYSTEM_MANAGER) return refuse('不能设置8888账户的状态');
  if (user.uid === by.uid && (status !== undefined || spright !== undefined))
    return refuse('不能修改自己的状态和业务权限');
  // Writing begins only after the last refusal, so a refused user is left unchanged.
  if (status !== undefined) user.status = textOf(status);
  if (spright !== undefined) user.spright = splitList(spright);
  user.details = { ...user.details, ...details };
  return { errorCode: '0', errorMsg: '' };
}
