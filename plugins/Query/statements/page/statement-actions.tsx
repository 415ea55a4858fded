/*
 * Carries out a download or an export for the accounts the user has ticked. The desk first turns
 * the rows into tasks; if something about them has to be told, a notice comes before the files are
 * fetched, else fetching starts at once. From the notice the user can go on with the same tasks or
 * sign the risk disclosure for customers who haven't. Signing doesn't resume the fetching: the
 * user starts the action again afterwards.
 */
import { askToSign, requestSign, signingFault } from '@ob/renderer';
import { PBDicts as F, oper_type, type TradeRow, textOf } from '@ob/trade';
import { extendConfig, GlobalLoader, Popup, PopupRows, showFileRun, toast } from '@ob/ui';
import { downloadsOf } from '../common/statement-download';
import {
  actionNames,
  checkStatementsGenerated,
  customersOf,
  isUnsigned,
  reasonOf,
  type StatementAction,
  type StatementNotice,
  type StatementTask,
} from '../common/statement-files';
import { desk, signerOf, statementSource } from './statement-host';
import './statements.css';

/** Gets the files of these accounts. What isn't made yet is applied for, and the user hears of it. */
export async function onStatementAction(rows: readonly TradeRow[], action: StatementAction): Promise<void> {
  if (!rows.length) return void toast({ type: 'warning', content: `请先勾选需${actionNames[action]}对账单的账户` });
  GlobalLoader.show({ tip: '正在查询对账单...' });
  // The loader goes away on failure too. The failure itself still reaches the caller, and neither
  // notice nor file run is shown.
  const tasks = await desk.prepare(rows, action).finally(() => GlobalLoader.hide());
  const notice = checkStatementsGenerated(tasks, action);
  // Kept as a function because it runs either right away or later, from the notice's button, with
  // the tasks prepared above.
  const goOn = () =>
    showFileRun({
      title: `${actionNames[action]}对账单`,
      tasks: downloadsOf(tasks),
      source: statementSource(),
    });
  if (notice) showNotice(notice, { tasks, action, goOn });
  else goOn();
}

interface Choices {
  readonly tasks: readonly StatementTask[];
  readonly action: StatementAction;
  goOn(): void;
}

/**
 * Without missing statements the popup stays small and shows only the lines; the grid and the wide
 * style come with the first missing one.
 */
function showNotice({ lines, missing, buttons }: StatementNotice, { tasks, action, goOn }: Choices): void {
  const captions = { sign: '去签署', goOn: `继续${actionNames[action]}`, close: '关闭' };
  Popup.show({
    ...{ title: '提示', modal: true, buttons: buttons.map((button) => captions[button]) },
    ...(missing.length && { className: 'MultiOperation-PopUp', style: { width: 720 } }),
    content: (
      <div className="statement-notice">
        {lines.map((line) => (
          <p key={line}>{line}</p>
        ))}
        {missing.length > 0 && (
          <PopupRows count={missing.length}>
            <Grid
              name="StatementsMissing"
              headers={columns}
              data={missing.map(viewOf)}
              flatten
              paginationVisible={false}
            />
          </PopupRows>
        )}
      </div>
    ),
    onBtnClick(press) {
      // The captions were made from this same list in the same order, so a position leads back to
      // its meaning: with sign, goOn, close, a press of 1 is goOn. Enter stands for the first
      // button.
      const button = buttons[press === 'enter' ? 0 : press];
      if (button === 'sign') void signStatements(tasks.filter(isUnsigned));
      if (button === 'goOn') goOn();
      return true;
    },
  });
}

/**
 * Each title has to be a key of what viewOf returns, or the column stays empty.
 */
const columns = [
  { title: 'name', label: '产品/账户', width: 230, sortable: false },
  { title: 'pty_id', label: '客户编号', width: 110, sortable: false },
  { title: 'reason', label: '状态', width: 330, sortable: false },
];
const Grid = extendConfig()({ cssClassForCell: () => 'white text-left' });

const viewOf = (task: StatementTask): TradeRow => ({
  ...{ kid: task.row['kid'], name: task.row[F.FN_FUNDNAME_PROJECTNAME], pty_id: task.pty_id, reason: reasonOf(task) },
});

/** More names nobody reads: the notice before has them all. */
const NAMED = 3;

/** Once for all customers who haven't: each signature is one of its own, and those that failed can be tried again. */
async function signStatements(tasks: readonly StatementTask[]): Promise<void> {
  // One task stands for each customer, keyed by pty_id. Customers are taken out as they sign, so
  // another try asks only for those still left.
  const left = customersOf(tasks);
  // Taken before anyone signs, as the map shrinks; the messages below need the full number.
  const count = left.size;
  // The text is fetched once, on behalf of the first customer, and its agree_version then goes
  // into everyone's signature.
  const [first] = left.values();
  if (!first) return;
  const names = [...left.values()].map(({ pty_id, row }) => `${textOf(row['pty_name'])}(${pty_id})`);
  // Three customers are named in full; of five, the first three are named and 等5个客户 follows.
  const all = names.slice(0, NAMED).join('、') + (count > NAMED ? `等${count}个客户` : '');
  const isSigned = await askToSign({
    ...{ title: 'T+1对账单风险揭示书', className: 'FundsignTextPop', loading: '风险揭示书获取中......' },
    ...{ notFound: '获取T+1对账单风险揭示书失败: ', notSigned: 'T+1对账单风险揭示书签署失败: ' },
    request: signerOf(first),
    consent: `我已阅读并知悉风险，同意为${all}签署`,
    fill: (text) => text,
    async sign({ agree_version }) {
      const faults: string[] = [];
      // The requests go out together, over a copy of the values, since answers remove entries from
      // the map.
      const signing = [...left.values()].map(async (task) => {
        const [answer] = await requestSign({ ...signerOf(task), agree_version, oper_type: oper_type.sign });
        const fault = signingFault(answer);
        // A refusal is collected rather than thrown, so the other customers' answers are still
        // awaited and counted.
        if (fault) faults.push(`客户${task.pty_id}：${fault}`);
        else left.delete(task.pty_id);
      });
      await Promise.all(signing);
      if (!faults.length) return '';
      // If 2 of 5 fail, both faults are listed and the other 3 are said to have signed. When
      // nobody has signed yet, that last part is left out. Those who signed in an earlier try are
      // counted in.
      return `${faults.join('；')}${left.size < count ? `。其余${count - left.size}个客户已签署` : ''}`;
    },
  });
  if (isSigned) toast({ type: 'success', content: `${count}个客户已签署，再次下载或导出时将为其申请生成对账单` });
}
