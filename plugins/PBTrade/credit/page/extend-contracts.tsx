/*
 * Lets the user put off the end of ticked contracts and shows what became of each. The action
 * first turns down contracts with a fault, then has `askAgain` settle any doubt, and only then
 * opens a popup around a `ContractExtension`. That object loads the terms, holds the chosen one
 * and sends the request; the form and the OK button both follow it through MobX. The outcomes come
 * back when the popup closes, go into a second popup, and decide which contracts the action
 * returns.
 */
import { api } from '@ob/renderer';
import {
  accountNameOf,
  askAgain,
  type CameSince,
  contractCellClass,
  contractColumns,
  contractValues,
  PBDicts as F,
  type ListAction,
  systemClock,
  type TradeRow,
} from '@ob/trade';
import { confirm, extendConfig, Icon, MessageFC, Popup, PopupRows, Select, toast, Veil } from '@ob/ui';
import { autorun } from 'mobx';
import { observer } from 'mobx-react-lite';
import { tradeCacheStore } from '../../data/page/trade-data';
import { rowHost } from '../../lists/page/list-host';
import { SentAnswers } from '../../rules/common/sent-answers';
import { doubtsOfToday } from '../../rules/page/doubts-of-today';
import {
  ContractExtension,
  doubtOfExtensions,
  type ExtensionHost,
  type ExtensionOutcome,
  extensionFault,
  summaryOf,
} from '../common/contract-extension';
import './extend-contracts.css';

/**
 * One host serves all runs, so what `sent` holds outlives a single popup and can be looked at by
 * `doubtOfExtensions` the next time.
 */
const host: ExtensionHost = {
  callConnector: (call) => api.callConnectorAsync(call),
  sent: new SentAnswers(doubtsOfToday('Extension')),
};

/** The ticked contracts of one account end later. `extended` hears when that has been asked for. */
export const extendAction = (extended: () => void = () => {}): ListAction => ({
  ...{ id: 'extendContracts', caption: '展期', action: 'extendContracts' },
  log: ['[MarginContractExtend]', '[合约-展期]'],
  async run(contracts) {
    const fault = extensionFault(contracts);
    if (fault) {
      toast({ type: 'warning', content: fault });
      return [];
    }
    // Only the first contract is looked at, so by here the choice must not be empty and must
    // belong to one account. `extensionFault` is the only check before this.
    const account = tradeCacheStore.asset(contracts[0]![F.FN_PROJECTID]);
    const ask = (message: string) => confirm({ title: '两融合约展期', message });
    // A falsy answer ends the run before any popup is shown. Otherwise the value is handed on
    // unchanged to `extension.apply`.
    const cameSince = await askAgain(doubtOfExtensions(host.sent, contracts), contracts, ask, systemClock);
    if (!cameSince) return [];
    const outcomes = await askToExtend(new ContractExtension(host, account, contracts), cameSince);
    if (!outcomes) return [];
    // Called whenever there are outcomes, even if none is a success, and before the user has seen
    // them.
    extended();
    showResult(outcomes);
    // Of three contracts that end in success, fail and unknown, only the first is returned.
    return outcomes.flatMap(({ contract, type }) => (type === 'success' ? [contract] : []));
  },
});

/** Nothing when the user didn't apply. */
function askToExtend(
  extension: ContractExtension,
  cameSince: CameSince<TradeRow>,
): Promise<readonly ExtensionOutcome[] | undefined> {
  return new Promise((resolve) => {
    // Set only when the user applies. The promise is resolved with it on closing: `undefined`
    // stands for a cancelled question, while a request still under way is waited for, even after
    // the popup is gone.
    let sent: Promise<readonly ExtensionOutcome[]> | undefined;
    const popup = Popup.show({
      ...{ title: '两融合约展期', modal: true, className: 'confirm-popup extend-popup', style: { width: 900 } },
      ...{ buttons: ['确定', '取消'], isButtonDisabled: true },
      content: <MarginExtendApply extension={extension} />,
      onBtnClick(press) {
        // Index 1 is the cancel button in `buttons`. The other one sends, and its promise turns
        // true only when the outcomes are in.
        if (press === 1) return true;
        sent = extension.apply(cameSince);
        return sent.then(() => true);
      },
      popupWillClose() {
        stop();
        // what was sent is told, however the question was closed
        resolve(sent);
      },
    });
    // Runs at once and again whenever `canApply` changes, so the button, disabled at first, opens
    // up by itself. `popupWillClose` has to stop it, or it would go on addressing a closed popup.
    const stop = autorun(() => popup.setOkBtnDisabled(!extension.canApply));
    // A popup that is already closed here may have no closing left to report, and the caller would
    // wait for ever. The terms are loaded only for an open one.
    if (popup.isClosed) resolve(undefined);
    else void extension.load();
  });
}

/**
 * Takes the definitions from `contractColumns` in the order given here. Each field must have a
 * column there; the `!` hides a missing one, which would leave a header with nothing but
 * `sortable`.
 */
const columns = [
  ...[F.FN_CONTRACT_SNO, F.FN_ORDERDATE, F.FN_CONTRACT_TYPE, F.FN_STKCODE, F.FN_STKNAME, F.FN_CONTRACT_STATUS],
  ...[F.FN_UNREPAID_CONTRACT_QTY, F.FN_UNREPAID_CONTRACT_AMT, F.FN_END_DATE],
].map((field) => ({ ...contractColumns.find(({ title }) => title === field)!, sortable: true }));
const values = Object.entries(contractValues(rowHost));

const Grid = extendConfig()({
  // The computed values are spread last, so they replace raw fields of the same name.
  dataForRow: (row) => ({ ...row, ...Object.fromEntries(values.map(([field, of]) => [field, of(row)])) }),
  cssClassForCell: ({ label, row }) => contractCellClass(label, row),
});

const MarginExtendApply = observer(function MarginExtendApply({ extension }: { extension: ContractExtension }) {
  // Read during rendering, so that the observer draws again when the terms, the choice, the
  // message or the loading state change.
  const { contracts, terms, extendMonth, message, isLoading } = extension;
  return (
    <Veil loading={isLoading}>
      {message && <MessageFC type="warn" content={message} autoClose={false} />}
      <div className="term">
        <span>请设置展期期限:</span>
        <Select
          aria-label="展期期限"
          placeholder="请选择展期期限"
          options={terms}
          value={extendMonth || undefined}
          onChange={(months) => extension.choose(Number(months))}
        />
      </div>
      <PopupRows count={contracts.length}>
        <Grid
          name="MarginExtendApply"
          headers={columns}
          data={contracts}
          flatten
          {...{ selectable: true, sortable: true, keySupport: true, paginationVisible: false }}
        />
      </PopupRows>
    </Veil>
  );
});

/**
 * Key of a column that exists only in the result rows; `showResult` fills it with the message, or
 * with a dash if that is empty.
 */
const REMARK = 'extend_remark';
const resultColumns = [
  { title: F.FN_FUNDNAME_PROJECTNAME, label: '产品/账户', width: 200 },
  { title: F.FN_STKCODE, label: '证券代码', width: 120 },
  { title: F.FN_STKNAME, label: '证券名称', width: 120 },
  { title: F.FN_CONTRACT_SNO, label: '合约编号', width: 180 },
  { title: REMARK, label: '备注', width: 500 },
];
const icons = { success: 'success', fail: 'error', unknown: 'warning' } as const;

const ResultGrid = extendConfig()({
  dataForRow(row) {
    const account = rowHost.account(row[F.FN_PROJECTID]);
    // Not a field of the contract: `showResult` adds it to each row so that the icon can be chosen
    // here.
    const type = row['outcome'] as ExtensionOutcome['type'];
    return {
      ...row,
      [F.FN_FUNDNAME_PROJECTNAME]: (
        <>
          <span className={`remarkTips ${type}Icon`}>
            <Icon name={icons[type]} />
          </span>
          {accountNameOf(account)}
        </>
      ),
    };
  },
  cssClassForCell: ({ label }) => (label === F.FN_STKNAME ? 'yellow1 text-left' : ''),
});

function showResult(outcomes: readonly ExtensionOutcome[]): void {
  const { icon, text } = summaryOf(outcomes);
  const rows: TradeRow[] = outcomes.map(({ contract, type, msg }) => ({
    ...{ ...contract, outcome: type, [REMARK]: msg || '-' },
  }));
  Popup.show({
    ...{ title: '两融合约展期结果', modal: true, className: 'confirm-popup extend-popup', style: { width: 1140 } },
    // an Enter too many would take it away unread
    ...{ buttons: ['确定'], comesByItself: true, onBtnClick: () => true },
    content: (
      <>
        <p className={`summary ${icon}`}>
          <Icon name={icon} />
          {text}
        </p>
        <PopupRows count={rows.length}>
          <ResultGrid
            name="MarginExtendResult"
            headers={resultColumns}
            data={rows}
            flatten
            {...{ selectable: true, sortable: true, keySupport: true, paginationVisible: false }}
          />
        </PopupRows>
      </>
    ),
  });
}
