/*
 * Brings fixed income declarations from xls and xlsx sheets to the order sender. The desk gives
 * the import what it reads (cache, bonds, accounts, price units, entity kinds) and an order method
 * that takes over the rows to be sent. That method puts its questions one after another, and a
 * refusal hands the rows back as kept, with the reason, before a sender exists. Only then does it
 * build the sender, which has rows signed for and declares them. The map of entity kinds is shared
 * state: loadInvestors fills it and investorType reads it.
 */
import {
  BusinessType,
  concurrency,
  FixedIncomeType,
  marketType,
  PB_LBM,
  PB_MENU,
  processLog,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { confirm, ImportPanel, openImport } from '@ob/ui';
import { keep } from '../../confirm-popups/common/send-order';
import { Config } from '../../confirm-popups/page/config';
import { sendOrderBy } from '../../confirm-popups/page/send-order';
import { ask, priceUnits, tradeCacheStore } from '../../data/page/trade-data';
import { checkCounterparty } from '../../platforms/common/participants';
import { declare } from '../../platforms/page/declare';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import {
  declarationOf,
  declarationTips,
  declaredRow,
  type FixedIncomeDesk,
  fixedIncomeImport,
  fixedIncomeLooks,
  sendDeclared,
  settlementNote,
} from '../common/fixed-income';
import { fixedIncomeTips } from '../common/fixed-income-tips';
import { sendImported } from '../common/send-imported';
import { heldAsPlaced, mayGoOn, sinceToday } from './ask-again';
import { accountOf } from './ordinary-desk';

const { specify } = FixedIncomeType;
const AT_ONCE = 10;

/** Kinds of the entities that trade on the platforms, by their codes. Asked for once. */
const investors = new Map<string, string>();
/**
 * A filled map ends the call at once. An answer without entities leaves the map empty, so the next
 * call asks again.
 */
async function loadInvestors(): Promise<void> {
  if (investors.size) return;
  const { errcode, errmsg, data } = await ask(PB_LBM.BOND_TRADE_INVENSTOR_INFO_ALL, { market: '0,1' });
  if (errcode) processLog.warn('[FixedIncomeImport] no entities', errmsg);
  for (const { investorid, investortype } of data) investors.set(textOf(investorid), textOf(investortype));
}

/** Has signed for those that ask for it, as who declares one by hand. Each gets what was signed for it. */
async function signedFor(rows: readonly TradeRow[]): Promise<boolean> {
  // One row after another, and the first that isn't signed ends it with false. The signed text is
  // kept on the row itself, because declarationOf is called again for the request and picks it up
  // there.
  for (const row of rows) {
    const [input] = declarationOf(desk, row, {}).datas;
    const signed = await declare(input!, { business: { menuid: PB_MENU.FILE_FIXED_INCOME } });
    if (!signed) return false;
    row['signed'] = signed['ori_paramvalue'];
  }
  return true;
}

/** What speaks against those to whom they are declared, as each declaration by hand is asked about it. */
async function partnerDoubts(rows: readonly TradeRow[]): Promise<string[]> {
  // Only rows of the specify kind on the sz market are checked, and of these only the ones that
  // name an investor. The map's key is trader and investor together: three rows with W001 and
  // WI009 share the key "W001 WI009" and cost one check.
  const named = rows.filter((row) => row['fixedIncomeType'] === specify && row['market'] === marketType.sz);
  const partners = new Map(
    named.flatMap((row) => {
      const [trader, investor] = [textOf(row['trdrivaltrader']), textOf(row['trdrivalinvestor'])];
      return investor ? [[`${trader} ${investor}`, { market: marketType.sz, trader, investor }] as const] : [];
    }),
  );
  const checks = [...partners.values()].map((partner) => () => checkCounterparty(ask, partner));
  // A partner without a doubt gives an empty array here, which flatMap drops, so only real texts
  // come back.
  return (await concurrency(checks, AT_ONCE)).flatMap(({ doubt }) => doubt || []);
}

const desk: FixedIncomeDesk = {
  ...{ cache: tradeCacheStore, bond: orderRulesRegistry.bond, account: accountOf, loadInvestors },
  units: (market, codes, tradingtype) => priceUnits.getBondTradeInfo(market, codes, tradingtype),
  investorType: (investor) => investors.get(investor) ?? '',
  async order(rows, heard) {
    // Has to come before the first question: it remembers the day on which it is called. Taken
    // after the questions, it would compare the new day with itself and let the rows through.
    const whyLate = sinceToday();
    const datas = rows.map(declaredRow);
    const note = settlementNote(rows);
    if (note && !(await confirm({ message: note, comesByItself: true }))) return keep(rows, '已取消');
    if (!(await mayGoOn(datas))) return keep(rows, '流程检查未通过');
    // The same doubt about several partners is shown once. Without doubts the joined text is
    // empty, and the question below is skipped.
    const doubts = [...new Set(await partnerDoubts(rows))].join('；');
    const question = `${doubts}。请与对手方核实，是否继续申报？`;
    if (doubts && !(await confirm({ title: '对手方核对', message: question, comesByItself: true })))
      return keep(rows, '已取消');
    const { kept, cameSince } = await heldAsPlaced(datas);
    if (kept) return kept;
    // Looked at after the last wait, since the day may have changed during any of the questions
    // above.
    const late = whyLate();
    if (late) return keep(rows, late);
    const send = sendOrderBy({
      entry: Config.pageConf.fileFixedIncome,
      isSigned: signedFor,
      requestOf: (row, wishes) => declarationOf(desk, row, wishes),
      // Only the first entry of a request's datas is declared, just as signedFor reads only the
      // first.
      send: ({ datas = [] }) => sendDeclared(desk, datas[0] as TradeRow),
      sendRows: (host, chosen, request) =>
        sendImported({ clock: systemClock, cameSince, heard, send: (asks) => host.send(asks) }, chosen, request),
      // what became of each row stands beside it
      sent() {},
    });
    const tips = declarationTips(desk, rows);
    return send({ datas }, { businessType: BusinessType.fileFixedIncome, tips });
  },
};

const fixedIncome = openImport(fixedIncomeImport(desk), fixedIncomeLooks);

export function FixedIncomePanel() {
  return (
    <ImportPanel
      spec={fixedIncome}
      supportType={['xls', 'xlsx']}
      templateName={fixedIncomeTips.templateName}
      tipsConfig={fixedIncomeTips}
    />
  );
}
