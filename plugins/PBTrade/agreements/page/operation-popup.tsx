/*
 * Runs the popup in which the user carries out an operation on a contract, from the question
 * whether it was done already to the message about its outcome. `operate` asks `mayRepeat`, builds
 * an `OperationForm` from a desk (the facts) and a host (clock, rules, questions), and waits for
 * `openInquiry`. The model is the shared state: `Operation` and `Footer` render it, MobX reactions
 * carry it to the popup's button and title, and `loadPledge` adds what is in pledge. Outcomes are
 * noted in `sent`, from which later doubts are worked out.
 */
import { CacheStore, vaildNextFlow } from '@ob/renderer';
import {
  accountNameOf,
  askBeforeForm,
  type Doubt,
  formatQty,
  isReitsStkType,
  type RowOutcome,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import {
  BondStockField,
  Button,
  type ControlProps,
  confirm,
  FormView,
  Icon,
  type OpenPopup,
  PledgedTable,
  Popup,
  type PopupOptions,
  readPledge,
  tellOutcomes,
  toast,
} from '@ob/ui';
import { autorun, reaction, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, useEffect, useState } from 'react';
import { trying } from '../../confirm-popups/common/risk-trial';
import { TransferButton } from '../../confirm-popups/page/confirm-content';
import { VerdictLine } from '../../confirm-popups/page/declared-question';
import { canTryRisk } from '../../confirm-popups/page/risk-setting';
import { tradeCacheStore } from '../../data/page/trade-data';
import { instructionsOfToday } from '../../data/page/use-instructions';
import { PartnerInput } from '../../platforms/page/address-book';
import { SentAnswers } from '../../rules/common/sent-answers';
import { doubtsOfToday } from '../../rules/page/doubts-of-today';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { type AgreementBusiness, inquiryRules } from '../common/businesses';
import { type ContractOperation, type Desk, doubtOfOperation, type Fact } from '../common/operation';
import { YUAN } from '../common/operation-fields';
import { type InquiryRules, OperationForm, type OperationHost } from '../common/operation-form';
import { formatRepoOpValue } from '../common/units';
import { operatedContracts } from './operated';
import { PledgeField, pledgeable } from './pledge-field';
import { repoCalc, today } from './repo-calc';
import './operation-popup.css';

/**
 * `today` goes in as a function, to be asked again while the form is open. The desk from
 * `inquiryDesk` holds the day as it was when the desk was made.
 */
export const inquiryHost = (rules: InquiryRules): OperationHost => ({
  ...{ clock: systemClock, rules, today },
  bond: (market, stkcode) => tradeCacheStore.bond(market, stkcode) as TradeRow | undefined,
  ask: (title, message) =>
    confirm({ title, message: <span className="rate-warning">{message}</span>, comesByItself: true }),
  vaildNextFlow: (projectid, bsflag, market) => vaildNextFlow([{ projectid }], bsflag, market),
});

/** What forms about a contract or a declaration are worked out from. */
export function inquiryDesk(contract: TradeRow): Desk {
  // A stock that isn't in the cache counts as one of type '', so the unit can be told without it.
  const stock = tradeCacheStore.stock(textOf(contract['market']), textOf(contract['stkcode']));
  const unit = isReitsStkType(stock?.stktype ?? '') ? '份' : '张';
  return { contract, calendar: CacheStore.data.tradeCalendar, unit, calc: repoCalc, today: today() };
}

/**
 * Shared by `noteDeclared`, `operate` and `doubtOfContract`: what one of them notes under a
 * contract's `kid` is there when the next one asks whether it was declared before.
 */
const sent = new SentAnswers(doubtsOfToday('Operation'), today);

/** What was declared about a contract without its popup. */
export const noteDeclared = (contract: TradeRow, caption: string, outcome: Promise<RowOutcome>) =>
  sent.note(textOf(contract['kid']), caption, outcome);

/** That something was declared about it already, wherever that was. */
export const doubtOfContract = (
  business: Pick<AgreementBusiness, 'type' | 'operations'>,
  contract: TradeRow,
): Doubt<string> =>
  doubtOfOperation(sent, instructionsOfToday, contract, business, () => operatedContracts.has(business.type, contract));

/** Of what may have been done already: whether the user means it once more. */
export const mayRepeat = (key: string, doubtAbout: () => Doubt<string>) =>
  askBeforeForm(key, doubtAbout, (message) => confirm({ title: '提示', message }), systemClock);

/** Asks what an operation needs, and sends it. Answers what became of it, as far as the user has waited for that. */
export async function operate(
  business: AgreementBusiness,
  operation: ContractOperation,
  contract: TradeRow,
): Promise<RowOutcome | undefined> {
  const key = textOf(contract['kid']);
  // Comes before the form is built, so that who says no never sees a popup. The answer is handed
  // on to the form as `whyNot`.
  const whyNot = await mayRepeat(key, () => doubtOfContract(business, contract));
  if (!whyNot) return undefined;
  const model = new OperationForm(business, operation, inquiryDesk(contract), {
    ...inquiryHost(inquiryRules(business.rules(orderRulesRegistry.bond), operation.name)),
    whyNot,
    // Noted under the same `kid` as soon as it is on its way, with the outcome still a promise.
    // Waiting for the result would leave a gap in which a second try raises no doubt.
    sending: (outcome) => sent.note(key, operation.caption, outcome),
  });
  // Not awaited: the popup opens at once, and the pledge field says that it is reading until the
  // model is filled.
  if (model.form.has('impawn_list')) void loadPledge(model, contract);
  const isOut = await openInquiry(model);
  if (isOut) toast({ type: 'success', content: `${operation.caption}申报已提交，等待对手方处理` });
  tellLeft(operation.caption, model);
  return model.outcome;
}

/** Who has closed it while nobody had answered hears the rest all the same. */
export function tellLeft(caption: string, { outcome }: OperationForm): void {
  // Only an outcome that was still unknown has something left to tell. One that is done closed the
  // popup itself and got its toast, and a form that was never sent has no outcome at all.
  if (outcome?.state === 'unknown') void outcome.later?.then((known) => tellOutcomes(caption, [known]));
}

interface Asked {
  readonly title: string;
  readonly buttons: PopupOptions['buttons'];
}

/** Stays until it is known what became of it. Answers whether it is out. `asked`: what follows from what is typed. */
export function openInquiry(
  model: OperationForm,
  asked: () => Asked = () => ({ title: model.operation.caption, buttons: [...model.business.buttons] }),
): Promise<boolean> {
  // Resolved when the popup closes, however that comes about, with whether the outcome is done by
  // then. An outcome that is still unknown at that moment answers false.
  return new Promise((resolve) => {
    const isDone = () => model.outcome?.state === 'done';
    const popup: OpenPopup = Popup.show({
      ...{ ...asked(), modal: true, className: 'repurchase-btnhandler-popup', style: { width: 860 } },
      ...{ content: <Operation model={model} />, footer: <Footer model={model} /> },
      async onBtnClick(press) {
        // The second button leaves without sending. The first submits and lets the popup go only
        // if that is done, so a form with errors stays open with what was typed.
        if (press === 1) return true;
        await model.form.submit();
        return isDone();
      },
      // who wants to leave while it is on its way would take it for given up
      popupClosing: () => model.form.isSubmitting && !isDone(),
      popupWillClose() {
        // The reactions watch the model, which may still change when a late answer comes in.
        // Unless they end here, they would go on calling a popup that is gone.
        for (const end of ends) end();
        resolve(isDone());
      },
    });
    const ends = [
      autorun(() => {
        // An autorun runs once straight away, so the button is right from the start and follows
        // `canSend` from then on.
        popup.setOkBtnDisabled(!model.canSend);
        // Enter in a field, or an answer that came late
        if (isDone() && !popup.isClosed) popup.close();
      }),
      reaction(
        () => asked().title,
        (title) => {
          // A reaction skips the first value, which the popup already has from `asked()` above.
          // The buttons are renewed only along with the title, so an `asked` that changes a button
          // has to change its title as well.
          popup.setTitle(title);
          popup.setButton(asked().buttons);
        },
      ),
    ];
    // A popup that is closed by now settles the promise here, so that the caller isn't left
    // waiting.
    if (popup.isClosed) resolve(false);
  });
}

async function loadPledge(model: OperationForm, contract: TradeRow): Promise<void> {
  const pledged = await readPledge(contract);
  // Both change in one action, so the field never shows one without the other. An empty list is an
  // answer too: `![]` is false, so it reads as no bonds in pledge and not as a failed reading.
  runInAction(() => {
    model.pledged = pledged;
    model.lacksPledged = !pledged;
  });
}

/** Contracts of several accounts stand below each other: who takes one reads whose it is. */
const ACCOUNT: Fact = ['own', '产品/账户'];

interface OperationProps {
  model: OperationForm;
}

const Operation = observer(function Operation({ model }: OperationProps) {
  const { operation, form, terms, warning, verdict, business } = model;
  const market = textOf(model.desk.contract['market']);
  // Made once for the life of the popup. `controlsOf` creates component types, and with new ones
  // at each render React would mount the fields anew and drop the focus.
  const [controls] = useState(() => controlsOf(model, market));
  const own = accountNameOf(tradeCacheStore.asset(model.desk.contract['projectid']));
  // declarations tell it themselves
  const isTold = operation.facts.some(([field]) => field === ACCOUNT[0]);
  // The account goes first unless the operation lists the field `own` itself, which would show it
  // twice. Where `terms` has an `own`, that one wins, as it is spread later.
  const facts = isTold ? operation.facts : [ACCOUNT, ...operation.facts];
  useEffect(() => {
    // the hands begin at what has to be said; a choice that is made already can wait
    const first = form.fields.find(({ hidden, kind, value }) => !hidden && (kind !== 'radio' || value === ''));
    if (first) form.focus(first.name);
  }, [form]);
  // The table of pledged bonds takes both columns of the form; other fields take one.
  const rows = form.fields.map(({ name, kind }) => (kind === 'pledge' ? { fields: [name], span: 2 } : name));
  // The status line says one thing at a time: that it is being sent, else a warning if the form
  // shows no error, else the verdict of the risk trial, else the notice.
  return (
    <div className="contract-operation">
      <Facts {...{ terms: { own, ...terms }, market, facts }} />
      {operation.bonds?.length ? <PledgedTable bonds={operation.bonds} /> : null}
      <FormView
        form={form}
        name={`${business.type}.${operation.name}`}
        {...{ rows, controls }}
        columns={2}
        oneMessage
      />
      {operation.results && <Facts {...{ terms, market, facts: operation.results }} />}
      <div className="say" role="status">
        {form.isSubmitting ? (
          '正在提交，等待应答…'
        ) : warning && !form.errorMsg ? (
          <span className="warning">
            <Icon name="warning" size={14} /> {warning}
          </span>
        ) : verdict ? (
          <VerdictLine verdict={verdict} />
        ) : (
          noticeOf(model)
        )}
      </div>
    </div>
  );
});

/**
 * A notice that is a function is worked out while `Operation` renders, so it follows what is
 * typed.
 */
const noticeOf = ({ operation: { notice }, form }: OperationForm) =>
  typeof notice === 'function' ? notice(form.values) : notice;

/**
 * Units whose numbers get thousands separators; under another unit, or none, the text stays as it
 * was formatted.
 */
const counted: ReadonlySet<unknown> = new Set([YUAN, '张', '份']);

/** 47519.50 as 47,519.50. */
const grouped = (number: string) => number.replace(/^\d+/, (whole) => formatQty(whole));

function Facts({ facts, terms, market }: { facts: readonly Fact[]; terms: TradeRow; market: string }) {
  return (
    <dl>
      {facts.map(([field, label, unit]) => {
        // `grouped` changes only digits at the very start, so the '-' of a missing value passes
        // through, and its unit is left out below.
        const plain = formatRepoOpValue(field, terms[field], market);
        const text = counted.has(unit) ? grouped(plain) : plain;
        return (
          <div key={field}>
            <dt>{label}</dt>
            <dd title={text}>
              {text}
              {unit && text !== '-' && <small>{unit}</small>}
            </dd>
          </div>
        );
      })}
    </dl>
  );
}

function controlsOf(model: OperationForm, market: string) {
  const search = pledgeable(market);
  const side = {
    ...{ known: model.business.partner, market },
    take: (values: Readonly<Record<string, string>>) => model.choose(values),
  };
  // `pledge` is an observer of its own because it reads `model.pledged` and `lacksPledged`, which
  // arrive after the first render. FormView renders it, so `Operation` wouldn't notice them on its
  // behalf.
  return {
    bond: (field: Omit<ComponentProps<typeof BondStockField>, 'search'>) => (
      <BondStockField {...field} search={search} />
    ),
    pledge: observer((field: Omit<ComponentProps<typeof PledgeField>, 'pledged' | 'isMissing'>) => (
      <PledgeField {...field} pledged={model.pledged} isMissing={model.lacksPledged} />
    )),
    partner: (field: ControlProps<string>) => <PartnerInput {...field} side={side} />,
  };
}

const Footer = observer(function Footer({ model }: OperationProps) {
  const { projectid, market, bsFlag: bsflag } = model.input;
  // The trial is offered if the operation has one and the account may use it. `verdict` is
  // compared with the one shared `trying` object, which blocks the button while a trial runs.
  const isTried = model.operation.isTried && canTryRisk([projectid]);
  return (
    <>
      <TransferButton rows={[{ projectid, market, bsflag }]} />
      {isTried && (
        <Button kind="link" disabled={!model.canTry || model.verdict === trying} onClick={() => void model.tryRisk()}>
          风控试算
        </Button>
      )}
    </>
  );
});
