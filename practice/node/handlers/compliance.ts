/*
 * Answers a client's compliance questions: which agreements are signed and what they say, who
 * registers each over-the-counter fund, and whether an order falls under the window-period limit.
 * An agreement request may sign and ask in one list; signatures go into the firm's agreements and
 * the reply is built after that. Fund agreements take a separate path through fundAgreements. An
 * order check hands out a serial number, and the record handler stores the serial number that it
 * is sent.
 */
import { buildStkid } from '../../../base/core/common/trade/markets';
import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { agree_stat, oper_type, riskDetailStatus, signAgreement } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { isOtcFund } from '../../common/base-info/securities';
import { registrarOf, registrars } from '../../common/fund-agreements';
import { hasSignedBefore } from '../../common/statements';
import { type Handlers, refuse } from '../calls';

// The compliance service of a client, whose board secretary may not trade in his own company's shares at any time.

const LARGE = 10_000;
/**
 * The one current version of the agreements handled here. Signing must name it, so raising it
 * makes terminals that still show the old text read again.
 */
const VERSION = '3';
/**
 * Counts the order checks since the module was loaded and makes their serial numbers distinct.
 */
let checks = 0;

/**
 * The fallback for an agreement that has neither a text of its own nor a place among the block
 * trades. The ## marks go out unfilled.
 */
const TEXT = '<h3>风险揭示书</h3><p>您将买入##证券##。该证券价格波动较大，请您充分了解其风险后再进行交易。</p>';

const texts: Readonly<Record<string, string>> = {
  [signAgreement.autoOrder]:
    '<h3>自动追单服务协议</h3><p>未成交的部分将按您设定的间隔、次数和价格自动撤单并重新委托。</p>',
  [signAgreement.conditionOrder]:
    '<h3>条件单服务协议</h3><p>行情满足您设定的条件时，系统将自动下达指令。行情延迟或中断时，指令可能延后或不能下达。</p>',
  [signAgreement.autoLogin]:
    '<h3>自动登录协议</h3><p>终端将代您保存登录信息并自动登录。请仅在本人使用的计算机上启用，由此产生的操作视为您本人的操作。</p>',
  [signAgreement.reverseRepo]:
    '<h3>盘后逆回购交易风险协议</h3><p>系统将在您设定的时间以闲置资金自动进行逆回购交易，资金在占款期间不可使用，成交利率以市场为准。</p>',
  [signAgreement.lofPurchase]:
    '<h3>LOF申购风险揭示书</h3><p>申购价格以当日基金份额净值为准，份额确认后方可卖出或赎回。请您充分了解其风险后再申购。</p>',
  [signAgreement.lofRedemption]:
    '<h3>LOF赎回风险揭示书</h3><p>赎回金额以当日基金份额净值为准，巨额赎回时可能延期办理。请您充分了解其风险后再赎回。</p>',
  [signAgreement.newAddRisk]:
    '<h3>风控设置须知</h3><p>风控启用后立即对所选产品的全部指令生效，可能预警或禁止交易。请核对因子、分档和产品范围，设置有误的后果由设置人承担。</p>',
  [signAgreement.accountAssetStament]:
    '<h3>T+1对账单风险揭示书</h3><p>对账单在交易日次日生成，仅供参考，账户的资产和交易以柜台记录为准。请您妥善保管，并自行承担泄露的风险。</p>',
};

/**
 * Not every agreement with a text has a title here; the others get the general title 风险揭示书.
 */
const titles: Readonly<Record<string, string>> = {
  [signAgreement.accountAssetStament]: 'T+1对账单风险揭示书',
  [signAgreement.autoOrder]: '自动追单服务协议',
  [signAgreement.conditionOrder]: '条件单服务协议',
  [signAgreement.autoLogin]: '自动登录协议',
  [signAgreement.newAddRisk]: '风控设置须知',
};

const { bTradeBuyLimit, bTradeBuyUnLimit, bTradeBidBuyUnLimit } = signAgreement;
const { bTradeSaleLimit, bTradeSaleUnLimit, bTradeBidSaleUnLimit } = signAgreement;
/** Whose shares change hands in a block trade. */
const ofShares = new Set<string>([
  ...[bTradeBuyLimit, bTradeBuyUnLimit, bTradeBidBuyUnLimit],
  ...[bTradeSaleLimit, bTradeSaleUnLimit, bTradeBidSaleUnLimit],
]);
/**
 * Shared by the six block trade agreements, buying and selling alike. Its ## marks are sent as
 * they stand.
 */
const SHARES =
  '<h3>大宗交易股份说明</h3><p>本人##CLIENT_NAME##（股东账户##SEAT_ACCT##）申报##STK_NAME##（##STK_CODE##）##ORDER_QTY##股，' +
  '对方席号##OP_SEAT##，约定编号##CONTR_NO##。</p><p>##CURR_DATE##</p>';

export const complianceHandlers: Handlers = {
  /** Agreements: their text, and who has signed them. */
  [PB_LBM.CMBL_AGREEMENTSIGNREQUEST]({ params }, { agreements, fundAgreements }) {
    // Anything but a list counts as empty, and Object turns a null row into an empty object so
    // that its fields can be read.
    const rows = (Array.isArray(params.agreesign_req_list) ? params.agreesign_req_list : []).map(Object);
    // One fund agreement in the list sends the whole list to fundAgreements, so the version check
    // below does not apply to it.
    if (rows.some(({ agree_id }) => fundAgreements.isOne(agree_id))) {
      const told = rows.map((row) => fundAgreements.answer(row));
      // A text among the answers is a fault, and the first one refuses the whole request;
      // otherwise all answers are rows.
      const fault = told.find((one) => typeof one === 'string');
      return fault ? refuse(-1, fault) : { sets: [told as TradeRow[]] };
    }
    for (const row of rows) {
      const [id, version] = [textOf(row.agree_id), textOf(row.agree_version)];
      if (!id) return refuse(-1, '没有协议编号');
      // Rows that merely ask skip the version check and are not recorded, but they still need an
      // id.
      if (Number(row.oper_type) !== oper_type.sign) continue;
      if (version !== VERSION) return refuse(-1, '协议版本已更新，请重新阅读');
      agreements.push({ agree_id: id, signer: textOf(row.sign_main_id), reserve: textOf(row.reserve) });
    }
    // Signed means by this signer for this agreement, either earlier or in the firm's list. It is
    // asked after the loop above, so a signature from this very request already shows as signed.
    const stateOf = (id: string, by: string) =>
      hasSignedBefore(id, by) || agreements.some(({ agree_id, signer }) => agree_id === id && signer === by)
        ? agree_stat.sign
        : agree_stat.nosign;
    return {
      sets: [
        rows.map(({ agree_id, sign_main_id, reserve }) => ({
          ...{
            ...{ agree_id, sign_main_id },
            agree_title: titles[textOf(agree_id)] ?? '风险揭示书',
            agree_content: texts[textOf(agree_id)] ?? (ofShares.has(textOf(agree_id)) ? SHARES : TEXT),
            agree_version: VERSION,
          },
          ...{ agree_stat: stateOf(textOf(agree_id), textOf(sign_main_id)), reserve: textOf(reserve) },
        })),
      ],
    };
  },

  /** Who registers each fund over the counter. */
  [PB_LBM.QUERY_PRODTANO]: (_call, { securities }) => ({
    sets: [
      securities
        .of(isOtcFund)
        .map((fund) => ({ stkid: buildStkid(fund.market, fund.code), prodta_no: registrarOf(fund) })),
    ],
  }),
  [PB_LBM.FUND_COMPANY_QUERY]: () => ({
    sets: [[...registrars].map(([prodta_no, ta_name]) => ({ prodta_no, ta_name }))],
  }),

  /** Many shares at once are banned; any other order is told of. */
  [PB_LBM.PELLMAR_RISK_CONTROL_INTERFACE]({ params }) {
    // Object makes a missing body an empty object, which then fails the check for projectid and
    // stkcode and gives the error status instead of throwing.
    const { projectid, stkcode, accumulatedQty } = Object(params.body);
    if (!projectid || !stkcode)
      return { body: { entrustStatus: 'error', pellmarStatus: riskDetailStatus.entrustError } };
    // The limit itself is still allowed: 10,000 shares pass and 10,001 are banned. A missing
    // quantity becomes NaN, which is not larger and passes.
    const isLarge = Number(accumulatedQty) > LARGE;
    const told = isLarge ? `当日累计${accumulatedQty}股，超过窗口期上限${LARGE}股` : '窗口期内交易，请留痕';
    // entrustStatus says that the check itself worked, even for a ban; the verdict is in
    // pellmarStatus. The third check since loading, for account 12, gets the serial number 12-3.
    return {
      body: {
        ...{ entrustStatus: 'normal', pellmarName: '董监高窗口期', msg: told, serialNum: `${projectid}-${++checks}` },
        pellmarStatus: isLarge ? riskDetailStatus.ban : riskDetailStatus.success,
      },
    };
  },

  [PB_LBM.PELLMAR_RISK_RECORD_INTERFACE]({ params }, { complianceTraces }) {
    complianceTraces.push(textOf(Object(params.url_params).serialNum));
    return { body: { success: true } };
  },
};
