/*
 * Shows a popup in which holdings are moved between a client's general and credit accounts, and
 * sends the transfers. The `CreditTransfer` model holds the chosen pair, the direction and the
 * typed quantities; the panel edits it, and the popup's button handler reads it. A press goes
 * through the doubts, a check for changes made meanwhile and the model's refusal before anything
 * is sent. Outcomes come back through the `told` box, which the panel shows as its status line, or
 * as a separate message once the popup no longer speaks for that sending.
 */
import {
  askAgain,
  PBDicts as F,
  formatQty,
  type RowOutcome,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
  untilKnown,
} from '@ob/trade';
import { Button, confirm, followOutcomes, NumberField, Popup, Select, tellOutcomes } from '@ob/ui';
import { autorun, observable, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { CAME_SINCE, sendRows } from '../../confirm-popups/common/send-order';
import { doubtAbout } from '../../confirm-popups/page/send-order';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradedAccounts } from '../../data/page/traded-accounts';
import { creditListsRemark } from '../../rules/common/order-remarks';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { availableOf, CreditTransfer, keyOf, NO_PAIR, nameOf, transferRequest } from '../common/credit-transfer';
import './credit-transfer.css';

const NAME = '担保品划转';
const DONE = '划转指令已下达';

/** Lets the user move holdings between a client's two accounts. */
export function openCreditTransfer(): void {
  // `own` is passed as a function, so the model can ask for the accounts again instead of keeping
  // a list from the moment of opening.
  const transfer = new CreditTransfer({ cache: tradeCacheStore, accounts: own });
  const told = observable.box('');
  let shown: readonly RowOutcome[] = [];
  const tell = (outcomes: readonly RowOutcome[]) => {
    // The array itself marks which sending the popup speaks for. Once `shown` holds another one,
    // later news of this sending takes the other way in `say`.
    shown = outcomes;
    const say = (known: readonly RowOutcome[]) => {
      if (!popup.isClosed && shown === outcomes) return runInAction(() => told.set(textOfOutcomes(known)));
      // nobody reads it there
      following.dispose();
      tellOutcomes(NAME, known);
    };
    // what is unknown may become known
    const following = untilKnown(systemClock, outcomes, say);
    // Has to come after `following` is assigned: `say` disposes it if the popup was closed during
    // the sending, and reading the constant earlier would throw.
    say(outcomes);
  };
  const popup = Popup.show({
    ...{ title: NAME, className: 'credit-transfer-popup', modal: true, style: { width: 860 } },
    content: <CreditTransferPanel {...{ transfer, told }} />,
    buttons: ['划转', '关闭'],
    async onBtnClick(press) {
      // Buttons count from 0, so 1 is 关闭. The other paths return false, which keeps the popup open
      // for the result or a further transfer.
      if (press === 1) return true;
      const ask = (doubt: string) => confirm({ message: `${doubt}。确定继续划转？` });
      const { wanted } = transfer;
      const cameSince = await askAgain(doubtAbout(wanted, true), wanted, ask, systemClock);
      if (!cameSince) return false;
      // A fresh array is identical to no earlier one, so late news of the previous sending can't
      // overwrite what this press has to say.
      shown = [];
      // `transfer.wanted` is read anew here, because quantities or holdings may have changed while
      // the question was open. If `cameSince` reports anything, nothing is sent and the user has
      // to press again.
      if (cameSince(transfer.wanted).length) {
        runInAction(() => told.set(CAME_SINCE));
        return false;
      }
      // Also clears the previous result from the status line, since the refusal is empty when
      // there is nothing against sending.
      runInAction(() => told.set(transfer.refusal));
      if (transfer.refusal) return false;
      const sending = send(transfer);
      // Gets the promise before it is awaited, so the sending can be followed while it is still
      // under way.
      followOutcomes(NAME, transfer.wanted.length, sending);
      tell(await sending);
      return false;
    },
    // `stop` is declared further down; the arrow reads it only when the popup closes. Without it
    // the autorun would go on setting the button of a closed popup.
    popupWillClose: () => stop(),
  });
  const stop = autorun(() => popup.setOkBtnDisabled(transfer.refusal !== ''));
}

const own = () => tradedAccounts().filter((one) => !one.isUnavailable());

async function send(transfer: CreditTransfer): Promise<readonly RowOutcome[]> {
  const host = {
    clock: systemClock,
    send: (request: ReturnType<typeof transferRequest>) => orderRulesRegistry.crdt.instrOrderMulti(request),
  };
  const outcomes = await sendRows(host, transfer.wanted, transferRequest);
  // whoever presses again means those that did not go
  runInAction(() => {
    // An outcome that is still unknown is cleared like a done one, as it may have gone through and
    // a second press would send it twice. With three rows of which one is refused, only that one
    // keeps its quantity.
    for (const { row, state } of outcomes) if (state !== 'refused') transfer.typed.delete(keyOf(row));
  });
  return outcomes;
}

/** What the user has to know of it afterwards. */
function textOfOutcomes(outcomes: readonly RowOutcome[]): string {
  // Whatever is not done is listed with its reason, unknown outcomes included. `DONE` appears only
  // when that list comes out empty.
  const wrong = outcomes.filter(({ state }) => state !== 'done');
  return wrong.map(({ row, reason }) => `${textOf(row['stkname'])}：${reason}`).join('；') || DONE;
}

interface PanelProps {
  transfer: CreditTransfer;
  told: { get(): string };
}

export const CreditTransferPanel = observer(function CreditTransferPanel({ transfer, told }: PanelProps) {
  useEffect(() => {
    // Holdings can change while the popup is open, and what was typed has to be held against the
    // new ones.
    const listening = tradeCacheStore.on(storeEvent.StkholdChange, () => transfer.recheck());
    return () => listening.dispose();
  }, [transfer]);
  const { pair, pairs, isIntoCredit, refusal, wanted } = transfer;
  // what has been typed since isn't done
  const last = wanted.length && told.get() === DONE ? `此前的${DONE}` : told.get();
  // Without a pair both sides are undefined; the status line then shows `NO_PAIR`.
  const [from, to] = isIntoCredit ? [pair?.general, pair?.credit] : [pair?.credit, pair?.general];
  return (
    <section className="credit-transfer" aria-label="担保品划转">
      <header>
        {pairs.length > 0 && (
          <Select
            aria-label="普通账户"
            options={pairs.map(({ general }) => ({ value: textOf(general.projectid), label: nameOf(general) }))}
            value={textOf(pair?.general.projectid)}
            onChange={(id: string) => transfer.choose(id)}
          />
        )}
        <Button disabled={!pair} onClick={() => transfer.turn()}>
          {isIntoCredit ? '划入' : '划出'} ⇄
        </Button>
        <span>{nameOf(pair?.credit)}</span>
      </header>
      <div className="sides">
        <Holdings transfer={transfer} rows={transfer.offered} title={`从 ${nameOf(from)}`} isTyped />
        <Holdings transfer={transfer} rows={transfer.received} title={`到 ${nameOf(to)}`} />
      </div>
      <p role="status">{pair ? (wanted.length && refusal) || last : NO_PAIR}</p>
    </section>
  );
});

interface HoldingsProps {
  transfer: CreditTransfer;
  rows: readonly TradeRow[];
  title: string;
  isTyped?: boolean;
}

const Holdings = observer(function Holdings({ transfer, rows, title, isTyped }: HoldingsProps) {
  // Worked out only for the side one types in and only for transfers into the credit account. It
  // is shown in place of the usual remark when that table has no rows.
  const unknown = isTyped && transfer.isIntoCredit ? creditListsRemark(transfer.pair?.credit) : '';
  return (
    <div className="holdings">
      <table>
        <caption>{title}</caption>
        <thead>
          <tr>
            <th>代码</th>
            <th>名称</th>
            <th className="data">持仓数量</th>
            {isTyped && <th className="data">划转数量</th>}
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => (
            <tr key={textOf(row[F.FN_KID])}>
              <td>{textOf(row[F.FN_STKCODE])}</td>
              <td>{textOf(row[F.FN_STKNAME])}</td>
              <td className="data yellow1">{formatQty(row[F.FN_STKHOLDQTY])}</td>
              {isTyped && (
                <td className="data">
                  <NumberField
                    aria-label={`划转数量 ${textOf(row[F.FN_STKCODE])}`}
                    placeholder={`可划转${availableOf(row)}`}
                    value={transfer.typed.get(keyOf(row)) ?? ''}
                    onChange={(text) => runInAction(() => transfer.typed.set(keyOf(row), text))}
                  />
                </td>
              )}
            </tr>
          ))}
        </tbody>
      </table>
      {!rows.length && <p>{unknown || `没有${isTyped ? '可以划转的' : ''}持仓`}</p>}
    </div>
  );
});
