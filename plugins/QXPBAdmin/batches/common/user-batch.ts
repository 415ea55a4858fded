import { isDay, PB_LBM, shiftDay, type TradeRow, textOf, writeDay } from '@ob/trade';
import type { Dictionaries } from '../../common/dictionaries';
import { fieldOf, orNothing } from '../../forms/common/written-field';
import type { Batch } from './batch';

const several = { ctrltype: '5' } as const;
const unchanged = orNothing('不修改');

/** What the codes of a user's settings are called. */
const dict = {
  ...{ spright: '50078', noticeinfo: '50067', userlevel: '11009', usertype: '900020', status: '14002' },
  ...{ operation_tags: '70032', orgid: '@org', jobid: '@job' },
} as const;

export const userBatch: Batch = {
  ...{ keyId: 'UserBatchManager', subject: '用户', key: 'userid', templateTitle: '用户设置模板' },
  logTag: '[用户批量管理查询]:',
  queryInterface: PB_LBM.USER_BATCH_MANAGER_QUERY_INTERFACE,
  modifyInterface: PB_LBM.USER_BATCH_MODIFY_INTERFACE,
  limit: { field: 'orgid', most: 100, refusal: '机构选择总数不能超过一百个' },
  template: [
    fieldOf('status', '用户状态', { dictitem: dict.status, ...unchanged }),
    fieldOf('userlevel', '用户级别', { dictitem: dict.userlevel, ...unchanged }),
    fieldOf('pwdvaliddays', '密码有效天数', { ctrltype: '2', datalen: 3, ctrlstyle: 'max=730;suffixmsg=天' }),
    fieldOf('jobid', '所属岗位', { dictitem: dict.jobid, ...several }),
    fieldOf('noticeinfo', '通知方式', { dictitem: dict.noticeinfo, ...several }),
    fieldOf('operation_tags', '业务标签', { dictitem: dict.operation_tags, ...several }),
    fieldOf('spright', '业务权限', { dictitem: dict.spright, ...several }),
  ],
};

export const userSearch = [
  fieldOf('orgid', '所属机构', { dictitem: dict.orgid, ...several }),
  fieldOf('username', '用户代码/名称'),
  fieldOf('usertype', '用户类型', { dictitem: dict.usertype, ...several }),
  fieldOf('status', '用户状态', { dictitem: dict.status, ...orNothing('全部') }),
];

export const userColumns = [
  { title: 'userid', label: '用户编号', width: 90 },
  { title: 'usercode', label: '用户代码', width: 110 },
  { title: 'username', label: '用户名称', width: 110 },
  { title: 'orgname', label: '所属机构', width: 150 },
  { title: 'status_dict', label: '用户状态', width: 80 },
  { title: 'usertype_dict', label: '用户类型', width: 130 },
  { title: 'userlevel_dict', label: '用户级别', width: 80 },
  { title: 'jobname', label: '所属岗位', width: 120 },
  { title: 'opendate_dict', label: '开户日期', width: 100 },
  { title: 'canceldate_dict', label: '注销日期', width: 100 },
  { title: 'pwdvaliddays_dict', label: '密码有效期', width: 100 },
  { title: 'noticeinfo_dict', label: '通知方式', width: 130 },
  { title: 'operation_tags_dict', label: '业务标签', width: 130 },
  { title: 'spright_dict', label: '业务权限', width: 260 },
];

const dayIn = (value: unknown, pattern: string): string =>
  isDay(textOf(value)) ? writeDay(textOf(value), pattern) : '';

/** A user with what people read of him. */
export function withUserTexts(user: TradeRow, dicts: Dictionaries): TradeRow {
  const { opendate } = user;
  const nameOf = (field: keyof typeof dict) => dicts.getDictSubItemName(dict[field], user[field]);
  const namesOf = (field: keyof typeof dict) => dicts.getMultiSubItemName(dict[field], user[field]);
  const days = Number(user['pwdvaliddays']);
  const last = days && isDay(textOf(opendate)) ? shiftDay(textOf(opendate), days) : '';
  return {
    ...user,
    kid: textOf(user['userid']),
    ...{ opendate_dict: dayIn(opendate, 'YYYY/MM/DD'), canceldate_dict: dayIn(user['canceldate'], 'YYYY/MM/DD') },
    pwdvaliddays_dict: days ? dayIn(last, 'YYYY-MM-DD') : '永不过期',
    ...{ spright_dict: namesOf('spright'), noticeinfo_dict: namesOf('noticeinfo') },
    ...{ userlevel_dict: nameOf('userlevel'), usertype_dict: namesOf('usertype'), status_dict: nameOf('status') },
    ...{ operation_tags_dict: namesOf('operation_tags'), orgname: namesOf('orgid'), jobname: namesOf('jobid') },
  };
}
