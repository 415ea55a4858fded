/*
 * Keeps basket templates in memory, in one map of headers and one of member rows, both keyed by
 * `indexid`. The constructor seeds the public baskets and indexes from `securities`; users then
 * add their own through `manage` or `create`. Member lists are replaced as whole arrays, never
 * edited in place. A header has to be stored before `setMembers` is called, because ownership is
 * read from it. Refusals come back as text, and an empty text means success.
 */
import { parseStkid } from '../../base/core/common/trade/markets';
import { getStkid } from '../../base/core/common/trade/record-keys';
import { type TradeRow, textOf } from '../../base/core/common/trade/row';
import { stkType_const } from '../../base/core/common/vocabulary/codes';
import type { Securities } from './securities';

export const basketDictionaries = {
  40047: { 0: '公共', 1: '私有' },
  23004: { 1: '按数量', 2: '按权重', 3: '按金额' },
  90022: { 0: '禁止替换', 1: '允许替换', 2: '必须替换' },
} as const;

const BASKET = '1';
const INDEX = '0';
const OWN = '1';
const PUBLIC = '0';
const BY_QUANTITY = '1';
const BY_WEIGHT = '2';
const BY_AMOUNT = '3';

interface Template extends TradeRow {
  indexid: string;
  indexname: string;
  sharetype: string;
  createoperid: number;
}

/** Named lists of securities that baskets are ordered from: everybody's, and each user's own. */
export class BasketTemplates {
  private readonly templates = new Map<string, Template>();
  private readonly members = new Map<string, TradeRow[]>();
  /**
   * Raised before use, so the seven seeded templates get 1001 to 1007 and the first one made
   * afterwards gets 1008.
   */
  private lastId = 1000;

  constructor(securities: Securities) {
    // the first two hold a share that the firm lets nobody buy
    for (const [indexname, first, count, righttype] of [
      ['大盘二十', 600000, 20, BY_QUANTITY],
      ['中小二十', 2001, 20, BY_QUANTITY],
      ['蓝筹十只', 600020, 10, BY_QUANTITY],
      ['权重十只', 600030, 10, BY_WEIGHT],
      ['沪市三百', 600000, 300, BY_QUANTITY],
      ['沪市五十指数', 600000, 50, BY_WEIGHT],
      ['中小三十指数', 2001, 30, BY_WEIGHT],
    ] as const) {
      // The ending of the name decides: the last two seeds become indexes, which `of` leaves out
      // unless it is asked for that type.
      const indextype = indexname.endsWith('指数') ? INDEX : BASKET;
      const { indexid } = this.add({ indexname, indextype, righttype, sharetype: PUBLIC }, 0);
      // Numbers lose their leading zeros, so 2001 has to be padded back to '002001' to match a
      // security's code.
      const codes = Array.from({ length: count }, (_, index) => String(first + index).padStart(6, '0'));
      // Equal weights as fractions: ten members get 0.1 each, fifty get 0.02. Indexes by weight
      // carry both `rightrate` and `qty`. A condition that is false spreads nothing.
      const share = {
        ...(righttype === BY_WEIGHT && { rightrate: 1 / count }),
        ...((righttype === BY_QUANTITY || indextype === INDEX) && { qty: '100' }),
      };
      // Codes that `securities` does not have are left out, so a basket may hold fewer than
      // `count` members.
      const shares = securities.of(
        ({ code, stktype, market }) => market < '2' && stktype === stkType_const.gp && codes.includes(code),
      );
      this.members.set(
        indexid,
        shares.map(({ market, code }) => ({ indexid, market, stkcode: code, ...share, reptype: '0' })),
      );
    }
  }

  /**
   * Hands out copies with a fresh `indexqty`, so setting a field on a result does not change the
   * stored template. A basket without members yet counts '0'.
   */
  of(user: number, type = BASKET): Template[] {
    const seen = [...this.templates.values()].filter(
      ({ indextype, sharetype, createoperid }) => indextype === type && (sharetype === PUBLIC || createoperid === user),
    );
    return seen.map((template) => ({ ...template, indexqty: String(this.membersOf(template.indexid, user)?.length) }));
  }

  /**
   * `undefined` means unknown or not visible to this user, while an empty array means visible but
   * not filled yet.
   */
  membersOf(indexid: string, user: number): readonly TradeRow[] | undefined {
    const template = this.templates.get(indexid);
    const isSeen = template?.sharetype === PUBLIC || template?.createoperid === user;
    return isSeen ? (this.members.get(indexid) ?? []) : undefined;
  }

  /** Makes (A), changes (M, U) or deletes (D) one of the user's own; administrators have everybody's, too. */
  manage(
    { action, indexid, indexname, righttype, sharetype, remark }: TradeRow,
    user: number,
    isAdmin = false,
  ): { error: string; indexid: string } {
    const id = textOf(indexid);
    const known = this.templates.get(id);
    // Also answers a successful delete, with an empty error.
    const refuse = (error: string) => ({ error, indexid: id });
    if (!['A', 'M', 'U', 'D'].includes(textOf(action))) return refuse('篮子操作类型不正确');
    // A new basket must come without a number, the other actions need one that exists. Past this
    // line `known` is undefined only for 'A'.
    if (action === 'A' ? id : !known) return refuse(action === 'A' ? '新篮子不能有编号' : '篮子不存在');
    // Administrators reach public baskets, but not those that other users keep for themselves.
    const isOwn = known?.createoperid === user || (isAdmin && known?.sharetype === PUBLIC);
    if (known && !isOwn) return refuse('没有权限修改该篮子');
    if (action === 'D') {
      this.templates.delete(id);
      return refuse('');
    }
    const name = textOf(indexname);
    if (!name) return refuse('篮子名称不能为空');
    if (!['1', BY_WEIGHT, BY_AMOUNT].includes(textOf(righttype))) return refuse('篮子类型不正确');
    // Names must be unique among the baskets this user sees, so two users may each have the same
    // private name. Comparing `indexid` lets a basket keep its name when only other fields change.
    if (this.of(user).some((other) => other.indexname === name && other.indexid !== id)) {
      return refuse(`篮子名称已存在：${name}`);
    }
    const shared = isAdmin && textOf(sharetype) === PUBLIC ? PUBLIC : OWN;
    // For users who are not administrators `sharetype` is left out, so whatever they send has no
    // effect. A remark that is not given leaves the old one standing.
    const more = { ...(isAdmin && { sharetype: shared }), ...(remark !== undefined && { remark }) };
    // Changes the stored object in place: number, creator and members stay as they are.
    if (known) Object.assign(known, { indexname: name, righttype, ...more });
    return {
      error: '',
      indexid: known ? id : this.add({ indexname: name, righttype, sharetype: OWN, ...more }, user).indexid,
    };
  }

  /** All that is in one of the user's own, each security with what its kind says: a quantity, a weight or an amount. */
  fill(indexid: string, rows: readonly TradeRow[], user: number, securities: Securities): string {
    const template = this.templates.get(indexid);
    // Weight is checked in `rightrate`, amount in `stkamt`, anything else in `qty`. An unknown
    // basket also falls to `qty` and is refused later by `setMembers`.
    const field = { [BY_WEIGHT]: 'rightrate', [BY_AMOUNT]: 'stkamt' }[textOf(template?.['righttype'])] ?? 'qty';
    // Written as not greater than zero so that missing or unreadable numbers, which become NaN,
    // are caught too. Weights are fractions: 0.25 passes, 25 does not.
    const wrong = rows.find((row) => !(Number(row[field]) > 0) || (field === 'rightrate' && Number(row[field]) > 1));
    if (wrong) return `${textOf(wrong.stkcode)}的${field}不正确`;
    const keys = rows.map(({ market, stkcode }) => `${textOf(market)}${textOf(stkcode)}`);
    if (new Set(keys).size < keys.length) return '篮子成分重复';
    return this.setMembers(indexid, rows, user, securities);
  }

  /** One of the user's own with all that is in it. Answers what is wrong, or ''. */
  create({ indexname, righttype }: TradeRow, rows: readonly TradeRow[], user: number, securities: Securities): string {
    const name = textOf(indexname);
    if (!name) return '篮子名称不能为空';
    if (!rows.length) return '篮子没有成分证券';
    if (this.of(user).some((template) => template.indexname === name)) return `篮子名称已存在：${name}`;
    // Must come before `setMembers`, which looks up the creator. If that fails, the template is
    // taken out again, though its number stays used.
    const { indexid } = this.add({ indexname: name, righttype, sharetype: OWN }, user);
    const error = this.setMembers(indexid, rows, user, securities);
    if (error) this.templates.delete(indexid);
    return error;
  }

  /** One security comes into a basket, changes there or leaves it. Answers what is wrong, or ''. */
  changeMember(params: TradeRow, user: number, isAdmin: boolean, securities: Securities): string {
    const { action, indexid, oristkid, stkid, qty, rightrate, stkamt, reptype, remark } = params;
    const id = textOf(indexid);
    const template = this.templates.get(id);
    if (!template) return '篮子不存在';
    if (template.createoperid !== user && !(isAdmin && template.sharetype === PUBLIC)) return '没有权限修改该篮子';
    // Works on a copy, so a refusal further down leaves the basket untouched.
    const rows = [...(this.members.get(id) ?? [])];
    const placeOf = (wanted: unknown) => rows.findIndex((row) => getStkid(row) === textOf(wanted));
    const at = placeOf(oristkid);
    // Also protects the delete below: `splice` at -1 would remove the last row.
    if (action !== 'A' && at < 0) return '该成分证券不存在，可能已被删除';
    if (action === 'D') rows.splice(at, 1);
    else {
      const { market = '', stkcode = '' } = parseStkid(textOf(stkid)) ?? {};
      if (!securities.get(market, stkcode)) return `证券代码不存在：${textOf(stkid)}`;
      const other = placeOf(stkid);
      // A changed row may keep its own security, but not take one held elsewhere: in A, B, C,
      // turning B into C finds `at` 1 and `other` 2 and is refused.
      if (other >= 0 && (action === 'A' || other !== at)) return '篮子成分重复';
      // Built anew, so fields that are not sent are not carried over from the old row.
      const member = { indexid: id, market, stkcode, qty, rightrate, stkamt, reptype, remark };
      if (action === 'A') rows.push(member);
      else rows[at] = member;
    }
    this.members.set(id, rows);
    return '';
  }

  setMembers(indexid: string, rows: readonly TradeRow[], user: number, securities: Securities): string {
    // Stricter than `changeMember`: only the creator passes, with no exception for administrators.
    // An unknown number gets the same answer.
    if (this.templates.get(indexid)?.createoperid !== user) return '没有权限修改该篮子';
    const unknown = rows.find(({ market, stkcode }) => !securities.get(textOf(market), textOf(stkcode)));
    if (unknown) return `证券代码不存在：${unknown.stkcode}`;
    this.members.set(
      indexid,
      rows.map((row) => ({ ...row, indexid })),
    );
    return '';
  }

  private add(fields: TradeRow & Pick<Template, 'indexname' | 'sharetype'>, createoperid: number): Template {
    // `fields` may override the default `indextype`, but not the creator, which is spread last.
    const template = { indexid: String(++this.lastId), indextype: BASKET, ...fields, createoperid };
    this.templates.set(template.indexid, template);
    return template;
  }
}
