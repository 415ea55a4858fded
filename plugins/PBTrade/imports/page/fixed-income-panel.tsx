import { BusinessType, PB_LBM, processLog, systemClock, type TradeRow, textOf } from '@ob/trade';
import { confirm, ImportPanel, openImport } from '@ob/ui';
import { keep } from '../../confirm-popups/common/send-order';
import { Config } from '../../confirm-popups/page/config';
import { sendOrderBy } from '../../confirm-popups/page/send-order';
import { ask, priceUnits, tradeCacheStore } from '../../data/page/trade-data';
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
import { heldAsPlaced } from './ask-again';
import { accountOf } from './ordinary-desk';

/** Kinds of the entities that trade on the platforms, by their codes. Asked for once. */
const investors = new Map<string, string>();
async function loadInvestors(): Promise<void> {
  if (investors.size) return;
  const { errcode, errmsg, data } = await ask(PB_LBM.BOND_TRADE_INVENSTOR_INFO_ALL, { market: '0,1' });
  if (errcode) processLog.warn('[FixedIncomeImport] no entities', errmsg);
  for (const { investorid, investortype } of data) investors.set(textOf(investorid), textOf(investortype));
}

const desk: FixedIncomeDesk = {
  ...{ cache: tradeCacheStore, bond: orderRulesRegistry.bond, account: accountOf, loadInvestors },
  units: (market, codes, tradingtype) => priceUnits.getBondTradeInfo(market, codes, tradingtype),
  investorType: (investor) => investors.get(investor) ?? '',
  async order(rows, heard) {
    const datas = rows.map(declaredRow);
    const note = settlementNote(rows);
    if (note && !(await confirm({ message: note }))) return keep(rows, '已取消');
    const { held, cameSince } = await heldAsPlaced(datas);
    if (held) return keep(rows, held);
    const send = sendOrderBy({
      entry: Config.pageConf.fileFixedIncome,
      requestOf: (row, wishes) => declarationOf(desk, row, wishes),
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
