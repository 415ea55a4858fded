import {
  answerTo,
  BusinessCatalog,
  type Clock,
  Constants,
  calcExportBasketData,
  type DictRow,
  isBlankValue,
  type LbmAnswer,
  numberOf,
  numTypeConst,
  type RowOutcome,
  sendEach,
  summarizeValidation,
  type TradeRow,
  textOf,
  type UserPosts,
  type ValidationSummary,
  type Validator,
} from '@ob/trade';
import type { TradeRequestService } from '../../data/common/request-service';
import { type AddOrderRequest, addOrderParams } from './add-orders';
import { algorithmChecks, algorithmFault } from './algorithm-checks';
import { type InstrOrderRequest, instrRequests } from './instr-requests';
import type { OrderAdapter } from './order-adapter';
import {
  type Availability,
  createValidateResponse,
  type InputResult,
  type OrderForm,
  type OrderInput,
  type OrderRow,
  type PriceSetting,
  type RulesCache,
} from './order-form';
import {
  accountRemark,
  collateralRemark,
  costRemark,
  lowQuantityRemark,
  orderQtyRemark,
  overQuantityRemark,
  rateRemark,
  rightRemark,
  sharedConditions,
  unitOf,
} from './order-remarks';
import { holdingFault, orderRowsOf, type Sides, soldForm } from './order-rows';
import { calcSaleOrderData, calcStkholdQty } from './sale-orders';
import { isSelling } from './sides';
import { type Check, oldQuote } from './stock-checks';

export interface RulesHost {
  readonly clock: Pick<Clock, 'now'>;
  readonly cache: RulesCache;
  readonly requests: Pick<
    TradeRequestService,
    | 'instrOrderMulti'
    | 'additionalOrder'
    | 'stopAutoAddOrder'
    | 'batchCancelInstr'
    | 'cancelStockOrder'
    | 'nextOperatorOf'
    | 'managerSchemeInfo'
  >;
  /** Answers what others have placed. One for all rules: it knows what was sent already. */
  readonly adapter: Pick<OrderAdapter, 'orderAdapter' | 'cancelOrderAdapter'>;
  /** Instructions of this kind are ordered by the user himself. */
  isTrader(projectid: unknown, bsflag: string, market: string): boolean;
  /** What the firm calls an algorithm. */
  algorithmName?(algoType: string): string;
  /** Why an account can't use an algorithm, or "". */
  algorithmAuth?(projectid: unknown, algoType: string): string;
  /** Who provides which algorithms, by the codes of these. */
  algorithmProviders?(): readonly DictRow[];
  userId(): number;
  posts(): UserPosts;
}

/** What makes a business: all of it is read by `OrderRulesBase`. */
export interface Business {
  /** What an account can do, by the form's direction. */
  readonly sides: Sides;
  /** The conditions in their order: the first that holds is told, at its field. */
  readonly checks: readonly Check[];
  /** For forms of which no available quantity can be told. */
  isUnpriced?(form: OrderForm): boolean;
  /** What is told of a row's quantity. Undefined: the cap that the exchange has for one order. */
  quantityRemark?(row: OrderRow, form: OrderForm): string | undefined;
}

const ratios = new Set<unknown>([
  numTypeConst.NETASSET_TYPE,
  numTypeConst.AVL_MONEY_RATIO_TYPE,
  numTypeConst.AVL_NUM_RATIO_TYPE,
]);

/**
 * The rules of a business: whether a form may be sent, how much its accounts can order, what rows it comes to, and how
 * these are sent. A business is a table; one that can do more derives a class.
 */
export class OrderRulesBase {
  constructor(
    protected readonly host: RulesHost,
    protected readonly business: Business = { sides: {}, checks: [] },
  ) {}

  getCurTransComBitType(): string {
    return Constants.COMBINATION_TYPE.COMMON_INSTR;
  }

  createValidateResponse = createValidateResponse;

  /** `setting` is how the confirmation prices the rows. */
  validate(input: OrderInput, setting: PriceSetting = {}): InputResult {
    const { hasError, errorField, errorMsg, shouldDoOrder } = this.examine(input, setting);
    return hasError
      ? { ...createValidateResponse(false, errorField, errorMsg), shouldDoOrder }
      : createValidateResponse();
  }

  protected examine(input: OrderInput, setting: PriceSetting = {}): ValidationSummary {
    const form = this.formOf(input);
    const conditions = this.business.checks.flatMap((check) => check(form, setting));
    return summarizeValidation([
      ...conditions,
      this.algorithmCondition(form),
      this.holdingCondition(input),
      ...sharedConditions(input),
      oldQuote(form),
    ]);
  }

  private holdingCondition({ opType = '', funds = [] }: OrderInput): Validator {
    const accounts = funds.map(({ asset }) => asset);
    const errorMsg = holdingFault(this.host.cache, opType, accounts);
    return { isError: errorMsg !== '', errorField: 'num', errorMsg };
  }

  /** The chosen algorithm trades the form's security. */
  private algorithmCondition({ input, security }: OrderForm): Validator {
    const { paramStore: selection = {}, market = '', bsflag = '' } = input;
    const nameOf = (algoType: string) =>
      selection.selectStore?.currentAlgoName || (this.host.algorithmName?.(algoType) ?? '');
    const order = { selection, market, stktype: security?.stktype ?? '', bsflag };
    const errorMsg = selection.selectType ? algorithmFault(algorithmChecks(nameOf), order) : '';
    return { isError: errorMsg !== '', errorField: 'instrtype', errorMsg };
  }

  /** What the form's accounts can order: the smallest of them counts. */
  calcNumMoneyAvail(input: OrderInput): Availability {
    const form = this.formOf(input);
    const { stkcode, price, opType = '', numType, funds = [] } = input;
    const side = this.business.sides[opType];
    const isComplete = stkcode && !isBlankValue(price) && numType && funds.length;
    if (!side || !isComplete || this.business.isUnpriced?.(form)) return { numAvail: 0, placeholder: '' };
    const values = () =>
      funds.map(({ asset }) =>
        numType === numTypeConst.NUM_TYPE ? side.quantity(form, asset) : side.amount(soldForm(form), asset),
      );
    // what is held can be sold whatever a dollar costs
    const isRated = !side.rate || side.rate(form) > 0 || (isSelling(opType) && numType === numTypeConst.NUM_TYPE);
    const isPlain = numType === numTypeConst.NUM_TYPE || numType === numTypeConst.MONEY_TYPE;
    const isKnown = funds.length === 1 && isPlain && isRated;
    const numAvail = ratios.has(numType) ? 100 : isKnown ? Math.min(...values()) : -1;
    return { numAvail, placeholder: numAvail === -1 ? '' : `${side.label}${numAvail}` };
  }

  /** One row an account. */
  calcOrderData(input: OrderInput, isFixedPriceMode = input.isFixedPriceMode ?? false): OrderRow[] {
    const form = this.formOf({ ...input, isFixedPriceMode });
    return orderRowsOf(form, this.business.sides).map((row) => {
      const refusal = this.refusalOf(row, form);
      row.remark = refusal || row.remark || this.warningOf(row, form) || textOf(row['soon']);
      if (refusal) row['isHasError'] = true;
      return row;
    });
  }

  /** What is told of a row: of its account before its quantity. */
  addCalcRemark(row: OrderRow, form: OrderForm = this.formOf({})): string {
    return this.refusalOf(row, form) || this.warningOf(row, form);
  }

  /** Why the firm would refuse the row whatever its quantity. */
  protected refusalOf(row: OrderRow, _form: OrderForm): string {
    if (isBlankValue(row['inputNum'])) return '';
    const { projectid } = row;
    return (
      this.accountCatalogRemark(projectid) || collateralRemark(this.host.cache.asset(projectid), row) || costRemark(row)
    );
  }

  /** What the user has to know of its quantity. It may go out. */
  protected warningOf(row: OrderRow, form: OrderForm): string {
    if (isBlankValue(row['inputNum'])) return '';
    const { cache } = this.host;
    const first = rightRemark(cache.asset(row.projectid)) || lowQuantityRemark(row) || rateRemark(cache, row.market);
    if (first) return first;
    const own = this.business.quantityRemark?.(row, form);
    return own ?? orderQtyRemark(this.host.cache, row, form.input.paramStore?.isQXAlgo);
  }

  accountCatalogRemark(projectid: unknown, _catalog: string = BusinessCatalog.instr): string {
    return accountRemark(this.host.cache.asset(projectid));
  }

  getRemark(stkType: string, key: string, quantity: unknown): string {
    return overQuantityRemark(key, quantity, unitOf(stkType));
  }

  /** Sends instructions, or tries them against the risk rules: an answer for each request, also for one that failed. */
  instrOrderMulti(request: InstrOrderRequest): Promise<LbmAnswer[]> {
    const { requests } = this.host;
    const sent = instrRequests(request).map((params) =>
      answerTo((callback) => requests.instrOrderMulti(params, callback)),
    );
    return Promise.all(sent);
  }

  doOrder(datas: readonly TradeRow[], params?: TradeRow): Promise<LbmAnswer[]> {
    return this.instrOrderMulti({ datas, params });
  }

  /** Chases instructions. `priceRisk` belongs to those in stock options. */
  additionalOrder(request: AddOrderRequest, businessType?: string, priceRisk?: unknown): Promise<RowOutcome[]> {
    const { datas = [], ...params } = request;
    const { cache, requests } = this.host;
    return sendEach(datas, (rows, callback) => {
      const built = addOrderParams(cache, rows, params, { businessType, priceRisk });
      requests.additionalOrder({ ...built, transferoperid: requests.nextOperatorOf(rows[0]) }, callback);
    });
  }

  /** Ends the automatic chase of instructions. */
  async stopAddOrder({ datas, params }: { datas?: readonly TradeRow[]; params?: TradeRow }): Promise<RowOutcome[]> {
    if (!datas || !params) return [];
    const { approveflag, cancelflag, autoflag } = params;
    return sendEach(datas, (rows, callback) =>
      this.host.requests.stopAutoAddOrder(rows, isSet(approveflag), isSet(cancelflag), autoflag as string, callback),
    );
  }

  calcExportBasketData({ datas }: { datas: readonly TradeRow[] }): { filterData: TradeRow[] } {
    return { filterData: calcExportBasketData(datas) };
  }

  calcSaleOrderData({ datas }: { datas: readonly TradeRow[] }): TradeRow[] {
    return calcSaleOrderData(this.host.cache, datas);
  }

  calcStkholdQty = calcStkholdQty;

  protected formOf(input: OrderInput): OrderForm {
    const { cache } = this.host;
    return { input, cache, security: cache.stock(input.market ?? '', input.stkcode ?? '') };
  }
}

/** Flags come as booleans or as the firm's codes. */
function isSet(flag: unknown): boolean {
  return flag === true || numberOf(flag) === 1;
}
