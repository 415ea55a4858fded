/*
 * Lets the user change the parameters, and sometimes the price, of an algorithm that is already at
 * work. `editAlgorithm` opens a popup around one `AlgoEdit`, which holds what is typed and
 * remembers the terms it began with. The form renders that object and bars the OK button while
 * something is wrong; OK runs `send`, which checks again, asks where needed and sends. `told` is
 * shared by all edits: it hears pushes of changed instructions and supplies the latest terms, so a
 * new form starts from what was last told.
 */
import { host } from '@ob/renderer';
import {
  askReader,
  Dict,
  PBDicts as F,
  formatQty,
  getBsflagName,
  instrColor,
  instrGroupValues,
  instrValues,
  numberOf,
  PriceMode,
  SupportEditAlgoIdList,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { confirm, FormRow, NumberField, type OpenPopup, Popup } from '@ob/ui';
import { action, makeObservable, observableRef } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import type { AlgoTypeStore } from '../../algorithms/common/algo-store';
import { algoStoreOf } from '../../algorithms/page/algo-selections';
import { AlgorithmParams } from '../../algorithms/page/algorithm-field';
import { priceFault } from '../../confirm-popups/common/price-fault';
import { TransferButton } from '../../confirm-popups/page/confirm-content';
import { tradeCacheStore } from '../../data/page/trade-data';
import { algoManager } from '../../data/page/trade-requests';
import { instructionsOf, useInstructions } from '../../data/page/use-instructions';
import { managersFault } from '../../intentions/common/managers-price';
import { rowHost } from '../../lists/page/list-host';
import { doubtsOfToday } from '../../rules/page/doubts-of-today';
import { ToldAlgorithms } from '../common/told-algorithms';
import { useQuote } from './instr-detail';
import { editFault, nextPersonOf, sendToAlgorithm, wholeOf } from './operate-algorithms';
import './edit-algorithm.css';

const values = instrValues(rowHost);
const groupValues = instrGroupValues(rowHost);

const told = new ToldAlgorithms((kid) => tradeCacheStore.getInstr(kid), doubtsOfToday('Algorithm'));
const follow = (changed: ReadonlyMap<string, TradeRow>) => told.heard(changed);
host.pluginStore.ownedBy('PBTrade').add(tradeCacheStore.on(storeEvent.CalcInstrChange, follow));

/** What an algorithm goes by, as its user reads it. */
const termsOf = (params: AlgoTypeStore, price: unknown) =>
  JSON.stringify([params.items, params.priceMode === PriceMode.ANY_PRICE ? 0 : numberOf(price)]);

/** What is typed. */
class AlgoEdit {
  readonly params: AlgoTypeStore;
  /**
   * The terms at opening as one string, by which `isOutdated` notices changes from elsewhere.
   */
  private readonly begun: string;
  /** Some algorithms also take another price; a basket has none. */
  readonly hasPrice: boolean;
  price: string;

  /**
   * Parameters, starting terms and price all come from the same record, so they agree with each
   * other at the start.
   */
  constructor(private readonly kids: readonly string[]) {
    const first = this.latest;
    this.params = algoStoreOf(first);
    this.begun = termsOf(this.params, first[F.FN_INSTRPRICE]);
    // More than one key means a basket, which gets no price field whatever its algorithm supports.
    this.hasPrice = kids.length === 1 && SupportEditAlgoIdList.includes(this.params.algoType);
    this.price = this.isAnyPrice ? '0' : textOf(first[F.FN_INSTRPRICE]);
    makeObservable(this, { price: observableRef, setPrice: action });
  }

  get isAnyPrice(): boolean {
    return this.params.priceMode === PriceMode.ANY_PRICE;
  }

  setPrice(price: string): void {
    this.price = price;
  }

  private get latest(): TradeRow {
    // Only the first instruction is read, and stands for the terms of the whole basket. An empty
    // row takes its place when none is found.
    const [first = {}] = instructionsOf(this.kids);
    return told.latest(first);
  }

  /** All of it goes out with each change: what somebody else has changed meanwhile would be taken back. */
  get isOutdated(): boolean {
    const { latest } = this;
    const now = termsOf(algoStoreOf(latest), latest[F.FN_INSTRPRICE]);
    // Opened at 10, a push to 10.5 makes the form outdated. It doesn't if the user has typed 10.5
    // himself with the same parameters: the second comparison then matches, as nothing of the
    // other change would be lost.
    return now !== this.begun && now !== termsOf(this.params, this.price);
  }

  /** Whether a price goes out with the change. */
  get isPriced(): boolean {
    return this.hasPrice && !this.isAnyPrice;
  }

  get error(): string {
    if (!this.isPriced) return this.params.error;
    // Written as a negation so that text that isn't a number is caught too: `Number` gives NaN,
    // and NaN > 0 is false.
    if (!(Number(this.price) > 0)) return '请输入价格';
    const row = { ...this.latest, pricemode: PriceMode.LIMIT_PRICE, price: this.price };
    return managersFault(tradeCacheStore, row) || this.params.error;
  }
}

/** Tells the algorithm of an instruction, or of a basket, something else while it is at work. */
export function editAlgorithm(rows: readonly TradeRow[]): void {
  // Keys are kept instead of rows, so that form and sending each look up the current records.
  const kids = rows.map((row) => textOf(row[F.FN_KID]));
  const edit = new AlgoEdit(kids);
  const popup: OpenPopup = Popup.show({
    ...{ title: '修改算法参数', className: 'algo-edit', style: { width: 460 }, modal: true },
    buttons: ['确定', '取消'],
    content: <AlgoEditForm {...{ kids, edit }} onChange={(isBarred) => popup.setOkBtnDisabled(isBarred)} />,
    async onBtnClick(press) {
      // Cancel closes at once. After OK the result of `send` decides, and false leaves the form
      // open.
      return press === 1 || send(instructionsOf(kids), edit);
    },
  });
}

/** Whether it was done. What was refused can be put right. */
async function send(rows: readonly TradeRow[], edit: AlgoEdit): Promise<boolean> {
  // The button is barred for the same reasons, but a push may have changed the rows since the last
  // rendering.
  if (editFault(rows) || edit.error) return false;
  // what stands there now: the form stays open while something is asked
  const { value: params } = edit.params;
  const price = edit.isPriced ? Number(edit.price) : undefined;
  // Nothing has been sent yet, so giving no next person simply ends the attempt.
  const to = await nextPersonOf(rows);
  if (!to) return false;
  const message = told.doubtAbout(rows);
  const ask = () => confirm({ title: '修改算法参数', message, confirmText: '仍然修改' });
  // The question appears only when `told` has a doubt. `isOutdated` is read last because the terms
  // may have changed during the waits above.
  if ((message && !(await askReader(ask, systemClock))) || edit.isOutdated) return false;
  const change = { params, price, ...to };
  const isTold = told.telling(rows, change.params, price);
  const done = await sendToAlgorithm('修改算法参数', rows, () => {
    const answering = algoManager.modifyAlgo(wholeOf(rows), change);
    // `told` gets the pending answer, not its result, and so knows of the change while it is still
    // under way.
    told.sending(rows, answering);
    return answering;
  });
  // Only complete success counts as told. If two of three instructions are done, `isTold` isn't
  // called and the form stays open.
  if (done.length === rows.length) isTold();
  return done.length === rows.length;
}

const OUTDATED = '算法参数或价格已被修改，请重新打开后再修改';

interface FormProps {
  kids: readonly string[];
  edit: AlgoEdit;
  onChange(isBarred: boolean): void;
}

const AlgoEditForm = observer(function AlgoEditForm({ kids, edit, onChange }: FormProps) {
  const rows = useInstructions(kids);
  // Faults of the instructions' state come first, then outdated terms, then what is wrong with the
  // input.
  const fault = faultText(rows) || (edit.isOutdated ? OUTDATED : edit.error);
  // The button belongs to the popup outside this component, so its state is passed on after
  // rendering.
  useEffect(() => onChange(Boolean(fault)), [fault, onChange]);
  const [market, stkcode] = [F.FN_MARKET, F.FN_STKCODE].map((field) => textOf(rows[0]?.[field])) as [string, string];
  // A hook has to run in every rendering, so the condition sits in its arguments: without a price
  // field it gets empty strings.
  const { quote } = useQuote(edit.hasPrice ? market : '', edit.hasPrice ? stkcode : '');
  // no confirmation follows that would tell of it
  const warning = edit.isPriced && quote ? priceFault(tradeCacheStore, { market, stkcode, price: edit.price }) : '';
  // A quantity that isn't a number counts as 0, so that one such row doesn't turn the basket's sum
  // into NaN.
  const qty = rows.reduce((all, row) => all + (numberOf(row[F.FN_INSTRQTY]) || 0), 0);
  const [first = {}] = rows;
  // A basket is shown as one grouped row with the summed quantity, a single instruction as itself.
  const row = rows.length > 1 ? groupValues(rows, { [F.FN_INSTRQTY]: qty }) : first;
  const price = edit.isAnyPrice ? '任意价' : textOf(first[F.FN_INSTRPRICE]);
  const facts = [
    ['账户', textOf(values[F.FN_FUNDNAME_PROJECTNAME]!(first))],
    ['代码', `${textOf(row[F.FN_STKCODE])} ${textOf(row[F.FN_STKNAME])}`, 'name'],
    ['买卖方向', textOf(row[F.FN_BSFLAG_S]) || getBsflagName(row, 'instr'), instrColor(F.FN_BSFLAG_S, row)],
    ['数量', formatQty(qty)],
    ...(edit.hasPrice || rows.length > 1 ? [] : [['价格', price]]),
    ['算法', edit.params.currentAlgoName],
  ];
  return (
    <>
      <dl>
        {facts.map(([label, value, look]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd className={look} title={value}>
              {value}
            </dd>
          </div>
        ))}
      </dl>
      <div className="algorithm">
        {edit.hasPrice && (
          <FormRow label="价格">
            <NumberField
              aria-label="价格"
              decimals={3}
              disabled={edit.isAnyPrice}
              value={edit.price}
              onChange={(text) => edit.setPrice(text)}
            />
          </FormRow>
        )}
        <AlgorithmParams store={edit.params} />
      </div>
      <footer>
        <span role="alert">{fault || warning}</span>
        <TransferButton rows={rows} />
      </footer>
    </>
  );
});

const statuses: Readonly<Record<string, string>> = Dict.ex_instr_status_cn;

/**
 * Turns the fault code into a sentence: `waiting` names the instruction's status, any other fault
 * the algorithm's. Empty means that editing is allowed.
 */
function faultText(rows: readonly TradeRow[]): string {
  const fault = editFault(rows);
  const [row = {}] = rows;
  if (!fault) return '';
  const status =
    fault === 'waiting'
      ? `指令状态为${statuses[textOf(row[F.FN_EX_INSTRSTATUS])] ?? ''}`
      : `算法状态为${textOf(values[F.FN_EX_ALGOSTATUS_S]!(wholeOf(rows)))}`;
  return `${status}，不允许进行参数修改`;
}
