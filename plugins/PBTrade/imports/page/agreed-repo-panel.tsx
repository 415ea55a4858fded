/*
 * Offers the import of agreed repos in the terminal and decides whether its rows may go out. The
 * panel opens one import over a module-wide desk; sending calls the desk's order function, which
 * asks for consent to the risk terms, runs the process check, looks for doubts and late changes,
 * and then sends. A failure at any of these steps returns the rows as kept, with the reason.
 * Contracts whose declaration is done are marked as operated afterwards.
 */
import { BusinessType, type ImportOutcome, inTheEnd, type RowOutcome, systemClock, type TradeRow } from '@ob/trade';
import { confirm, ImportPanel, openImport } from '@ob/ui';
import { agreementBusinesses } from '../../agreements/common/businesses';
import { type AgreementType, isContractOf } from '../../agreements/common/contracts';
import { markOf } from '../../agreements/common/operated';
import { agreementDesk } from '../../agreements/page/agreement-desk';
import { operatedContracts } from '../../agreements/page/operated';
import { doubtOfContract, inquiryDesk, noteDeclared } from '../../agreements/page/operation-popup';
import { keep } from '../../confirm-popups/common/send-order';
import { Config } from '../../confirm-popups/page/config';
import { sendOrderBy } from '../../confirm-popups/page/send-order';
import { tradeCacheStore } from '../../data/page/trade-data';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { repoTips } from '../common/agreed-repo-tips';
import {
  type AgreedRepoDesk,
  agreedRepoImport,
  agreedRepoLooks,
  type Declared,
  declaredRepo,
  doubtOfContracts,
  repoRequest,
  sendNoted,
  termsToExplain,
} from '../common/agreed-repos';
import { sendImported } from '../common/send-imported';
import { heldAsPlaced, mayGoOn, sinceToday } from './ask-again';
import { accountOf } from './ordinary-desk';

/**
 * Whatever is not a Shenzhen contract counts as a Shanghai one, so this should be given agreement
 * contracts alone.
 */
const typeOf = (contract: TradeRow): AgreementType =>
  isContractOf('sz_repurchase', contract) ? 'sz_repurchase' : 'sh_repurchase';

/** Only what the firm has taken was operated. */
async function markAccepted(rows: readonly TradeRow[], outcome: RowOutcome): Promise<void> {
  // The outcome may still be open when sending returns, so its end is awaited. The row is then
  // matched by kid to find its contract; a new repo has none and is not marked.
  const { row, state } = await inTheEnd(outcome);
  const declaration = rows.find(({ kid }) => kid === row['kid'])?.['declaration'] as Declared | undefined;
  const contract = declaration?.contract;
  if (state !== 'done' || !contract) return;
  await operatedContracts.markOperatedAgreement(typeOf(contract), markOf(contract));
}

const desk: AgreedRepoDesk = {
  ...{ cache: tradeCacheStore, bond: orderRulesRegistry.bond, account: accountOf },
  deskOf(contract) {
    // the first look has today's marks loaded: they are here when its user sends the sheet
    operatedContracts.has(typeOf(contract), contract);
    return inquiryDesk(contract);
  },
  hasNumbers: () => agreementDesk.hasNumbers(),
  async order(rows, heard): Promise<readonly ImportOutcome[]> {
    // Taken before the first question and evaluated after the last, so that the time a user spends
    // on the dialogs counts.
    const whyLate = sinceToday();
    const datas = rows.map(declaredRepo);
    const terms = termsToExplain(
      rows,
      (market, stkcode) => tradeCacheStore.bond(market, stkcode) as TradeRow | undefined,
    );
    const message = <span className="rate-warning">{terms}</span>;
    // Without terms to explain no dialog appears. Declining keeps the whole batch, not single
    // rows.
    if (terms && !(await confirm({ title: '债券协议回购风险提示', message, comesByItself: true })))
      return keep(rows, '已取消');
    if (!(await mayGoOn(datas))) return keep(rows, '流程检查未通过');
    const doubt = doubtOfContracts(rows, (contract) =>
      doubtOfContract(agreementBusinesses[typeOf(contract)], contract),
    );
    // Either the batch is kept here, or cameSince goes on to the sender below for use while the
    // rows go out.
    const { kept, cameSince } = await heldAsPlaced(datas, doubt);
    if (kept) return kept;
    const late = whyLate();
    if (late) return keep(rows, late);
    const send = sendOrderBy({
      entry: Config.pageConf.repurchaseImport,
      requestOf: repoRequest,
      // One request carries one declaration here, so its first data is the whole of it.
      send: ({ datas: [first] = [] }) => sendNoted(first!, noteDeclared),
      sendRows: (host, chosen, request) =>
        sendImported({ clock: systemClock, cameSince, heard, send: (asks) => host.send(asks) }, chosen, request),
      // what became of each row stands beside it
      sent() {},
    });
    const outcomes = await send({ datas }, { businessType: BusinessType.repurchase_instr_import, tips: '' });
    // Marking is not awaited: the outcomes return at once, and the marks follow as each row
    // reaches its end.
    for (const outcome of outcomes) void markAccepted(rows, outcome);
    return outcomes;
  },
};

/**
 * Held outside the component, so the loaded rows outlast a render or a closed panel. The import is
 * opened once, while the tips are worked out at each render.
 */
let repos: ReturnType<typeof openImport> | undefined;

export function AgreedRepoPanel() {
  const tips = repoTips(agreementDesk.hasNumbers());
  repos ??= openImport(agreedRepoImport(desk), agreedRepoLooks);
  return <ImportPanel spec={repos} supportType={['xls', 'xlsx']} templateName={tips.templateName} tipsConfig={tips} />;
}
