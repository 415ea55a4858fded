/*
 * Builds the field definitions for searching and editing users and the columns of their list.
 * Nothing here reads data: grades come in as options, and a changed organisation or password kind
 * goes out through the callbacks in EditOptions, so the caller of userFields decides what follows.
 * The dictionary of user types is shared by search, form and list, so one code has one label in
 * all of them. gradesOf makes the grade options from role rows, and gradeName finds the label of a
 * code among them.
 */
import type { TradeRow } from '@ob/trade';
import type { LbminField, LbmoutField, SelectOption } from '../../forms/common/definitions';
import { placed, styledField } from '../../forms/common/own-fields';

// What is asked for, shown and filled in of users, in the words in which the firm describes forms.

export const USER_STATES: readonly SelectOption[] = [
  { value: '0', label: '正常' },
  { value: '1', label: '冻结' },
  { value: '2', label: '注销' },
];
/**
 * The inline dictionary of the status column, pairs of value|label parted by semicolons:
 * 0|正常;1|冻结;2|注销. It is derived from USER_STATES, so a state added there also gets its label in
 * the list.
 */
const states = USER_STATES.map(({ value, label }) => `${value}|${label}`).join(';');

/** "0" random, "1" the firm's default password, "2" typed. */
export const passwordKinds = { random: '0', standard: '1', typed: '2' } as const;

const dicts = { usertype: '12002', department: '@dept|deptid|deptname' } as const;

const named = { fe_onlyShowName: true };
type Grades = readonly SelectOption[];

export const searchFields = (grades: Grades): LbminField[] =>
  [
    styledField({ paramname: 'orgid', caption: '所属机构', ctrltype: '5', dictitem: '@org', placeholder: '全部' }),
    styledField({ paramname: 'userid', caption: '用户', control: 'user' }),
    styledField(
      { paramname: 'usertype', caption: '用户类型', ctrltype: '5', dictitem: dicts.usertype, placeholder: '全部' },
      named,
    ),
    styledField({
      ...{ paramname: 'user_gradeid', caption: '用户级别', ctrltype: '5', placeholder: '全部' },
      // The options are the array given to this call. Grades that are loaded later need a new call
      // of searchFields.
      getSelectOptions: () => grades,
    }),
    styledField({ paramname: 'begindate', caption: '有效日期', ctrltype: 'b', paramtype: 'D' }),
    styledField({ paramname: 'enddate', caption: '至', ctrltype: 'b', paramtype: 'D' }),
  ].map(placed(4));

const required = { allownull: '0' };

export interface EditOptions {
  /**
   * Decides whether the password kind can be chosen, and whether the two password fields are
   * required or may stay empty.
   */
  readonly isAdding: boolean;
  /** Nobody else changes the password of the system's manager. */
  readonly hasPassword: boolean;
  readonly grades: Grades;
  onOrganisation(orgid: string): void;
  onPasswordKind(kind: string): void;
}

/** Of one user. Another organisation has other departments. */
export function userFields({
  isAdding,
  hasPassword,
  grades,
  onOrganisation,
  onPasswordKind,
}: EditOptions): LbminField[] {
  // Spread into both password fields. For a new user they are required; for a known one they only
  // carry the hint that empty means unchanged.
  const isNew = isAdding ? required : { placeholder: '留空则不修改' };
  return [
    styledField({ paramname: 'userid', caption: '用户编号', ctrlstyle: 'enabled=false' }),
    styledField({ paramname: 'usercode', caption: '用户代码', datalen: 20, ...required }),
    styledField({ paramname: 'username', caption: '用户名称', datalen: 40, ...required }),
    styledField({ paramname: 'phone', caption: '手机号码', datalen: 20, ...required }),
    styledField(
      { paramname: 'usertype', caption: '用户类型', ctrltype: '5', dictitem: dicts.usertype, ...required },
      named,
    ),
    styledField({
      ...{ paramname: 'user_gradeid', caption: '用户级别', ctrltype: '3' },
      getSelectOptions: () => grades,
    }),
    styledField(
      {
        ...{
          paramname: 'userpwdtype',
          caption: '密码方式',
          ctrltype: '4',
          dictitem: '0|随机生成;1|默认密码;2|手工输入',
        },
        // The values in dictitem have to stay those of passwordKinds, because the receiver
        // compares against them: choosing 手工输入 hands over "2", which is passwordKinds.typed.
        onChange: (kind) => onPasswordKind(String(kind)),
      },
      { ...named, enabled: isAdding },
    ),
    styledField(
      { paramname: 'pwdvaliddays', caption: '密码有效天数', ctrltype: '2', paramtype: 'I', ...required },
      { suffixmsg: '天', fe_allow_zero: true, minus: true },
    ),
    styledField({ paramname: 'userpwd', caption: '用户密码', ctrltype: '1', ...isNew }, { enabled: hasPassword }),
    styledField({ paramname: 'confirmpwd', caption: '确认密码', ctrltype: '1', ...isNew }, { enabled: hasPassword }),
    styledField({ paramname: 'user_validdate', caption: '有效日期', ctrltype: 'b', paramtype: 'D', ...required }),
    styledField({ paramname: 'email', caption: '电子邮箱', datalen: 60 }),
    styledField({
      ...{ paramname: 'orgid', caption: '所属机构', ctrltype: '3', dictitem: '@org', ...required },
      valuelist: '<D>deptid&>:0|FilterText=orgid={*orgid}#?|FilterText=',
      onChange: (orgid) => onOrganisation(String(orgid)),
    }),
    styledField(
      { paramname: 'deptid', caption: '所属部门', ctrltype: '3', dictitem: dicts.department, ...required },
      named,
    ),
    styledField({ paramname: 'remark', caption: '备注', ctrltype: 'm', datalen: 200 }),
  ].map(placed(2));
}

/**
 * Each fieldname is the key of a list row. user_gradeid has no dictitem because its labels are
 * only known once the grades are loaded; the page puts them in with gradeName.
 */
export const userColumns: readonly LbmoutField[] = [
  { fieldname: 'userid', displayname: '用户编号', displaywidth: 12 },
  { fieldname: 'usercode', displayname: '用户代码', displaywidth: 14 },
  { fieldname: 'username', displayname: '用户名称', displaywidth: 12 },
  { fieldname: 'orgid', displayname: '所属机构', displaywidth: 17, dictitem: '@org' },
  { fieldname: 'deptid', displayname: '所属部门', displaywidth: 12, dictitem: dicts.department },
  { fieldname: 'usertype', displayname: '用户类型', displaywidth: 14, dictitem: dicts.usertype },
  { fieldname: 'user_gradeid', displayname: '用户级别', displaywidth: 11 },
  { fieldname: 'status', displayname: '状态', displaywidth: 9, dictitem: states },
  { fieldname: 'pwdvaliddays', displayname: '密码有效天数', displaywidth: 14, datatype: 'I' },
  { fieldname: 'user_validdate', displayname: '有效日期', displaywidth: 13, displayformat: 'Y-M-D' },
  { fieldname: 'remark', displayname: '备注', displaywidth: 20 },
];

/** "空" for none, and the number itself for one that there isn't any more. */
export const gradeName = (grades: Grades, value: unknown): string => {
  // Null and undefined become an empty string here, so they are treated like 0. Numbers are
  // compared as text: 1 finds the option with value "1", while 7 without such an option comes back
  // as "7".
  const grade = String(value ?? '');
  if (!grade || grade === '0') return '空';
  return grades.find((one) => one.value === grade)?.label ?? grade;
};

/**
 * Keeps the roles of category 1, whether that comes as number or text; the empty array for other
 * rows vanishes in flatMap. A row with role_category 1, roleid 5 and rolename A becomes value "5"
 * with label A.
 */
export const gradesOf = (rows: readonly TradeRow[]): SelectOption[] =>
  rows.flatMap(({ role_category, rolename, roleid }) =>
    String(role_category) === '1' ? { value: String(roleid), label: String(rolename) } : [],
  );
