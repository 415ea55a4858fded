import {
  isAgreementTrade,
  isNonTrading,
  isPreferredStockAssign,
  isRepoTrade,
} from '../../../base/core/common/trade/flags';
import { isETFStkType } from '../../../base/core/common/trade/security-kinds';
import { businessProps } from '../../../base/core/common/vocabulary/business-props';
import { ftPositionType, StockOptionHoldDirection } from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst as f } from '../../../base/core/common/vocabulary/trade-types';
import { isOfContracts } from '../agreements/declared';
import { describedFlags } from '../described-businesses';
import type { Security } from '../securities';

/** What a business flag does to money and holdings. */
export interface Deal {
  side: 'buy' | 'sell';
  /** Of the holding that it changes. Options have codes of their own. */
  direction: string;
  /** Pays for more of the holding; else gives some of it back. */
  opens: boolean;
  /**
   * Who borrows in a repo uses up standard bonds, who lends has no holding. What is lent on credit is none of the account's.
   * Funds make their shares and take them back at what they are worth. Two sides agree on blocks and on platform trades, and on
   * contracts: repos and loans of bonds, which the book of contracts moves. New issues are subscribed to until lots are drawn. Requests to banks and issuers never meet an
   * order, nor do declarations that another side has to answer.
   */
  kind: 'trade' | 'agreed' | 'repo' | 'lent' | 'fund' | 'exercise' | 'request' | 'contract' | 'issue';
}

const { Long, Short } = ftPositionType;
const { right, duty, cover } = StockOptionHoldDirection;

/** Gives of a holding, which is kept for it meanwhile. */
export const isOfHolding = ({ opens, kind }: Deal): boolean =>
  !opens && ['trade', 'agreed', 'repo', 'fund', 'exercise'].includes(kind);

/** An ETF that is made of a basket, or becomes one. */
export const isOfIssuer = ({ kind }: Deal, { stktype }: Security): boolean => kind === 'fund' && isETFStkType(stktype);

/** What is held, and not owed. */
export const isLong = (direction: string): boolean => direction === Long || direction === right;

const deal = (side: Deal['side'], direction: Deal['direction'], opens: boolean): Deal => ({
  side,
  direction,
  opens,
  kind: 'trade',
});

const contracts: Readonly<Record<string, Deal>> = {
  [f.MRKC]: deal('buy', Long, true),
  [f.MCPC]: deal('sell', Long, false),
  [f.MCKC]: deal('sell', Short, true),
  [f.MRPC]: deal('buy', Short, false),
};

/** Options that are exercised are kept until the day is settled, and meet no market. */
const options: Readonly<Record<string, Deal>> = {
  [f.GGQQMK]: deal('buy', right, true),
  [f.GGQQMP]: deal('buy', duty, false),
  [f.GGQQSK]: deal('sell', duty, true),
  [f.GGQQSP]: deal('sell', right, false),
  [f.GGQQBK]: deal('sell', cover, true),
  [f.GGQQBP]: deal('buy', cover, false),
  [f.QQRGXQ]: { ...deal('buy', right, false), kind: 'exercise' },
  [f.QQRHXQ]: { ...deal('sell', right, false), kind: 'exercise' },
};

export const isFuturesFlag = (bsflag: string): boolean => bsflag in contracts;
export const isOptionFlag = (bsflag: string): boolean => bsflag in options;
export const isExercise = (bsflag: string): boolean => bsflag === f.QQRGXQ || bsflag === f.QQRHXQ;
/** Gives back what was borrowed, without a trade. */
export const isRepayment = (bsflag: string): boolean => [f.XJHK, f.XQHQ, f.ZXXQHQ].includes(bsflag as typeof f.XJHK);
/** Of the shares of a fund that isn't there yet. */
export const isSubscription = (bsflag: string): boolean => bsflag === f.JJRG || bsflag === f.WSXJRG;
export const ofEtfs: ReadonlySet<string> = new Set([f.ETFSG, f.ETFSH, f.WSXJRG]);
const ofFunds = new Set<string>([...ofEtfs, f.JJSG, f.JJSH, f.JJRG]);

const lent: Readonly<Record<string, Deal>> = {
  [f.RQMC]: { ...deal('sell', Long, false), kind: 'lent' },
  [f.ZXRQMC]: { ...deal('sell', Long, false), kind: 'lent' },
  [f.MQHQ]: { ...deal('buy', Long, true), kind: 'lent' },
  [f.ZXMQHQ]: { ...deal('buy', Long, true), kind: 'lent' },
};

/** What two sides agree on is traded like anything else once they do. Intentions, enquiries and releases are not. */
const agreed: ReadonlySet<string> = new Set([
  ...[f.DZJYB, f.DZJYS, f.DJB, f.DJS, f.HBQRMR, f.HBQRMC, f.QRWTMR, f.QRWTMC, f.GDSYMR, f.GDSYMC],
  ...[f.XQBXSSB, f.XQSXSSB, f.XQBXSQR, f.XQSXSQR, f.XQBDJSB, f.XQSDJSB, f.XQBDJQR, f.XQSDJQR],
]);

/** Nothing is paid for intentions, requests for passwords, or wishes to release a trade or to have a declaration refused. */
const isFree: ReadonlySet<string> = new Set([f.YXB, f.YXS, f.XSWTJJ, f.XQBJYJCSB, f.XQSJYJCSB, f.MMFWJH]);

/** Waits for the other side of the trade. */
const isDeclared = (bsflag: string) => isAgreementTrade(bsflag) || isPreferredStockAssign(bsflag);

export function dealOf(bsflag: string): Deal | undefined {
  const props = businessProps[bsflag];
  if (!props) return undefined;
  const known = contracts[bsflag] ?? options[bsflag] ?? lent[bsflag];
  if (known) return known;
  const isSale = props.opType === 'Sale';
  if (bsflag === f.XGSG) return { ...deal('buy', Long, true), kind: 'issue' };
  if (isOfContracts(bsflag)) return { ...deal(isSale ? 'sell' : 'buy', Long, false), kind: 'contract' };
  // the price is what money costs: who lends sells
  if (isRepoTrade(bsflag)) return { ...deal(isSale ? 'sell' : 'buy', Long, isSale), kind: 'repo' };
  if (ofFunds.has(bsflag)) return { ...deal(isSale ? 'sell' : 'buy', Long, !isSale), kind: 'fund' };
  if (agreed.has(bsflag)) return { ...deal(isSale ? 'sell' : 'buy', Long, !isSale), kind: 'agreed' };
  if (isFree.has(bsflag) || describedFlags.has(bsflag)) {
    return { ...deal(isSale ? 'sell' : 'buy', Long, false), kind: 'request' };
  }
  const kind = isNonTrading(bsflag) || isDeclared(bsflag) || !props.opType ? 'request' : 'trade';
  return { ...deal(isSale ? 'sell' : 'buy', Long, !isSale), kind };
}
