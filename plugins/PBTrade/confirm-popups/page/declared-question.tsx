/*
 * Asks about one declaration in a popup, sends it and hands back what became of it. `askToDeclare`
 * settles compliance and the day first and then opens a question whose input is fixed, while
 * `openQuestion` also takes one whose `input` still changes. `DeclarationQuestion` holds the
 * state: whether it is held, being sent or refused. The popup's buttons, the reactions and the
 * `Question` component read it from there. The promise is settled when the popup closes, and the
 * subscriptions end with it.
 */
import { WorkflowStore } from '@ob/renderer';
import {
  captionOf,
  type Doubt,
  formatQty,
  isBondStkType,
  numberOf,
  OriParamValue,
  onQuickKey,
  type RowOutcome,
  riskLevel,
  systemClock,
  type TradeRow,
  textOf,
  throttle,
  tradingRiskOperation,
} from '@ob/trade';
import { Icon, type OpenPopup, Popup, type PopupOptions, ToolTip, tellOutcomes } from '@ob/ui';
import { autorun, observable, reaction, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { DeclaredBusiness, DeclaredQuestion, Detail } from '../../order-entry/common/declared-order';
import { bothWays, faceOf } from '../../rules/common/bond-face';
import { unitOf } from '../../rules/common/order-remarks';
import { withCompliance } from '../common/compliance';
import type { Confirmation, RowTerms } from '../common/confirmation';
import { type Checked, DeclarationQuestion, declaredRow } from '../common/declaration-question';
import type { RiskVerdict } from '../common/risk-trial';
import { cameBefore, NEXT_DAY } from '../common/send-order';
import { ConfirmTools } from './confirm-content';
import { RiskDetail } from './confirm-grid';
import { canTryRisk } from './risk-setting';
import { doubtAbout, orderHost } from './send-order';
import './declared-question.css';

// The question before a declaration goes out: what it says line by line, and what the risk rules say to it. It stays open
// until the firm has answered, so that a refusal is read where it can still be mended.

const { TradePanel } = OriParamValue.Module;

/** A question in which something may still be filled in. */
export interface LiveQuestion extends Pick<DeclaredQuestion, 'tips' | 'send'> {
  readonly name: string;
  /** Of its button. */
  readonly label?: string;
  readonly details: readonly Detail[];
  /** How its side, security, price and quantity are told. */
  readonly business: Pick<DeclaredBusiness, 'sides' | 'subject' | 'unit' | 'isFace' | 'titles'>;
  /** What would go out as things stand. */
  input(): TradeRow;
  /** That the same may have been said already. Orders are looked at anyway. */
  doubtAbout?(): Doubt<TradeRow>;
  /** What is filled in, the fields by which it isn't told once more, and what keeps it back. */
  readonly open?: { readonly form: ReactNode; readonly fields: readonly string[]; readonly terms: RowTerms };
  /** Nobody asks why it was done. */
  readonly hasNoRemark?: boolean;
  /** Risk rules have nothing to say to it. */
  readonly isUntried?: boolean;
  /** The last checks before it goes out. Nothing comes back when the user would rather change it. */
  ready(input: TradeRow): Promise<Checked | undefined>;
}

/** Compliance first, as for every order. Nothing comes back when the user doesn't agree. */
export async function askToDeclare(question: DeclaredQuestion): Promise<RowOutcome | undefined> {
  // No agreement ends it before any popup of this file is opened, and the caller gets undefined.
  const checked = await checkCompliance(question.input);
  if (!checked) return undefined;
  const { business, tips, day, send } = question;
  // Compared after compliance and not before, because the user may take until the next day to
  // answer it. A question without a `day` isn't held to one.
  if (day !== undefined && day !== orderHost.day!()) return cameBefore(checked.row, NEXT_DAY);
  const { question: name = business.name, details, hasNoRemark = false } = business;
  // Nothing is left to fill in here, so `input` gives the same object each time, and `ready` hands
  // back the check already made instead of asking a second time.
  const checks = { input: () => checked.sent, ready: async () => checked };
  const outcome = await openQuestion({ name, business, details, tips, send, hasNoRemark, ...checks });
  // the form says that it is unknown until its user goes on with the next one
  void outcome?.later?.then((known) => tellOutcomes(name, [known]));
  return outcome;
}

/**
 * Gives back two forms of the same declaration: `row`, with what compliance added, and `sent`, a
 * copy of the input whose `ori_paramvalue` carries the result. The input itself isn't changed.
 */
export async function checkCompliance(input: TradeRow): Promise<Checked | undefined> {
  const row = declaredRow(input);
  const { isCancelOrder, riskData } = await orderHost.checkCompliance([row]);
  if (isCancelOrder) return undefined;
  const checked: TradeRow = withCompliance([row], riskData)[0] ?? row;
  const { serialNum, pellmarStatus: status } = checked;
  // What the trade panel had stored is spread first, so its other entries survive and only
  // `pellmar` is replaced.
  const told = { ...OriParamValue.getVal(input['ori_paramvalue'], TradePanel), pellmar: { status, serialNum } };
  // An input without such a text starts from an empty object, so that there is something to write
  // the entry into.
  const ori_paramvalue = OriParamValue.setVal(textOf(input['ori_paramvalue']) || '{}', TradePanel, told);
  return { row: checked, sent: { ...input, ori_paramvalue } };
}

/**
 * Resolves with the outcome once the popup is closed, or with undefined if nothing was sent. It
 * doesn't reject merely because of a refusal: the popup stays open and shows it.
 */
export function openQuestion(question: LiveQuestion): Promise<RowOutcome | undefined> {
  const { name, label = '确定', input, open, isUntried, ready, send } = question;
  const asked = new DeclarationQuestion(
    { ...{ input, ready, send, terms: open?.terms }, ...(question.doubtAbout && { doubtAbout: question.doubtAbout }) },
    {
      ...{ clock: systemClock, cache: tradeCacheStore, doubtAbout, trace: orderHost.trace },
      // Asked anew at each use, since the question may stay open beyond the day on which it was
      // opened.
      day: () => orderHost.day!(),
      isTried: !isUntried && canTryRisk([input()['projectid']]),
    },
  );
  const { confirmation } = asked;
  // Observable, so that `Question` draws the next processor as soon as the answer is in.
  const next = observable({ processor: '' });
  // The account, side and market are read before the wait, and the answer counts only if account
  // and side are still the same. If the user goes from account 1 to account 2 meanwhile, a late
  // answer for 1 is dropped and doesn't overwrite that for 2.
  const findNext = async () => {
    const { projectid, bsFlag, market } = input();
    const asset = tradeCacheStore.asset(projectid) as unknown as TradeRow | undefined;
    const step = { bsflag: textOf(bsFlag), market: textOf(market) };
    const found = asset ? await WorkflowStore.getNextProcessor({ asset, ...step }) : '';
    const now = input();
    if (now['projectid'] === projectid && now['bsFlag'] === bsFlag) runInAction(() => (next.processor = found));
  };
  const choosing = WorkflowStore.onNextChange(() => void findNext());
  // Built by a function because the first button takes its kind from the side, which may change
  // while the popup is open. The order counts: `onBtnClick` takes index 1 for the cancel button.
  const buttons = (): PopupOptions['buttons'] => [
    { label, kind: sideOf(question).theme === 'sell' ? 'sell' : 'buy' },
    '取消',
  ];

  return new Promise((resolve) => {
    // What the promise will resolve with. It stays undefined as long as nothing is on its way,
    // which is how cancelling is told to the caller.
    let sending: Promise<RowOutcome | undefined> | undefined;
    const popup: OpenPopup = Popup.show({
      ...{ title: name, modal: true, className: 'confirm-popup declared-question', buttons: buttons() },
      isButtonDisabled: asked.isHeld,
      onEarly: () => asked.confirmation.pressedEarly(),
      content: <Question {...{ question, asked, next }} />,
      footer: <ConfirmTools confirmation={confirmation} hasTransfer hasRemark={!question.hasNoRemark} />,
      async onBtnClick(press) {
        if (press === 1) return true;
        // Returning false keeps the popup open.
        if (asked.isHeld) return false;
        sending = asked.press();
        const outcome = await sending;
        if (outcome?.state === 'refused' || outcome?.state === 'kept') {
          // Forgotten after a refusal, so that a user who then cancels yields undefined and not
          // the earlier refusal. The button can be pressed again after something was changed.
          sending = undefined;
          return false;
        }
        orderHost.sent();
        return true;
      },
      // who leaves it while it is on its way would take it for given up
      popupClosing: () => asked.isGoingOut,
      // Resolving with `sending` makes the caller wait for the outcome itself, not for a promise
      // inside a promise.
      popupWillClose() {
        asked.leave();
        for (const end of ends) end();
        resolve(sending);
      },
    });
    const working = onQuickKey(() => asked.workedOn());
    // what goes out itself is no news; of a sheet thousands come into doubt at once
    const look = throttle(() => void (asked.isSending || asked.lookAgain()), systemClock);
    const doubting = tradeCacheStore.untold.onDoubt(look);
    // Gathered in one list so that closing ends them together. Account and side are joined into
    // one text because MobX would take a new array for a change each time. That reaction also runs
    // at once, which brings the first processor. The others keep the button's lock and kind, and
    // the terms, in step with what is filled in.
    const ends = [
      () => choosing.dispose(),
      () => working.dispose(),
      () => doubting.dispose(),
      reaction(
        () => [input()['projectid'], input()['bsFlag']].join(),
        () => void findNext(),
        { fireImmediately: true },
      ),
      autorun(() => popup.setOkBtnDisabled(asked.isHeld)),
      reaction(
        () => sideOf(question),
        () => popup.setButton(buttons()),
      ),
      reaction(
        () => open?.terms.choice,
        () => asked.termsChanged(),
      ),
    ];
    // If the popup is already closed when `show` returns, the subscriptions just made are ended,
    // no risk trial is started and the caller gets undefined.
    if (popup.isClosed) {
      for (const end of ends) end();
      resolve(undefined);
    } else confirmation.startTrial();
  });
}

/**
 * An `opType` that fits none of the sides falls back on the first, so a business needs at least
 * one side.
 */
const sideOf = ({ business: { sides }, input }: Pick<LiveQuestion, 'business' | 'input'>) =>
  sides.find(({ value }) => value === input()['opType']) ?? sides[0]!;

const accountDetail: Detail = {
  title: '产品/账户',
  value({ projectid }) {
    const { exfundacct, fundname, projectname } = (tradeCacheStore.asset(projectid) ?? {}) as TradeRow;
    return `${textOf(exfundacct)} ${textOf(fundname)}/${textOf(projectname)}`;
  },
};
/**
 * The titles used where a business doesn't bring its own.
 */
const usual = { stkcode: '代码/名称', price: '价格', num: '数量' } as const;

/**
 * The quantity must stay last: `Question` cuts off the last entry when the quantity is filled in
 * by the form.
 */
const tradedOf = ({ unit, isFace, titles = usual }: LiveQuestion['business']): readonly Detail[] => [
  { title: titles.stkcode, value: ({ stkcode, stkname }) => `${textOf(stkcode)} ${textOf(stkname)}` },
  { title: titles.price, value: ({ price }) => textOf(price) },
  {
    title: isFace ? '面额' : titles.num,
    // With `isFace` the number is turned into its face amount and told in yuan. Otherwise it
    // stands as it is, with the unit of the business or, failing that, the one for the type of
    // security.
    value: ({ num, stktype }) =>
      isFace
        ? `${formatQty(faceOf(numberOf(num)))} 元`
        : `${formatQty(textOf(num))} ${unit ?? unitOf(textOf(stktype))}`,
    // Bonds get a note that tells the quantity both ways.
    note: ({ num, stktype, stkcode }) =>
      isBondStkType(textOf(stktype), textOf(stkcode)) ? `(${bothWays(numberOf(num), isFace)})` : '',
  },
];

interface QuestionProps {
  question: LiveQuestion;
  asked: DeclarationQuestion;
  /** Who gets it next, where somebody does. */
  next: { readonly processor: string };
}

const Question = observer(function Question({ question, asked, next }: QuestionProps) {
  const { business, open } = question;
  // Read while rendering, so that the observer draws the question again when something it reads is
  // filled in.
  const input = question.input();
  const tips = [asked.orderDoubt, asked.doubt, ...question.tips].filter(Boolean);
  const { sides, subject } = business;
  const side = sideOf(question);
  // A field that the form asks for isn't told a second time above it. Without a form everything is
  // told.
  const isTold = (field: string) => !open?.fields.includes(field);
  const sideDetail: Detail = { title: '买卖方向', value: () => side.label };
  const nextDetail: Detail = { title: '下一处理员', value: () => next.processor };
  // With the usual details and one possible side, the side goes without saying. A business with a
  // `subject` of its own has it told even then.
  const hasSide = (subject !== undefined || sides.length > 1) && isTold('opType');
  // `slice(0, undefined)` keeps the list whole, and `slice(0, -1)` drops its last entry: code,
  // price and quantity become code and price when the form asks for the quantity.
  const details = [
    ...(isTold('projectid') ? [accountDetail] : []),
    ...(hasSide ? [sideDetail] : []),
    // the quantity stands last
    ...(subject ?? tradedOf(business).slice(0, isTold('num') ? undefined : -1)),
  ];
  // Values are worked out before the filter, so a detail with nothing to say, such as a processor
  // not found yet, leaves no empty line.
  const lines = [...details, ...question.details, nextDetail].map((detail) => ({ detail, value: detail.value(input) }));
  // The status says one thing at a time: that it is on its way, else why the terms hold it back,
  // else what the trial found. An earlier refusal stands beside it but disappears while sending.
  // The form is locked meanwhile, so what is shown remains what was sent.
  return (
    <div className="confirm-content">
      <dl>
        {lines
          .filter(({ value }) => value)
          .map(({ detail, value }) => (
            <div key={detail.title}>
              <dt>{detail.title}</dt>
              <dd className={detail === sideDetail ? side.theme : undefined}>
                {value}
                {detail.note && <small>{detail.note(input)}</small>}
              </dd>
            </div>
          ))}
      </dl>
      {open && (
        <fieldset className="filled-in" disabled={asked.isSending}>
          {open.form}
        </fieldset>
      )}
      {tips.map((tip) => (
        <p key={tip} className="tip">
          <Icon name="warning" size={14} /> {tip}
        </p>
      ))}
      <div className="say" role="status">
        {asked.isSending
          ? '正在下达，等待应答…'
          : open?.terms.refusal || <RiskLine confirmation={asked.confirmation} />}
        {asked.refusal && !asked.isSending && <span className="refusal">未下达：{asked.refusal}</span>}
      </div>
    </div>
  );
});

/** How many rules fired, and what comes of it. */
const RiskLine = observer(function RiskLine({ confirmation }: { confirmation: Confirmation }) {
  // A declaration is a confirmation of one line, hence the first. Before there is a verdict
  // nothing is drawn.
  const verdict = confirmation.lines[0]?.verdict;
  return verdict && <VerdictLine verdict={verdict} />;
});

export function VerdictLine({ verdict }: { verdict: RiskVerdict }) {
  const { level, count, details, reason } = verdict;
  // A level without a caption tells its reason, or that nothing was tried.
  const { text, color } = captionOf(tradingRiskOperation, level) ?? { text: reason || '未试算', color: 'gray' };
  const isBanned = level === riskLevel.ban;
  const shown = <span className={color}>{isBanned ? `${text}交易` : text}</span>;
  // A ban without fired rules has no details to unfold, so its reason is written out instead of
  // going into a tooltip.
  if (!count && isBanned) return <span className="refusal">不能下达：{reason}</span>;
  if (!count) return <span>风控试算：{shown}</span>;
  // With a caption X and two fired rules, a ban reads 触发2条风控,X交易 followed by its reason, a warning
  // 触发2条风控,风控X, and other levels 触发2条X.
  const suffix = isBanned ? '风控,' : level === riskLevel.warn ? '风控,风控' : '';
  return (
    <ToolTip title={<RiskDetail {...{ details, reason }} />}>
      <span className="told">
        {count > 0 && (
          <>
            触发<b>{count}</b>条
          </>
        )}
        {suffix}
        {shown}
        {isBanned && reason && `：${reason}`}
      </span>
    </ToolTip>
  );
}
