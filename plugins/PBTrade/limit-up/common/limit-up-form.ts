/*
 * Holds the form for strategies that buy at the upper limit, and turns its values into the request
 * for the firm. A submit that passes the validators keeps the values in `checked` and hands the
 * store to the host, which asks what it has to and then calls `doOrder`. From there on the row is
 * built from `checked`, not from the form. The outcome of the answer decides whether the amount is
 * emptied, an error is shown or `done` is called.
 */
import {
  bsFlagConst,
  buildStkid,
  businessProps,
  Form,
  inTheEnd,
  isAGpStkType,
  type LbmAnswer,
  LimitUpFormulaType,
  limitUpAmounts,
  limitUpConditions,
  limitUpQueues,
  marketType,
  outcomeIn,
  PriceMode,
  PriceType,
  type RowOutcome,
  type TradeRow,
  textOf,
  writeCondition,
} from '@ob/trade';
import type { WantedOrder } from '../../conditions/common/condition-questions';
import { conditionCreation, type NextOperator } from '../../conditions/common/condition-requests';
import { conditionRowOf } from '../../conditions/common/condition-row';
import type { ConditionCache } from '../../conditions/common/condition-values';
import type { ChosenSecurity } from '../../order-entry/common/order-business';

// The form for strategies that buy at the upper limit.

export interface LimitUpValues {
  projectid: string | number;
  /**
   * '' or undefined as long as no security is chosen.
   */
  stock: ChosenSecurity | '' | undefined;
  bsflag: string;
  conditionType: string;
  lastPriceConditionValue: string;
  limitUpConditionType: string;
  limitUpConditionValue: string;
  amtType: string;
  amt: string;
  avl_percent: string;
}

export interface LimitUpHost {
  readonly cache: ConditionCache;
  isAllowed(projectid: string): boolean;
  search(text: string): readonly ChosenSecurity[] | Promise<readonly ChosenSecurity[]>;
  readonly nextOperator: NextOperator;
  manageConditionOrder(order: TradeRow): Promise<LbmAnswer>;
  /** The button was pressed, and the values are right: whatever has to be asked first is asked. */
  order(store: LimitUpTradeStore): Promise<void>;
  /** It stands. */
  done(): void;
}

const { ZQMR, RZMR } = bsFlagConst;
const { lastPrice, limitUp, limitUpQueue } = limitUpConditions;
const { money, ratio } = limitUpAmounts;
/**
 * In yuan, and still allowed itself: 1000000000 passes, 1000000001 doesn't.
 */
const MOST_MONEY = 1_000_000_000;
/** The widest limit that a day has. */
const MOST_RISE = 30;
const UNKNOWN = '结果未知，请先核对今日监控';

type Fields = Form<LimitUpValues>;
/**
 * Makes the test for one condition, which `hidden` uses to show a field just where it applies. A
 * hidden field doesn't hold up the submit either: an order by money goes out with `avl_percent`
 * empty, though that is required when shown.
 */
const isFor = (conditionType: string) => (form: Fields) => form.$('conditionType').value === conditionType;
const isByMoney = (form: Fields) => form.$('amtType').value === money;
const isQueue = isFor(limitUpQueue);

/** Shares whose price has a limit today. */
export const hasLimit = (
  cache: ConditionCache,
  { market, stkcode }: Pick<ChosenSecurity, 'market' | 'stkcode'>,
): boolean => {
  // A security that the cache doesn't know counts as one without a limit, so the form turns it
  // down instead of guessing.
  const security = cache.stock(market, stkcode);
  return security !== undefined && isAGpStkType(security.stktype, security.market) && !security.isInIPOFirstFiveDay();
};

export class LimitUpTradeStore {
  readonly formData: Fields;
  /** As they were when the button was pressed: the user may type on while he is asked to sign. */
  private checked: LimitUpValues;

  constructor(private readonly host: LimitUpHost) {
    // An account that the cache doesn't know counts as one without credit.
    const isCredit = (form: Fields) => host.cache.asset(form.$('projectid').value)?.isCreditAsset() ?? false;
    const sides = [ZQMR, RZMR].map((value) => ({ value, label: businessProps[value]!.text }));
    const option = (value: string, label: string) => ({ value, label });
    this.formData = new Form<LimitUpValues>({
      fields: [
        {
          ...{ name: 'projectid', label: '产品/账户', kind: 'account', required: '请选择产品/账户' },
          props: {
            ...{ trade: true, canShowTags: false },
            onFilter: (account: TradeRow) => host.isAllowed(textOf(account['projectid'])),
          },
        },
        {
          ...{ name: 'stock', label: '证券代码', kind: 'stock', required: '请选择证券' },
          props: { search: (text: string) => host.search(text) },
          validators: [
            (stock: LimitUpValues['stock']) =>
              Boolean(stock) && !hasLimit(host.cache, stock as ChosenSecurity) && '该证券今日没有涨停价',
          ],
        },
        {
          ...{ name: 'bsflag', label: '买入方式', kind: 'radio', value: ZQMR, props: { options: sides } },
          // While this is hidden, `bsflag` still goes out with the order. That is why the observer
          // below sets it back to `ZQMR` when the account changes to one without credit.
          hidden: (form) => !isCredit(form),
        },
        {
          ...{ name: 'conditionType', label: '触发条件', kind: 'select', value: limitUp },
          props: {
            options: [
              option(limitUp, '触涨停'),
              option(limitUpQueue, '触涨停且压单不超过'),
              option(lastPrice, '涨幅达到'),
            ],
          },
        },
        {
          ...{ name: 'lastPriceConditionValue', label: '涨幅', kind: 'number', required: '请填写涨幅' },
          ...{ props: { decimals: 2, unit: '%' }, hidden: (form) => !isFor(lastPrice)(form) },
          validators: [
            (value: string) => !(Number(value) > 0 && Number(value) <= MOST_RISE) && `涨幅须大于0，不超过${MOST_RISE}%`,
          ],
        },
        {
          ...{ name: 'limitUpConditionType', label: '压单', kind: 'select', value: limitUpQueues.amount },
          props: { options: [option(limitUpQueues.amount, '金额'), option(limitUpQueues.quantity, '数量')] },
          hidden: (form) => !isQueue(form),
        },
        {
          ...{ name: 'limitUpConditionValue', label: '不超过', kind: 'number', required: '请填写压单上限' },
          // The unit goes with the type, so the same number means something else: 3 is 3 yuan, or
          // 3万手, which is 30,000 lots. The observer on `limitUpConditionType` therefore empties
          // the value when the type changes.
          props: (form) =>
            form.$('limitUpConditionType').value === limitUpQueues.amount
              ? { decimals: 0, unit: '元' }
              : { decimals: 2, unit: '万手' },
          hidden: (form) => !isQueue(form),
          validators: [(value: string) => !(Number(value) > 0) && '压单上限须大于0'],
        },
        {
          ...{ name: 'amtType', label: '买入金额', kind: 'radio', value: money },
          props: { options: [option(money, '按金额'), option(ratio, '按可用资金比例')] },
        },
        {
          ...{ name: 'amt', label: '金额', kind: 'number', required: '请填写买入金额' },
          ...{ props: { decimals: 0, unit: '元' }, hidden: (form) => !isByMoney(form) },
          validators: [
            (value: string) => !(Number(value) > 0) && '买入金额须大于0',
            (value: string) => Number(value) > MOST_MONEY && `买入金额不超过${MOST_MONEY}元`,
          ],
        },
        {
          ...{ name: 'avl_percent', label: '比例', kind: 'number', required: '请填写资金比例' },
          ...{ props: { decimals: 2, unit: '%' }, hidden: isByMoney },
          validators: [
            (value: string) => !(Number(value) > 0 && Number(value) <= 100) && '资金比例须大于0，不超过100%',
          ],
        },
      ],
      observers: [
        // who has no loans buys with his own
        { of: ['projectid'], run: (form) => isCredit(form) || form.set({ bsflag: ZQMR }) },
        { of: ['limitUpConditionType'], run: (form) => form.set({ limitUpConditionValue: '' }) },
      ],
      // `checked` has to be set before the host is called, because the host comes back to `order`
      // and `doOrder`, and both read it.
      onSubmit: (form) => {
        this.checked = form.values;
        return host.order(this);
      },
    });
    // Gives `order` something to read before the first submit. The form has to exist by then, so
    // this can't move up.
    this.checked = this.formData.values;
  }

  get projectid(): unknown {
    // Taken from the form as it is now, unlike `order`: the counter's lists follow the account as
    // soon as another is chosen.
    return this.formData.$('projectid').value;
  }

  /** What goes out once all is agreed to. */
  get order(): WantedOrder {
    return limitUpOrder(this.checked, this.host.cache);
  }

  /** The form has looked at its values before. */
  validate() {
    // Doesn't run the validators again, but tells what the form holds from the submit that led
    // here.
    const { isValid, errorMsg } = this.formData;
    return { shouldDoOrder: isValid, errorMsg };
  }

  showError(errorMsg: string): void {
    // '' stands for no error and leaves the form as it is; it doesn't clear a message.
    if (errorMsg) this.formData.invalidate(errorMsg);
  }

  /** Sends the strategy. One that may stand isn't sent again by the same press: how much has to be said anew. */
  async doOrder(): Promise<void> {
    // Taken before the wait below, so a later submit that replaces `checked` can't change what
    // this one compares with.
    const { checked: sent, formData } = this;
    const request = limitUpRequest(sent, this.host);
    const outcome = outcomeIn(request, await this.host.manageConditionOrder(request));
    // another amount that was typed meanwhile is the next one's
    const { amt, avl_percent } = formData.values;
    // Compares the texts as typed. If 50000 was sent and 50000 is still there, it is the amount of
    // this order; if 5000000000 was typed during the wait, it is left alone.
    const isAsSent = amt === sent.amt && avl_percent === sent.avl_percent;
    // An unknown outcome empties the fields as well as a good one. The strategy may stand, and
    // with the amount gone the required field stops a second press.
    if (outcome.state !== 'refused' && isAsSent) formData.set({ amt: '', avl_percent: '' });
    this.tell(outcome);
    if (outcome.state !== 'unknown') return;
    void inTheEnd(outcome).then((later) => {
      // who has gone on is told by the notice of it
      if (later.state !== 'unknown' && this.formData.errorMsg === UNKNOWN) this.tell(later);
    });
  }

  /**
   * Serves the first answer and the late one alike. `done` is called for an outcome that is
   * neither refused nor unknown, so at most once for a press.
   */
  private tell({ state, reason }: RowOutcome): void {
    if (state === 'refused') return this.formData.invalidate(reason);
    if (state === 'unknown') return this.formData.invalidate(UNKNOWN);
    // After a late answer the form still shows `UNKNOWN`, which has to go before the host hears
    // that the strategy stands.
    this.formData.hush();
    this.host.done();
  }
}

/** In the words of a condition order. */
function limitUpOrder(values: LimitUpValues, cache: ConditionCache) {
  const { projectid, bsflag, conditionType, amtType } = values;
  // `order` can be read before a security is chosen. An empty code in Shanghai then takes its
  // place, so that the row can still be built.
  const { market, stkcode } = values.stock || { market: marketType.sh, stkcode: '' };
  const stkid = buildStkid(market, stkcode);
  const isRise = conditionType === lastPrice;
  // A rise of 8 for 600000 in Shanghai gives `RISE(600000SS)>=8%`. The two other conditions both
  // give `TPAMT(600000SS)`: the limit of the queue isn't in the formula, but travels in the wish.
  const condition = isRise
    ? writeCondition({ kind: 'RISE', stkid, sign: '>=', value: Number(values.lastPriceConditionValue) })
    : writeCondition({ kind: 'TPAMT', stkid });
  const words = { projectid, stkid, bsflag, price_mode: PriceMode.FOLLOW_PRICE, condition, valid_period: '0' };
  const row = conditionRowOf(cache, { ...words, price_type: PriceType.RAISE_LIMIT_PRICE });
  // Both tests are needed: `limitUpConditionType` keeps its value while its field is hidden, so an
  // order for another condition could carry the one for quantity.
  const isByQuantity = conditionType === limitUpQueue && values.limitUpConditionType === limitUpQueues.quantity;
  const { TPAMT, TPQTY, TPPRC } = LimitUpFormulaType;
  // What `wishOf` reads back for the list. Values of a condition that wasn't chosen are left out,
  // so something typed earlier and then hidden neither shows up there nor makes two equal orders
  // differ.
  const wish = {
    ...{ conditionType, amtType },
    ...(isRise && { lastPriceConditionValue: Number(values.lastPriceConditionValue) }),
    ...(conditionType === limitUpQueue && {
      limitUpConditionType: values.limitUpConditionType,
      limitUpConditionValue: Number(values.limitUpConditionValue),
    }),
  };
  const isAmount = amtType === money;
  // These come after `row`, so they win over its fields of the same name. One of the two measures
  // is blank: by money there is no `avl_percent`, and by ratio `amt` is '', which goes out as 0.
  return {
    ...row,
    ...{ strategy_type: isRise ? TPPRC : isByQuantity ? TPQTY : TPAMT, strategy_desc: JSON.stringify(wish) },
    ...{ amt: isAmount ? values.amt : '', avl_percent: isAmount ? undefined : Number(values.avl_percent) },
  };
}

/**
 * Builds what `doOrder` sends. `conditionCreation` makes the request of an ordinary condition
 * order from the row, and the fields of a limit-up strategy are then laid over its
 * `strategy_info`.
 */
export function limitUpRequest(
  values: LimitUpValues,
  { cache, nextOperator }: Pick<LimitUpHost, 'cache' | 'nextOperator'>,
): TradeRow {
  const row = limitUpOrder(values, cache);
  const { strategy_info, ...request } = conditionCreation(row, nextOperator) as { strategy_info: TradeRow };
  const { strategy_type, strategy_desc, avl_percent } = row;
  // `qty` is 0 because the size is told by money or by ratio. `avl_percent` is left out altogether
  // for an order by money, rather than sent as undefined.
  const own = { strategy_type, strategy_desc, qty: 0, ...(avl_percent !== undefined && { avl_percent }) };
  return { ...request, strategy_info: { ...strategy_info, ...own } };
}
