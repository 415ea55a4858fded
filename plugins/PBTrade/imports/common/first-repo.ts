/*
 * Turns one imported repo row and its pledged bonds into the declaration that begins the repo. The
 * bonds give the totals and the ratio; the calculator then derives the dates step by step, and the
 * interest from them. Several values go out twice: at the top level of the declaration, and in
 * oriParam beside the derived dates, interest and settlement amount.
 */
import {
  add,
  buildStkid,
  Dict,
  MULTI_PLEDGED_BOND_CODE,
  marketType,
  numberOf,
  PledgedMode,
  type RepoCalc,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { roads } from '../../agreements/common/units';
import { codeOf } from './sheet-words';

interface FirstRepo {
  readonly row: TradeRow;
  readonly bonds: readonly TradeRow[];
  readonly kind: string;
  readonly account: TradeRow | undefined;
  readonly calc: RepoCalc;
  readonly today: string;
}

/** A repo that begins, as the rules take it. One bond goes under its own code, several under a common one. */
export function firstDeclaration({ row, bonds, kind, account, calc, today }: FirstRepo): TradeRow {
  // Fields that aren't numbers count as 0, and no bonds at all add up to 0.
  const sum = (field: string) => add(0, ...bonds.map((one) => numberOf(one[field]) || 0));
  const faceOf = ({ market, stkcode, qty }: TradeRow) =>
    calc.getDenomination({ market: textOf(market), code: textOf(stkcode), qty }) ?? 0;
  const ratioOf = (matchamt: unknown, denomination: number) =>
    roads.ratio.toWire(calc.getRatio({ matchamt, denomination }));
  const [instrqty, matchamt] = [sum('qty'), sum('amount')];
  const denomination = add(0, ...bonds.map(faceOf));
  const ratio = ratioOf(matchamt, denomination);
  const buybackDays = textOf(row['buybackDays']);
  // The order matters: the buyback date gives its settlement date, the two settlement dates give
  // takeUpDay, and interest runs over takeUpDay, not over buybackDays.
  const buybackMatchdate = calc.getBuybackMatchdate({ from: today, days: buybackDays });
  const firstSettleDate = calc.getFirstSettleDate({ days: buybackDays });
  const settleDate = calc.getSettleDate(buybackMatchdate);
  const takeUpDay = calc.getTakeUpDay({ firstSettleDate, settleDate });
  const interest = calc.getInterest({ amount: matchamt, days: takeUpDay, rate: roads.repoRate.toForm(row['rate']) });
  // Market and stock_property are read from the first bond alone, so the bonds have to share them.
  // With no bonds they stay undefined.
  const [first] = bonds;
  const isListed = bonds.length > 1;
  // For a single bond the list stays empty, as its code and sums stand in the declaration itself.
  // Each listed bond gets a ratio from its own amount and face, not the overall one.
  const impawn_list = isListed
    ? bonds.map((one) => ({
        ...{ stkid: buildStkid(textOf(one['market']), textOf(one['stkcode'])), impawnqty: one['qty'] },
        ...{ impawnamt: one['amount'], exchrate: ratioOf(one['amount'], faceOf(one)) },
      }))
    : [];
  const price = numberOf(row['rate']);
  const { trdrivaltrader, trdrivalcompany, trdrivaltradername, trdrivalinvestor, remarks, grace_days } = row;
  const own = { buybackDays, buybackMatchdate, trdrivaltrader, trdrivalcompany, trdrivaltradername };
  const agreed = {
    ...{ trdrivalinvestor, stock_property: first?.['stock_property'], grace_days: textOf(grace_days) || '0' },
    disposal_flag: codeOf(Dict.disposalFlagCn, row['disposal']) || '0',
  };
  return {
    ...{ ...own, ...agreed, price, matchamt, instrqty, num: instrqty, impawn_list, entrustProp: kind },
    ...{ projectid: row['projectid'], bsFlag: row['bsflag'], market: first?.['market'] },
    stkcode: isListed ? MULTI_PLEDGED_BOND_CODE : first?.['stkcode'],
    pledgedMode: isListed ? PledgedMode.multiple : PledgedMode.single,
    ...{ accountname: textOf(account?.['fundacctfullname']), buybackRemark: remarks },
    cbpconfer_id: row['cbpconfer_id'],
    oriParam: {
      // who takes it into the form finds there what only Shenzhen asks for
      ...(first?.['market'] === marketType.sz && { ...agreed, stockProperty: agreed.stock_property }),
      ...{ ...own, buybackRemark: remarks, firstSettleDate, settleDate, takeUpDay, interest, price, matchamt },
      ...{ settleAmt: calc.getSettleAmt({ matchamt, interest }), denomination, ratio, impawn_list, targetseat: '' },
    },
  };
}
