import { WorkflowStore } from '@ob/renderer';
import {
  captionOf,
  formatQty,
  isBondStkType,
  numberOf,
  OriParamValue,
  processLog,
  risk_precalc,
  riskLevel,
  systemClock,
  type TradeRow,
  textOf,
  tradingRiskOperation,
} from '@ob/trade';
import { Button, Icon, type OpenPopup, Popup, TextField, ToolTip } from '@ob/ui';
import { autorun, observable, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { DeclaredBusiness, DeclaredQuestion, Detail } from '../../order-entry/common/declared-order';
import { outcomesIn, type RowOutcome } from '../../rules/common/answers';
import { bothWays, faceOf } from '../../rules/common/bond-face';
import { unitOf } from '../../rules/common/order-remarks';
import { withCompliance } from '../common/compliance';
import { Confirmation } from '../common/confirmation';
import type { RiskVerdict } from '../common/risk-trial';
import { TransferButton } from './confirm-content';
import { RiskDetail } from './confirm-grid';
import { canTryRisk } from './risk-setting';
import { orderHost } from './send-order';
import './declared-question.css';

// The question before a declaration goes out: what it says line by line, and what the risk rules say to it. It stays open
// until the firm has answered, so that a refusal is read where it can still be mended.

interface Progress {
  isSending: boolean;
  /** What the firm refused it with. */
  refusal: string;
  remark: string;
  /** Who gets it next, where somebody does. */
  nextProcessor: string;
}

const { TradePanel } = OriParamValue.Module;

/** Compliance first, as for every order. Nothing comes back when the user doesn't agree. */
export async function askToDeclare(question: DeclaredQuestion): Promise<RowOutcome | undefined> {
  const { input, business, send } = question;
  const { projectid, market, stkcode, bsFlag, opType, price, num } = input;
  const side = business.sides.find(({ value }) => value === opType);
  const row = { projectid, market, stkcode, bsflag: bsFlag, opType, price, qty: numberOf(num) };
  const { isCancelOrder, riskData } = await orderHost.checkCompliance([row]);
  if (isCancelOrder) return undefined;
  const checked: TradeRow = withCompliance([row], riskData)[0] ?? row;
  const { serialNum, pellmarStatus: status } = checked;
  const told = { ...OriParamValue.getVal(input['ori_paramvalue'], TradePanel), pellmar: { status, serialNum } };
  const ori_paramvalue = OriParamValue.setVal(textOf(input['ori_paramvalue']) || '{}', TradePanel, told);
  const sent = { ...input, ori_paramvalue };

  const progress = observable<Progress>({ isSending: false, refusal: '', remark: '', nextProcessor: '' });
  const step = { asset: tradeCacheStore.asset(projectid) as unknown as TradeRow, bsflag: textOf(bsFlag) };
  const findNext = async () => {
    const next = await WorkflowStore.getNextProcessor({ ...step, market: textOf(market) });
    runInAction(() => (progress.nextProcessor = next));
  };
  void findNext();
  const choosing = WorkflowStore.onSelectChange(() => void findNext());
  const trial = async () => (await send({ ...sent, risk_precalc }))[0];
  const confirmation = new Confirmation([row], {
    ...{ clock: systemClock, cache: tradeCacheStore, isPlaced: true },
    tryRow: canTryRisk([projectid]) ? trial : undefined,
  });
  const keeps = () => progress.isSending || confirmation.trial === 'pending' || !confirmation.chosen.length;
  const declare = async (): Promise<RowOutcome> => {
    const unknown: RowOutcome = { row, state: 'unknown', reason: '没有应答，请以最新指令为准' };
    try {
      const answering = send({ ...sent, investstrategy: progress.remark });
      orderHost.trace([checked]);
      const [answer] = await answering;
      return (answer && outcomesIn([row], answer)[0]) ?? unknown;
    } catch (fault) {
      // what the rules find while it is sent never leaves
      const { errorMsg, msg } = Object(fault) as TradeRow;
      if (errorMsg || msg) return { row, state: 'refused', reason: textOf(errorMsg || msg) };
      processLog.error('[askToDeclare] it is unknown whether this went out', input, fault);
      return unknown;
    }
  };

  return new Promise((resolve) => {
    let sending: Promise<RowOutcome> | undefined;
    const popup: OpenPopup = Popup.show({
      ...{ title: business.question ?? business.name, modal: true, className: 'confirm-popup declared-question' },
      buttons: [{ label: '确定', kind: side?.theme === 'sell' ? 'sell' : 'buy' }, '取消'],
      isButtonDisabled: keeps(),
      content: <Question {...{ question, confirmation, progress }} />,
      footer: <Footer {...{ confirmation, progress, row }} />,
      async onBtnClick(press) {
        if (press === 1) return true;
        if (keeps()) return false;
        runInAction(() => Object.assign(progress, { isSending: true, refusal: '' }));
        sending = declare();
        const outcome = await sending;
        runInAction(() => Object.assign(progress, { isSending: false, refusal: outcome.reason }));
        if (outcome.state === 'refused') {
          sending = undefined;
          return false;
        }
        orderHost.sent();
        return true;
      },
      popupWillClose() {
        stop();
        choosing.dispose();
        // who closes it too early still hears what became of it
        resolve(sending);
      },
    });
    const stop = autorun(() => popup.setOkBtnDisabled(keeps()));
    if (popup.isClosed) {
      stop();
      choosing.dispose();
      resolve(undefined);
    } else confirmation.startTrial();
  });
}

const accountDetail: Detail = {
  title: '产品/账户',
  value({ projectid }) {
    const { exfundacct, fundname, projectname } = (tradeCacheStore.asset(projectid) ?? {}) as TradeRow;
    return `${textOf(exfundacct)} ${textOf(fundname)}/${textOf(projectname)}`;
  },
};
const usual = { stkcode: '代码/名称', price: '价格', num: '数量' } as const;

const tradedOf = ({ unit, isFace, titles = usual }: DeclaredBusiness): readonly Detail[] => [
  { title: titles.stkcode, value: ({ stkcode, stkname }) => `${textOf(stkcode)} ${textOf(stkname)}` },
  { title: titles.price, value: ({ price }) => textOf(price) },
  {
    title: isFace ? '面额' : titles.num,
    value: ({ num, stktype }) =>
      isFace
        ? `${formatQty(faceOf(numberOf(num)))} 元`
        : `${formatQty(textOf(num))} ${unit ?? unitOf(textOf(stktype))}`,
    note: ({ num, stktype, stkcode }) =>
      isBondStkType(textOf(stktype), textOf(stkcode)) ? `(${bothWays(numberOf(num), isFace)})` : '',
  },
];

interface QuestionProps {
  question: DeclaredQuestion;
  confirmation: Confirmation;
  progress: Progress;
}

const Question = observer(function Question({ question, confirmation, progress }: QuestionProps) {
  const { business, input, tips } = question;
  const { sides, subject } = business;
  const side = sides.find(({ value }) => value === input['opType']) ?? sides[0]!;
  const sideDetail: Detail = { title: '买卖方向', value: () => side.label };
  const next: Detail = { title: '下一处理员', value: () => progress.nextProcessor };
  const hasSide = subject !== undefined || sides.length > 1;
  const details = [accountDetail, ...(hasSide ? [sideDetail] : []), ...(subject ?? tradedOf(business))];
  const lines = [...details, ...business.details, next].map((detail) => ({ detail, value: detail.value(input) }));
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
      {tips.map((tip) => (
        <p key={tip} className="tip">
          <Icon name="warning" size={14} /> {tip}
        </p>
      ))}
      <div className="say" role="status">
        {progress.isSending ? '正在下达，等待应答…' : <RiskLine confirmation={confirmation} />}
        {progress.refusal && !progress.isSending && <span className="refusal">未下达：{progress.refusal}</span>}
      </div>
    </div>
  );
});

/** How many rules fired, and what comes of it. */
const RiskLine = observer(function RiskLine({ confirmation }: { confirmation: Confirmation }) {
  const verdict = confirmation.lines[0]?.verdict;
  return verdict && <VerdictLine verdict={verdict} />;
});

export function VerdictLine({ verdict }: { verdict: RiskVerdict }) {
  const { level, count, details, reason } = verdict;
  const { text, color } = captionOf(tradingRiskOperation, level) ?? { text: reason || '未试算', color: 'gray' };
  const isBanned = level === riskLevel.ban;
  const shown = <span className={color}>{isBanned ? `${text}交易` : text}</span>;
  if (!count && isBanned) return <span className="refusal">不能下达：{reason}</span>;
  if (!count) return <span>风控试算：{shown}</span>;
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

interface FooterProps extends Omit<QuestionProps, 'question'> {
  row: TradeRow;
}

const Footer = observer(function Footer({ confirmation, progress, row }: FooterProps) {
  return (
    <>
      <TransferButton rows={[row]} />
      <label className="remark">
        投资备注：
        <TextField
          placeholder="请输入投资备注"
          value={progress.remark}
          onChange={({ target }) => runInAction(() => (progress.remark = target.value))}
        />
      </label>
      {confirmation.canTry && (
        <Button kind="link" disabled={confirmation.trial === 'pending'} onClick={() => confirmation.startTrial()}>
          风控试算
        </Button>
      )}
    </>
  );
});
