/*
 * Holds the classes of securities in one map by number and decides whether a security belongs to
 * one. A class lists securities or issuers, carries a test, or is composed of other classes by
 * their numbers, so has follows these references down to classes that can answer by themselves.
 * save and remove guard the references: read refuses unknown parts and circles, and a class that
 * is part of another can't be removed. The constructor fills in the firm's classes and then two of
 * an organisation's, one of which refers to the blacklist.
 */
import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { BondLevel } from '../../../base/core/common/vocabulary/codes';
import {
  COMMON_ORG,
  type CombList,
  combLists,
  combMode,
  MOST_CLASS_NAME,
  ratingCategory,
  type StockClassType,
  stockClassType as type,
} from '../../../base/risk/common/stock-class';
import { ratingOf } from '../bonds/terms';
import { agencyOf, type Issuers, isRated, ratingAgencies } from '../issuers';
import type { Securities, Security } from '../securities';

// The firm's classes of securities. Who asks gets their members as they are now, and rules that name a class hold orders
// against just these.

type Members =
  | { readonly kind: 'list'; readonly keys: ReadonlySet<string> }
  | { readonly kind: 'issuers'; readonly numbers: ReadonlySet<string> }
  | { readonly kind: 'classes'; readonly mode: string; readonly lists: Readonly<Record<CombList, readonly number[]>> }
  /** What the firm says itself. */
  | { readonly kind: 'test'; readonly has: (security: Security) => boolean; readonly category: string };

/**
 * How a class is evaluated depends on members.kind, not on class_type: read gives both composite
 * and rating classes the kind 'classes', while the firm's own rating classes are tests.
 */
export interface StockClass {
  readonly class_sno: number;
  readonly class_type: StockClassType;
  readonly orgid: string;
  readonly class_name: string;
  readonly members: Members;
}

/** A class as somebody wants to have it. */
export interface WantedClass {
  /**
   * 0 asks for a new class.
   */
  readonly class_sno: number;
  readonly class_type: string;
  readonly orgid: string;
  readonly class_name: string;
  /**
   * Of securities, issuers and lists, only what fits class_type is read.
   */
  readonly securities: readonly { readonly market: string; readonly stkcode: string }[];
  readonly issuers: readonly string[];
  readonly comb_mode: string;
  readonly lists: Readonly<Record<CombList, readonly number[]>>;
}

/**
 * membersOf splits a key at the colon again, so neither part may contain one.
 */
const keyOf = ({ market, code }: Pick<Security, 'market' | 'code'>) => `${market}:${code}`;
const noLists: Record<CombList, readonly number[]> = {
  ...{ union_list: [], except_list: [], inter_list: [], in_list: [], not_list: [] },
};

/** Of the firm's own classes. Those of its users follow after them. */
export const BLACKLIST = 1;
export const ALL_SECURITIES = 2;
/**
 * Rating classes are numbered on from here and must stay below FIRST_OWN, because rowOf tells the
 * firm's classes from the others by number alone.
 */
const FIRST_RATING = 11;
const FIRST_OWN = 101;

export class StockClasses {
  private readonly all = new Map<number, StockClass>();
  /**
   * The number given last. That of a removed class isn't given again, so a number somebody still
   * holds can't come to mean another class.
   */
  private last = FIRST_OWN - 1;

  constructor(
    private readonly securities: Securities,
    private readonly issuers: Issuers,
  ) {
    // The test runs once, here, and leaves a fixed set. Members of kind 'test' are decided at each
    // question instead.
    const listOf = (test: (security: Security) => boolean): Members => ({
      ...{ kind: 'list', keys: new Set(securities.of(test).map(keyOf)) },
    });
    const banned = listOf(({ code }) => code.endsWith('13'));
    const common = { orgid: COMMON_ORG, class_type: type.list, class_name: '公司黑名单' };
    this.all.set(BLACKLIST, { ...common, class_sno: BLACKLIST, members: banned });
    const all: Members = { kind: 'test', has: () => true, category: '' };
    this.all.set(ALL_SECURITIES, { ...common, class_sno: ALL_SECURITIES, class_name: '全部证券', members: all });
    for (const [at, one] of ratingClasses().entries()) {
      this.all.set(FIRST_RATING + at, { ...one, class_sno: FIRST_RATING + at, orgid: COMMON_ORG });
    }
    // The composite class below needs the number that add gives here, 101, so this one has to come
    // first.
    const banks = this.add({
      ...{ orgid: '1001', class_type: type.list, class_name: '银行股' },
      members: listOf(({ market, code, name }) => market === '1' && code.startsWith('600') && name.endsWith('银行')),
    });
    this.add({
      ...{ orgid: '1001', class_type: type.composite, class_name: '可投银行股' },
      members: {
        ...{ kind: 'classes', mode: combMode.difference },
        lists: { ...noLists, union_list: [banks], except_list: [BLACKLIST] },
      },
    });
  }

  get(class_sno: number): StockClass | undefined {
    return this.all.get(class_sno);
  }

  /** Those that users of these organisations know. */
  of(...orgids: readonly string[]): StockClass[] {
    return [...this.all.values()].filter(({ orgid }) => orgid === COMMON_ORG || orgids.includes(orgid));
  }

  /**
   * The recursion ends because read lets no class contain itself, directly or through others. A
   * number that isn't there has no members.
   */
  has(class_sno: number, security: Security): boolean {
    const members = this.all.get(class_sno)?.members;
    if (!members) return false;
    if (members.kind === 'list') return members.keys.has(keyOf(security));
    if (members.kind === 'issuers') return members.numbers.has(this.issuers.numberOf(security));
    if (members.kind === 'test') return members.has(security);
    const { union_list, except_list, inter_list, in_list, not_list } = members.lists;
    const isInOne = (classes: readonly number[]) => classes.some((one) => this.has(one, security));
    // A security in both lists is out. An empty union_list lets nothing in, as some is false for
    // an empty array.
    if (members.mode === combMode.difference) return isInOne(union_list) && !isInOne(except_list);
    // One class of inter_list is enough here, and an empty list sets no condition. In the mode
    // further down, every class of it must match.
    if (members.mode === combMode.intersection)
      return isInOne(union_list) && (!inter_list.length || isInOne(inter_list));
    // An empty wanted list admits everything, and an empty others list excludes nothing. With
    // in_list [] and not_list [11], a security passes this part unless it is in class 11.
    const isAmong = (wanted: readonly number[], others: readonly number[]) =>
      (!wanted.length || isInOne(wanted)) && !isInOne(others);
    return (
      inter_list.every((one) => this.has(one, security)) &&
      isAmong(union_list, except_list) &&
      isAmong(in_list, not_list)
    );
  }

  rowOf({ class_sno, class_type, orgid, class_name, members }: StockClass): TradeRow {
    const class_category = members.kind === 'test' ? members.category : '';
    const class_source = class_sno < FIRST_OWN ? '1' : '0';
    const tips = class_sno === BLACKLIST ? '由合规部维护，所有产品禁止交易' : '';
    return { class_sno, class_type, orgid, class_name, class_source, class_category, tips };
  }

  /** Members as they were given, a row each. */
  membersOf({ members }: StockClass): TradeRow[] {
    if (members.kind === 'list') {
      return [...members.keys].map((key) => {
        const [market = '', stkcode = ''] = key.split(':');
        return { market, stkcode, stkname: this.securities.get(market, stkcode)?.name ?? '' };
      });
    }
    if (members.kind === 'issuers') {
      return [...members.numbers].map((number) => ({ indexid: number, fullname: this.issuers.nameOf(number) ?? '' }));
    }
    if (members.kind === 'test') return [];
    return Object.entries(members.lists).flatMap(([list, classes]) =>
      classes.map((sub_class_sno) => {
        // A number that leads nowhere still gives a row, with an empty name and orgid.
        const { class_name = '', orgid = '' } = this.all.get(sub_class_sno) ?? {};
        const { comb_mode, comb_type } = { comb_mode: members.mode, comb_type: combLists[list as CombList] };
        return { comb_mode, comb_type, sub_class_sno, class_name, orgid };
      }),
    );
  }

  /** Saves a new class, or one that is there. Gives its number, or why it can't be. */
  save(wanted: WantedClass, ...orgids: readonly string[]): number | string {
    // A number as the result means saved, a string is the reason for refusing. All checks come
    // before the write, so a refused change leaves the class as it was.
    const { class_sno, orgid } = wanted;
    const known = this.all.get(class_sno);
    if (class_sno && !known) return '证券分类不存在，可能已被删除';
    // Both sides of a change are checked: here the organisation the class has, and below the one
    // it is to get.
    if (known && !orgids.includes(known.orgid)) return '没有该证券分类操作权限';
    if (known && known.class_type !== wanted.class_type) return '证券分类的类型不能修改';
    if (!orgids.includes(orgid)) return '没有该机构的证券分类操作权限';
    const class_name = wanted.class_name.trim();
    if (!class_name) return '分类名称不能为空';
    if (class_name.length > MOST_CLASS_NAME) return `分类名称不能超过${MOST_CLASS_NAME}个字`;
    // A name must be unique among the common classes and those of this organisation; another
    // organisation may use it too. The class itself is left out, so that it can be saved again
    // under its own name.
    if (this.of(orgid).some((one) => one.class_name === class_name && one.class_sno !== class_sno)) {
      return `分类名称“${class_name}”已存在`;
    }
    const members = this.read(wanted);
    if (typeof members === 'string') return members;
    const saved = { orgid, class_type: wanted.class_type as StockClassType, class_name, members };
    if (!class_sno) return this.add(saved);
    this.all.set(class_sno, { ...saved, class_sno });
    return class_sno;
  }

  /** Why it can't be deleted, or ''. */
  remove(class_sno: number, ...orgids: readonly string[]): string {
    const known = this.all.get(class_sno);
    if (!known) return '证券分类不存在，可能已被删除';
    if (!orgids.includes(known.orgid)) return '没有该证券分类操作权限';
    // Looks through the classes of all organisations. Were a used class deleted, has would answer
    // false for it, and an except_list naming it would no longer exclude anything by it.
    const user = [...this.all.values()].find(({ members }) => isMadeOf(members, class_sno));
    if (user) return `证券分类“${user.class_name}”包含该分类，不能删除`;
    this.all.delete(class_sno);
    return '';
  }

  private add(one: Omit<StockClass, 'class_sno'>): number {
    this.all.set(++this.last, { ...one, class_sno: this.last });
    return this.last;
  }

  private read(wanted: WantedClass): Members | string {
    const { class_type, class_sno, securities, issuers, comb_mode, lists } = wanted;
    if (class_type === type.list) {
      const unknown = securities.find(({ market, stkcode }) => !this.securities.get(market, stkcode));
      if (unknown) return `证券代码不存在：${unknown.market} ${unknown.stkcode}`;
      // Securities given twice become one key.
      const keys = new Set(securities.map(({ market, stkcode }) => keyOf({ market, code: stkcode })));
      return keys.size ? { kind: 'list', keys } : '证券列表不能为空';
    }
    if (class_type === type.issuers) {
      const wrong = issuers.find((number) => !/^[0-9A-Z]{18}$/.test(number));
      // Compared with undefined because an empty string is a wrong number too, yet falsy.
      if (wrong !== undefined) return `统一社会信用代码有误：${wrong}`;
      return issuers.length ? { kind: 'issuers', numbers: new Set(issuers) } : '发行人列表不能为空';
    }
    if (class_type !== type.composite && class_type !== type.rating) return `证券分类类型有误：${class_type}`;
    const isRating = class_type === type.rating;
    // The first half refuses the rating mode for a composite class and any other mode for a rating
    // class, the second half refuses modes that don't exist.
    if (isRating !== (comb_mode === combMode.rating) || !Object.values<string>(combMode).includes(comb_mode)) {
      return `组合方式有误：${comb_mode}`;
    }
    const parts = Object.values(lists).flat();
    // Without a union_list a composite class would stay empty, since difference and intersection
    // both need a hit there. For a rating class an empty one sets no condition.
    if (parts.length < 2 || (!isRating && !lists.union_list.length)) return '请添加至少2个证券分类';
    for (const part of parts) {
      const known = this.all.get(part);
      if (!known) return `证券分类${part}不存在，可能已被删除`;
      if (known.orgid !== COMMON_ORG && known.orgid !== wanted.orgid)
        return `证券分类“${known.class_name}”属于其他机构`;
      // If class 102 has 101 as a part, saving 101 with 102 in a list is refused here; has would
      // otherwise call itself without end. A new class has no number yet, so nothing can contain
      // it.
      if (class_sno && this.contains(part, class_sno)) return `证券分类“${known.class_name}”包含当前分类，不能互相包含`;
    }
    return { kind: 'classes', mode: comb_mode, lists };
  }

  /** Whether a class is another one, or made of it. */
  private contains(one: number, other: number): boolean {
    const members = this.all.get(one)?.members;
    // Keeps a class out of its own lists as well.
    if (one === other) return true;
    return (
      members?.kind === 'classes' &&
      Object.values(members.lists)
        .flat()
        .some((part) => this.contains(part, other))
    );
  }
}

/**
 * Direct parts only. That is enough for remove: whatever uses a class indirectly does so through
 * one that uses it directly.
 */
const isMadeOf = (members: Members, class_sno: number) =>
  members.kind === 'classes' && Object.values(members.lists).flat().includes(class_sno);

/** Of bonds that their issuer's rating stands for, and of those with one of their own. */
function ratingClasses(): Omit<StockClass, 'class_sno' | 'orgid'>[] {
  // The place in the result decides the number, counted from FIRST_RATING: first all classes of
  // bond, then all of main. One more agency would shift the numbers of those behind it.
  const { bond, main } = ratingCategory;
  // isRated is asked before the given test, so even a class whose test is always true holds rated
  // securities only.
  const made = (class_type: StockClassType, category: string, class_name: string, has: (one: Security) => boolean) => ({
    ...{ class_type, class_name },
    members: { kind: 'test', category, has: (one: Security) => isRated(one) && has(one) } as const,
  });
  // Each grade makes a class in both categories. For main, gradeOf gives 'X' whatever the
  // security, so of its four grades only that one has members.
  const grades = ['Z', 'X', 'W', 'A'];
  return [
    { category: bond, kinds: ['债项评级'], gradeOf: ratingOf },
    // all issuers of this market have the same one
    { category: main, kinds: ['主体评级'], gradeOf: () => 'X' },
  ].flatMap(({ category, kinds, gradeOf }) => [
    ...kinds.map((name) => made(type.ratingKind, category, name, () => true)),
    made(type.ratingAgency, category, '全部评级机构', () => true),
    ...ratingAgencies.map((name) => made(type.ratingAgency, category, name, (one) => agencyOf(one) === name)),
    made(type.creditGrade, category, '全部信用评级', () => true),
    ...grades.map((code) => made(type.creditGrade, category, textOf(BondLevel[code]), (one) => gradeOf(one) === code)),
  ]);
}
