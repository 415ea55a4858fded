/*
 * A popup takes a sheet of applications, shows its rows and sends those that may go. The batch
 * object holds the rules and the choices that apply to the whole sheet, while the opened import
 * holds the rows and their states. Row changes reach BatchApply through subscriptions, which
 * redraw it and call update, and that sets the submit button. Sending leaves the popup open with a
 * summary, and closing it disposes the page.
 */
import { firmClock } from '@ob/renderer';
import { IMPORT_STATE, type ImportRows } from '@ob/trade';
import { Button, DateField, ImportPanel, MessageFC, openImport, Popup } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useReducer } from 'react';
import { importTips, LendingBatchImport, sentSummary, TEMPLATE } from '../common/apply-import';
import { extendMessage } from '../common/contract-extend';
import { firstDay } from '../common/lending-rules';
import { LendingAccountSelect } from './apply-fields';
import { agrees, agreesAgain, count, days, hub, note, rules, service } from './lending-desk';

const NAME = '批量券源申请';

/** Applications from a sheet. Rows that are right go out though others are wrong, and what was refused can go again. */
export function openBatchApply(): void {
  const batch = new LendingBatchImport({ service, hub, rules, days, agrees: agreesAgain });
  batch.reset(firstDay('T0', days));
  const open = openImport(batch.spec, { hasNoButton: true, empty: '请导入填写好的模板' });
  const { rows } = open;
  // One ready or refused row is enough, so a sheet with one ready and two wrong rows can be sent.
  // An empty sheet cannot.
  const mayGo = () => rows.rows.some((row) => ['ready', 'refused'].includes(String(row[IMPORT_STATE])));
  const isUnderWay = () => rows.rows.some((row) => row[IMPORT_STATE] === 'sending');
  let isLeaving = false;
  // Refers to the popup declared further down, so it must not run before Popup.show has returned.
  function update(): void {
    popup.setOkBtnDisabled(!mayGo() || isUnderWay());
    // who has chosen a file goes on with Enter
    const isDone = mayGo() && document.activeElement?.closest('.upload-content');
    // Focus moves only while it still sits in the upload area, so somebody working elsewhere in
    // the popup is not pulled away.
    if (isDone) popup.popupRef?.querySelector<HTMLElement>('footer .main')?.focus();
  }
  note('[批量券源借入申请弹窗][open]');
  count('import', 'showPopup');
  const popup = Popup.show({
    ...{ title: NAME, modal: true, className: 'lending-popup lending-import', style: { width: 1180, height: 600 } },
    ...{ buttons: ['提交', '取消'], isButtonDisabled: true },
    content: <BatchApply {...{ batch, open }} onChange={update} />,
    async onBtnClick(press) {
      note(`[批量券源借入申请][click]${isUnderWay() ? '重复提交' : ''}`);
      if (press === 1) return true;
      // The same condition that disables the button is tested again, so a press that still gets
      // here cannot send rows twice.
      if (!mayGo() || isUnderWay()) return false;
      count('import', 'doOrder');
      const begun = firmClock.passed();
      const sent = await rows.send([]);
      count('import', 'result', { length: sent.length, begun });
      // what became of them stays in sight
      return false;
    },
    // True keeps the popup open, as it must while rows are being sent, or their results would be
    // lost from view.
    popupClosing() {
      if (isUnderWay()) return true;
      // Three imported rows without a summary count as unsent and bring up the question; no rows,
      // or rows already summed up, do not.
      const isUnsent = rows.rows.length > 0 && !sentSummary(rows.rows);
      if (isLeaving || !isUnsent) return false;
      void agrees('券源申请', '确定退出券源申请?').then((isAgreed) => {
        // Set before closing, because close comes through popupClosing again and would otherwise
        // ask a second time.
        isLeaving = isAgreed;
        if (isAgreed) popup.close();
      });
      return true;
    },
    popupWillClose() {
      note('[批量券源借入申请弹窗][close]');
      // Done here and not in popupClosing, since a closing attempt can still be turned down and
      // the page would be needed.
      open.page.dispose();
    },
  });
}

interface BatchProps {
  batch: LendingBatchImport;
  open: ReturnType<typeof openImport>;
  onChange(): void;
}

const BatchApply = observer(function BatchApply({ batch, open, onChange }: BatchProps) {
  const { rows } = open;
  // The count itself is never read; raising it forces a render when the rows report a change by
  // callback.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const follow = () => {
      redraw();
      onChange();
    };
    // Both the rows and the page's own list are followed. The caller passes one onChange for the
    // life of the popup, so redrawing does not subscribe anew.
    const following = [rows.onChange(follow), open.page.rows.onUpdate(follow)];
    return () => {
      for (const one of following) one.dispose();
    };
  }, [rows, open, onChange]);
  // Undefined until something was sent. From then on it replaces the rate fault and its refresh
  // link, and it locks the common options.
  const summary = sentSummary(rows.rows);
  return (
    <>
      <ImportPanel
        spec={open}
        templateName={TEMPLATE}
        tipsConfig={importTips}
        supportType={['csv', 'xls', 'xlsx']}
        examine={([sheet]) => batch.begin(sheet?.rows.length ? sheet.headers : [])}
      >
        {batch.templateMode === 'mini' && <ForAll {...{ batch, rows }} />}
      </ImportPanel>
      {batch.rateFault && !summary && (
        <p className="lending-message">
          {batch.rateFault}
          <Button size="s" kind="link" onClick={() => rows.change(rows.rows, {})}>
            刷新
          </Button>
        </p>
      )}
      {summary && <MessageFC {...extendMessage(summary)} autoClose={false} />}
    </>
  );
});

/** What the simple template leaves open. */
const ForAll = observer(function ForAll({ batch, rows }: { batch: LendingBatchImport; rows: ImportRows }) {
  const choose = (chosen: Parameters<LendingBatchImport['choose']>[0]) => {
    // The choice must be stored first, because the rows are then run through change with an empty
    // patch: no cell is edited, but they are gone over again under the new account or day.
    batch.choose(chosen);
    rows.change(rows.rows, {});
  };
  // After sending, account and day are fixed, so that rows sent again go out under the same
  // choices as the first ones.
  const isSent = sentSummary(rows.rows) !== undefined;
  return (
    <div className="lending-options">
      <span>产品账户</span>
      <LendingAccountSelect
        value={batch.clientId}
        disabled={isSent}
        invalid={!batch.clientId}
        onChange={(clientId) => choose({ clientId })}
      />
      <span>专项融券日</span>
      <DateField
        aria-label="专项融券日"
        placeholder="请选择专项融券日"
        value={batch.beginDate}
        disabled={isSent}
        onChange={(beginDate) => choose({ beginDate })}
      />
    </div>
  );
});
