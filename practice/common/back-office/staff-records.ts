import type { TradeRow } from '../../../base/core/common/trade/row';
import { PB_TradeRight } from '../../../base/core/common/vocabulary/codes';
import { PB_MENU } from '../../../base/core/common/vocabulary/menus';
import { practiceSites } from '../addresses';
import { menusFrom, seedMenusOf } from '../seed-menus';
import { SEED_USERS, type SeedUser } from '../seed-users';

// Who works with the firm, and what everybody may do, as the firm begins.

/** Organisations by their numbers: these alone ("0"), or all but these ("1"). */
export interface Access {
  direct: '0' | '1';
  many: string[];
}

/** What comes beside a login: users and roles have it alike. */
export interface Holder {
  /** Menus, by number. */
  menus: Set<number>;
  /** Codes of business rights. */
  spright: string[];
  access: Access;
}

export const userStates = { normal: '0', frozen: '1', closed: '2' } as const;

export interface Employee extends SeedUser, Holder {
  status: string;
  roles: Set<number>;
  /** Sites of the user's centres at which he may not log in. */
  barredSites: Set<string>;
  /** Projects that he may look at, and not trade. */
  lookedAt: Set<number>;
  /** What he may do with his projects, where that isn't all. */
  tradeRights: ReadonlyMap<number, string>;
  /** Rights on products, accounts and schemes, as they were set; nothing before that. */
  products: Map<string, TradeRow> | undefined;
  /** What is only written down. */
  details: TradeRow;
}

export interface Role extends Holder {
  roleid: number;
  rolename: string;
  /** '' for one that every organisation has. */
  orgid: string;
  parentroleid: string;
  roledesc: string;
  userroletype: string;
  /** "1" is a grade of users. */
  role_category: string;
  /** Has every menu of the back office, also those that are still to come. */
  isOffice?: boolean;
}

export const SYSTEM_MANAGER = 8888;
const roles = { user: 1, office: 2, grades: [31, 32, 33] } as const;

const queries = menusFrom(PB_MENU.DATAQUERY);

export function seedRoles(): Role[] {
  const role = (roleid: number, rolename: string, roledesc: string, more: Partial<Role> = {}): Role => ({
    ...{ roleid, rolename, roledesc, orgid: '', parentroleid: '0', userroletype: '', role_category: '0' },
    ...{ menus: new Set<number>(), spright: [], access: { direct: '0', many: [] } },
    ...more,
  });
  const all = (): Access => ({ direct: '1', many: [] });
  return [
    role(roles.user, '查询人员', '查询类菜单', { menus: new Set(queries) }),
    role(roles.office, '后台管理员', '后台全部菜单', { isOffice: true, access: all() }),
    role(11, '交易员', '单券交易与查询', {
      ...{ orgid: '1001', userroletype: '1' },
      menus: new Set([
        ...[PB_MENU.PBTrade, PB_MENU.SINGLE_INST, PB_MENU.SINGLE_INST_A, PB_MENU.SINGLE_INST_KCB],
        ...queries,
      ]),
    }),
    role(12, '实习交易员', '科创板交易', {
      ...{ orgid: '1001', parentroleid: '11' },
      menus: new Set([PB_MENU.PBTrade, PB_MENU.SINGLE_INST, PB_MENU.SINGLE_INST_KCB]),
    }),
    ...['一级', '二级', '三级'].map((name, at) => role(roles.grades[at]!, name, '用户级别', { role_category: '1' })),
    role(SYSTEM_MANAGER, '系统管理员', '系统全部权限', { isOffice: true, access: all() }),
  ];
}

export function employeeOf(user: SeedUser): Employee {
  const fromRole = new Set(queries);
  const isManager = user.uid === SYSTEM_MANAGER;
  return {
    ...user,
    ...{ status: userStates.normal, spright: [], barredSites: new Set(), lookedAt: new Set(), products: undefined },
    tradeRights: new Map(),
    menus: new Set(seedMenusOf(user).filter((menuid) => !fromRole.has(menuid))),
    roles: new Set([roles.user, ...(isManager ? [SYSTEM_MANAGER] : user.isAdmin ? [roles.office] : [])]),
    access: { direct: '0', many: [user.orgid] },
    details: {
      ...{ phone: `139${String(user.uid).padStart(8, '0').slice(-8)}`, email: '', deptid: `${user.orgid}1` },
      ...{ user_gradeid: String(roles.grades[0]), pwdvaliddays: 90, user_validdate: 20991231, remark: '' },
    },
  };
}

export const seedEmployees = (): Employee[] => SEED_USERS.map(employeeOf);

/** Where users log in. */
export const networkPoints = practiceSites;

const departments = ['投资部', '交易部', '风控部', '运营部'];
export const departmentsOf = (organisations: readonly { orgid: string }[]): TradeRow[] =>
  organisations.flatMap(({ orgid }) =>
    departments.map((deptname, at) => ({ deptid: `${orgid}${at + 1}`, deptname, orgid })),
  );

export const staffDictionaries = {
  50078: {
    ...{ '01': '修改他人指令', '02': '撤销他人指令', '05': '查看他人持仓', '09': '查看全部机构', '12': '导出客户资料' },
    ...{ '18': '修改业务参数', '22': '特殊权限', '26': '越权审批' },
  },
  11014: { 1: '投资类', 2: '审批类', 3: '运营类' },
  11011: { 1: '交易模板', 2: '查询模板', 3: '后台模板' },
  12002: { im: '投资经理', ia: '投资顾问', assessor: '审批员', dealer: '交易员', oa: '后台用户' },
  15000: { 1: '用户权限', 2: '角色权限' },
  50061: {
    ...{ [PB_TradeRight.instr_order]: '指令下达', [PB_TradeRight.instr_exec]: '指令执行' },
    ...{ [PB_TradeRight.agent_order]: '代理下单', [PB_TradeRight.intention_order]: '意向下达' },
  },
  90035: { 1: '权益类', 2: '固定收益类', 3: '商品及衍生品类', 4: '混合类' },
} as const;
