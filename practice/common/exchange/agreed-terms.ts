/*
 * Sorts a row of an agreed trade by what its declaration does and checks its terms, giving ''
 * where nothing stands against them. `howOf` comes first, since its answer decides which fields
 * are needed. `termsRefusal` then goes from the price to the platform's rules and on to the other
 * side's codes, and stops at the first objection. Nothing is kept between calls. `AgreedTrades`
 * asks for a refusal before it looks up an offer, and uses the same functions again to pair
 * declarations, so a change here alters both checking and matching.
 */
import type { TradeRow } from '../../../base/core/common/trade/row';
import { textOf } from '../../../base/core/common/trade/row';
import { Bond_Investor_Type, FixedIncomeType, marketType } from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst as f } from '../../../base/core/common/vocabulary/trade-types';
import { type Board, isOnPlatform } from '../bonds/offers';
import { type Participant, participantOf } from '../bonds/participants';
import { mayBeSettled } from '../bonds/terms';
import type { Security } from '../securities';
import type { Project } from '../seed-projects';

// What is said of a trade that two sides agree on, and what the exchange refuses. Each refusal names its field.

/**
 * Both sides declare the same, and name each other or nobody; one offers at a firm price; what answers such an offer, or a
 * declaration.
 */
export type How = 'named' | 'priced' | 'offered' | 'answer' | 'confirm';

/**
 * A flag missing here gives undefined, which `termsRefusal` lets through as no agreed trade.
 */
const hows: Readonly<Record<string, How>> = {
  ...{ [f.DZJYB]: 'named', [f.DZJYS]: 'named', [f.HBQRMR]: 'named', [f.HBQRMC]: 'named' },
  ...{ [f.QRWTMR]: 'named', [f.QRWTMC]: 'named', [f.XQBXSSB]: 'named', [f.XQSXSSB]: 'named' },
  ...{ [f.DJB]: 'priced', [f.DJS]: 'priced', [f.XQBDJSB]: 'offered', [f.XQSDJSB]: 'offered' },
  ...{ [f.XQBHBSB]: 'answer', [f.XQSHBSB]: 'answer' },
  ...{ [f.XQBDJQR]: 'answer', [f.XQSDJQR]: 'answer', [f.XQBXSQR]: 'confirm', [f.XQSXSQR]: 'confirm' },
};
/**
 * With the two flags of `ofShanghai` the kind hangs on `fixincome_type`: GDSYMR is an 'answer'
 * with `click` but 'offered' with `ensure`.
 */
const inShanghai: Readonly<Record<string, How>> = {
  ...{ [FixedIncomeType.specify]: 'named', [FixedIncomeType.ensure]: 'offered' },
  ...{ [FixedIncomeType.click]: 'answer', [FixedIncomeType.merge]: 'answer' },
};

const ofShanghai = (bsflag: string) => bsflag === f.GDSYMR || bsflag === f.GDSYMC;
/**
 * Besides Shanghai's two, flags of exactly two characters count: B and then A to D or M to P.
 */
const ofPlatforms = (bsflag: string) => ofShanghai(bsflag) || /^B[A-DM-P]$/.test(bsflag);

export function howOf({ bsflag, fixincome_type }: TradeRow): How | undefined {
  const flag = textOf(bsflag);
  return ofShanghai(flag) ? inShanghai[textOf(fixincome_type)] : hows[flag];
}

/** Where what is answered stands. */
export function boardOf({ bsflag, fixincome_type }: TradeRow): Board {
  // Merge has to be tested first, as a Shanghai flag would otherwise give 'click'.
  if (fixincome_type === FixedIncomeType.merge) return 'merge';
  return ofShanghai(textOf(bsflag)) ? 'click' : 'match';
}

/** Terminals write the same under several names. */
export const numberOfAgreement = ({ contractno, cbpconfer_id }: TradeRow) => textOf(contractno || cbpconfer_id);
/**
 * The first filled field wins, so a contract number counts only where neither `exec_id` nor
 * `quote_id` is given.
 */
export const answeredBy = ({ exec_id, quote_id, contractno, cbpconfer_id }: TradeRow) =>
  textOf(exec_id || quote_id || contractno || cbpconfer_id);

interface Code {
  caption: string;
  /**
   * The participant's field that `told` is compared with.
   */
  of: keyof Participant & ('seat' | 'trader' | 'investor' | 'company');
  told: string;
}

/** Who the other side is said to be. */
export function codesOf(terms: TradeRow): Code[] {
  const { bsflag, market, targetseat, trdrivaltrader, contactor, trdrivalinvestor, trdrivalcompany } = terms;
  // Off the platforms a seat alone tells who it is. On them the trader comes first, and
  // `AgreedTrades.agree` compares the first entries of both sides.
  if (!ofPlatforms(textOf(bsflag))) return [{ caption: '对方席号', of: 'seat', told: textOf(targetseat) }];
  const trader: Code = { caption: '对方交易员代码', of: 'trader', told: textOf(trdrivaltrader || contactor) };
  if (market === marketType.sh) return [trader];
  return market === marketType.sz
    ? [trader, { caption: '对方交易主体代码', of: 'investor', told: textOf(trdrivalinvestor) }]
    : [trader, { caption: '对方交易商代码', of: 'company', told: textOf(trdrivalcompany) }];
}

/**
 * A code left blank matches nobody here, whereas `termsRefusal` lets it match everyone.
 */
export const names = (terms: TradeRow, other: Participant): boolean =>
  codesOf(terms).every(({ of, told }) => told !== '' && other[of] === told);

interface Asked {
  terms: TradeRow;
  project: Project;
  security: Security;
  participants: readonly Participant[];
  /** The other side may still be filled in by who orders it. */
  isOpen: boolean;
}

/** Why a declaration can't be made as it stands, or ''. */
export function termsRefusal({ terms, project, security, participants, isOpen }: Asked): string {
  const bsflag = textOf(terms.bsflag);
  // Must precede `howOf`, which gives undefined for an unknown type, and the row would then pass
  // unchecked.
  if (ofShanghai(bsflag) && !inShanghai[textOf(terms.fixincome_type)]) {
    return `固收申报类型不正确：${textOf(terms.fixincome_type)}`;
  }
  const how = howOf(terms);
  if (!how) return '';
  // Written as a negation so that NaN from a missing price is refused along with zero and
  // negatives.
  if (!(Number(terms.instrprice) > 0)) return '请输入价格';
  if (ofPlatforms(bsflag)) {
    const unfit = platformRefusal(terms, project, security);
    if (unfit) return unfit;
  }
  // Passes false, not `isOpen`: the number of what is answered can't be left for later.
  if (how === 'answer' || how === 'confirm') return missing(false, [answeredBy(terms), '报价编号']);
  if (how !== 'named') return '';
  const codes = codesOf(terms);
  for (const { caption, of, told } of codes) {
    if (told && !participants.some((one) => one[of] === told)) return `${caption}不存在：${told}`;
  }
  // Each code may exist and the pair still be wrong: the trader of one participant with the
  // company of another passes the loop but leaves nobody here. Blank codes rule nobody out.
  const others = participants.filter((one) => codes.every(({ of, told }) => !told || one[of] === told));
  if (!others.length) return `${codes.map(({ caption }) => caption).join('与')}不符`;
  // Waits until all codes are filled, and refuses only if no other account shares them.
  if (codes.every(({ told }) => told) && others.every(({ projectid }) => projectid === project.projectid)) {
    return `${codes[0]!.caption}不能是本方的`;
  }
  // Shenzhen asks for a number where a broker stands between
  const isFree = market(terms, marketType.sz) && ofPlatforms(bsflag) && !others.every(isBroker);
  // The exemption ends once everyone who still fits is a broker, so filling in a code can make the
  // number necessary.
  const number: Field[] = isFree ? [] : [[numberOfAgreement(terms), '约定编号']];
  return missing(isOpen, ...codes.map(({ told, caption }): Field => [told, caption]), ...number);
}

const market = (terms: TradeRow, code: string) => terms.market === code;
const brokers: readonly string[] = Object.values(Bond_Investor_Type);
const isBroker = ({ investortype }: Participant) => brokers.includes(investortype);

type Field = readonly [value: unknown, caption: string];

/**
 * Reports the first blank field in the order given; `isOpen` lets all of them be blank.
 */
function missing(isOpen: boolean, ...fields: readonly Field[]): string {
  const empty = isOpen ? undefined : fields.find(([value]) => !textOf(value));
  return empty ? `请输入${empty[1]}` : '';
}

function platformRefusal(terms: TradeRow, project: Project, security: Security): string {
  const bsflag = textOf(terms.bsflag);
  // what sheets declare in Shanghai has the flags of the other platforms
  if (ofShanghai(bsflag) && security.market !== marketType.sh) return '业务类别与交易市场不符';
  if (!isOnPlatform(security)) return '该证券不在固定收益平台交易';
  // Each of these may be left blank; only a filled one is compared.
  const { settle_type, trader_id, bond_investor_id } = terms;
  if (settle_type && !mayBeSettled(security, textOf(settle_type)))
    return `该债券不支持结算方式：${textOf(settle_type)}`;
  const own = participantOf(project, security.market);
  if (trader_id && trader_id !== own.trader) return `本方交易员代码不正确：${textOf(trader_id)}，应为${own.trader}`;
  if (bond_investor_id && bond_investor_id !== own.investor) {
    return `本方交易主体代码不正确：${textOf(bond_investor_id)}，应为${own.investor}`;
  }
  return '';
}
