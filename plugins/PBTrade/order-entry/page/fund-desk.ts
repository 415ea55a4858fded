/*
 * Supplies the fund order forms with their way of sending orders and of counting button presses.
 * `fundHost` picks by business type between exchange trades, which skip the compliance check, and
 * requests to issuers, which may first need a signed declaration. For requests, the signed text is
 * written into the rows, and the confirmation popup is then adapted to the basket and to whether
 * money or quantity was asked for.
 */
import { sensorsStat, User, WorkflowStore } from '@ob/renderer';
import {
  type BusinessType,
  bsFlagConst,
  numberOf,
  OriParamValue,
  PB_MENU,
  PBDicts,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type PopupConfig, withColumns } from '../../confirm-popups/common/popup-config';
import type { SendOrderHost } from '../../confirm-popups/common/send-order';
import { Config } from '../../confirm-popups/page/config';
import { askedIn, sendOrderBy, withoutCompliance } from '../../confirm-popups/page/send-order';
import { requestLofSign } from '../../disclosures/page/lof-agreement';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { fundIssueRequest, fundTradeRequest } from '../common/fund-request';
import type { OrderHost } from '../common/order-price';
import { fundIssuers } from './fund-issuers';

// What the order forms of funds stand on besides.

const { fund, multiFund } = orderRulesRegistry;
const { fundDoOrder, fundETF, multiFundDoOrder, multiFundLOF } = Config.pageConf;
const { JJSG, JJSH, ETFSG, ETFSH } = bsFlagConst;

type Rules = Pick<typeof fund.trade, 'instrOrderMulti'>;

/** On the exchange. */
const trades = (entry: PopupConfig, rules: Rules): Partial<SendOrderHost> => ({
  ...{ ...withoutCompliance, entry, requestOf: fundTradeRequest },
  send: (request) => rules.instrOrderMulti(request),
});

/** Asked of issuers. */
const issues = (entry: PopupConfig, rules: Rules): Partial<SendOrderHost> => ({
  ...{ entry, checkCompliance: declared, requestOf: fundIssueRequest },
  send: (request) => rules.instrOrderMulti(request),
  confirm: (question) =>
    askedIn(withOneQuantity(entry, question.rows), { topInfo: wayInfo(question.rows) })(withTip(question)),
});

/** An ETF may have several baskets, each with a way of its own: which of them changes hands. */
function wayInfo([{ market, stkcode, bsflag, chaneltype } = {}]: readonly TradeRow[]) {
  // Only ETF creations and redemptions have baskets. An empty list of rows ends here too, as the
  // defaults leave `bsflag` undefined.
  if (bsflag !== ETFSG && bsflag !== ETFSH) return [];
  const ways = fundIssuers.ways({ market: textOf(market), stkcode: textOf(stkcode), name: '' });
  // A single way leaves nothing to tell apart, so it is not mentioned. With two, the one whose
  // `chaneltype` equals the row's is named; if none matches, the popup gets no extra line.
  const way = ways.length > 1 && ways.find((one) => textOf(one['chaneltype']) === textOf(chaneltype));
  return way ? [[{ label: '申赎通道', value: textOf(way['wayname'] || chaneltype) }]] : [];
}

const ways: Readonly<Partial<Record<BusinessType, Partial<SendOrderHost>>>> = {
  fund_trade: trades(fundDoOrder, fund.trade),
  fund_redemption: issues(fundETF, fund.redemption),
  multi_fund_trade: trades(multiFundDoOrder, multiFund.trade),
  multi_fund_redemption: issues(multiFundLOF, multiFund.redemption),
};

/** Where the statistics of use count the button. */
const pressedIn: Readonly<Partial<Record<BusinessType, readonly [number, number]>>> = {
  fund_trade: [PB_MENU.FUND_INST, PB_MENU.FUND_INST_MM],
  multi_fund_trade: [PB_MENU.MULTI_SHARE_HOLDER_FUND, PB_MENU.MULTI_SHARE_HOLDER_FUND_INST_MM],
};

export function fundHost(type: BusinessType): Partial<OrderHost> {
  // Types without an entry in `pressedIn`, such as `fund_redemption`, have no menus, and their
  // presses are not counted.
  const menus = pressedIn[type];
  return {
    send: sendOrderBy(ways[type] ?? {}),
    pressed: (opType) => menus && sensorsStat.trackBtnClick(opType, 'doOrder', ...menus),
  };
}

/** Whoever gives the order to the exchange signs for it. Rows take what was signed along. */
async function declared(rows: readonly TradeRow[]) {
  // Applies to `JJSG` and `JJSH` only, and only where the workflow check confirms this user for
  // the account, direction and market.
  const mustSign = ({ projectid, bsflag, market }: TradeRow) =>
    (bsflag === JJSG || bsflag === JJSH) &&
    WorkflowStore.vaildIsFirstIALastNode(projectid, bsflag, market, 0, User.PB_USERINFO.uid);
  // Rows already marked with an error are not put before the user for signing.
  const asked = rows.filter((row) => !row['isHasError'] && mustSign(row));
  // With nothing to sign the order goes on without a question.
  if (!asked.length) return { isCancelOrder: false, riskData: [] };
  const declaration = await requestLofSign(
    asked.map(({ bsflag, projectid, stkcode, calcQty }) => ({
      ...{ menuid: PB_MENU.FUND_INST_SS, bsflag, projectid, stkcode, calcQty },
    })),
  );
  // Declarations are matched to rows by position, so `asked` must keep the order in which it was
  // passed to `requestLofSign`. The rows are changed in place; the values already in
  // `tradeDeclare` are parsed and passed along to `setVal`. A row without a declaration gets '{}'.
  for (const [at, row] of asked.entries()) {
    const before = OriParamValue.parse(row['tradeDeclare']);
    row['tradeDeclare'] = OriParamValue.setVal(declaration?.all[at] || '{}', OriParamValue.Module.ETFArbitrage, before);
  }
  // No declaration at all means the user did not sign, and the whole order is cancelled, including
  // rows that needed no signature.
  return { isCancelOrder: !declaration, riskData: [] };
}

type Question = Parameters<SendOrderHost['confirm']>[0];
/**
 * One faulty row is enough to replace the tip of the question; otherwise its own tip stays.
 */
const withTip = (question: Question): Question => ({
  ...question,
  tips: question.rows.some(({ isHasError }) => isHasError)
    ? '部分指令存在不符合下单的条件，请查看备注信息'
    : question.tips,
});

/** What is asked for in money has no quantity yet, and the other way round. */
export function withOneQuantity(entry: PopupConfig, [row = {}]: readonly TradeRow[]): PopupConfig {
  // The first row decides for the whole table. A quantity of 1000 hides the amount column; a
  // quantity of 0, a missing one or an empty list hides the quantity column.
  const hidden = numberOf(row['qty']) ? PBDicts.FN_INSTRAMT : PBDicts.FN_INSTRQTY;
  return withColumns(entry, (columns) => columns.filter(({ title }) => title !== hidden));
}
