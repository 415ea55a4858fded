import {
  type Account,
  asset_path_type,
  bsFlagConst,
  CashType,
  PBDicts as F,
  isBlankValue,
  numberOf,
  numTypeConst,
  opTypeConst,
  type TradeRow,
  textOf,
  uderlying,
} from '@ob/trade';
import { chosenOf, creditSides, isBond, minimumOf, returnsOf } from './credit-sides';
import { InstrRules } from './instr-rules';
import {
  type Availability,
  createValidateResponse,
  type InputResult,
  type OrderForm,
  type OrderInput,
  type OrderRow,
} from './order-form';
import { creditListsRemark, unknownLimit } from './order-remarks';
import { orderRowsOf } from './order-rows';
import type { Business, RulesHost } from './order-rules-base';
import { isRepo } from './repos';
import { type Check, newListing, protectionPrice } from './stock-checks';

// Credit accounts: which securities they may trade in which way, and what is told of their orders.

const { Buy, Sale, Transfer, MarginBuy, MarginSale, MarginTransfer, ContractBuy, ContractSale } = opTypeConst;
const flags: Readonly<Record<string, string>> = {
  [MarginBuy]: bsFlagConst.RZMR,
  [MarginSale]: bsFlagConst.RQMC,
  [MarginTransfer]: bsFlagConst.RZMR,
};
const wholeTypes = new Set<string | undefined>([Buy, MarginSale, MarginBuy, ContractBuy]);

/** What comes in whole units, and reaches the smallest quantity. So do repos on either side. */
const units: Check = (form) => {
  const { input, security } = form;
  const { num, numType = numTypeConst.NUM_TYPE, opType } = input;
  if (!security || numType !== numTypeConst.NUM_TYPE || !(wholeTypes.has(opType) || isRepo(form))) return [];
  const quantity = numberOf(num) || 0;
  const minimum = minimumOf(form, opType ?? '') ?? 0;
  return [
    {
      isError: quantity < minimum || quantity % (security.buyunit || 1) !== 0,
      errorField: 'num',
      errorMsg: '交易数量非最小数量变动单位',
    },
  ];
};

/** An amount or a share may come to nothing. */
const effective: Check = (form) => {
  const { num, numType = numTypeConst.NUM_TYPE } = form.input;
  if (numType === numTypeConst.NUM_TYPE || isBlankValue(num)) return [];
  const rows = orderRowsOf(form, creditSides);
  return [
    {
      isError: rows.length > 0 && rows.every(({ qty }) => !(qty > 0)),
      errorField: 'num',
      errorMsg: isBond(form) ? '债券交易数量需为1000张或者其整数倍' : '有效指令为0，请输入正确可用资金比例!',
    },
  ];
};

/** A form of several accounts goes on as long as one of them can take part: the others are told at their rows. */
const admitted: Check = ({ cache, input }) => {
  const { funds = [], market = '', stkcode = '', opType = '', bsflag = flags[opType], cashType } = input;
  const answers = funds.map(({ asset }) =>
    stockRefusal(cache, asset.projectid, { market, stkcode, opType, bsflag, cashType }),
  );
  const isError = answers.length > 0 && answers.every((answer) => answer !== undefined);
  return [{ isError, errorField: answers[0]?.field ?? '', errorMsg: answers[0]?.text ?? '' }];
};

const credit: Business = {
  sides: creditSides,
  checks: [admitted, protectionPrice, newListing, units, effective],
};

interface StockOrder {
  market: string;
  stkcode: string;
  opType: string;
  bsflag?: string | undefined;
  cashType?: string | undefined;
}

type Kind = 'account' | 'collateral' | 'private' | 'target';

interface Refusal {
  kind: Kind;
  field: string;
  text: string;
}

const targetTexts: Readonly<Record<string, string>> = {
  [bsFlagConst.RZMR]: '该证券不属于融资标的证券范围',
  [bsFlagConst.RQMC]: '该证券不属于融券标的证券范围',
};

/** Why an account can't order a security in this way. */
function stockRefusal(
  cache: OrderForm['cache'],
  projectid: unknown,
  { market, stkcode, opType, bsflag = '', cashType }: StockOrder,
): Refusal | undefined {
  const asset = cache.asset(projectid);
  const refuse = (kind: Kind, text: string, field = 'stkcode') => ({ kind, field, text });
  const unlisted = (kind: Kind, text: string) => refuse(kind, creditListsRemark(asset) || text);
  if (!asset) return undefined;
  if (!asset.isCreditAsset()) return refuse('account', '请选择信用交易账户', 'account');
  if (opType === ContractSale || opType === ContractBuy || opType === Sale) return undefined;
  if (opType === Buy || opType === Transfer) {
    return asset.getCollateral?.(market, stkcode) ? undefined : unlisted('collateral', '该证券不属于担保证券范围');
  }
  if (opType === MarginSale && cashType === CashType.PRIVATE_CASH) {
    const isPrivate = cache.getCreditPrivate(projectid, market, stkcode) !== undefined;
    return isPrivate ? undefined : refuse('private', unknownLimit(cache, projectid) || '请输入有效专项证券代码');
  }
  const target = asset.getTargetStock?.(market, stkcode);
  const allows = (right: string) => textOf(target?.[right]) === uderlying.yes;
  const isTarget =
    (opType === MarginTransfer && bsflag !== bsFlagConst.ZQMC) ||
    (opType === MarginBuy && allows('creditfundctrl')) ||
    (opType === MarginSale && allows('creditstkctrl'));
  // repos are neither financed nor lent
  const text = targetTexts[bsflag] ?? '该证券不属于融资融券标的证券范围';
  return target && isTarget ? undefined : unlisted('target', text);
}

/** Why the account's counter hasn't told what it owes; "" while it is asked. Nothing where that is known. */
function untoldDebt({ projectid }: OrderRow, form: OrderForm): string | undefined {
  const { counted: told, opType } = form.input;
  const counted = told?.get(textOf(projectid));
  if (!counted || (opType !== ContractBuy && opType !== ContractSale)) return undefined;
  const asset = form.cache.asset(projectid);
  return asset && returnsOf(form, [asset]).value === Infinity ? (counted.fault ?? '') : undefined;
}

export interface CreditAvailability extends Availability {
  checkTips: string;
  /** The contracts that a return or a repayment covers. */
  repayContractInfo?: TradeRow[];
}

export interface StockCheck {
  result: boolean;
  /** No collateral, not lent to this account alone, or no target of credit. */
  bCtrlInfo: boolean;
  bCreditPrivateStk: boolean;
  bTargetStk: boolean;
}

export class CreditRules extends InstrRules {
  constructor(host: RulesHost) {
    super(host, credit);
  }

  /** One account has a quantity and an amount; what is to be given back is the sum of all. */
  override calcNumMoneyAvail(input: OrderInput): CreditAvailability {
    const { market = '', stkcode = '', price, opType = '', numType, funds = [], cashType } = input;
    const nothing = { numAvail: 0, placeholder: '', checkTips: '' };
    if (!stkcode || isBlankValue(price) || !opType || !numType || !funds.length) return nothing;
    const label = this.business.sides[opType]?.label ?? '';
    const [only] = funds.length === 1 ? funds : [];
    if (only && !this.validateStock(only.asset.projectid, market, stkcode, opType, undefined, cashType).result) {
      return { ...nothing, placeholder: `${label}0` };
    }
    const isReturn = opType === ContractBuy || opType === ContractSale;
    if (!isReturn || numType !== numTypeConst.NUM_TYPE) {
      if (isRatio(numType)) return { ...nothing, numAvail: 100, placeholder: `${label}100` };
      if (isReturn || !label) return { ...nothing, numAvail: -1 };
      return { ...super.calcNumMoneyAvail(input), checkTips: '' };
    }
    const form = this.formOf(input);
    const { value, contracts, tips } = returnsOf(
      form,
      funds.map(({ asset }) => asset),
    );
    if (value === Infinity) return { ...nothing, numAvail: -1, checkTips: tips, repayContractInfo: contracts };
    const placeholder = `${only ? '' : '合计'}${label}${value}`;
    return { numAvail: value, placeholder, checkTips: tips, repayContractInfo: contracts };
  }

  override calcOrderData(input: OrderInput, isFixedPriceMode?: boolean): OrderRow[] {
    const rows = super.calcOrderData(input, isFixedPriceMode);
    for (const row of rows) {
      row['cashType'] = input.cashType ?? CashType.NORMAL_CASH;
      const chosen = chosenOf(input, row.projectid);
      if (chosen) nameContracts(row, chosen, this.host.cache.asset(row.projectid));
    }
    return rows;
  }

  /** Accounts have collateral and targets of their own, so one row may be refused and the next one not. */
  protected override refusalOf(row: OrderRow, form: OrderForm): string {
    if (isBlankValue(row['inputNum'])) return '';
    const { market, stkcode, bsflag } = row;
    const { cashType, opType = textOf(row['opType']) } = form.input;
    // a rebalancing comes to a sale for some accounts, and to a purchase on financing for others
    const way = opType === MarginTransfer ? (bsflag === bsFlagConst.RZMR ? MarginBuy : Sale) : opType;
    const order = { market, stkcode, opType: way, bsflag, cashType };
    return (
      this.accountCatalogRemark(row.projectid) ||
      (stockRefusal(this.host.cache, row.projectid, order)?.text ?? '') ||
      (untoldDebt(row, form) === '' ? '正在向柜台查询应还数量，请稍候再下单' : '') ||
      super.refusalOf(row, form)
    );
  }

  protected override warningOf(row: OrderRow, form: OrderForm): string {
    const fault = untoldDebt(row, form);
    if (fault) return `应还数量未能查询（${fault}），未按应还数量核减，请自行核对`;
    const isShort = form.input.opType === MarginSale && form.security?.isSTI();
    return super.warningOf(isShort ? { ...row, minbuyqty: 1 } : row, form);
  }

  validateStock(
    projectid: unknown,
    market: string,
    stkcode: string,
    opType: string,
    bsflag?: string,
    cashType?: string,
  ): InputResult {
    const refusal = stockRefusal(this.host.cache, projectid, { market, stkcode, opType, bsflag, cashType });
    return refusal ? createValidateResponse(false, refusal.field, refusal.text) : createValidateResponse();
  }

  /** The same for lists, which mark their rows. Purchases of a rebalancing need a target that may be financed. */
  checkStock(projectid: unknown, order: StockOrder | undefined): StockCheck {
    const passed = { result: true, bCtrlInfo: false, bCreditPrivateStk: false, bTargetStk: false };
    if (!projectid || !order) return passed;
    const { market, stkcode, opType, bsflag } = order;
    const { cache } = this.host;
    const isFinanced = opType === MarginTransfer && bsflag === bsFlagConst.RZMR;
    const target = isFinanced ? cache.asset(projectid)?.getTargetStock?.(market, stkcode) : undefined;
    const isBarred = isFinanced && textOf(target?.['creditfundctrl']) !== uderlying.yes;
    const kind = isBarred ? 'target' : stockRefusal(cache, projectid, order)?.kind;
    if (!kind || kind === 'account') return passed;
    return {
      result: false,
      ...{ bCtrlInfo: kind === 'collateral', bCreditPrivateStk: kind === 'private', bTargetStk: kind === 'target' },
    };
  }
}

/** An account without any of the chosen contracts has nothing to give back. */
function nameContracts(row: OrderRow, contracts: readonly TradeRow[], asset: Account | undefined): void {
  if (!contracts.length) {
    Object.assign(row, { qty: 0, money: 0, remark: '该账户没有选中的合约' });
    return;
  }
  const numbers = contracts.map((contract) => textOf(contract[F.FN_CONTRACT_SNO]));
  const isNamed = asset?.pathtype === asset_path_type.ATP;
  const Designated = numbers.map((OpeningSerialNum) => ({ OpeningSerialNum }));
  row['compact_id_str'] = isNamed ? JSON.stringify({ Designated }) : numbers.join();
  row[F.FN_INSTR_CONTRACT_NUM] = contracts.length;
}

function isRatio(numType: string): boolean {
  return numType !== numTypeConst.NUM_TYPE && numType !== numTypeConst.MONEY_TYPE;
}
