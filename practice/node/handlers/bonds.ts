/*
 * Serves bond traders through two tables. `bondQuestions` answers counter functions by number for
 * a project the caller has chosen, and gives bare rows; `bondHandlers` answers terminals with sets
 * or a refusal. Offers come from the agreed trades of the exchange, amounts from its accounts, and
 * traders, investors and dealers from the participants. Queries that name a fund account pass
 * through `ofFundAccount`, which finds the user's project first, and the searches for participants
 * are all built by `lookUp`.
 */
import { div, mul } from '../../../base/core/common/decimal';
import { countersMarkets, marketsOfCounters } from '../../../base/core/common/trade/markets';
import { numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { entrustProp, ftPositionType, marketType } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { fundAccountOf } from '../../common/base-info/accounts';
import { calculate } from '../../common/bonds/calculator';
import { type Participant, participantsOf } from '../../common/bonds/participants';
import { clickRow, mergeRow, shenzhenRow } from '../../common/bonds/quotes';
import { exchangeRateOf } from '../../common/bonds/terms';
import { declaredPreferred } from '../../common/exchange/preferred';
import { pledgedOf, releasable } from '../../common/exchange/standard-bonds';
import { standardOf } from '../../common/securities';
import { type Project, projectIds } from '../../common/seed-projects';
import { type Call, type Handlers, type Reply, refuse, texts } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';

// What bond traders look up: the offers of the fixed-income platforms, and with whom they can trade.

type UserCall = Call & { session: Session };
/** What a counter answers of an account, to what was asked by name. */
export type CounterAnswer = (projectid: number, firm: Firm, asked: TradeRow) => TradeRow[];

const MERGE_QUOTES = 332629;
const PLEDGED = 333115;
/** How much of a security can be sold, given back to an ETF's issuer, or of standard bonds borrowed on. */
const ENABLE_AMOUNT = 333000;
const TRADED = '0';
const TO_ISSUER = 'N';
/** How much of the standard bonds of an exchange is used. */
const USE_RATIO = 333641;
const ratioFields: Readonly<Record<string, string>> = {
  [marketType.sh]: 'sh_use_ratio',
  [marketType.sz]: 'sz_use_ratio',
};

export const bondQuestions: Readonly<Record<number, CounterAnswer>> = {
  [MERGE_QUOTES](_projectid, { exchange }, { stock_code, cbpconfer_id }) {
    // Offers come in groups and are flattened, so that each is tested and shown by itself. An
    // empty bond code or number fits all.
    const all = exchange.agreedTrades.offers.all('merge').flat();
    const wanted = all.filter(
      ({ id, security }) => (!stock_code || security.code === stock_code) && (!cbpconfer_id || id === cbpconfer_id),
    );
    return wanted.map(mergeRow);
  },
  [ENABLE_AMOUNT](projectid, firm, asked) {
    // Standard bonds are tried first, because they are asked for under the code of a repo, which
    // is not the security held.
    const standard = standardIn(projectid, firm, asked);
    if (standard) return [{ enable_amount: standard.sellable }];
    const { entrust_prop, exchange_type, stock_code } = asked;
    // Counters name exchanges in their own way, so the name is translated; an unknown one finds no
    // security and gives no rows.
    const security = firm.securities.get(marketsOfCounters.get(textOf(exchange_type)) ?? '', textOf(stock_code));
    const account = firm.exchange.accounts.get(projectid)!;
    if (!security || ![TRADED, TO_ISSUER].includes(textOf(entrust_prop))) return [];
    const isToIssuer = textOf(entrust_prop) === TO_ISSUER;
    // Giving back to the issuer and selling have separate limits, so the kind of order decides
    // which amount is read.
    const amount = isToIssuer ? account.deliverable(security) : account.sellable(security, ftPositionType.Long);
    return [{ enable_amount: String(amount) }];
  },
  [USE_RATIO](projectid, firm, asked) {
    const standard = standardIn(projectid, firm, asked);
    // Without standard bonds both are NaN, but the next line then returns no rows. With 100 held
    // and 25 used the ratio is a quarter; a holding of zero gives 0 and is never divided by.
    const [whole, used] = [Number(standard?.stkholdqty), Number(standard?.['bzq_rz_qty'])];
    return standard ? [{ [ratioFields[standard.market]!]: whole ? div(used, whole) : 0 }] : [];
  },
  [PLEDGED](projectid, { exchange, securities }) {
    const held = [...exchange.accounts.get(projectid)!.holdings.values()];
    const account = exchange.accounts.get(projectid)!;
    // Holdings under a scheme are left out, and so is whatever has nothing pledged.
    const pledged = held.filter((row) => !row.schemeid && pledgedOf(row) > 0);
    // The total is zero only when no row is left, and then the division below never runs. A bond
    // with 300 of 1200 pledged has a ratio of 0.25.
    const total = pledged.reduce((sum, row) => sum + pledgedOf(row), 0);
    return pledged.map((row, index) => {
      const bond = securities.get(row.market, row.stkcode)!;
      // At 1000 pledged and a rate of 0.95, the standard amount is 950, the limit 95000 (times
      // 100) and the financing amount 85500 (times 90).
      const [amount, rate] = [pledgedOf(row), exchangeRateOf(bond)];
      return {
        ...{ stock_code: bond.code, stock_name: bond.name, exchange_type: countersMarkets.get(row.market) },
        ...{ position_str: String(index + 1), store_amount: amount, pre_in_amount: 0, pre_out_amount: 0 },
        ...{ pre_impawn_amount: mul(amount, rate), pre_impawn_rate: rate, bond_level: 'Z', issue_main_grade: 'X' },
        ...{ cred_bond_conc_ratio: 0, single_conc_ratio: amount / total, main_conc_ratio: amount / total },
        ...{ impawn_out_avl: releasable(account, bond), t0stkavl: row['sellable'], FN_BOND_EXCHANGE_RATE: rate },
        ...{
          FN_BOND_AVL_PLEDGE_QRY: Math.floor(mul(amount, rate)),
          FN_BOND_AVL_PLEDGE_LIMIT_AMT: mul(amount, rate, 100),
        },
        FN_BOND_AVL_FINANCING_AMT: mul(amount, rate, 90),
      };
    });
  },
};

/** The standard bonds of an account at the exchange whose repo is named. */
function standardIn(projectid: number, { exchange }: Firm, { exchange_type, stock_code, entrust_prop }: TradeRow) {
  const market = marketsOfCounters.get(textOf(exchange_type)) ?? '';
  // The repo must belong to the exchange named: 204001 counts for Shanghai and 131810 for
  // Shenzhen, not the other way round. The order kind must also be '4'; otherwise the result is
  // undefined and callers treat the request as one for a common security or give no rows.
  const isRepo = stock_code === { [marketType.sh]: '204001', [marketType.sz]: '131810' }[market];
  const standard = isRepo && textOf(entrust_prop) === '4' ? standardOf(market) : undefined;
  return standard && exchange.accounts.get(projectid)!.holding(standard, ftPositionType.Long);
}

export const bondHandlers: Handlers = {
  [PB_LBM.QUERY_FIXEDINCOME_QUOTE](_call, { exchange: { agreedTrades } }) {
    // `clickRow` takes a group of offers, so each own offer is wrapped as a group of one. Own
    // offers come first.
    const own = agreedTrades.ownOffers(marketType.sh).map((offer) => [offer]);
    return { sets: [[...own, ...agreedTrades.offers.all('click')].map(clickRow)] };
  },
  /** Of each bond the best that is offered. */
  [PB_LBM.QUERY_FIXEDINCOME_MATCH_QUOTE]: (_call, { exchange }) => ({
    sets: [exchange.agreedTrades.offers.all('click').map(clickRow)],
  }),

  [PB_LBM.QUERY_SZFIXEDINCOME_QUOTE]: ofFundAccount((project, params, { exchange }) => {
    const { cbpconfer_id: number, stkcode, entrust_prop } = texts(params, 'cbpconfer_id', 'stkcode', 'entrust_prop');
    if (!number) return refuse(-1, '请输入约定编号');
    if (!stkcode) return refuse(-1, '请输入债券代码');
    const { agreedTrades } = exchange;
    // These fields of the request are repeated in every row.
    const account = { fund_account: fundAccountOf(project), cbpconfer_id: number, entrust_prop };
    // For this kind the offers are reached through the releases asked of the project; for the
    // other kind below they are the offers declared to it, and their status is set to '0'.
    if (entrust_prop === entrustProp.GSJYJC) {
      const asked = agreedTrades.releases.askedOf(project.projectid, { stkcode, number });
      return { sets: [asked.flatMap((order) => agreedTrades.offerOf(order)).map((one) => shenzhenRow(one, account))] };
    }
    if (entrust_prop !== entrustProp.ZQXQXSSB) return refuse(-1, `申报类型不正确：${entrust_prop}`);
    const offers = agreedTrades.declaredTo(project, { stkcode, number });
    return { sets: [offers.map((offer) => shenzhenRow(offer, { ...account, bondtrade_trans_status: '0' }))] };
  }),
  [PB_LBM.QUERY_SZFIXEDINCOME_MATCH_QUOTE]: ofFundAccount((_project, _params, { exchange: { agreedTrades } }) => ({
    sets: [
      [...agreedTrades.ownOffers(marketType.sz), ...agreedTrades.offers.all('match').flat()].map((offer) =>
        shenzhenRow(offer, { entrust_hq_type: '1' }),
      ),
    ],
  })),

  /** To the seats of the user's accounts. */
  [PB_LBM.QUERY_PREFERRED_STOCK_ASSIGN_QUOTE]({ session }, { exchange, securities, projects }) {
    const own = new Set(projectIds(session.user.projects));
    return {
      sets: [
        declaredPreferred(
          exchange,
          securities,
          projects.filter(({ projectid }) => own.has(projectid)),
        ),
      ],
    };
  },

  [PB_LBM.BOND_TRADE_ID_INFO]: lookUp('traderinfo', ['trader', 'tradername'], traderRow),
  [PB_LBM.BOND_TRADE_INVENSTOR_INFO]: lookUp('investorinfo', ['investor', 'companyname'], investorRow),
  [PB_LBM.BOND_TRADE_AGENCY_INFO]: lookUp('memberinfo', ['company', 'companyname'], dealerRow),
  [PB_LBM.BOND_TRADE_ID_INFO_ALL]: lookUp('traderinfo', ['trader', 'tradername'], traderRow),
  [PB_LBM.BOND_TRADE_INVENSTOR_INFO_ALL]: lookUp('investorinfo', ['investor', 'companyname'], investorRow),

  [PB_LBM.Calculate_The_FullPrice_Of_The_Bond]({ params }, { securities, clock }) {
    const row = calculate(params, securities, clock.now());
    // The calculator gives a text when it cannot calculate, and that text becomes the refusal.
    return typeof row === 'string' ? refuse(-1, row) : { sets: [[row]] };
  },

  [PB_LBM.QUERY_TRADE_PARTNER]: ({ session }, { partners }) => ({ sets: [partners.of(session.user.uid)] }),
  [PB_LBM.EDIT_TRADE_PARTNER]({ params, session }, { partners }) {
    // Only a failed edit gives a message; success is answered without sets.
    const errmsg = partners.edit(session.user.uid, params);
    return errmsg ? refuse(-1, errmsg) : {};
  },
};

function traderRow({ market, trader, tradername, company, companyname }: Participant): TradeRow {
  return { market, tradercode: trader, tradername, memberid: company, membername: companyname };
}

function investorRow({ market, investor, investortype, company, companyname }: Participant): TradeRow {
  return {
    ...{ market, investorid: investor, investorname: companyname, investorshortname: companyname.slice(0, 4) },
    ...{ investortype, memberid: company },
  };
}

function dealerRow({ market, company, companyname }: Participant): TradeRow {
  return { market, memberid: company, membername: companyname };
}

/** By the beginning of a code or a part of a name. Several markets are separated by commas. */
function lookUp(
  field: string,
  [code, name]: readonly [keyof Participant, keyof Participant],
  rowOf: (participant: Participant) => TradeRow,
): (call: Call, firm: Firm) => Reply {
  return ({ params }, { projects }) => {
    // The name of the searched field is known only when the handler is built. For dealers it is
    // `memberinfo` itself, so both tests below then check the same text.
    const {
      market,
      investortype,
      memberinfo,
      [field]: wanted = '',
    } = texts(params, ...['market', 'investortype', 'memberinfo', field]);
    // '12' fits the code 1234 but not 0123, while in a name it may stand anywhere.
    const fits = (one: Participant, text: string, code: keyof Participant, name: keyof Participant) =>
      !text || textOf(one[code]).startsWith(text) || textOf(one[name]).includes(text);
    const markets = market ? market.split(',') : [marketType.sh, marketType.sz, marketType.NT];
    const found = new Map<string, TradeRow>();
    for (const one of participantsOf(projects, markets)) {
      const isWanted = fits(one, wanted, code, name) && fits(one, memberinfo ?? '', 'company', 'companyname');
      // Participants who share a code in one market give one row, the first found: two traders of
      // one company make a single dealer.
      const key = `${one.market}:${one[code]}`;
      if (isWanted && (!investortype || one.investortype === investortype) && !found.has(key)) {
        found.set(key, rowOf(one));
      }
    }
    // A missing or zero limit means all rows. It is applied after duplicates are gone, so it
    // counts rows and not participants.
    const limit = numberOf(params['limit_num']) || found.size;
    return { sets: [[...found.values()].slice(0, limit)] };
  };
}

/** Counters know an account by its number there. */
function ofFundAccount(answer: (project: Project, params: TradeRow, firm: Firm) => Reply) {
  return ({ params, session }: UserCall, firm: Firm): Reply => {
    const own = new Set(projectIds(session.user.projects));
    const fundacct = textOf(params['fundacct']);
    // The account must be among the user's own, so a foreign number is refused just like an
    // unknown one, and `answer` runs only with a project of the user.
    const project = firm.projects.find((one) => own.has(one.projectid) && fundAccountOf(one) === fundacct);
    return project ? answer(project, params, firm) : refuse(-1, `资金账户不存在：${fundacct}`);
  };
}
