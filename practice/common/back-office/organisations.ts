/*
 * Organisations form a tree in memory, each record naming the one above it by parentorgid, blank
 * at the top. Writes go through change, which checks existence, version and action before it
 * merges the request into the known record. The merged record is stored only once its name and its
 * place in the tree hold. remove and isBelow keep a change from orphaning a record or closing a
 * loop.
 */
import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { ORGANISATIONS } from '../seed-users';
import { versionFault } from './versions';

// The firm's organisations: who belongs where. Administrators change them; tables and pages of terminals name them so from then on.

const fields = ['orgname', 'orglongname', 'parentorgid', 'roleid', 'status'] as const;
/** What is known of an organisation besides. */
const elements = ['contact', 'phone', 'email', 'address', 'licenceno'] as const;

const seeds: readonly TradeRow[] = [
  ...ORGANISATIONS.map((one) => ({ ...one, orglongname: `云舟投资${one.orgname}` })),
  { orgid: '1101', orgname: '浦东营业部', orglongname: '云舟投资上海浦东营业部', parentorgid: '1001' },
  { orgid: '1102', orgname: '陆家嘴服务点', orglongname: '云舟投资陆家嘴服务点', parentorgid: '1101' },
];

export type Organisation = TradeRow & { readonly orgid: string; readonly orgname: string; readonly version: number };

export class Organisations {
  private readonly all = new Map<string, Organisation>(
    seeds.map((one, at) => {
      const orgid = textOf(one['orgid']);
      const known = { contact: '', phone: `021-5550${orgid}`, email: '', address: '', licenceno: `QX${2020 + at}` };
      // Order decides: a seed may override the first three defaults, but `known`, the orgid as
      // text and version 1 win over the seed.
      const given = { parentorgid: '', roleid: '', status: '0', ...one, ...known, orgid, version: 1 };
      return [orgid, given as unknown as Organisation];
    }),
  );

  constructor(private readonly hasUsers: (orgid: string) => boolean) {}

  rows(): readonly Organisation[] {
    return [...this.all.values()];
  }

  find(params: TradeRow): readonly Organisation[] {
    const [orgid, name, status] = ['orgid', 'orgname', 'status'].map((field) => textOf(params[field]).trim());
    return this.rows().filter(
      (one) =>
        (!orgid || orgid.split(',').includes(one.orgid)) &&
        (!name || `${one.orgname} ${textOf(one['orglongname'])}`.includes(name)) &&
        (!status || textOf(one['status']) === status),
    );
  }

  /** Changes what is said of the record, and leaves the rest. Answers why not, or ''. */
  change(params: TradeRow): string {
    const [orgid, action] = [textOf(params['orgid']).trim(), textOf(params['action'])];
    const known = this.all.get(orgid);
    if (action === 'A') {
      if (!/^\d{4,6}$/.test(orgid)) return '机构编号应为4至6位数字';
      if (known) return `机构${orgid}已存在`;
    } else if (!known) return `机构${orgid}不存在，可能已被删除`;
    // Stands before the removal, so deleting needs a current version, too. A new organisation has
    // nothing to compare with.
    const stale = known && versionFault(known, params, `机构${known.orgname}(${orgid})`);
    if (stale) return stale;
    if (action === 'D') return this.remove(orgid);
    if (action !== 'A' && action !== 'U') return `操作类型${action}有误`;
    // A field left out keeps its value, while an empty one clears it: a "U" with only an empty
    // email blanks the email and leaves the name.
    const said = [...fields, ...elements].filter((name) => params[name] !== undefined);
    const changed = Object.fromEntries(said.map((name) => [name, textOf(params[name]).trim()]));
    // orgid and version come last so that nothing in the request can replace them. Version 1
    // becomes 2, and a new record starts at 1.
    const record = { parentorgid: '', ...known, ...changed, orgid, version: (known?.version ?? 0) + 1 } as Organisation;
    if (!record.orgname) return '机构名称不能为空';
    const above = textOf(record['parentorgid']);
    if (above && !this.all.has(above)) return `没有上级机构：${above}`;
    // With 1102 under 1101, moving 1101 below 1102 is refused: the walk from 1102 reaches 1101. It
    // must run before the record is stored, as a loop in the map would keep isBelow from ending.
    if (this.isBelow(above, orgid)) return '上级机构不能是本机构或其下级机构';
    this.all.set(orgid, record);
    return '';
  }

  private remove(orgid: string): string {
    const below = this.rows().find((one) => one['parentorgid'] === orgid);
    if (below) return `机构${orgid}还有下级机构${below.orgname}，不能删除`;
    if (this.hasUsers(orgid)) return `机构${orgid}还有用户，不能删除`;
    this.all.delete(orgid);
    return '';
  }

  private isBelow(orgid: string, top: string): boolean {
    // Starts with orgid itself, so naming an organisation as its own parent counts as well.
    for (let at = orgid; at; at = textOf(this.all.get(at)?.['parentorgid'])) if (at === top) return true;
    return false;
  }
}
