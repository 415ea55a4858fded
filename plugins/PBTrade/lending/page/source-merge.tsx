/*
 * Shows the popup in which ticked sources are borrowed, with one editable line for each source.
 * SecurityMerge holds the lines, the account, the date and the checks; the components here draw
 * that state and hand back what is typed or ticked. The button handler sends the lines through
 * submitData, and those that are still in merge.lines afterwards are the ones that haven't gone
 * out. The promise of openMerge settles when the popup closes, whatever way led there.
 */
import { firmClock } from '@ob/renderer';
import { formatNumWithUnit, GridSelected, type TradeRow, textOf } from '@ob/trade';
import { Button, DateField, followOutcomes, Popup, toast } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useMemo } from 'react';
import { type MergeLine, mergeColumns, mergeMessage, mostText, SecurityMerge } from '../common/source-merge';
import type { SupplyDay } from '../common/supply';
import { LendingAccountSelect } from './apply-fields';
import { EditGrid, NumberCell } from './edit-grid';
import { agrees, agreesAgain, count, days, hub, note, rules, service } from './lending-desk';

/**
 * Borrows sources as they are offered. Answers which of them have gone out. What the lender refused stays in the popup, with
 * his reason.
 */
export function openMerge(rows: readonly TradeRow[], tab: SupplyDay, clientId: string): Promise<readonly TradeRow[]> {
  if (!rows.length) {
    toast({ type: 'warning', content: '请勾选需融入的券源' });
    return Promise.resolve([]);
  }
  const isBatch = rows.length > 1;
  const name = `${isBatch ? '批量' : ''}券源融入`;
  const merge = new SecurityMerge({ service, hub, rules, days }, rows, tab, clientId);
  note(`[${tab}][${name}弹窗][open]`);
  count('securitySource', 'showPopup');
  return new Promise((resolve) => {
    // Two flags are shared by the handlers below: isBusy from the press of the button until
    // sending has ended, isLeaving once the popup may close without a question.
    let isBusy = false;
    let isLeaving = false;
    const popup = Popup.show({
      ...{ title: name, modal: true, className: 'lending-popup', style: { width: 900 }, buttons: ['券源融入', '取消'] },
      content: <Merge {...{ merge, isBatch }} />,
      async onBtnClick(press) {
        note(`[${tab}][${name}][click]${isBusy ? '重复提交' : ''}`);
        if (isBusy) return false;
        if (press === 1) return true;
        // Set before the question about a repeated order is put, so that a second click during the
        // question or the sending is noted and goes no further.
        isBusy = true;
        if (!(await merge.mayRepeat((question) => agreesAgain(name, question)))) {
          isBusy = false;
          return false;
        }
        count('securitySource', 'doOrder');
        const begun = firmClock.passed();
        // The flag falls in `finally`, so a request that fails also makes the button usable again.
        const sending = merge.submitData().finally(() => (isBusy = false));
        followOutcomes(name, merge.ticked.length, sending);
        const summary = await sending;
        count('securitySource', 'result', { length: summary?.total ?? 0, begun });
        // Without a summary the form's own check has stopped it and nothing was counted as sent;
        // the popup stays, and Message shows errorTips.
        if (!summary) {
          note(`[${tab}][${name}][表单校验不通过]: ${merge.errorTips}`);
          return false;
        }
        const message = mergeMessage(summary);
        toast({ ...message, ...(message.type !== 'success' && { duration: 0 }) });
        // It closes when no line is left or none has failed. With three lines sent and one
        // refused, `fail` is 1 and a line remains, so the popup stays open with it.
        isLeaving = !merge.lines.length || !summary.fail;
        return isLeaving;
      },
      popupClosing() {
        // True keeps the popup open, which is what must happen while an order is under way.
        if (isBusy) return true;
        if (isLeaving || !merge.checkDataHasChanges()) return false;
        // The answer comes later than this handler must return, so closing is held back for now.
        // Agreement sets isLeaving first and then closes anew; otherwise the second pass would ask
        // the same question again.
        void agrees('券源融入', '数据已进行修改，确定退出？').then((isAgreed) => {
          isLeaving = isAgreed;
          if (isAgreed) popup.close();
        });
        return true;
      },
      popupWillClose() {
        note(`[${tab}][${name}弹窗][close]`);
        const left = new Set(merge.lines.map(({ kid }) => kid));
        // Rows whose kid is no longer among the lines count as borrowed: of a, b and c with b left
        // over, the caller gets a and c. After a plain cancel all lines are still there and the
        // answer is empty.
        resolve(rows.filter(({ kid }) => !left.has(textOf(kid))));
      },
    });
  });
}

const Merge = observer(function Merge({ merge, isBatch }: { merge: SecurityMerge; isBatch: boolean }) {
  const { lines } = merge;
  const ticks = useMemo(() => new GridSelected(), []);
  useEffect(() => {
    // Starts from the merge's lines and not from the ticks, so a tick that belongs to a line
    // already gone isn't passed on.
    const listening = ticks.onTicks(() =>
      merge.tick(new Set(merge.lines.flatMap(({ kid }) => (ticks.isTicked(kid) ? [kid] : [])))),
    );
    return () => listening.dispose();
  }, [merge, ticks]);
  const cells = useMemo(() => {
    // Makes a renderer for the grid out of an editing component. The line is looked up by kid when
    // the cell is drawn, and a line that has gone meanwhile draws nothing.
    const cell = (Cell: typeof Days) => (kid: string) => {
      const line = merge.lines.find((one) => one.kid === kid);
      return line && <Cell key={kid} {...{ merge, line }} />;
    };
    return { borrow_duration: cell(Days), borrow_rate: cell(Rate), borrow_num: cell(Quantity) };
  }, [merge]);
  // The grid gets the same array until the lines themselves are replaced; what is typed reaches
  // the screen through the observing cells instead.
  const shown = useMemo(() => lines.map(({ row }) => row), [lines]);
  return (
    <>
      <div className="lending-options">
        <span>产品账户</span>
        <LendingAccountSelect
          value={merge.clientId}
          invalid={!merge.clientId || hub.isRefused(merge.clientId)}
          onChange={(clientId) => merge.selectAccount(clientId)}
        />
        <span>专项融券日</span>
        <DateField
          aria-label="专项融券日"
          placeholder="请选择专项融券日"
          value={merge.beginDate}
          disabled={merge.isDateFixed}
          isDisabled={(day) => !days.isTradeDay(day) || day <= days.today()}
          onChange={(day) => merge.setBeginDate(day)}
        />
      </div>
      <EditGrid
        name="SecurityMergeGrid"
        columns={mergeColumns}
        rows={shown}
        cells={cells}
        ticks={isBatch ? ticks : undefined}
      />
      <Message merge={merge} />
    </>
  );
});

/** What stops it, or else what is to be known. */
const Message = observer(function Message({ merge }: { merge: SecurityMerge }) {
  const { errorTips, accountTips, rateFault, ticked } = merge;
  const refused = merge.lines.find(({ refusal }) => refusal);
  // Takes the first ticked line that fails its check, passing over those the check calls disabled.
  const warning = ticked
    .map((line) => merge.check(line))
    .find(({ isvalid, disabled }) => !isvalid && !disabled)?.message;
  const refusal = refused && `${textOf(refused.row['stockName'])}：${refused.refusal}`;
  // The order is the rank: with both a refusal and a rate fault the refusal is shown, and the link
  // for refreshing stays away, because it belongs to the rate fault's text alone.
  const text = errorTips || refusal || accountTips || rateFault || warning;
  return (
    <p className={errorTips || refusal ? 'lending-message fault' : 'lending-message'} role="alert">
      {text}
      {text === rateFault && rateFault && (
        <Button size="s" kind="link" onClick={() => void merge.updateLastFeed()}>
          刷新
        </Button>
      )}
    </p>
  );
});

interface CellProps {
  merge: SecurityMerge;
  line: MergeLine;
}

/**
 * A duration can be typed only where the line allows any; otherwise it is plain text. It is
 * checked when the field is left, since a half-typed number such as the 1 of 14 would be judged
 * too early.
 */
const Days = observer(function Days({ merge, line }: CellProps) {
  if (!line.isAnyDuration) return line.borrow_duration;
  return (
    <NumberCell
      label={`${textOf(line.row['stockName'])} 借入期限`}
      value={line.borrow_duration}
      decimals={0}
      maxLength={3}
      placeholder="请输入借入期限"
      invalid={line.error === 'duration'}
      onChange={(text) => merge.type(line, { borrow_duration: text })}
      onLeave={() => void merge.checkDuration(line)}
    />
  );
});

const Rate = observer(function Rate({ merge, line }: CellProps) {
  return (
    <NumberCell
      label={`${textOf(line.row['stockName'])} 借入费率`}
      value={line.borrow_rate}
      decimals={3}
      unit="%"
      placeholder="请输入可接受最高费率"
      invalid={line.error === 'rate'}
      onChange={(text) => merge.type(line, { borrow_rate: text })}
    />
  );
});

const Quantity = observer(function Quantity({ merge, line }: CellProps) {
  // The value is text as typed. An empty field counts as 0 and 9999 stays without a unit, while
  // 10000 and above are repeated in short form beside the field.
  const { borrow_num: value } = line;
  return (
    <NumberCell
      label={`${textOf(line.row['stockName'])} 借入数量`}
      value={value}
      decimals={0}
      // large numbers are read wrongly
      unit={Number(value) >= 10_000 ? formatNumWithUnit(value) : ''}
      placeholder={mostText(line.row['stockNum'])}
      invalid={line.error === 'num'}
      onChange={(text) => merge.type(line, { borrow_num: text })}
    />
  );
});
