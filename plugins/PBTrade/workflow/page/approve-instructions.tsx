import { User } from '@ob/renderer';
import {
  ApproveResult,
  askReader,
  PBDicts as F,
  isAwaitTrader,
  LangUtil,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { confirm, followOutcomes, Icon, type OpenPopup, Popup, ShowMessageBox, TextField, tellOutcomes } from '@ob/ui';
import { useState } from 'react';
import { instrList } from '../../confirm-popups/common/other-cancels';
import { Config } from '../../confirm-popups/page/config';
import { publicCache } from '../../data/common/public-cache';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { orderAdapter, orderRulesRegistry } from '../../rules/page/order-rules';
import { ChosenWords } from '../../universal/page/chosen-words';
import { answerRules } from '../common/answer-rules';
import { countsByKind } from '../common/approval-kinds';
import {
  type Answer,
  type ApproveHost,
  approveInstructions,
  executeInstr,
  executionDoubt,
  type Said,
} from '../common/approve';
import { type ExecMarket, type ExecTerms, findingOf, isQtyCanModify, mayChange } from '../common/exec-form';
import { execFieldsOf } from '../common/exec-types';
import { withBothLegs } from '../common/hedge-orders';
import { askedFor, askedPrice, askedText, becomes } from '../common/what-is-asked';
import { checkNextPersons } from './divergence';
import { exchangeHost } from './exchange-host';
import { filterLockedInstrs } from './locked-instructions';
import { passChecks } from './pass-checks';
import './approve-instructions.css';

const { Lang } = LangUtil;
/** Who approves and who carries out call it differently. */
const isApprover = (rows: readonly TradeRow[] = []) => {
  // who has both posts has to know that these are ordered now
  const areOrdered = rows.length > 0 && rows.every((row) => isAwaitTrader(row, User.PB_USERINFO.uid));
  return (User.posts().isAssessor || User.posts().isOA) && !areOrdered;
};
export const passCaption = (rows?: readonly TradeRow[]) => (isApprover(rows) ? '通过' : '执行');

const nameOf = (opType: ApproveResult, rows: readonly TradeRow[]) =>
  opType === ApproveResult.REJECT ? '拒绝' : opType === ApproveResult.PART_EXEC ? '执行' : passCaption(rows);

const { stock } = orderRulesRegistry;
const hedgeHost = { publicCache, requests: tradeRequestService, posts: () => User.posts() };

const rules = answerRules({
  ...{ stock, hedges: hedgeHost, exchange: exchangeHost },
  posts: () => User.posts(),
  uid: () => User.PB_USERINFO.uid,
});

const askAbout = ({ rows, doubtful, wanted }: Parameters<ApproveHost['ask']>[0]) =>
  new Promise<Said | undefined>((resolve) => {
    const isRefusal = wanted === ApproveResult.REJECT;
    let remark = '';
    const popup: OpenPopup = Popup.show({
      title: Lang(isApprover(rows) ? 'InstrStockOrderApprove' : 'InstrStockOrderExec'),
      ...{ className: 'InstrStockOrderConfim', modal: true, style: { width: 560 } },
      buttons: isRefusal
        ? [{ label: Lang('Cancel'), kind: 'danger' }, Lang('Abort')]
        : [passCaption(rows), Lang('Cancel'), Lang('Abort')],
      content: (
        <InstrStockOrderConfim
          {...{ rows, doubtful, isRefusal }}
          onRemark={(text) => {
            remark = text;
            // who gives a reason to refuse must not pass by the Enter key
            if (!isRefusal) popup.setOkBtnDisabled(text.trim() !== '');
          }}
        />
      ),
      onBtnClick(press) {
        const opType: Answer | undefined = isRefusal
          ? [ApproveResult.REJECT as const, undefined][Number(press === 1)]
          : ([ApproveResult.PASS, ApproveResult.REJECT, undefined] as const)[press === 'enter' ? 0 : press];
        resolve(opType === undefined ? undefined : { opType, remark });
        return true;
      },
      popupWillClose: () => resolve(undefined),
    });
    if (popup.isClosed) resolve(undefined);
  });

const host: ApproveHost = {
  rules,
  underWay: new Map(),
  found: new Set(),
  record: (kid) => tradeCacheStore.getInstr(String(kid)),
  isUnsettled: (row) => orderAdapter.isUnsettled(row),
  checkNextPersons: (rows) => checkNextPersons(rows, 'approval'),
  checks: passChecks,
  filterLockedInstrs: (rows) => filterLockedInstrs(rows, 'instr_exec'),
  sending: (rows, opType, outcomes) => followOutcomes(nameOf(opType, rows), rows.length, outcomes),
  ask: (question) => (question.doubtful ? askReader(() => askAbout(question), systemClock) : askAbout(question)),
};

/** What may have been sent already is asked about in any case. */
const silentHost: ApproveHost = {
  ...host,
  ask: (question) =>
    question.doubtful ? host.ask(question) : Promise.resolve({ opType: question.wanted, remark: '' }),
};

/** The user wants to be. */
export function isAskedAbout(wanted: Answer): boolean {
  const { popupKey, settingHandler } = Config.pageConf[wanted === ApproveResult.PASS ? 'instr_approv' : 'instr_reject'];
  return !settingHandler.getVal(popupKey)?.noLongerRemind;
}

/**
 * Asks about the rows, unless the user wants no question, and does what he says to them. Gives those that are answered.
 * `isAsked`: he has to see them first all the same.
 */
export async function answerWithConfirm(
  datas: readonly TradeRow[],
  wanted: Answer,
  isAsked = false,
): Promise<readonly TradeRow[] | undefined> {
  const asking = isAsked || isAskedAbout(wanted) ? host : silentHost;
  // as they are now: pushes change the records before the answers are told
  const [passed, type] = [passCaption(datas), isApprover(datas) ? 'instr_approve' : 'instr_exec'] as const;
  const answering = {
    ...asking,
    filterLockedInstrs: (rows: readonly TradeRow[]) => filterLockedInstrs(rows, type),
  };
  const answered = await approveInstructions(
    answering,
    withBothLegs(datas, tradeCacheStore.getInstr().values()),
    wanted,
  );
  if (answered) return tellOutcomes(answered.opType === ApproveResult.REJECT ? '拒绝' : passed, answered.outcomes);
  // nothing of it may be left because a colleague was faster
  if (datas.length && !filterLockedInstrs(datas, type).length) return undefined;
  ShowMessageBox(Lang('Hint'), Lang(isApprover(datas) ? 'NoApproveInstr' : 'NoExecInstr'));
  return undefined;
}

/** Gives the row when it was ordered. */
export async function executeOf(row: TradeRow, terms: ExecTerms, market: ExecMarket): Promise<readonly TradeRow[]> {
  const isPart = isQtyCanModify(row);
  const { instrprice, instrqty, other } = terms;
  const isOwn = mayChange(row);
  const sent = { ...(execFieldsOf(row).price && isOwn && { instrprice }), ...(other && isOwn && { other }) };
  const whyNot = (record: TradeRow) => {
    const finding = findingOf(record, terms, market);
    return finding && !finding.isWarning ? finding.text : '';
  };
  const message = executionDoubt(host, row);
  const again = message !== '';
  const ask = () => confirm({ title: '指令执行', message, confirmText: '仍然执行' });
  if (again && !(await askReader(ask, systemClock))) return [];
  const own = isPart ? { opType: ApproveResult.PART_EXEC as const, instrqty } : { opType: ApproveResult.PASS as const };
  return tellOutcomes('执行', await executeInstr(host, row, { ...own, ...sent, again }, whyNot));
}

interface ContentProps {
  rows: readonly TradeRow[];
  doubtful: number;
  isRefusal: boolean;
  onRemark(text: string): void;
}

/** So many are named; the list behind the question has them all. */
const NAMED = 8;

/** Nobody should say yes to what he can't see. */
function InstrTable({ rows }: Pick<ContentProps, 'rows'>) {
  const named = rows.slice(0, NAMED).map((row, index) => instrList.dataForRow(row, index, tradeCacheStore));
  return (
    <table>
      <tbody>
        {named.map((view, index) => (
          <tr key={textOf(rows[index]![F.FN_KID]) || index}>
            <td>{textOf(view[F.FN_FUNDNAME_PROJECTNAME])}</td>
            <td>{`${textOf(view[F.FN_STKNAME])} ${textOf(rows[index]![F.FN_STKCODE])}${becomes(rows[index]!)}`}</td>
            <td>{askedText(rows[index]!)}</td>
            <td className="data">
              <ChosenWords instr={rows[index]!} of={['price']}>
                {askedPrice(rows[index]!)}
              </ChosenWords>
            </td>
            <td className="data">
              <ChosenWords instr={rows[index]!} of={['instrqty']}>
                {askedFor(rows[index]!)}
              </ChosenWords>
            </td>
          </tr>
        ))}
      </tbody>
      {rows.length > NAMED && <caption>等 {rows.length} 条</caption>}
    </table>
  );
}

function InstrStockOrderConfim({ rows, doubtful, isRefusal, onRemark }: ContentProps) {
  const [remark, setRemark] = useState('');
  const hint = isApprover(rows) ? 'InstrStockOrderApproveHint' : 'InstrStockOrderExecHint';
  // some may stand in lists that nobody has opened
  const kinds = countsByKind(rows);
  return (
    <>
      <dl>
        <dt>指令数量</dt>
        <dd>
          <b>{rows.length}</b> 条{kinds.includes('、') && `：${kinds}`}
        </dd>
        <dt>拒绝原因</dt>
        <dd>
          <TextField
            aria-label="拒绝原因"
            maxLength={256}
            autoFocus={isRefusal}
            value={remark}
            onChange={({ target }) => {
              setRemark(target.value);
              onRemark(target.value);
            }}
          />
        </dd>
      </dl>
      {doubtful > 0 && (
        <p className="warn">
          <Icon name="warning" />
          其中 {doubtful} 条已发送而尚未见结果，再次处理可能重复委托，请先核对。
        </p>
      )}
      <p>{isRefusal ? '是否拒绝以下指令？' : Lang(hint)}</p>
      <InstrTable rows={rows} />
    </>
  );
}
