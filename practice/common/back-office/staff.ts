import type { LoginMenu } from '../../../base/backend/common/login-answer';
import { splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { officeMenus, tradingMenus } from '../seed-menus';
import { type Project, projectIds, seedSchemes } from '../seed-projects';
import {
  type Access,
  type Employee,
  employeeOf,
  type Holder,
  networkPoints,
  type Role,
  SYSTEM_MANAGER,
  seedEmployees,
  seedRoles,
  userStates,
} from './staff-records';

// The books of users, roles and rights. Logins, menus and every call are answered from them, and the back office changes them.
// What changes them answers why it isn't done, or ''.

export interface StaffOrganisation {
  readonly orgid: string;
  readonly orgname: string;
}

export interface StaffHost {
  organisations(): readonly StaffOrganisation[];
  readonly projects: readonly Project[];
  /** Pages of the back office that the firm has described. */
  described(): readonly { menuid: number; title: string }[];
  /** Where web pages lie. */
  readonly origin: string;
  /** Somebody has other accounts now, or may do other things with them. */
  accountsChanged(user: Employee, accounts: readonly number[]): void;
}

/** Which product, account (or 0) and scheme (or 0) a right is about. */
const keyOf = ({ fundid, projectid, combid }: TradeRow) => [fundid, projectid, combid].map(Number).join('-');
export class Staff {
  /**
   * The users themselves, not copies: setters change these objects in place, so whoever holds one
   * sees the change.
   */
  readonly users = seedEmployees();
  readonly roles = seedRoles();
  readonly templates: TradeRow[] = [
    { menumodelid: 1, orgid: '1001', menumodelname: '单券交易', modeltype: '1' },
    { menumodelid: 2, orgid: '1001', menumodelname: '日常查询', modeltype: '2' },
  ];

  /**
   * A count of -1 matches no list, so the first call of office() fills the set.
   */
  private known = { of: -1, menus: new Set<number>() };

  constructor(private readonly host: StaffHost) {
    const most = host.projects.length;
    for (const user of this.users) {
      this.follow(user);
      // Projects may be given as a count instead of a list; it is cut down to the number of
      // projects that the host has.
      if (typeof user.projects === 'number') user.projects = Math.min(user.projects, most);
    }
  }

  /** Whether somebody works in the back office is what his menus say, at any time. */
  private follow(user: Employee): Employee {
    // The getter takes the place of a plain value on the same object. It has no setter, so
    // assigning isAdmin would throw; what setUser assigns to a known user must not contain it.
    return Object.defineProperty(user, 'isAdmin', { get: () => this.worksInOffice(user) });
  }

  user(userid: unknown): Employee | undefined {
    return this.users.find(({ uid }) => uid === Number(userid));
  }

  role(roleid: unknown): Role | undefined {
    return this.roles.find((role) => role.roleid === Number(roleid));
  }

  rolesOf({ roles }: Employee): Role[] {
    // Comes in the order of the book of roles. A number without a role behind it gives nothing.
    return this.roles.filter(({ roleid }) => roles.has(roleid));
  }

  /** Every menu there is. Only who works in the back office hears of its menus. */
  menusOf(user: Employee): LoginMenu[] {
    const office = officeMenus(this.host.described());
    const all = tradingMenus(this.host.origin);
    // One menu of the back office is enough to be told of them all; granted then says which are
    // his.
    const known = office.some(({ menuid }) => this.may(user, menuid)) ? [...all, ...office] : all;
    return known.map((menu) => ({ ...menu, granted: this.may(user, menu.menuid) ? '1' : '0' }));
  }

  may(user: Employee, menuid: number): boolean {
    return user.menus.has(menuid) || this.hasByRole(user, menuid);
  }

  private worksInOffice(user: Employee): boolean {
    return [...this.office()].some((menuid) => this.may(user, menuid));
  }

  /** The numbers of all menus of the back office. Pages are only ever added. */
  private office(): ReadonlySet<number> {
    const described = this.host.described();
    // Only the length is compared. A page exchanged for another at the same count would leave the
    // old set in use.
    if (this.known.of !== described.length) {
      this.known = { of: described.length, menus: new Set(officeMenus(described).map(({ menuid }) => menuid)) };
    }
    return this.known.menus;
  }

  private hasByRole(user: Employee, menuid: number): boolean {
    return this.rolesOf(user).some((role) => this.roleHas(role, menuid));
  }

  private roleHas({ menus, isOffice }: Role, menuid: number): boolean {
    // A role of the office is tested against the present set, so it has a newly described page
    // without its own menus being touched.
    return menus.has(menuid) || (isOffice === true && this.office().has(menuid));
  }

  /** Who may do something himself may give it to others; the system's manager gives everything. */
  private mayGrant(by: Employee, menuid: number): boolean {
    return by.uid === SYSTEM_MANAGER || this.may(by, menuid);
  }

  /** Nobody gives others more than he has, not by a role either. */
  mayGive(by: Employee, role: Role): boolean {
    if (by.uid === SYSTEM_MANAGER) return true;
    // Counts what an office role has by its flag as well, which its own set doesn't show. A role
    // without menus passes for everybody.
    const menus = [...role.menus, ...(role.isOffice ? this.office() : [])];
    return role.roleid !== SYSTEM_MANAGER && menus.every((menuid) => this.may(by, menuid));
  }

  /** In the order of the tree, with whether somebody has each, and whether `by` may change that. */
  rightsOf(holder: Employee | Role, by: Employee): TradeRow[] {
    // '0' is not held, '1' is held by itself and can be taken away, '2' comes from elsewhere: from
    // a role for a user, from isOffice for a role.
    const statusOf = (menuid: number): string => {
      // For a role its own set goes first, for a user his roles do. A user who has a menu both
      // ways therefore shows '2'.
      if ('roleid' in holder) return this.roleHas(holder, menuid) ? (holder.menus.has(menuid) ? '1' : '2') : '0';
      return this.hasByRole(holder, menuid) ? '2' : holder.menus.has(menuid) ? '1' : '0';
    };
    // Menus at the top, with a position of one character, are given as type '0', as are those of
    // type '1'.
    return this.allMenus().map(({ menuid, menucaption, menupos, menutype }) => ({
      ...{ menuid, menucaption, menupos, menutype: menupos.length === 1 || menutype === '1' ? '0' : menutype },
      ...{ rightstatus: statusOf(menuid), grantstatus: this.mayGrant(by, menuid) ? '1' : '0' },
    }));
  }

  private allMenus() {
    return [...tradingMenus(), ...officeMenus(this.host.described())];
  }

  setMenu(holder: Employee | Role, menuid: number, action: string, by: Employee): string {
    // Goes by the same row that is shown to `by`, so the list and the change can't disagree about
    // what may be changed.
    const menu = this.rightsOf(holder, by).find((one) => one['menuid'] === menuid);
    if (!menu) return `没有此菜单：${menuid}`;
    if (menu['rightstatus'] === '2') return `【${textOf(menu['menucaption'])}】来自角色，不能单独修改`;
    if (menu['grantstatus'] === '0') return `您没有【${textOf(menu['menucaption'])}】的授权权限`;
    if (action === 'A') holder.menus.add(menuid);
    else if (action === 'D') holder.menus.delete(menuid);
    else return `操作类型${action}有误`;
    return '';
  }

  /** Organisations that somebody sees, by himself or by one of his roles. */
  organisationsOf(user: Employee): StaffOrganisation[] {
    const all = [user, ...this.rolesOf(user)].map(({ access }) => access);
    // With direct '0' an organisation must be in the list, with '1' it must not. For '1' and
    // ['1002'], 1001 gives false === false and is seen, while 1002 gives true === false and isn't.
    // One access that lets it in is enough, even if another leaves it out.
    return this.host
      .organisations()
      .filter(({ orgid }) => all.some(({ direct, many }) => many.includes(orgid) === (direct === '0')));
  }

  private isOrganisation(orgid: string): boolean {
    return this.host.organisations().some((one) => one.orgid === orgid);
  }

  sprightsOf(user: Employee): string[] {
    // His own rights come first, then those of his roles, each code once.
    return [...new Set([user, ...this.rolesOf(user)].flatMap(({ spright }) => spright))];
  }

  setAccess(holder: Holder, params: TradeRow): string {
    const direct = textOf(params['orgid_direct']);
    const many = splitList(params['orgid_many']);
    const unknown = many.find((one) => !this.isOrganisation(one));
    if (direct !== '0' && direct !== '1') return `orgid_direct不正确：${direct}`;
    if (unknown) return `没有此机构：${unknown}`;
    // The object is replaced as a whole. With an empty list '0' means no organisation and '1'
    // means all of them.
    holder.access = { direct, many } satisfies Access;
    return '';
  }

  usersWith(menuid: number): TradeRow[] {
    return this.users.flatMap((user) => {
      if (!this.may(user, menuid)) return [];
      const { uid: userid, account: usercode, name: username, posts = 'im' } = user;
      const rightstatus = this.hasByRole(user, menuid) ? '2' : '1';
      return [{ userid, usercode, username, checkstatus: posts.split(',')[0]!, rightstatus }];
    });
  }

  /** The first number of an organisation that nobody has. */
  nextUserId(orgid: string): number {
    // Organisation 1001 begins at 100101; if that and 100102 are taken, 100103 is the answer.
    let next = Number(orgid) * 100 + 1;
    while (this.user(next)) next++;
    return next;
  }

  rowOf(user: Employee): TradeRow {
    const { uid: userid, account: usercode, name: username, orgid, status, spright, posts = 'im', details } = user;
    // The details go last, so a detail with the name of an earlier field would win over it.
    return { ...{ userid, usercode, username, orgid, status, usertype: posts, spright: spright.join() }, ...details };
  }

  /** Whether `by` keeps this organisation's users. */
  sees(by: Employee, orgid: string): boolean {
    return this.organisationsOf(by).some((one) => one.orgid === orgid);
  }

  /** Roles are of an organisation, or of all. */
  isRoleFor({ orgid }: Pick<Employee, 'orgid'>, role: Role): boolean {
    return !role.orgid || role.orgid === orgid;
  }

  /** Adds a user, or changes who has this number. Passwords are kept elsewhere. */
  setUser(params: TradeRow, action: 'A' | 'U', by: Employee): string {
    const [userid, usercode, username, orgid] = ['userid', 'usercode', 'username', 'orgid'].map((name) =>
      textOf(params[name]).trim(),
    ) as [string, string, string, string];
    const known = this.user(userid);
    // An empty text becomes 0 and passes the check below; a missing value becomes NaN and is
    // refused.
    const days = Number(params['pwdvaliddays']);
    if (action === 'A' && known) return `用户编号${userid}已存在`;
    // A user whom `by` doesn't see is answered like one who doesn't exist. With the check of the
    // new organisation further down, moving a user needs sight of both organisations.
    if (action === 'U' && !(known && this.sees(by, known.orgid))) return `用户编号${userid}不存在`;
    // Four to twelve digits, without a leading zero.
    if (!/^[1-9]\d{3,11}$/.test(userid)) return '用户编号不正确';
    if (!usercode || !username) return '用户代码、用户名称不能为空';
    const taken = this.codeTaken(usercode, known);
    if (taken) return taken;
    if (!this.isOrganisation(orgid)) return `没有此机构：${orgid}`;
    if (!this.sees(by, orgid)) return `您没有机构${orgid}的权限`;
    if (!(Number.isInteger(days) && days >= 0 && days <= 730)) return '密码有效天数应为0~730';
    const names = ['phone', 'email', 'deptid', 'user_gradeid', 'pwdvaliddays', 'user_validdate', 'remark'];
    // The details are written anew each time: a field that isn't sent becomes '' and doesn't keep
    // its old value.
    const details = Object.fromEntries(names.map((name) => [name, params[name] ?? '']));
    const posts = splitList(params['usertype']);
    // Holds only what the form decides. Menus, roles, status and rights aren't in it, so a change
    // leaves them alone.
    const seed = { uid: Number(userid), account: usercode, name: username, orgid, posts: posts.join() || 'im' };
    if (known) {
      // whoever has the same posts as before keeps them as they were written
      const isSame =
        posts.toSorted().join() ===
        splitList(known.posts ?? 'im')
          .toSorted()
          .join();
      // If 'im,dealer' is held and 'dealer,im' is sent, the sorted lists agree and 'im,dealer'
      // stays. This has to run before the loop below, which tests the roles against the new
      // organisation.
      Object.assign(known, { ...seed, ...(isSame && { posts: known.posts }), details });
      // what he did for another organisation isn't his any more
      for (const role of this.rolesOf(known)) if (!this.isRoleFor(known, role)) known.roles.delete(role.roleid);
    } else {
      const centres = [...new Set(networkPoints.map(({ centre }) => centre))];
      const user = employeeOf({ ...seed, centres, projects: [] });
      // employeeOf gives the menus and roles of a seed user, which are emptied here, while access
      // to his own organisation stays. follow comes last, on the finished object: a spread would
      // copy the value of isAdmin and lose the getter.
      this.users.push(this.follow({ ...user, menus: new Set(), roles: new Set(), details }));
    }
    return '';
  }

  codeTaken(usercode: string, self?: Employee): string {
    // A code may not equal another user's number either. The user himself is left out, so he can
    // keep his code.
    const other = this.users.find((user) => user !== self && [user.account, String(user.uid)].includes(usercode));
    return other ? `用户代码${usercode}已被使用` : '';
  }

  /** The grades of users are roles, too. */
  setRole(params: TradeRow, action: string): string {
    // New numbers begin at 100, and the system manager's role isn't counted. Otherwise the next
    // one after 8888 would be 8889.
    const roleid = action === 'A' ? Math.max(99, ...this.roles.flatMap(ownNumber)) + 1 : Number(params['roleid']);
    const known = this.role(roleid);
    const [rolename, orgid, parentroleid] = ['rolename', 'orgid', 'parentroleid'].map((name) =>
      textOf(params[name]).trim(),
    ) as [string, string, string];
    if (action !== 'A' && !known) return `角色${roleid}不存在，可能已被删除`;
    // Comes before the checks of name and organisation, which a deletion needn't send.
    if (action === 'D') return this.removeRole(known!);
    if (action !== 'A' && action !== 'U') return `操作类型${action}有误`;
    if (!rolename) return '角色名称不能为空';
    if (textOf(params['roletype']) === '0' && !this.isOrganisation(orgid)) return '请选择所属机构';
    // Walks up from the wished parent. Role 12 lies under 11, so giving 11 the parent 12 leads
    // from 12 to 11 and is refused. The walk ends at a number without a role, such as '0', and
    // needs the stored parents to be free of circles, which this check keeps up.
    for (let above = this.role(parentroleid); above; above = this.role(above.parentroleid)) {
      if (above.roleid === roleid) return '上级角色不能是本角色或其下级';
    }
    const said = {
      ...{ rolename, orgid, parentroleid: parentroleid || '0', roledesc: textOf(params['roledesc']) },
      ...{ userroletype: textOf(params['userroletype']), spright: splitList(params['spright']) },
    };
    // Menus, access, role_category and isOffice aren't in what was said, so a known role keeps
    // them.
    if (known) Object.assign(known, said);
    else {
      // A new role opens no menu and no organisation until setMenu and setAccess add some.
      const empty = { menus: new Set<number>(), access: { direct: '0', many: [] } satisfies Access };
      this.roles.push({ roleid, role_category: '0', ...empty, ...said });
    }
    return '';
  }

  private removeRole(role: Role): string {
    // Neither users nor lower roles may be left pointing at a number that is gone.
    const held = this.users.filter(({ roles }) => roles.has(role.roleid)).length;
    if (held) return `还有${held}个用户拥有此角色，不能删除`;
    if (this.roles.some(({ parentroleid }) => parentroleid === String(role.roleid))) return '还有下级角色，不能删除';
    this.roles.splice(this.roles.indexOf(role), 1);
    return '';
  }

  setTemplate(params: TradeRow, action: string): string {
    // Compared as text, so 1 and '1' are the same template.
    const at = this.templates.findIndex((row) => textOf(row['menumodelid']) === textOf(params['menumodelid']));
    const { orgid, menumodelname, modeltype } = params;
    if (action !== 'A' && at < 0) return '菜单模板不存在，可能已被删除';
    if (action === 'D') this.templates.splice(at, 1);
    else if (!textOf(menumodelname).trim() || !textOf(orgid) || !textOf(modeltype))
      return '模板名称、机构、类型不能为空';
    else if (action === 'U') this.templates[at] = { ...this.templates[at], menumodelname };
    else if (action === 'A') {
      const menumodelid = Math.max(0, ...this.templates.map((row) => Number(row['menumodelid']))) + 1;
      this.templates.push({ menumodelid, orgid, menumodelname, modeltype });
    } else return `操作类型${action}有误`;
    return '';
  }

  /** What somebody may do with each product, account and scheme. */
  productsOf(user: Employee): Map<string, TradeRow> {
    // Made at the first question, with full rights on each account that the user has. From then on
    // these lines are the source, and the list of projects follows them. The map is the stored
    // one, so whoever wants to change it takes a copy.
    user.products ??= new Map(this.tree(projectIds(user.projects)).map((line) => [keyOf(line), { ...line, ...whole }]));
    return user.products;
  }

  /** All that there is to have rights on, of accounts that `by` has himself, with products that `user` may see. */
  productLines(user: Employee, by: Employee): TradeRow[] {
    const isSeen = this.organisationsOf(user).some(({ orgid }) => orgid === PRODUCT_ORGANISATION);
    // The lines come from the accounts of `by`; the user only decides whether there are any.
    return isSeen ? this.tree(projectIds(by.projects)) : [];
  }

  private tree(ids: readonly number[]): TradeRow[] {
    const own = new Set(ids);
    const funds = new Set<number>();
    return this.host.projects.flatMap((project) => {
      const { fundid, projectid } = project;
      if (!own.has(projectid)) return [];
      // Layer '0' is a product, '1' an account and '2' a scheme. The parts that a layer doesn't
      // reach are 0, which keeps the keys of all three apart.
      const line = (layer: string, projectid: number, combid: number) => ({
        ...{ fundid, projectid, combid, layer, pervfundid: layer === '0' ? 0 : fundid },
      });
      // A product with two accounts gets one line of its own, before the first of them.
      const product = funds.has(fundid) ? [] : [line('0', 0, 0)];
      funds.add(fundid);
      return [
        ...product,
        line('1', projectid, 0),
        ...seedSchemes(project).map(([schemeid]) => line('2', projectid, schemeid)),
      ];
    });
  }

  setProducts(user: Employee, changed: readonly TradeRow[], by: Employee): string {
    // The key turns its parts into numbers, so 501 and '501' meet. A missing part becomes NaN,
    // which matches nothing that is offered.
    const offered = new Map(this.productLines(user, by).map((line) => [keyOf(line), line]));
    // One strange row refuses the whole call, before any right is touched.
    const stranger = changed.find((row) => !offered.has(keyOf(row)));
    if (stranger) return `您没有此产品的权限：${keyOf(stranger)}`;
    const rights = new Map(this.productsOf(user));
    for (const row of changed) {
      // The rows name two of the rights otherwise than the stored lines do. Each new line is built
      // on the offered one, not on the old one, so a right that the row leaves out isn't carried
      // over.
      const { qryflag: queryright, operflag: operright, action, ...more } = row;
      if (action === 'D') rights.delete(keyOf(row));
      else rights.set(keyOf(row), { ...offered.get(keyOf(row)), ...more, queryright, operright });
    }
    this.holdProducts(user, rights);
    // Told after the new rights are in place, so that the host finds them when it looks at the
    // user.
    this.host.accountsChanged(user, accountsOf(changed));
    return '';
  }

  /**
   * The one place that sets the lines together with what is derived from them. Setting products
   * alone would leave projects, tradeRights and lookedAt behind.
   */
  private holdProducts(user: Employee, rights: Map<string, TradeRow>): void {
    user.products = rights;
    const accounts = [...rights.values()].filter(({ layer }) => textOf(layer) === '1');
    const idsOf = (rows: readonly TradeRow[]) => rows.map(({ projectid }) => Number(projectid)).sort((a, b) => a - b);
    // Only lines of accounts count, and only those that may be queried become his projects. Trade
    // rights are noted for every account line.
    user.projects = idsOf(accounts.filter(({ queryright }) => textOf(queryright) === '1'));
    user.tradeRights = new Map(accounts.map((row) => [Number(row['projectid']), textOf(row['traderight'])]));
    user.lookedAt = new Set(idsOf(accounts.filter(({ operright }) => textOf(operright) !== '1')));
  }

  /** Gives somebody what another one has. What `by` may not give stays as it was. */
  copyRights(user: Employee, from: Employee, by: Employee): void {
    const isKept = (menuid: number) => !this.mayGrant(by, menuid);
    const given = [...from.menus].filter((menuid) => !isKept(menuid));
    // What `by` may grant is made equal to the other's own menus, so it can be taken away as well
    // as added. Menus that the other has by a role come with the roles below.
    user.menus = new Set([...[...user.menus].filter(isKept), ...given]);
    // The same rule for roles, with one more condition: a role of another organisation isn't
    // handed over.
    const roles = this.roles.filter((role) =>
      this.mayGive(by, role) ? from.roles.has(role.roleid) && this.isRoleFor(user, role) : user.roles.has(role.roleid),
    );
    user.roles = new Set(roles.map(({ roleid }) => roleid));
    user.spright = [...from.spright];
    // The list is copied, so the two users don't share one array.
    user.access = { ...from.access, many: [...from.access.many] };
    const own = new Set(this.tree(projectIds(by.projects)).map(keyOf));
    // Lines outside the accounts of `by` stay the user's own; those inside come from the other,
    // and go if the other hasn't got them.
    const lines = [
      ...[...this.productsOf(user)].filter(([key]) => !own.has(key)),
      ...[...this.productsOf(from)].filter(([key]) => own.has(key)),
    ];
    // Each line is copied, so a later change to one user's line doesn't reach the other's.
    this.holdProducts(user, new Map(lines.map(([key, line]) => [key, { ...line }])));
    this.host.accountsChanged(user, [0]);
  }
}

/** Account 0 is any of them. */
function accountsOf(lines: readonly TradeRow[]): number[] {
  const accounts = new Set(lines.map(({ projectid }) => Number(projectid)));
  // A line of a whole product has account 0, and one such line makes naming the others needless.
  return accounts.has(0) ? [0] : [...accounts];
}

/** Products of the practice firm belong to one organisation. */
const PRODUCT_ORGANISATION = '1001';
/**
 * What a user has on each line until somebody sets his rights. With operright '1' no account is
 * one that he may only look at.
 */
const whole = { queryright: '1', operright: '1', traderight: '@', pt_investkind: '@' };
/** Numbers of roles that the firm began with aren't counted on. */
const ownNumber = ({ roleid }: Role) => (roleid === SYSTEM_MANAGER ? [] : roleid);

/**
 * Handed on so that users of the books needn't import the records as well.
 */
export { userStates };
