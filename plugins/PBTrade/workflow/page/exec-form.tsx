/*
 * Lets a dealer set price, quantity and counterparty for one instruction and then execute or
 * refuse it. Typed values live in the form object that the caller passes in, while the row is read
 * from the cache, so both may change under an open form. A press on the main button runs through
 * guards against double and belated clicks, then checks of the terms, then questions that may wait
 * for the dealer, and reaches the order at the end. The times of the last press and the last order
 * are shared by all forms, because the next instruction brings a new one.
 */
import type { CachedQuote } from '@ob/trade';
import {
  ApproveResult,
  calcMinUtil,
  chasedItems,
  decimalsOfPrice,
  PBDicts as F,
  formatQty,
  isHedge,
  isRepoTrade,
  notOrdered,
  numberOf,
  opTypeConst,
  priceDecimals,
  READING,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { Button, classes, confirm, NumberField } from '@ob/ui';
import { observable, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect, useLayoutEffect } from 'react';
import { algoParamsTold } from '../../algorithms/page/algo-selections';
import { hkPriceSteps, tradeCacheStore } from '../../data/page/trade-data';
import { useInstructions } from '../../data/page/use-instructions';
import { counterparty } from '../../platforms/page/counterparty';
import { BondQuantityInput } from '../../rules/page/bond-quantity';
import {
  canExecInstr,
  type ExecField,
  type ExecMarket,
  findingOf,
  type InstrExecForm,
  isQtyCanModify,
  mayChange,
  sideOf,
  untoldFinding,
} from '../common/exec-form';
import { execFieldsOf } from '../common/exec-types';
import type { InHand } from '../common/in-sight';
import { repoRateWarning } from '../common/repo-rate-warning';
import { askedAmount, askedOfWhole, askedText } from '../common/what-is-asked';
import { answerWithConfirm, executeOf } from './approve-instructions';
import { OtherSide } from './other-side';
import './exec-form.css';

/**
 * Once something is ordered its rest, or the next instruction, stands below the same button: a second click so soon was
 * never meant for that.
 */
const ONE_PRESS = 1000;
/**
 * Kept outside the component so that they outlast it. Both start at minus infinity, which lets the
 * first press through. `pressedAt` comes from event timestamps and `orderedAt` from the counted
 * clock, and both are subtracted from an event timestamp, so the two must count from the same
 * origin.
 */
let [pressedAt, orderedAt] = [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY];
const JUST_CHANGED = '未执行：指令刚刚更换或变更，请核对后再执行';

/**
 * Divisors of what is not yet ordered; 1 stands for the whole rest.
 */
const parts = [1, 2, 3, 4];
/** Decimals of a rate in percent. */
const RATE = 3;
/** Dealers type bonds as face values until they say otherwise; then in whatever instruction comes next. */
const isFace = observable.box(true);
const bondOf = (row: TradeRow) =>
  tradeCacheStore.bond(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])) as TradeRow | undefined;

interface ExecFormProps {
  form: InstrExecForm;
  row: TradeRow;
  inHand: InHand;
  quote: CachedQuote | undefined;
  isWaiting: boolean;
}

/** What a dealer carries out, at his own price, whole or in parts. Hedges are carried out whole, by their terms. */
export const ExecForm = observer(function ExecForm(props: ExecFormProps) {
  const { form, row: given, inHand, quote, isWaiting } = props;
  // The given row fills in while the hook has none for this key.
  const [row = given] = useInstructions([textOf(given[F.FN_KID])]);
  useEffect(() => form.look(row), [form, row]);
  // Has no dependency list on purpose: it runs after each render and before the browser paints, so
  // `inHand` knows of a changed row before the dealer can see it and press.
  useLayoutEffect(() => inHand.take(row));
  useEffect(() => void hkPriceSteps.load(), []);
  const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
  const security = tradeCacheStore.stock(market, stkcode);
  // A limit of 0, or none, becomes undefined, so that it is not taken for a highest or lowest
  // price of zero.
  const limits: ExecMarket = {
    stepAt: (_row, price) => hkPriceSteps.of(market, stkcode, price),
    highest: numberOf(quote?.maxrisevalue) || undefined,
    lowest: numberOf(quote?.maxdownvalue) || undefined,
    ...{ minbuyqty: security?.minbuyqty, buyunit: security?.buyunit },
  };
  const { price: caption, isRate, hasFace } = execFieldsOf(row);
  const { finding } = form;
  const canChange = mayChange(row) && isWaiting;

  /** `at`: when it was pressed. A busy page hears of a press later than that. */
  async function exec(at: number): Promise<void> {
    // Dropped without a word, as a second click is no mistake to report. After a press at 5000 one
    // at 5600 is ignored, since 600 is less than 1000; one at 6000 goes on.
    if (form.isBusy || at - pressedAt < ONE_PRESS) return;
    // who waits for a slow answer may press again just when it comes
    if (inHand.isNew(at) || at - orderedAt < READING) return form.tell({ field: '', text: JUST_CHANGED });
    // Set after the check for changes: a press that was only told to look again does not start the
    // one second wait, so the dealer can press once he has looked.
    pressedAt = at;
    // A hedge leaves here, before terms are read or the form is marked busy, since its own terms
    // apply.
    if (isHedge(row)) return void (await answerWithConfirm([row], ApproveResult.PASS));
    // as the dealer sees it now: records change in place, also while he answers questions
    const record = { ...(tradeCacheStore.getInstr(textOf(row[F.FN_KID])) ?? row) };
    // Terms, checks and the order all use the copy made above, so they agree on one state of the
    // instruction even if the cache moves on meanwhile.
    const terms = form.termsOf(record);
    // An error ends the press here. A warning is shown and the order goes on.
    const found = findingOf(record, terms, limits);
    form.tell(found);
    if (found && !found.isWarning) return;
    const warning = repoRateWarning(record, Number(form.valueOf(record, F.FN_INSTRPRICE)), bondOf(record));
    // From here on each way out passes through `finally`, so a question answered with no, or a
    // request that throws, still ends what is begun here.
    form.begin();
    let isDone = false;
    try {
      if (warning && !(await confirm({ title: '债券协议回购风险提示', message: warning, comesByItself: true }))) return;
      // a cancel waits for nobody
      const known = mayChange(record) ? await counterparty({ ...terms.other, market }) : {};
      // A falsy `known` stops the order without a text from here. The empty object given to rows
      // that may not change is truthy, so these still pass through this check.
      const untold = known && untoldFinding(record, terms.other, textOf(known['trdrivalinvestorType']));
      if (untold) form.tell(untold);
      if (untold || !known) return;
      // An empty result counts as not done, which leaves `orderedAt` as it was.
      isDone = (await executeOf(record, terms, limits)).length > 0;
    } finally {
      form.end(record, isDone);
      // Taken after the answer has come, so a slow request does not use up the time in which
      // further presses are held back.
      if (isDone) orderedAt = systemClock.counted();
    }
  }
  // Shared by the price and quantity inputs. A warning does not mark its field invalid.
  const fieldOf = (name: ExecField, label: string, isOpen: boolean) => ({
    ...{ 'aria-label': label, value: form.valueOf(row, name), disabled: !isOpen },
    invalid: finding?.field === name && !finding.isWarning,
    onChange: (value: string) => form.setInstrValue(name, value),
  });
  // Open by a rule of its own: the quantity may be fixed where the price is not, and the other way
  // round.
  const quantity = fieldOf(F.FN_INSTRQTY, '执行数量', isQtyCanModify(row) && isWaiting);
  // When set, the amount takes the place of the quantity in a locked field, and the progress text
  // is left out.
  const amount = askedAmount(row);
  const countOf = (field: string) => formatQty(numberOf(row[field]) || 0);
  return (
    <section className="exec-form" aria-label="指令执行">
      {caption ? (
        <label>
          <span>{caption}</span>
          <NumberField
            {...fieldOf(F.FN_INSTRPRICE, caption, canChange)}
            decimals={
              isRate ? RATE : decimalsOfPrice(row[F.FN_INSTRPRICE], priceDecimals(tradeCacheStore, market, stkcode))
            }
            unit={(isRate || isRepoTrade(textOf(row[F.FN_BSFLAG]))) && '%'}
          />
        </label>
      ) : (
        <p>按指令价格执行</p>
      )}
      <label>
        <span>{amount ? '执行金额' : hasFace && isFace.get() ? '执行面额' : '执行数量'}</span>
        {amount ? (
          <NumberField {...quantity} aria-label="执行金额" value={String(amount)} decimals={2} unit="元" disabled />
        ) : hasFace ? (
          <BondQuantityInput
            {...quantity}
            isFace={isFace.get()}
            onFace={(wanted) => runInAction(() => isFace.set(wanted))}
          />
        ) : (
          <NumberField {...quantity} decimals={0} />
        )}
      </label>
      <OtherSide {...{ form, row }} isOpen={canChange} />
      {isQtyCanModify(row) && isWaiting && (
        <span className="parts">
          {parts.map((part) => (
            <Button
              key={part}
              size="s"
              onClick={() => {
                // With 1000 not yet ordered, the 1/3 button starts from 333, rounded down, and
                // then fits that to the unit and the minimum.
                const whole = Math.floor(notOrdered(row) / part);
                // A unit of 0 or none counts as 1. The minimum falls back to the unit only if it
                // is missing, so a minimum of 0 stays 0.
                const unit = security?.buyunit || 1;
                // the rest goes as it is, however odd
                const qty = part === 1 ? whole : calcMinUtil(whole, unit, security?.minbuyqty ?? unit);
                form.setInstrValue(F.FN_INSTRQTY, String(qty));
              }}
            >
              {part === 1 ? '全部' : `1/${part}`}
            </Button>
          ))}
        </span>
      )}
      <p className={classes('told', finding && (finding.isWarning ? 'warn' : 'error'))} role="status">
        {finding?.text ??
          (amount ? '' : `已委托 ${countOf(F.FN_ORDERQTY)} / ${countOf(F.FN_INSTRQTY)}${hasFace ? ' 张' : ''}`)}
      </p>
      <footer>
        <Button
          kind={sideOf(row) === opTypeConst.Sale ? 'sell' : 'buy'}
          busy={form.isBusy}
          disabled={!isWaiting || !canExecInstr(row, security?.minbuyqty)}
          onClick={({ timeStamp }) => void exec(timeStamp)}
        >
          {isHedge(row) ? askedOfWhole(row, '期现单') : askedText(row)}
        </Button>
        <Button
          disabled={!isWaiting}
          onClick={({ timeStamp }) => void answerWithConfirm([row], ApproveResult.REJECT, inHand.isNew(timeStamp))}
        >
          拒绝
        </Button>
      </footer>
      <Params row={row} />
    </section>
  );
});

/** What programs were told of the instruction. */
function Params({ row }: { row: TradeRow }) {
  const chase = chasedItems(row);
  // Parameters with an empty value are left out, and with none left the section disappears.
  const told = algoParamsTold(row).filter(([, value]) => value);
  return (
    <>
      {chase.length > 0 && <Told title="追单参数" items={chase.map(({ label, value }) => [label, value])} />}
      {told.length > 0 && <Told title="算法参数" items={told} />}
    </>
  );
}

/**
 * Labels serve as React keys, so they must differ within one list.
 */
function Told({ title, items }: { title: string; items: readonly (readonly [string, string])[] }) {
  return (
    <section aria-label={title}>
      <h3>{title}</h3>
      <dl>
        {items.map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
}
