/*
 * Builds the tabs that list what partners have declared to the user, and takes his answers.
 * Opening a row gathers the rows that belong to it and hands them to `answer`, which checks for a
 * refusal, asks about a repeat, reads the pledge where needed and then shows the same popup that
 * operations on contracts use. If the answer is out, the page reloads, and once more a little
 * later. `opened`, `answered` and `latest` belong to the module, so the tabs of all business types
 * share them.
 */
import {
  accountBusiFlag,
  accountNameOf,
  BusinessCatalog,
  type ListPage,
  PB_LBM,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { ListPanel, type ListTabs, ShowMessageBox, toast } from '@ob/ui';
import { reaction } from 'mobx';
import { type ComponentProps, useEffect, useState } from 'react';
import { canTryRisk } from '../../confirm-popups/page/risk-setting';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { instructionsOfToday } from '../../data/page/use-instructions';
import { rowHost, tradePage } from '../../lists/page/list-host';
import { AccountsPanel } from '../../order-entry/page/accounts/accounts-panel';
import { TradeAccounts } from '../../order-entry/page/accounts/trade-accounts';
import { canAnswer } from '../../order-entry/page/declared-host';
import { SentAnswers } from '../../rules/common/sent-answers';
import { doubtsOfToday } from '../../rules/page/doubts-of-today';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import {
  answerRefusal,
  answerRules,
  answerText,
  answerTo,
  declarationKey,
  doubtOfAnswer,
  questionOf,
} from '../common/answers';
import { agreementBusinesses } from '../common/businesses';
import type { AgreementType } from '../common/contracts';
import { OperationForm } from '../common/operation-form';
import { type PartnersHost, type PartnersTab, partnersTabs } from '../common/partners-quotes';
import type { AnswerDesk, Declared } from '../common/partners-terms';
import { agreementDesk } from './agreement-desk';
import { inquiryDesk, inquiryHost, mayRepeat, openInquiry, tellLeft } from './operation-popup';
import { repoCalc, today } from './repo-calc';

// Beside the contracts: what others have declared to the user, and his answers.

const desk: AnswerDesk = {
  ...{ calc: repoCalc, today, contracts: () => tradeCacheStore.getBuybackContract().values() },
  account: (projectid) => tradeCacheStore.asset(projectid) as TradeRow | undefined,
  stkname: (market, stkcode) => textOf(tradeCacheStore.stock(market, stkcode)?.stkname),
  hasNumbers: agreementDesk.hasNumbers,
  // The unit depends only on the stock, so these two fields are enough of a contract for
  // `inquiryDesk`.
  unitOf: (market, stkcode) => inquiryDesk({ market, stkcode }).unit,
};

const SETTLED = 3000;

const answered = new SentAnswers(doubtsOfToday('Answer'), today);
/** What the user has looked at isn't new any more. */
const opened = new Set<string>();

/** Shanghai tells several bonds of one agreement in a row each. They are answered together. */
const rowsOf = (page: ListPage, row: TradeRow): readonly TradeRow[] =>
  row['isMultiple']
    ? page.rows.filter((one) => one['cbpconfer_id'] === row['cbpconfer_id'] && one['pathtype'] === row['pathtype'])
    : [row];

/** Of loans and of repos with several bonds. Who doesn't know what is pledged can't agree to it. */
async function withPledge(declared: Declared): Promise<Declared | undefined> {
  // Other types pass through unchanged; for this one a failed reading ends the answer, after a
  // message.
  if (declared.type !== 'sz_bond_lending') return declared;
  const { errcode, errmsg, data } = await ask(PB_LBM.QUERY_ENTRUST_PLEDGE_BOND_INFO, {
    sno: declared.rows[0]?.['exec_id'],
  });
  if (!errcode) return { ...declared, pledge: data };
  ShowMessageBox('提示', `申报的质押券读取失败：${errmsg}，未应答`);
  return undefined;
}

let latest = 0;

/** Answers whether it is out. */
async function answer(clicked: Declared): Promise<boolean> {
  // Asked first, since a declaration that can't be answered needs neither a question about
  // repeating nor a reading.
  const refusal = answerRefusal(clicked, desk.account(clicked.rows[0]?.['projectid']));
  if (refusal) {
    ShowMessageBox('提示', refusal);
    return false;
  }
  const key = declarationKey(clicked);
  const whyNot = await mayRepeat(key, () => doubtOfAnswer(answered, instructionsOfToday, clicked));
  if (!whyNot) return false;
  // Two quick clicks take 1 and 2. When the reading of the first comes back, 1 is no longer
  // `latest` and it stops without a popup; the second goes on.
  const own = ++latest;
  const declared = await withPledge(clicked);
  // who clicks again while the firm is slow wants one popup, and not to answer twice
  if (!declared || own !== latest) return false;
  // `business` is a copy without `warning`, so the entry in `agreementBusinesses` stays whole for
  // other forms.
  const { warning: _, ...business } = agreementBusinesses[declared.type];
  const operation = answerTo(declared, desk);
  const model = new OperationForm(business, operation, inquiryDesk({ ...declared.rows[0] }), {
    ...inquiryHost(answerRules(declared, orderRulesRegistry.bond)),
    whyNot,
    sending: (outcome) => answered.note(key, answerText(outcome.row), outcome),
  });
  // who takes it learns what the risk rules say before he can send it
  const stop = reaction(
    () => model.form.values['answer'] === 'yes' && operation.isTried && canTryRisk([model.input['projectid']]),
    (isTried) => isTried && void model.tryRisk(),
  );
  const isOut = await openInquiry(model, () => {
    const { title, button, kind } = questionOf(declared, model.form.values);
    return { title, buttons: [{ label: button, kind }, '关闭'] };
  });
  // Ends with the popup, or a later change of the model would still start a trial.
  stop();
  const { outcome } = model;
  // No outcome means that the popup was closed without sending, so there is nothing to tell and
  // nothing to reload for.
  if (!outcome) return false;
  if (isOut) toast({ type: 'success', content: `${answerText(outcome.row)}已提交，请以最新指令为准` });
  tellLeft(operation.caption, model);
  return isOut;
}

function pageOf(type: AgreementType, { id, describe, isAskedAtOnce }: PartnersTab): ListPage {
  const open = async (row: TradeRow) => {
    // Copies, so that what is pushed into the page while the popup is open doesn't change what the
    // user is answering.
    const rows = rowsOf(page, row).map((one) => ({ ...one }));
    // `opened` keeps this for rows that are read again, while the push below changes those on
    // show. Both happen before the answer, so looking alone is enough.
    for (const { kid } of rows) opened.add(textOf(kid));
    page.rows.push(rows.map(({ kid }) => ({ kid, original: false })));
    if (!(await answer({ type, rows }))) return;
    page.reload();
    // the exchange takes a moment to carry it out
    systemClock.after(SETTLED, () => page.reload());
  };
  const host: PartnersHost = {
    ...{ ask, clock: systemClock, dict: rowHost.dict, serves: canAnswer, isOpened: (key) => opened.has(key) },
    accountName: (projectid) => (projectid ? accountNameOf(rowHost.account(projectid)) : ''),
    // `open` refers to `page`, which is assigned only below. That works because it isn't called
    // before a row is opened.
    open: (row) => void open(row),
  };
  const page = tradePage(`partners.${type}.${id}`, () => describe(host));
  // This function runs whenever the tab's content is drawn, so `hasAsked` keeps a page that has
  // asked from asking again.
  if (isAskedAtOnce && !page.hasAsked) void page.form?.submit();
  return page;
}

export const partnersTabsOf = (type: AgreementType): ComponentProps<typeof ListTabs>['tabs'] => [
  ...partnersTabs[type].map((tab) => ({
    ...{ id: tab.id, label: tab.label },
    content: (toolbar: Element | null) => <ListPanel page={pageOf(type, tab)} {...{ toolbar, hasTicks: false }} />,
  })),
  { id: 'accounts', label: '账户信息', content: () => <Accounts /> },
];

/** What there is to pledge and to pay with. The form has an account of its own. */
function Accounts() {
  // Created once per mount and disposed of by the effect below when the tab goes; made in the
  // render itself, there would be a new one each time.
  const [accounts] = useState(() => new TradeAccounts(BusinessCatalog.bond, { serving: [accountBusiFlag.stock] }));
  useEffect(() => () => accounts.dispose(), [accounts]);
  return <AccountsPanel {...{ accounts, order: undefined }} readOnly />;
}
