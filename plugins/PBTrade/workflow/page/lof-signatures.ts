import { User, WorkflowStore } from '@ob/renderer';
import { bsFlagConst, PBDicts as F, isLastFlow, PB_MENU, type TradeRow, userPostsOf } from '@ob/trade';
import { requestLofSign } from '../../disclosures/page/lof-agreement';

const { JJSG, JJSH } = bsFlagConst;

/** Whoever gives the order to the exchange signs for it. Who placed it has, where he is among those. */
function mustSign(row: TradeRow): boolean {
  const [bsflag, market] = [row[F.FN_BSFLAG], row[F.FN_MARKET]];
  if ((bsflag !== JJSG && bsflag !== JJSH) || !isLastFlow(row)) return false;
  return !WorkflowStore.vaildIsFirstIALastNode(row[F.FN_PROJECTID], bsflag, market, 0, row[F.FN_DIRECTOPERID]);
}

/** Purchases and redemptions of LOFs go on when their risks were signed for: each kind has a text of its own. */
export async function signedForLofs(rows: readonly TradeRow[]): Promise<readonly TradeRow[]> {
  const asked = rows.filter(mustSign);
  const declined = new Set<TradeRow>();
  const { isAssessor, isOA } = userPostsOf(String(User.PB_USERINFO['utype'] ?? ''));
  for (const flag of [JJSG, JJSH]) {
    const some = asked.filter((row) => row[F.FN_BSFLAG] === flag);
    const signatures = some.map((row) => ({
      menuid: isAssessor || isOA ? PB_MENU.INSTR_APPROVAL : PB_MENU.INSTR_EXEC,
      ...{ bsflag: flag, projectid: row[F.FN_PROJECTID], stkcode: row[F.FN_STKCODE] },
      calcQty: row[flag === JJSG ? F.FN_INSTRAMT : F.FN_INSTRQTY],
    }));
    if (some.length && !(await requestLofSign(signatures))) for (const row of some) declined.add(row);
  }
  return rows.filter((row) => !declined.has(row));
}
