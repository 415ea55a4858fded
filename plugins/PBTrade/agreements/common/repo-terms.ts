/*
 * Builds the rows that describe a running repo and that go out with a declaration about it. The
 * contract as agreed is read by `held`, while `settlementOf` works out dates and amounts for a
 * term that begins today; both use the same field names, so `standing` and `settled` can label
 * them. The case and its terms then go through `told`, which chooses the other side, adds what
 * `storedOf` picks out under `oriParam`, and shapes the rest by market. Nothing here keeps state.
 */
import { bprsrcStatus, bprsrcStatusSZ, Dict, marketType, type RepoCalc, type TradeRow, textOf } from '@ob/trade';
import { contractSno } from './contracts';
import type { Case, Fact } from './operation';
import { YUAN } from './operation-fields';

// What is known of an agreed repo that runs, and what every declaration about it tells.

export type Market = 'sh' | 'sz';
/**
 * Whatever isn't Shanghai's code counts as Shenzhen, a blank market too.
 */
export const marketOf = ({ market }: TradeRow): Market => (textOf(market) === marketType.sh ? 'sh' : 'sz');

/**
 * Field name, label and, where there is one, unit. The names have to be keys of what `held`
 * returns.
 */
export const standing: readonly Fact[] = [
  ['contractSno', '合约编号'],
  ['direction', '回购方向'],
  ['security', '质押券'],
  ['instrqty', '质押数量', '张'],
  ['denomination', '券面总额', YUAN],
  ['ratio', '折算比例', '%'],
  ['oriMatchdate', '首次成交日'],
  ['oppo', '对手方'],
];

export const settled: readonly Fact[] = [
  ['price', '回购利率', '%'],
  ['buybackDays', '回购期限', '天'],
  ['buybackMatchdate', '回购到期日'],
  ['settleDate', '到期结算日'],
  ['takeUpDay', '占款天数', '天'],
  ['matchamt', '成交金额', YUAN],
  ['interest', '回购利息', YUAN],
  ['settleAmt', '到期结算金额', YUAN],
];

/** The contract as it was agreed. */
export function held({ contract: c, calc }: Case): TradeRow {
  // Both settle dates are worked out anew from the contract's days, while interest, days of use
  // and the settled amount are taken as the contract has them. A `bsflag` that the dictionary
  // doesn't know leaves the direction undefined.
  return {
    ...{ contractSno: contractSno(c), oriMatchdate: textOf(c['trddate']) },
    ...{ direction: Dict.TradeBSFlag[textOf(c['bsflag'])]?.text, security: `${c['stkcode']} ${c['stkname']}` },
    oppo: [c['oppo_agency_name'] || c['oppo_agency'], c['oppo_trader_id']].filter(Boolean).join(' '),
    ...{ price: c['matchprice'], matchamt: c['matchamt'], interest: c['bb_intr'], settleAmt: c['clearamt'] },
    ...{ ratio: c['exchrate'], denomination: c['total_ticketprice'], instrqty: c['matchqty'] },
    ...{ takeUpDay: c['cashholdingdays'], buybackDays: textOf(c['bb_days']) },
    buybackMatchdate: textOf(c['bb_matchdate']),
    firstSettleDate: calc.getSettleDate(c['trddate']),
    settleDate: calc.getSettleDate(c['bb_matchdate']),
  };
}

interface Agreed {
  readonly days: unknown;
  readonly date: unknown;
  readonly matchamt?: unknown;
  /** In percent. */
  readonly rate?: unknown;
}

/** When what begins today is settled, and what it costs: interest runs over the days of use, which holidays change. */
export function settlementOf(calc: RepoCalc, { days, date, matchamt, rate }: Agreed) {
  const firstSettleDate = calc.getFirstSettleDate({ days, date });
  const settleDate = calc.getSettleDate(date);
  // Each step feeds the next: both settle dates give the days of use, these give the interest, and
  // the interest gives the settled amount. `takeUpDay` and not `days` goes into the interest, so
  // the two must not be swapped.
  const takeUpDay = calc.getTakeUpDay({ firstSettleDate, settleDate });
  const interest = calc.getInterest({ amount: matchamt, days: takeUpDay, rate });
  return { firstSettleDate, settleDate, takeUpDay, interest, settleAmt: calc.getSettleAmt({ matchamt, interest }) };
}

/** The contract goes on with somebody else. */
export const isWithOther = ({ bprsrcStatus: source }: TradeRow): boolean =>
  source === bprsrcStatus.new || source === bprsrcStatusSZ.new;

function otherSide({ contract: c, values }: Case): TradeRow {
  // The four fields come from one source together. A field left open for a new partner stays open
  // and isn't filled from the contract, which would mix two parties.
  if (isWithOther(values)) {
    const { trdrivaltrader, trdrivalcompany, trdrivaltradername, trdrivalinvestor } = values;
    return { trdrivaltrader, trdrivalcompany, trdrivaltradername, trdrivalinvestor };
  }
  return {
    ...{ trdrivaltrader: c['oppo_trader_id'], trdrivalcompany: c['oppo_agency'] },
    ...{ trdrivaltradername: c['oppo_agency_name'], trdrivalinvestor: c['oppo_bond_investor_id'] },
  };
}

/** Stored with the instruction, for lists and for the other screens that it is opened in. */
const stored: readonly string[] = [
  ...['buybackDays', 'buybackMatchdate', 'matchamt', 'firstSettleDate', 'settleDate', 'denomination', 'interest'],
  ...['price', 'ratio', 'settleAmt', 'takeUpDay', 'trans_in_stkcode', 'trans_in_stkqty'],
  ...['trans_out_stkcode', 'trans_out_stkqty'],
];

/**
 * A name counts when it is a key of the terms, even if its value is blank; one that is absent adds
 * no key. `stock_property` is stored as `stockProperty`, and `formOfInstruction` turns it back
 * under that name.
 */
export const storedOf = (terms: TradeRow): TradeRow => ({
  ...Object.fromEntries(stored.filter((name) => name in terms).map((name) => [name, terms[name]])),
  ...('stock_property' in terms && { stockProperty: terms['stock_property'] }),
});

export function told(the: Case, terms: TradeRow): TradeRow {
  const { contract: c, values } = the;
  const { buybackRemark, investstrategy = '' } = values;
  const { price, instrqty, matchamt, buybackMatchdate, buybackDays } = terms;
  // These two are taken out because each goes to one market alone: the trader's name to Shanghai,
  // the investor to Shenzhen. `other` keeps the trader and the company, which both get.
  const { trdrivaltradername, trdrivalinvestor, ...other } = otherSide(the);
  const isShanghai = marketOf(c) === 'sh';
  const oriParam = {
    ...{ ...storedOf(terms), ...other, buybackRemark, targetseat: c['fundacct_rival'] },
    // Shenzhen asks for no name, and who waits for one could never try it
    ...(isShanghai && { trdrivaltradername }),
  };
  // The contract's own investor and pledgee names are blanked when somebody else takes over, since
  // they belong to the side that leaves.
  return {
    ...{ price, instrqty, matchamt, buybackMatchdate, buybackDays, buybackRemark, investstrategy, ...other, oriParam },
    ...{ oriMatchsno: contractSno(c), oriMatchdate: c['trddate'], buybackContractSno: c['contract_sno'] },
    oppo_brp_investor_name: isWithOther(values) ? '' : textOf(c['oppo_brp_investor_name']),
    ...(isShanghai
      ? { trdrivaltradername, pledgee_name: isWithOther(values) ? '' : c['pledgee_name'] }
      : {
          ...{ trdrivalinvestor, trdrivalinvestorType: c['oppo_bond_investor_type'] },
          ...{ stock_property: c['stock_property'], cbpconfer_id: textOf(c['cbpconfer_id']) },
          ...{ grace_days: '0', disposal_flag: '0' },
        }),
  };
}
