/*
 * Answers what trading screens ask about accounts, securities, quotes and baskets. Each entry is
 * keyed by a function number, takes the call's parameters and the shared firm, and gives back sets
 * of rows or a refusal with a text. Most entries just read and leave the making of rows to
 * imported helpers; those that write either mark an account as active or change baskets. Credit
 * and futures queries go through ofAccount, which checks the account before rows are made, while
 * productsOf and worthOf do the longer work for fund products and baskets.
 */
import { getStkid } from '../../../base/core/common/trade/record-keys';
import { numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { isBuyBackStkType, isETFStkType } from '../../../base/core/common/trade/security-kinds';
import {
  accountBusiFlag,
  asset_fundacctstatus,
  FixedIncomeTradingType,
  marketType,
} from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { rowsToObjects } from '../../../base/schema/common/convert';
import {
  collateralRows,
  creditRateRow,
  exchangeRateRow,
  futuresMarginRows,
  priceStepRows,
  priceUnitRow,
  putBackRows,
  quoteRow,
  repoDaysRow,
  reportModeRows,
  structuredFundRows,
  targetRows,
} from '../../common/base-info/account-data';
import { assetRow, fundAccountOf } from '../../common/base-info/accounts';
import { constituentRows, lofRows } from '../../common/base-info/funds';
import { newIssueRows, unlistedRows } from '../../common/base-info/new-issues';
import { isBond } from '../../common/bonds/terms';
import { allotmentRows } from '../../common/exchange/subscriptions';
import { fundProductSets } from '../../common/fund-products';
import { productRow } from '../../common/holding-reports';
import type { Securities, Security } from '../../common/securities';
import { hasProject, type Project, projectIds } from '../../common/seed-projects';
import { type Call, type Handlers, type Reply, refuse, texts } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';

/**
 * A call with a session for certain, for handlers that need to know the user.
 */
type UserCall = Call & { session: Session };
/**
 * Made once at load, to test a trading type that arrives as plain text.
 */
const tradingTypes = new Set<string>(Object.values(FixedIncomeTradingType));

/** What trading screens load beside the records: by account, by security, and the user's baskets. */
export const accountDataHandlers: Handlers = {
  [PB_LBM.ACCOUNT_ACTIVE]({ params, session }, { projects }) {
    const projectid = numberOf(params.projectid);
    const project = projects.find((one) => one.projectid === projectid);
    // An account that doesn't exist and one that isn't the user's get the same answer.
    if (!project || !hasProject(session.user.projects, projectid)) return refuse(-1, '没有该资产单元');
    // Written to the firm's own project object, so other handlers see it at once.
    project.isActive = true;
    return { sets: [[{ projectid, fundacctstatus: asset_fundacctstatus.yes }]] };
  },

  /** Accounts that are no professionals' were opened with an older text. */
  [PB_LBM.AGREEMENT_RE_SIGN_LIST]({ params, session }, { projects }) {
    // A set, as it is asked once for every project of the firm.
    const own = new Set(projectIds(session.user.projects));
    const older = projects.filter(({ projectid, projectname }) => own.has(projectid) && projectname === '普通投资者');
    // The customer number is taken from the row that assetRow makes, so rows are made first and
    // filtered after. If nothing fits, the reply is an empty set and not a refusal.
    const rows = older.map(assetRow).filter(({ custid }) => custid === textOf(params.custid));
    return { sets: [rows.map(({ fundacct }) => ({ fundAccount: fundacct, serviceCode: 'JN', varietyKind: '1' }))] };
  },

  // what counters know of an account is in the books already
  [PB_LBM.DATA_SYNC]({ params, session }, { projects }) {
    const own = new Set(projectIds(session.user.projects));
    // of a product, or of one of its accounts by number
    const { fundid, fundacct } = texts(params, 'fundid', 'fundacct');
    // A fundid that is empty, "0" or no number counts as not given, since Number() then yields 0
    // or NaN; the account number decides instead. With a usable fundid, fundacct is ignored.
    const isMeant = (one: Project) =>
      Number(fundid) ? one.fundid === Number(fundid) : fundAccountOf(one) === fundacct;
    // Nothing is loaded: an empty reply says that it went well. One account that is both the
    // user's and meant is enough.
    return projects.some((one) => own.has(one.projectid) && isMeant(one)) ? {} : refuse(-1, '没有该产品');
  },

  [PB_LBM.QUERY_CLTRL_INFO]: ofAccount(accountBusiFlag.credit, (project, { market }, { securities }) =>
    collateralRows(securities, project, textOf(market)),
  ),
  [PB_LBM.QUERY_TARGET_STOCK_INFO]: ofAccount(accountBusiFlag.credit, (project, { market }, { securities }) =>
    targetRows(securities, project, textOf(market)),
  ),
  // what counters know of an account is in the books already
  [PB_LBM.REALOAD_SUBJECT_DATA]: ofAccount(accountBusiFlag.credit, () => []),
  [PB_LBM.QUERY_TARGET_STOCK_RATE_INFO]: ofAccount(accountBusiFlag.credit, (project) => [creditRateRow(project)]),
  [PB_LBM.QUERY_FUTURES_MARGIN]: ofAccount(accountBusiFlag.futures, (project, _params, { securities }) =>
    futuresMarginRows(securities, project),
  ),

  [PB_LBM.QUERY_ETF_DETAIL_INFO_SIMPLE]({ params }, { securities }) {
    const { market, ofcode, chaneltype } = texts(params, 'market', 'ofcode', 'chaneltype');
    // The fund is looked up by ofcode as a security code. One that exists but is no ETF is refused
    // like an unknown one.
    const fund = securities.get(market, ofcode);
    return fund && isETFStkType(fund.stktype)
      ? { sets: [constituentRows(securities, fund, chaneltype)] }
      : refuse(-1, 'ETF不存在');
  },
  [PB_LBM.QUERY_LOF_REDEMPTION]: (_call, { securities }) => ({ sets: [lofRows(securities)] }),
  /** Of one that is bought over the counter: what it is, its last report, its terms and limits. */
  [PB_LBM.QUERY_FUND_PRODUCTS]({ params }, { securities, projects, clock }) {
    // Two ways to ask: with a field list the conditions name the products and the other parameters
    // don't count; without it, stkcode names a single one.
    if (params.field_list) return productsOf(rowsToObjects(params.field_list), securities);
    // The market isn't asked for: products are looked up under this one alone.
    const fund = securities.get(marketType.CW, textOf(params.stkcode));
    if (!fund) return refuse(-1, '没有该产品');
    return {
      sets: fundProductSets(
        fund,
        projects.find(({ projectid }) => projectid === numberOf(params.projectid)),
        clock.now(),
      ),
    };
  },
  [PB_LBM.QUERY_STRUCTURE_FUND]: (_call, { securities }) => ({ sets: [structuredFundRows(securities)] }),
  [PB_LBM.QUERY_RPTMODE_CONFIG]: () => ({ sets: [reportModeRows] }),
  [PB_LBM.QUERY_EXCHRATE]: (_call, { securities }) => ({ sets: [securities.of(isBond).map(exchangeRateRow)] }),

  [PB_LBM.QUERY_BUYBACK_LIST](_call, { securities, exchange }) {
    // Taken once, so that all rows count their days from the same date.
    const today = exchange.moment().date;
    const repos = securities.of(({ stktype }) => isBuyBackStkType(stktype));
    return { sets: [repos.map((repo) => repoDaysRow(repo, today))] };
  },

  [PB_LBM.QUERY_FIXEDINCOME_PRICE_UNIT]({ params }, { securities }) {
    const { market, stkcode, tradingtype } = texts(params, 'market', 'stkcode', 'tradingtype');
    // Checked before any bond is looked up, so a wrong type is refused even when no code is known.
    if (!tradingTypes.has(tradingtype)) return refuse(-1, `交易方式不存在：${tradingtype}`);
    // Several codes may come in one text, parted by commas, all of the same market. Codes that are
    // unknown or no bonds are left out without a word: of "A,B,C", with B unknown and C a share,
    // just the row of A comes back.
    const bonds = stkcode.split(',').map((code) => securities.get(market, code));
    return { sets: [bonds.flatMap((bond) => (bond && isBond(bond) ? [priceUnitRow(bond, tradingtype)] : []))] };
  },

  [PB_LBM.QUERY_HK_PRICE_DIFFERENCES]: () => ({ sets: [priceStepRows()] }),

  [PB_LBM.QUERY_QUOTE]({ params }, { securities, prices, clock }) {
    // Rows keep the order of the request, and a security that is named twice is quoted twice.
    // Unknown ones are dropped below, so the reply can be shorter than the request.
    const wanted = rowsToObjects(params.stkpack).map((row) => securities.get(textOf(row.market), textOf(row.stkcode)));
    return { sets: [wanted.flatMap((security) => (security ? [quoteRow(security, prices, clock.now())] : []))] };
  },

  /** Of everything that the named accounts hold. */
  [PB_LBM.QUERY_HOLDQRY_QUOTE]({ params, session }, { exchange, securities, prices, clock }) {
    const own = new Set(projectIds(session.user.projects));
    // A set, so that a security held by two of the accounts is quoted once. This relies on
    // securities.get giving the same object for the same code.
    const held = new Set<Security>();
    for (const { projectid } of rowsToObjects(params.projectidpack)) {
      // One account that isn't the user's refuses the whole request, even if the others are.
      if (!own.has(numberOf(projectid))) return refuse(-1, '没有该资产单元的权限');
      // The `!` here and below rest on two rules: the exchange has an account for each project a
      // user owns, and whatever is held is among the securities.
      for (const { market, stkcode } of exchange.accounts.get(numberOf(projectid))!.holdings.values()) {
        held.add(securities.get(market, stkcode)!);
      }
    }
    return { sets: [[...held].map((security) => quoteRow(security, prices, clock.now()))] };
  },

  [PB_LBM.CACHE_INDEX_INFO]: ({ params, session }, { baskets, securities, prices }) => ({
    sets: [
      baskets.of(session.user.uid, textOf(params['indextype']) || undefined).map((template) => {
        const members = baskets.membersOf(template.indexid, session.user.uid) ?? [];
        // The worth comes after the template in the spread, so figures worked out now replace
        // fields of the same name. A basket without members gets a risedownrate of 0 and no
        // stkasset or profit of its own from worthOf.
        return { ...template, ...worthOf(members, securities, prices) };
      }),
    ],
  }),
  [PB_LBM.QUERY_INDEX_DETAIL_INFO_SIMPLE]({ params, session }, { baskets }) {
    const members = baskets.membersOf(textOf(params.indexid), session.user.uid);
    // A basket that membersOf doesn't find for this user is refused; one that is merely empty
    // gives an empty set. stkid is worked out from the row itself.
    return members ? { sets: [members.map((row) => ({ ...row, stkid: getStkid(row) }))] } : refuse(-1, '篮子不存在');
  },
  [PB_LBM.CREATE_INDEX_INFO]({ params, session }, { baskets }) {
    // manage gives either an error text or the number of the basket, which the terminal gets back.
    const { error, indexid } = baskets.manage(params, session.user.uid, session.user.isAdmin);
    return error ? refuse(-1, error) : { sets: [[{ indexid }]] };
  },
  /** Tells how far it is. */
  [PB_LBM.IMPORT_INDEX_STK_DETAIL]({ params, session }, { baskets, securities }) {
    if (textOf(params.opermode) !== '1') return refuse(-1, '不支持的导入方式');
    const rows = rowsToObjects(params.data);
    // Refused before fill is called, so an empty import leaves the basket as it was.
    if (!rows.length) return refuse(-1, '篮子没有成分证券');
    const error = baskets.fill(textOf(params.indexid), rows, session.user.uid, securities);
    // Two replies to one call. fill has returned before either is made, so 50 and 100 are steps of
    // the report, not of the work.
    return error ? refuse(-1, error) : [50, 100].map((percent) => ({ sets: [[{ percent }]] }));
  },
  [PB_LBM.BATCH_CREATE_INDEX_INFO]({ params, session }, { baskets, securities }) {
    // Unlike the import, which fills a basket by its number, this takes the basket and its members
    // in one call.
    const error = baskets.create(params, rowsToObjects(params.indexstk), session.user.uid, securities);
    return error ? refuse(-1, error) : {};
  },
  [PB_LBM.CREATE_INDEX_DETAIL_INFO]({ params, session }, { baskets, securities }) {
    // isAdmin may be missing on a user and then counts as false.
    const { uid, isAdmin = false } = session.user;
    // With an action a single member is changed, and administrators are told apart. Without one
    // the whole list in `data` is handed to setMembers, which learns just who the user is.
    const error = params['action']
      ? baskets.changeMember(params, uid, isAdmin, securities)
      : baskets.setMembers(textOf(params.indexid), rowsToObjects(params.data), uid, securities);
    return error ? refuse(-1, error) : {};
  },
  [PB_LBM.QUERY_PUT_BACK_INFO]: (_call, { securities, clock }) => ({ sets: [putBackRows(securities, clock.now())] }),
  /** Of today, or with `listflag` 0 those that aren't listed yet. */
  [PB_LBM.QUERY_IPO_Info]: ({ params }, { clock }) => ({
    sets: [textOf(params.listflag) === '0' ? unlistedRows(clock.now()) : newIssueRows],
  }),
  [PB_LBM.QUERY_IPO_MATE_HIT]({ session }, { exchange, clock }) {
    // Projects for which the exchange has no account are left out: flatMap drops the empty list.
    const own = projectIds(session.user.projects).flatMap((projectid) => exchange.accounts.get(projectid) ?? []);
    return { sets: [allotmentRows(own, clock.now())] };
  },
};

/** Of several, by a condition for each field. */
function productsOf(conditions: readonly TradeRow[], securities: Securities): Reply {
  // Just the condition on secucode with `in` counts; others in the list are passed over. Without
  // it, value is undefined and the check below refuses.
  const { value } = conditions.find(({ name, symbol }) => name === 'secucode' && symbol === 'in') ?? {};
  // Accepts the form ('A01','A02') and nothing looser: a blank after the comma, a missing quote or
  // an empty pair of brackets doesn't match. The group is what stands between the brackets.
  const [, list] = /^\(('\w+'(?:,'\w+')*)\)$/.exec(textOf(value)) ?? [];
  if (!list) return refuse(-1, `产品代码条件有误：${textOf(value)}`);
  // Cuts the quotes off: 'A01' with its quotes becomes A01.
  const codes = list.split(',').map((code) => code.slice(1, -1));
  // Codes without a product are dropped, so the reply may have fewer rows than codes.
  return { sets: [codes.flatMap((code) => securities.get(marketType.CW, code) ?? []).map(productRow)] };
}

/** What a basket is worth now, and how it has moved today. Of weights only the latter is known. */
function worthOf(members: readonly TradeRow[], securities: Securities, prices: Firm['prices']): TradeRow {
  // Worth at the last price, worth at the previous close, and the weighted move. 100 of one at 11
  // after 10, and 200 of another at 19 after 20, give 4900 now and 5000 before: a profit of -100
  // and a rate of -0.02.
  let [now, before, moved] = [0, 0, 0];
  for (const { market, stkcode, qty, rightrate } of members) {
    const security = securities.get(textOf(market), textOf(stkcode));
    if (!security) continue;
    const { last } = prices.quote(security);
    // `|| 0` turns a quantity that is no number into 0; a single NaN would otherwise spoil the
    // whole sum.
    now += last * (numberOf(qty) || 0);
    before += security.close * (numberOf(qty) || 0);
    // Weights of 0.4 and 0.6 on moves of +10% and -5% add up to 0.04 - 0.03 = 0.01. To compare
    // with the other rate, weights must be fractions that sum to 1.
    moved += (numberOf(rightrate) || 0) * (last / security.close - 1);
  }
  const cents = (value: number) => Math.round(value * 100) / 100;
  // Without quantities there is nothing to divide by, so the rate comes from the weights, and
  // worth and profit are left out.
  if (!before) return { risedownrate: Math.round(moved * 1e4) / 1e4 };
  return {
    stkasset: cents(now),
    profit: cents(now - before),
    risedownrate: Math.round((now / before - 1) * 1e4) / 1e4,
  };
}

/** Rows of one of the user's accounts, which must be of the kind that has them. */
function ofAccount(busiflag: string, rows: (project: Project, params: TradeRow, firm: Firm) => readonly TradeRow[]) {
  // Makes the handler; the checks run at each call, and `rows` is called just after they have
  // passed.
  return ({ params, session }: UserCall, firm: Firm): Reply => {
    const projectid = numberOf(params.projectid);
    const project = firm.projects.find((one) => one.projectid === projectid);
    if (!project || !hasProject(session.user.projects, projectid)) return refuse(-1, '没有该资产单元的权限');
    // Told apart from the refusal above: the account is the user's, but of another kind.
    if (project.busiflag !== busiflag) return refuse(-1, '资产单元没有该业务');
    return { sets: [rows(project, params, firm)] };
  };
}
