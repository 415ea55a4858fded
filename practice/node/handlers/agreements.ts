/*
 * Answers questions about declared repos and loans of bonds, and about the bonds that stand in
 * pledge. The quote queries for single accounts pass through `declared`, which picks the
 * declarations to the user's projects, and then turn each one into rows with the quote of its
 * account. The pledge queries start from a number, find the instruction, contract or declaration
 * behind it, and test that it belongs to the user before its bonds are listed.
 */
import { numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { marketType, repurchaseQuote } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import type { Declaration } from '../../common/agreements/agreements';
import type { Pledged } from '../../common/agreements/contracts';
import { loanQuote, repoQuotes } from '../../common/agreements/quotes';
import { letterOf } from '../../common/agreements/terms';
import { stkidOf } from '../../common/bonds/terms';
import { hasProject, projectIds } from '../../common/seed-projects';
import { type Call, type Handlers, refuse, texts } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';

// Repos and loans of bonds: what is declared to the user's accounts, and what stands in pledge.

type UserCall = Call & { session: Session };

export const agreementHandlers: Handlers = {
  /** Shanghai's are found by the other trader and a bond, those for everybody without; Shenzhen's by account. */
  [PB_LBM.QUERY_SHREPURCHASE_QUOTE](call, firm) {
    const { params } = call;
    const { market, quote_type, oppo_trader_id, stkcode } = texts(
      params,
      ...(['market', 'quote_type', 'oppo_trader_id', 'stkcode'] as const),
    );
    // Shenzhen is settled before the kind is read, so such a query needs no quote_type, trader or
    // bond code. Every other market takes the path below.
    if (market === marketType.sz) return { sets: [declared(call, firm, 'sz').flatMap(quotesFor(firm))] };
    // Number('') is 0, so an empty kind is made NaN, which equals nothing and ends in the refusal
    // below.
    const kind = Number(quote_type || Number.NaN);
    if (kind === repurchaseQuote.open) {
      // Open intentions go to everybody, so the user's accounts play no part and no project is
      // given to `repoQuotes`.
      const open = [...firm.exchange.agreements.declarations.values()].filter(
        ({ terms, state }) => terms.isIntention && state === 'open',
      );
      // every counter reports them
      const rows = open.flatMap((declaration) => repoQuotes(declaration, undefined));
      return { sets: [rows.flatMap((row) => [row, { ...row, pathtype: 'a' }])] };
    }
    if (kind !== repurchaseQuote.private && kind !== repurchaseQuote.multiPledgedBond) {
      return refuse(-1, `行情类型不正确：${quote_type}`);
    }
    if (!oppo_trader_id) return refuse(-1, '请输入对手交易员代码');
    if (!stkcode) return refuse(-1, '请输入证券代码');
    const isMultiple = kind === repurchaseQuote.multiPledgedBond;
    // The comparison `> 1` binds first: a declaration of one bond gives false and fits the private
    // kind, one of two bonds gives true and is found by either code. The trader was already
    // compared in `declared`.
    const found = declared(call, firm, 'sh').filter(
      ({ terms: { in: bonds } }) =>
        bonds.length > 1 === isMultiple && bonds.some(({ security }) => security.code === stkcode),
    );
    return { sets: [found.flatMap(quotesFor(firm))] };
  },

  // `declared` lets through only loans to a project of the user, so `to` and its projectid are
  // there; an account must exist for that project.
  [PB_LBM.QUERY_SZBONDLENDING_QUOTE]: (call, firm) => ({
    sets: [
      declared(call, firm, 'loan').map((one) =>
        loanQuote(one, firm.exchange.accounts.get(one.to!.projectid!)!.project),
      ),
    ],
  }),

  /** Of an instruction. */
  [PB_LBM.QUERY_PLEDGED_BOND]({ params, session }, { exchange }) {
    const own = new Set(projectIds(session.user.projects));
    const instrsno = numberOf(params['instrsno']);
    // An unknown or foreign instruction gives an empty set here, whereas `exchangedBonds` refuses
    // it.
    const instr = [...exchange.instrs.values()].find((one) => one.instrsno === instrsno && own.has(one.projectid));
    const bonds = (instr?.['impawn_list'] ?? []) as TradeRow[];
    // Quantity and amount are renamed, the other fields pass as they are, and impawn_bs is absent
    // from the row, not undefined, where the bond has none.
    const rows = bonds.map(({ impawnqty: instrqty, impawnamt: instramt, impawn_bs, ...bond }) => ({
      ...{ ...bond, instrqty, instramt },
      ...(impawn_bs !== undefined && { impawn_bs: letterOf(impawn_bs) }),
    }));
    return { sets: [rows] };
  },

  [PB_LBM.QUERY_CONTRACT_PLEDGE_BOND_INFO]({ params, session }, { exchange }) {
    const { projectid, sno, clear_date } = texts(params, 'projectid', 'sno', 'clear_date');
    if (!hasProject(session.user.projects, Number(projectid))) return refuse(-1, '没有该资产单元的权限');
    const own = [...exchange.contracts.of(Number(projectid))];
    // The number asked for stands only in the row built for one side of a contract, so rows are
    // built until one matches.
    const found = own.find(({ contract, side }) => exchange.contracts.row(contract, side)['hs_contract_id'] === sno);
    if (!found) return refuse(-1, `合约编号不存在：${sno}`);
    if (String(found.contract.begun) !== clear_date) return refuse(-1, `成交日期不正确：${clear_date}`);
    return { sets: [found.contract.pledged.map(pledgedRow)] };
  },

  /** Of an instruction that changes a pledge, or of what is declared to an account, each by its number. */
  [PB_LBM.QUERY_ENTRUST_PLEDGE_BOND_INFO]({ params, session }, { exchange, securities }) {
    // An instruction number wins over `sno` when both are sent.
    if (params['instrsno']) return exchangedBonds(params['instrsno'], session, { exchange, securities });
    const declaration = exchange.agreements.declarations.get(textOf(params['sno']));
    const own = projectIds(session.user.projects);
    // Either party may look, the declarer as well as the receiver; `declared` accepts the receiver
    // alone.
    const isOwn = [declaration?.to, declaration?.by].some((one) => one?.projectid && own.includes(one.projectid));
    if (!declaration || !isOwn) return refuse(-1, `申报编号不存在：${textOf(params['sno'])}`);
    const { in: added, out } = declaration.terms;
    // 1 marks bonds going in and 2 those going out, so two in and one out give 1, 1, 2.
    const rows = [...added.map((bond) => [bond, 1] as const), ...out.map((bond) => [bond, 2] as const)];
    return { sets: [rows.map(([bond, impawn_bs]) => ({ ...pledgedRow(bond), impawn_bs }))] };
  },
};

type Books = Pick<Firm, 'exchange' | 'securities'>;

function exchangedBonds(instrsno: unknown, session: Session, { exchange, securities }: Books) {
  const own = projectIds(session.user.projects);
  const instr = [...exchange.instrs.values()].find(
    (one) => one.instrsno === numberOf(instrsno) && own.includes(one.projectid),
  );
  if (!instr) return refuse(-1, `指令序号不存在：${textOf(instrsno)}`);
  const terms = (instr['contractterms'] ?? {}) as TradeRow;
  // Yields at most two rows, the bond going in first; a side without a code is skipped.
  const rows = (['in', 'out'] as const).flatMap((way) => {
    const stkcode = textOf(terms[`trans_${way}_stkcode`]);
    const stock_property = textOf(terms[`stock_property_${way}`]);
    const stkname = securities.get(instr.market, stkcode)?.name ?? '';
    const orderqty = terms[`trans_${way}_stkqty`];
    const bsflag = way === 'in' ? bsFlagConst.ZQRZ : bsFlagConst.ZQCZ;
    return stkcode ? [{ bsflag, stkcode, stkname, stock_property, orderqty }] : [];
  });
  return { sets: [rows] };
}

function pledgedRow({ security, qty, property }: Pledged): TradeRow {
  const { name, stktype } = security;
  return { stkid: stkidOf(security), impawnqty: qty, stock_property: property, name, stktype };
}

const quotesFor =
  ({ exchange }: Firm) =>
  (declaration: Declaration) =>
    repoQuotes(declaration, exchange.accounts.get(declaration.to!.projectid!)!.project);

/** To accounts of the user. What he leaves empty fits everything. */
function declared({ params, session }: UserCall, { exchange }: Firm, business: string): Declaration[] {
  const asked = texts(params, 'projectid', 'oppo_trader_id', 'trade_id', 'cbpconfer_id', 'remark');
  // A project that is not the user's leaves this list empty, so the answer is empty and not a
  // refusal.
  const own = projectIds(session.user.projects).filter((id) => !asked.projectid || id === Number(asked.projectid));
  const ids = new Set(own);
  return [...exchange.agreements.declarations.values()].filter(({ terms, by, to, id, state }) => {
    // trade_id wins over cbpconfer_id, and the number must match whole, while a remark may match
    // in part.
    const number = asked.trade_id || asked.cbpconfer_id;
    return (
      terms.business === business &&
      ids.has(to?.projectid ?? 0) &&
      // loans tell what became of them
      (state === 'open' || business === 'loan') &&
      (!asked.oppo_trader_id || by.trader === asked.oppo_trader_id) &&
      (!number || id === number) &&
      (!asked.remark || textOf(terms.told['bb_remark'] || terms.told['remark']).includes(asked.remark))
    );
  });
}
