import { User, WorkflowStore } from '@ob/renderer';
import { bsFlagConst, PBDicts as F, isLastFlow, marketType, PB_MENU, type TradeRow, textOf } from '@ob/trade';
import { partnerOf, reductionOf } from '../../disclosures/common/agreed-trades';
import { type AgreedTrade, agreementFor, declareTrade } from '../../disclosures/page/agreed-trades';
import { approveExecConfirm } from '../../disclosures/page/fund-signing';
import { requestLofSign } from '../../disclosures/page/lof-agreement';
import type { PassCheck } from '../common/pass-checks';
import { otherSides } from './other-side';
import { rateBonds } from './rate-bonds';

const { JJSG, JJSH } = bsFlagConst;

/** As whom the user signs. */
export function menuOfPost() {
  const { isAssessor, isOA } = User.posts();
  return isAssessor || isOA ? PB_MENU.INSTR_APPROVAL : PB_MENU.INSTR_EXEC;
}

/**
 * Purchases and redemptions of LOFs go on when their risks were signed for. Whoever gives the order to the exchange signs;
 * who placed it has, where he is among those.
 */
const lofRisks: PassCheck = {
  needed: (rows) =>
    rows.filter((row) => {
      const [bsflag, market] = [row[F.FN_BSFLAG], row[F.FN_MARKET]];
      if ((bsflag !== JJSG && bsflag !== JJSH) || market === marketType.CW || !isLastFlow(row)) return false;
      return !WorkflowStore.vaildIsFirstIALastNode(row[F.FN_PROJECTID], bsflag, market, 0, row[F.FN_DIRECTOPERID]);
    }),
  async run(rows) {
    const signed = new Map<unknown, TradeRow>();
    // each kind has a text of its own
    for (const flag of [JJSG, JJSH]) {
      const some = rows.filter((row) => row[F.FN_BSFLAG] === flag);
      const signatures = some.map((row) => ({
        ...{ menuid: menuOfPost(), bsflag: flag, projectid: row[F.FN_PROJECTID], stkcode: row[F.FN_STKCODE] },
        calcQty: row[flag === JJSG ? F.FN_INSTRAMT : F.FN_INSTRQTY],
      }));
      const declaration = some.length ? await requestLofSign(signatures) : null;
      if (!declaration) continue;
      for (const [at, row] of some.entries()) {
        signed.set(row[F.FN_KID], { ori_paramvalue: declaration.all[at] ?? '' });
      }
    }
    return signed;
  },
};

/** Funds over the counter are signed for by whoever passes them first, where that isn't who placed them. */
const fundAgreements: PassCheck = {
  needed: (rows) =>
    rows.filter((row) =>
      WorkflowStore.isFundOnApproveOrExec({
        ...{ projectid: row[F.FN_PROJECTID], bsflag: row[F.FN_BSFLAG], market: row[F.FN_MARKET] },
        investfund_sign_status: row[F.FN_INVESTFUND_SIGN_STATUS],
        ...{ transfer_location: row[F.FN_TRANSFER_LOCATION], firstUserId: row[F.FN_DIRECTOPERID] },
      }),
    ),
  run: (rows) => approveExecConfirm(rows, menuOfPost()),
};

/** Trades that two sides agreed on are signed for by whoever gives them to the exchange, one after the other. */
const agreedTrades: PassCheck = {
  needed: (rows) =>
    rows.filter((row) => {
      const [projectid, bsflag, market] = [row[F.FN_PROJECTID], row[F.FN_BSFLAG], row[F.FN_MARKET]];
      if (!isLastFlow(row) || !agreementFor(agreedTradeOf(row))) return false;
      return !WorkflowStore.vaildIsFirstIALastNode(projectid, bsflag, market, 0, row[F.FN_DIRECTOPERID]);
    }),
  async run(rows) {
    const signed = new Map<unknown, TradeRow>();
    for (const row of rows) {
      const ori_paramvalue = await declareTrade(agreedTradeOf(row));
      if (ori_paramvalue !== undefined) signed.set(row[F.FN_KID], { ori_paramvalue });
    }
    return signed;
  },
};

const agreedTradeOf = (row: TradeRow): AgreedTrade => ({
  ...{ projectid: row[F.FN_PROJECTID], market: textOf(row[F.FN_MARKET]), stkcode: textOf(row[F.FN_STKCODE]) },
  ...{ bsflag: textOf(row[F.FN_BSFLAG]), price: row[F.FN_INSTRPRICE], num: row[F.FN_INSTRQTY], menuid: menuOfPost() },
  ...{ reductionType: reductionOf(row), placedBy: row[F.FN_DIRECTOPERID] },
  ...partnerOf(row),
});

/** Everything that is checked before others' instructions are passed or carried out, in this order. */
export const passChecks: readonly PassCheck[] = [fundAgreements, lofRisks, rateBonds, otherSides, agreedTrades];
