import { entrustProp as kinds, marketType } from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst as f } from '../../../base/core/common/vocabulary/trade-types';

// What one side declares and the other answers, as business flags and kinds of declarations say it.

/** Repos of each exchange, and loans of bonds in Shenzhen. */
export type Business = 'sh' | 'sz' | 'loan';
export type Side = 'borrower' | 'lender';
/** How a contract begins, and what becomes of it. */
export type What = 'begin' | 'buyBack' | 'renew' | 'stop' | 'change' | 'release';

export interface Declared {
  business: Business;
  what: What;
  /** Of who says it. */
  side: Side;
  /** It answers the other side's declaration. */
  answer?: 'yes' | 'no';
  /** Is for everybody to read, and names nobody. */
  isIntention?: boolean;
}

const repoFlags: Readonly<Record<string, readonly [What, Side]>> = {
  ...{ [f.XYZHG]: ['begin', 'borrower'], [f.XYNHG]: ['begin', 'lender'] },
  ...{ [f.XYZHGGH]: ['buyBack', 'borrower'], [f.XYNHGGH]: ['buyBack', 'lender'] },
  ...{ [f.ZHGDQXZ]: ['renew', 'borrower'], [f.NHGDQXZ]: ['renew', 'lender'] },
  ...{ [f.ZHGTQZZ]: ['stop', 'borrower'], [f.NHGTQZZ]: ['stop', 'lender'] },
  ...{ [f.ZHGHQ]: ['change', 'borrower'], [f.NHGHQ]: ['change', 'lender'] },
  ...{ [f.ZHGJCZY]: ['release', 'borrower'], [f.NHGJCZY]: ['release', 'lender'] },
};

type Kind = readonly [What, 'yes' | 'no' | undefined];

const answers: Readonly<Record<string, Kind>> = {
  ...{ [kinds.XYHGCQSBQR]: ['begin', 'yes'], [kinds.XYHGCQSBJJ]: ['begin', 'no'] },
  ...{ [kinds.XYHGDQXZQR]: ['renew', 'yes'], [kinds.XYHGDQXZJJ]: ['renew', 'no'] },
  ...{ [kinds.XYHGTQZZQR]: ['stop', 'yes'], [kinds.XYHGTQZZJJ]: ['stop', 'no'] },
  ...{ [kinds.XYHGHQSBQR]: ['change', 'yes'], [kinds.XYHGHQSBJJ]: ['change', 'no'] },
  ...{ [kinds.XYHGJCZYQR]: ['release', 'yes'], [kinds.XYHGJCZYJJ]: ['release', 'no'] },
};

/** How each exchange calls what is declared. */
export const declaredAs: Readonly<Record<Business, Readonly<Record<What, string>>>> = {
  sh: {
    ...{ begin: kinds.XYHGCJSB, buyBack: kinds.XYHGDQQR, renew: kinds.XYHGDQXZ },
    ...{ stop: kinds.XYHGTQZZ, change: kinds.XYHGHQSB, release: kinds.XYHGJCZY },
  },
  sz: {
    ...{ begin: kinds.XYHGCSJY, buyBack: kinds.XYHGDQQR, renew: kinds.XYHGDQXZSB },
    ...{ stop: kinds.XYHGTQSB, change: kinds.XYHGHQGHSB, release: kinds.XYHGJCZYSB },
  },
  loan: {
    ...{ begin: kinds.ZQJDCSJY, buyBack: kinds.ZQJDDQJS, renew: kinds.ZQJDDQXZ },
    ...{ stop: kinds.ZQJDTQZZ, change: kinds.ZQJDZYQBG, release: kinds.ZQJDJCZY },
  },
};

type Said = Omit<Declared, 'business'>;
const whats: readonly What[] = ['begin', 'change', 'stop', 'buyBack', 'renew', 'release'];

/** In the order of their flags: what borrowers declare, then the lender's own, then the answers to these seven. */
const loanFlags: readonly Said[] = [
  ...whats.map((what): Said => ({ what, side: 'borrower' })),
  { what: 'stop', side: 'lender' },
  ...(['yes', 'no'] as const).flatMap((answer): Said[] => [
    ...whats.map((what): Said => ({ what, side: 'lender', answer })),
    { what: 'stop', side: 'borrower', answer },
  ]),
];

export const isOfContracts = (bsflag: string): boolean => bsflag in repoFlags || isOfLoans(bsflag);
const isOfLoans = (bsflag: string) => /^D[A-U]$/.test(bsflag);

/** What is meant, or why that can't be told. */
export function readDeclared(market: string, bsflag: string, kind: string): Declared | string {
  if (isOfLoans(bsflag)) {
    if (market !== marketType.sz) return `该市场不支持债券借贷：${market}`;
    const said = loanFlags[bsflag.charCodeAt(1) - 'A'.charCodeAt(0)]!;
    const expected = declaredAs.loan[said.what];
    return kind === expected ? { business: 'loan', ...said } : `报价类型不正确：${kind}，应为${expected}`;
  }
  if (market !== marketType.sh && market !== marketType.sz) return `该市场不支持协议回购：${market}`;
  const business = market === marketType.sh ? 'sh' : 'sz';
  const [what, side] = repoFlags[bsflag]!;
  if (business === 'sh' && kind === kinds.XYHGYXSB) {
    return what === 'begin'
      ? { business, what, side, isIntention: true }
      : `回购方向与报价类型不符：${bsflag}、${kind}`;
  }
  const own = Object.entries(declaredAs[business]).find(([, code]) => code === kind)?.[0] as What | undefined;
  const [meant, answer] = own ? [own, undefined] : (answers[kind] ?? []);
  if (!meant) return `报价类型不正确：${kind}`;
  if (meant !== what) return `回购方向与报价类型不符：${bsflag}、${kind}`;
  return { business, what, side, ...(answer && { answer }) };
}

/** The flag under which a side says it. */
export function flagOf({ business, what, side, answer }: Declared): string {
  if (business !== 'loan') {
    return Object.entries(repoFlags).find(([, [one, who]]) => one === what && who === side)![0];
  }
  const at = loanFlags.findIndex((one) => one.what === what && one.side === side && one.answer === answer);
  return `D${String.fromCharCode('A'.charCodeAt(0) + at)}`;
}

export const otherSide = (side: Side): Side => (side === 'borrower' ? 'lender' : 'borrower');
