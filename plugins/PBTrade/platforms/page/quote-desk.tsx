/*
 * Shows the quotes of a platform in tabs and lets the user answer one of them. An answer chosen in
 * a list goes through `answerQuote`: a check for repeated answers, for some quotes a question
 * beforehand, then a popup with the form, whose input is checked and declared before it is sent.
 * What came of it is noted in the record of sent answers, which all lists here share, and the list
 * is loaded again. `beginAnswer` has to come first, because sending and noting both go through
 * what it returns.
 */
import { CacheStore, firmToday } from '@ob/renderer';
import {
  type BusinessType,
  inTheEnd,
  type ListPage,
  numberOf,
  opTypeConst,
  SYS_PARAMS,
  systemClock,
  textOf,
} from '@ob/trade';
import {
  type ControlProps,
  confirm,
  FormView,
  ListPanel,
  ListTabs,
  Popup,
  StandardIcon,
  tellOutcomes,
  toast,
} from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { checkCompliance, openQuestion } from '../../confirm-popups/page/declared-question';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { tradedAccounts } from '../../data/page/traded-accounts';
import { instructionsOfToday } from '../../data/page/use-instructions';
import { rowHost, tradePage } from '../../lists/page/list-host';
import type { RowOutcome } from '../../order-entry/common/contracts';
import { declared } from '../../order-entry/common/declared-order';
import { canAnswer, declaredHost } from '../../order-entry/page/declared-host';
import { searchSecurities } from '../../order-entry/page/order-host';
import { bothWays } from '../../rules/common/bond-face';
import { SentAnswers } from '../../rules/common/sent-answers';
import { BondQuantityInput } from '../../rules/page/bond-quantity';
import { doubtsOfToday } from '../../rules/page/doubts-of-today';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { accruedInterest, settlement } from '../common/platform-orders';
import { type AnswerHost, type Quote, QuoteAnswer } from '../common/quote-answer';
import type { QuoteAccount, QuoteHost, QuoteTab } from '../common/quote-lists';
import { beginAnswer } from '../common/repeated-answers';
import { shanghaiQuotes } from '../common/shanghai-quotes';
import { shenzhenQuotes } from '../common/shenzhen-quotes';
import { declare } from './declare';

// Beside a platform's forms: what others offer there, and the answer to it.

/** Beijing tells no quotes. */
export const quoteTabs: Partial<Record<BusinessType, readonly QuoteTab[]>> = {
  sh_fixedincome: shanghaiQuotes,
  sz_fixedincome: shenzhenQuotes,
};

const answerHost: AnswerHost = {
  ...{ rules: orderRulesRegistry.bond, serves: canAnswer, account: (projectid) => tradeCacheStore.asset(projectid) },
  stktype: (market, stkcode) => textOf(tradeCacheStore.stock(market, stkcode)?.stktype),
};

/**
 * Lacks `answer`: `pageOf` adds one for each list, since it has to reload that very list.
 */
const quoteHost: Omit<QuoteHost, 'answer'> = {
  ...{ ask, clock: systemClock, dict: rowHost.dict },
  // The same test as `serves` above, so the lists and the answer form agree on which accounts may
  // answer. The cast goes through unknown: the compiler won't tell when the two account types
  // drift apart.
  accounts: () => tradedAccounts().filter(canAnswer) as unknown as readonly QuoteAccount[],
  search: (text, admits) => searchSecurities(text, { admits }),
  lacksRow: () => toast({ type: 'warning', content: '请先选中一条行情' }),
};

/**
 * One record for the whole module, so that an answer given in one list is known when the next is
 * begun in another.
 */
const sent = new SentAnswers(doubtsOfToday('QuoteAnswer'), firmToday);

/**
 * A function, so that the parameter is read anew for each answer. Whatever isn't '1', a missing
 * value included, means no choice.
 */
export const choosesSettlement = (): boolean => CacheStore.sysParamValue(SYS_PARAMS.SETTLE_TYPE_CONTROL_SWITCH) === '1';

/** Gives what became of it, or nothing when the user has changed his mind. */
async function answerQuote(quote: Quote): Promise<RowOutcome | undefined> {
  // Puts a question to the user; within this function it hides the imported `ask`, which
  // `quoteHost` uses.
  const ask = (message: string) => confirm({ title: '提示', message });
  const begun = await beginAnswer({ sent, ask, instructions: instructionsOfToday, clock: systemClock }, quote);
  if (!begun) return undefined;
  const answer = new QuoteAnswer(quote, answerHost);
  const { platform, name, label, isRefused = false, hidden = [] } = quote;
  // Without the switch there are no settlement fields at all. With it, a quote can still drop some
  // by their titles; one that names none keeps them all.
  const settled = choosesSettlement() ? settlement(rowHost.dict).filter(({ title }) => !hidden.includes(title)) : [];
  const details = [accruedInterest(tradeCacheStore), ...settled, ...quote.details];
  if (quote.isAskedFirst && !(await isMeant(answer))) return undefined;
  const outcome = await openQuestion({
    ...{
      name,
      label,
      details,
      business: declared,
      tips: [],
      hasNoRemark: true,
      isUntried: isRefused,
      // Read when it is asked for, not when the popup opens: the form is still to be filled in
      // then.
      input: () => answer.input,
    },
    open: { form: <AnswerForm answer={answer} />, fields: answer.fields, terms: answer },
    // Runs on the input before it is sent. The order matters: the check of the account's next
    // step, then the declaring, then compliance, which judges the declared values. If either of
    // the first two yields nothing, the later steps don't run.
    async ready(input) {
      // For a refused quote the input goes out as it was typed, with none of the checks below.
      if (isRefused) return { sent: input, row: input };
      const flag = textOf(input['bsFlag']);
      if (!(await declaredHost.vaildNextFlow([input['projectid']], flag, platform.market))) return undefined;
      const declared = await declare(input, { business: platform });
      // Declared values come last in the merge, so they win over fields of the same name in the
      // input.
      return declared && checkCompliance({ ...input, ...declared });
    },
    send: (input) => begun.send(answer, input),
  });
  // No outcome means that nothing came of the popup, so there is nothing to note.
  if (outcome) begun.note(outcome);
  if (outcome?.state === 'unknown') tellOutcomes(name, [outcome]);
  return outcome;
}

/** Says the same side as what goes out. */
async function isMeant({ quote, side }: QuoteAnswer): Promise<boolean> {
  const { name, stkcode, stkname } = quote;
  const isSale = side.opType === opTypeConst.Sale;
  const { type, idx } = await Popup.standardConfirm({
    ...{ title: '提示', className: 'block-trade-confirm-order-tips', icon: StandardIcon.info, onBtnClick: () => true },
    contentTitle: (
      <>
        您确认发起<span className={isSale ? 'sell' : 'buy'}>{isSale ? '卖出' : '买入'}</span>该债券 {stkcode} {stkname}{' '}
        的{name}？
      </>
    ),
  });
  // Only a click on a button other than number 1 is a yes. Any result of another type counts as a
  // no.
  return type === 'btnclick' && idx !== 1;
}

const AnswerForm = observer(function AnswerForm({ answer }: { answer: QuoteAnswer }) {
  const { form, available, side } = answer;
  useEffect(() => form.focus(answer.fields[0]), [form, answer]);
  const notes = {
    // An empty `available` adds nothing to the note. It has to stay a text, as undefined would be
    // printed as a word.
    num: () => `${bothWays(numberOf(form.values.num))}，报价${side.most}张${available && `，${available}`}`,
  };
  return (
    <FormView
      form={form}
      side={side.opType === opTypeConst.Sale ? 'sell' : 'buy'}
      controls={{ bonds: Bonds }}
      rows={['projectid', 'opType', { fields: ['num'], note: notes.num }]}
    />
  );
});

/** Begins with the face value. */
function Bonds(field: ControlProps<string>) {
  const [isFace, setFace] = useState(true);
  return <BondQuantityInput {...field} isFace={isFace} onFace={setFace} decimals={0} step={10} />;
}

/** One list of a platform. What was answered isn't offered there any more. */
function pageOf(type: BusinessType, { id, describe }: QuoteTab): ListPage {
  // Mentions `page` before it is declared, which works because it runs only once the user answers
  // a quote. When he changes his mind nothing is reloaded. Otherwise the list is reloaded at once,
  // and again when an outcome that is still to come has arrived.
  const answer = async (quote: Quote) => {
    const outcome = await answerQuote(quote);
    if (!outcome) return;
    page.reload();
    if (outcome.later) void inTheEnd(outcome).then(() => page.reload());
  };
  // The name holds the platform as well as the tab, so tabs with the same id on two platforms stay
  // apart.
  const page = tradePage(`quotes.${type}.${id}`, () =>
    describe({ ...quoteHost, answer: (quote) => void answer(quote) }),
  );
  return page;
}

/** The rest of a platform's tab. */
export function QuoteDesk({ type }: { type: BusinessType }) {
  const tabs = quoteTabs[type] ?? [];
  const [value, setValue] = useState(tabs[0]?.id ?? '');
  // Stands below `useState` because React needs the same hooks in the same order at each
  // rendering, also for a platform without tabs.
  if (!tabs.length) return null;
  return (
    <ListTabs
      {...{ label: '平台行情', value, onChange: setValue }}
      tabs={tabs.map((tab) => ({
        ...{ id: tab.id, label: tab.label },
        content: (toolbar) => <ListPanel page={pageOf(type, tab)} {...{ toolbar, hasTicks: false }} />,
      }))}
    />
  );
}
