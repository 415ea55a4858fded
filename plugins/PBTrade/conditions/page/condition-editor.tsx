/*
 * Opens a modal popup in which condition orders are written by hand or an existing one is written
 * anew. One ConditionDraft holds the shared state: the terms above change it through draft.change,
 * the order table below works on the same draft, and the submit button sends it. An autorun keeps
 * that button in step with the draft until the popup closes, when the autorun is stopped and the
 * draft disposed. Beside the terms the current quote is shown, with a warning when the condition
 * is already met.
 */
import {
  buildStkid,
  type ConditionKind,
  type ConditionSign,
  conditionKinds,
  Dict,
  isConditionMet,
  numberOf,
  parseStkid,
  readCondition,
  type SecurityId,
  type TradeRow,
  textOf,
} from '@ob/trade';
import {
  classes,
  FormRow,
  Popup,
  PriceField,
  Radio,
  RadioGroup,
  Select,
  StockField,
  TimeRangeField,
  toast,
} from '@ob/ui';
import { autorun } from 'mobx';
import { observer } from 'mobx-react-lite';
import { tellTrouble } from '../../data/page/tell-trouble';
import { tradeCacheStore } from '../../data/page/trade-data';
import { useQuote } from '../../workflow/page/instr-detail';
import { ConditionDraft, isLimitKind } from '../common/condition-draft';
import { isEditable } from '../common/condition-list';
import type { ConditionRow } from '../common/condition-row';
import { ConditionOrderCreateTable } from './condition-create-table';
import { conditionDesk, conditionQuestions, searchWatched } from './condition-desk';
import './conditions.css';

// Condition orders by hand: what is waited for above, and below it the orders.

const kinds = Object.entries(conditionKinds).map(([value, label]) => ({ value: value as ConditionKind, label }));
const signs: readonly { value: ConditionSign; label: string }[] = [
  { value: '>=', label: '大于等于' },
  { value: '<=', label: '小于等于' },
];
/**
 * The same two signs worded as a rise or a fall, for the kind REF, where the amount is a
 * percentage and a reference price is entered beside it. Only the labels differ, so the draft
 * holds '>=' or '<=' either way.
 */
const moves: typeof signs = [
  { value: '>=', label: '上涨达到' },
  { value: '<=', label: '下跌达到' },
];
const periods = Object.entries(Dict.conditionOrderValidPeriod).map(([value, label]) => ({ value, label }));

/**
 * Looks the order up by kid at the moment of asking instead of judging the row handed in, which
 * may have aged while the popup was open. An order that is no longer in the cache counts as not
 * idle.
 */
const isIdle = ({ kid }: TradeRow) => {
  const now = tradeCacheStore.getConditionOrder().get(textOf(kid));
  return now !== undefined && isEditable(now);
};

/** With an order the user writes that one anew. */
export function openConditionEditor(original?: TradeRow): void {
  const meansPrices = (rows: readonly ConditionRow[]) => conditionQuestions.meansPrices(rows);
  // conditionDesk is spread first, so isIdle, meansPrices and tell given here win over members of
  // the same name in it.
  const draft = new ConditionDraft({ ...conditionDesk, isIdle, meansPrices, tell: tellTrouble }, original);
  const popup = Popup.show({
    ...{ title: original ? '修改条件单' : '新建条件单', modal: true, className: 'condition-editor' },
    ...{ buttons: ['提交', '取消'], style: { width: 1180 } },
    content: <Editor draft={draft} />,
    // The press is the index into the buttons: 0 submits, 1 cancels. Cancel answers true without
    // touching the draft. Submit answers with what send resolved to, so a send that wasn't done
    // gives no toast and its answer is passed on as it is.
    async onBtnClick(press) {
      if (press === 1) return true;
      const isDone = await draft.send();
      if (isDone) toast({ type: 'success', content: `已提交${draft.outcomes.size}条条件单` });
      return isDone;
    },
    // who leaves while they are on their way wouldn't learn what became of them
    popupClosing: () => draft.isSending,
    // The autorun goes first because it reads the draft: were the draft disposed before, a change
    // made on the way could still run it against a popup that is closing.
    popupWillClose() {
      stop();
      draft.dispose();
    },
  });
  // Runs once now and again whenever something observable that it read has changed. The button is
  // off while sending and when no row is left to send: with three rows of which two are settled it
  // is on, with all three settled it is off. A table without rows also turns it off, as every() is
  // true for an empty list.
  const stop = autorun(() =>
    popup.setOkBtnDisabled(draft.isSending || draft.table.rows.every((row) => draft.isSettled(row))),
  );
}

/**
 * The status line has one place for two texts: a message from the draft displaces the note on what
 * happens to the original order. For a new order without a message the line stays, but empty.
 */
const Editor = observer(function Editor({ draft }: { draft: ConditionDraft }) {
  const { message, original } = draft;
  return (
    <>
      <Condition draft={draft} />
      <ConditionOrderCreateTable draft={draft} readOnly={original !== undefined} />
      <p className="say" role="status">
        {message && <span className="fault">{message}</span>}
        {!message && original && '提交后新条件单生效，原条件单随即删除。'}
      </p>
    </>
  );
});

const nameOf = ({ market, stkcode }: SecurityId) => textOf(tradeCacheStore.stock(market, stkcode)?.stkname);

/**
 * Keeps no state of its own: each control shows a term of the draft and writes back just the terms
 * it changes. A new kind also empties value and reference and puts the sign back to '>=', since a
 * price typed with three decimals, say 10.125, would otherwise be left standing as a percentage.
 */
const Condition = observer(function Condition({ draft }: { draft: ConditionDraft }) {
  const { terms } = draft;
  // There is no separate flag for the time window: begin and end both empty mean at once, either
  // one filled means a window. Choosing the window fills in 093000 to 150000, choosing at once
  // empties both.
  const { kind, stkid, stkname, isOpen, sign, value, reference, valid_period, begin, end } = terms;
  // Together with isOpen this gives the security field three states: undefined while isOpen, the
  // watched security with its name if there is one, and otherwise '', which by the placeholder
  // stands for the security of each order.
  const watched = parseStkid(stkid);
  // Kinds for which this holds have no sign, amount or time to enter, so those controls are left
  // out, and the placeholder no longer offers an index.
  const isLimit = isLimitKind(kind);
  // The condition's text depends on the order, so the first row serves as the sample for the
  // preview. Without rows the text is empty. If no security is watched, the quote is that of this
  // row, too.
  const first = draft.table.rows[0];
  const { text } = first ? draft.conditionOf(first) : { text: '' };
  return (
    <div className="condition-terms">
      <FormRow group label="触发条件">
        <Select
          autoFocus
          aria-label="条件类型"
          className="kind"
          options={kinds}
          value={kind}
          onChange={(next) => draft.change({ kind: next, value: '', reference: '', sign: '>=' })}
        />
        <StockField
          aria-label="监控证券"
          placeholder={isLimit ? '各条件单的证券' : '各条件单的证券，或指数'}
          search={searchWatched}
          value={isOpen ? undefined : watched ? { ...watched, name: stkname || nameOf(watched) } : ''}
          onChange={(stock) =>
            draft.change({
              ...{ stkid: stock ? buildStkid(stock.market, stock.stkcode) : '', stkname: stock ? stock.name : '' },
              isOpen: stock === undefined,
            })
          }
          onBlur={({ currentTarget }) => {
            // Leaving the field blank is a valid choice, so isOpen is taken back and the empty
            // stkid stands. Blanks alone count as empty; other text that has found no security
            // leaves isOpen set.
            if (isOpen && !currentTarget.value.trim()) draft.change({ isOpen: false });
          }}
        />
        {kind === 'REF' && (
          <PriceField
            aria-label="参考价"
            placeholder="参考价"
            decimals={3}
            value={reference}
            onChange={(next) => draft.change({ reference: next })}
          />
        )}
        {!isLimit && (
          <>
            <Select
              aria-label="比较"
              className="sign"
              options={kind === 'REF' ? moves : signs}
              value={sign}
              onChange={(next) => draft.change({ sign: next })}
            />
            <PriceField
              aria-label={kind === 'LAST' ? '触发价格' : '触发幅度'}
              placeholder={kind === 'LAST' ? '价格' : '幅度'}
              decimals={kind === 'LAST' ? 3 : 2}
              unit={kind === 'LAST' ? undefined : '%'}
              value={value}
              onChange={(next) => draft.change({ value: next })}
            />
          </>
        )}
        {!isOpen && <Now stkid={stkid || (first?.stkcode ? first.stkid : '')} text={text} />}
      </FormRow>
      {!isLimit && (
        <FormRow group label="生效时间">
          <RadioGroup
            value={begin || end ? 'window' : 'now'}
            onChange={(next) =>
              draft.change(next === 'now' ? { begin: '', end: '' } : { begin: '093000', end: '150000' })
            }
          >
            <Radio value="now">立即</Radio>
            <Radio value="window">时间段</Radio>
          </RadioGroup>
          {(begin || end) && (
            <TimeRangeField aria-label="生效时间" value={{ begin, end }} onChange={(range) => draft.change(range)} />
          )}
          <span className="period">有效时长</span>
          <RadioGroup value={valid_period} onChange={(next) => draft.change({ valid_period: next })}>
            {periods.map((period) => (
              <Radio key={period.value} value={period.value}>
                {period.label}
              </Radio>
            ))}
          </RadioGroup>
        </FormRow>
      )}
    </div>
  );
});

/** Where the price that is waited for stands now: a condition that is met already would fire at once. */
function Now({ stkid, text }: { stkid: string; text: string }) {
  // The condition is read back from the very text that is displayed, so the warning and the text
  // can't speak of different conditions.
  const { condition } = readCondition(text);
  // An empty or unreadable stkid yields two empty strings rather than an early return, because
  // useQuote is a hook and has to be called on each render.
  const { market = '', stkcode = '' } = parseStkid(stkid) ?? {};
  const { quote, fault } = useQuote(market, stkcode);
  // 0 stands for no price, here and in the three limits below; the last price is displayed only
  // when above 0.
  const last = numberOf(quote?.lastprice) || 0;
  const [close, highest, lowest] = [quote?.closeprice, quote?.maxrisevalue, quote?.maxdownvalue].map(
    (price) => numberOf(price) || 0,
  ) as [number, number, number];
  // The check takes a range of prices, and a single quote is passed as a range of one point: a
  // last price of 10.2 goes in as low 10.2 and high 10.2. A quote marked isOld never raises the
  // warning, nor does a text from which no condition could be read.
  const isMet =
    condition !== undefined &&
    !quote?.isOld &&
    isConditionMet(condition, { close, highest, lowest }, { low: last, high: last });
  return (
    <span className="now" title={text}>
      {last > 0 && <span className={classes(quote?.isOld && 'old')}>最新价 {last}</span>}
      {fault && <em>{fault}</em>}
      {isMet && <em>已满足条件，提交后将立即触发</em>}
      <code>{text}</code>
    </span>
  );
}
