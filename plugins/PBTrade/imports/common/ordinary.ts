import {
  bsFlagConst,
  businessProps,
  Dict,
  type ImportColumn,
  type ImportDescription,
  isBondStkType,
  isHKMarket,
  numberOf,
  PriceMode,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { stockName } from '../../confirm-popups/common/row-values';
import { SelectType } from '../../rules/common/algorithm-checks';
import type { ImportRow, ImportRules } from '../../rules/common/instr-import';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import type { RulesCache } from '../../rules/common/order-form';
import type { RequestWishes } from '../../rules/common/order-request';
import { type AmountsHost, accountFault, accountText } from './amounts';
import { codeOf, isNumber, marketOf, priceModeOf, wholeCode } from './sheet-words';

// Instructions for all that the exchanges trade, as a sheet has them: one a line, or several that are one basket.

export interface OrdinaryDesk extends AmountsHost {
  readonly cache: RulesCache;
  readonly rules: ImportRules;
  /** Those that the user may trade for by a sheet, as accounts are numbered there. */
  account(exfundacct: string): TradeRow | undefined;
  /** Nobody else carries the order out. */
  isTrader(row: ImportRow): boolean;
  /** Prices of the securities are in the cache then. */
  loadQuotes(rows: readonly ImportRow[]): Promise<unknown>;
  /** Asks the user, and sends what he agrees to. */
  readonly order: ImportDescription['send'];
}

const { ZQMR, ZQMC, BONDB, BONDS, RZMR, RQMC, ZXRQMC, MQHQ, MQHK, ZXMQHQ, ZHG, NHG } = bsFlagConst;
const sides = [ZQMR, ZQMC, BONDB, BONDS, RZMR, RQMC, ZXRQMC, MQHQ, MQHK, ZXMQHQ, ZHG, NHG];
const flagsByText = new Map<string, string>(sides.map((flag) => [businessProps[flag]!.text, flag]));
flagsByText.set('买入', ZQMR).set('卖出', ZQMC);
const ofBonds: Readonly<Record<string, string>> = { [ZQMR]: BONDB, [ZQMC]: BONDS };

export const ordinaryColumns: readonly ImportColumn[] = [
  { label: '资金账号', title: 'exfundacct', width: 110, isRequired: true },
  { label: '产品/账户', title: 'accountname', width: 150, isBuilt: true },
  { label: '交易市场', title: 'marketname', width: 72, isRequired: true },
  { label: '证券代码', title: 'code', width: 76, isRequired: true },
  { label: '证券名称', title: 'stkname', width: 90, isBuilt: true },
  { label: '业务类型', title: 'business', width: 84, isRequired: true },
  { label: '价格模式', title: 'mode', width: 72 },
  { label: '价格类型', title: 'type', width: 84 },
  { label: '指令价格', title: 'price', width: 84, dataType: 'string' },
  { label: '指令数量', title: 'qty', width: 92, dataType: 'number', isRequired: true },
  { label: '篮子编号', title: 'group_no', width: 72 },
  { label: '篮子名称', title: 'group_name', width: 84 },
];

/** Of the same side of the book: A to E are the other's, F to J one's own. */
const firstLevel = (type: string) => (type < 'F' ? 'A' : 'F');
const ONE_LEVEL = '港股跟盘价仅支持一档，系统自动改为跟盘价一档';

export function ordinaryImport(desk: OrdinaryDesk): ImportDescription {
  const { cache, rules } = desk;
  const validated = new WeakMap<TradeRow, ReturnType<ImportRules['validate']>>();
  const validate = (row: ImportRow) => {
    const found = rules.validate({ inputData: row, paramStore: desk.algorithm() });
    validated.set(row, found);
    return found.hasError && !found.shouldDoOrder ? found.errorMsg : '';
  };
  const isFollowed = ({ price_mode }: ImportRow) => price_mode === PriceMode.FOLLOW_PRICE;
  const isUnknown = (text: unknown, what: string) => `无法识别${what}“${textOf(text)}”`;
  return {
    name: 'file_instr_import',
    columns: ordinaryColumns,
    build(row) {
      const market = marketOf(row['marketname']);
      const stkcode = wholeCode(row['code'], market);
      const security = cache.stock(market, stkcode);
      const asset = desk.account(textOf(row['exfundacct']));
      const flag = flagsByText.get(textOf(row['business'])) ?? '';
      const isBond = security !== undefined && isBondStkType(security.stktype, stkcode);
      const type = codeOf(Dict.instr_import_price_type_select, row['type']);
      const isFar = isHKMarket(market) && /^[B-EG-J]$/.test(type);
      return {
        ...{ projectid: asset?.['projectid'], accountname: accountText(asset), market, stkcode },
        stkname: stockName(cache, { market, stkcode }),
        ...{ bsflag: (isBond && ofBonds[flag]) || flag, price_mode: priceModeOf(row['mode']) },
        ...{ price_type: isFar ? firstLevel(type) : type, isLevelChanged: isFar },
      };
    },
    checks: [
      accountFault,
      (row) => (row['market'] ? '' : isUnknown(row['marketname'], '交易市场')),
      (row) => (row['bsflag'] ? '' : isUnknown(row['business'], '业务类型')),
      (row) => (row['price_mode'] ? '' : isUnknown(row['mode'], '价格模式')),
      (row) => (isFollowed(row) && !row['price_type'] ? isUnknown(row['type'], '价格类型') : ''),
      ({ qty }) => (isNumber(qty) ? '' : `指令数量“${qty}”不是数字`),
      ({ price_mode, price }) =>
        price_mode === PriceMode.LIMIT_PRICE && !(numberOf(price) > 0) ? '限价指令须填写大于0的指令价格' : '',
      (row) =>
        row['price_mode'] === PriceMode.ANY_PRICE && !desk.isTrader(row) ? '该账户的指令由他人执行，不支持任意价' : '',
      validate,
    ],
    warnings: [
      (row) => (validated.get(row)?.shouldDoOrder ? (validated.get(row)?.errorMsg ?? '') : ''),
      (row) => (row['isLevelChanged'] && isFollowed(row) ? ONE_LEVEL : ''),
      ({ code, stkcode }) => (code === stkcode ? '' : `代码按 ${stkcode} 处理`),
    ],
    together: (row) => (row['group_no'] ? `${row['group_no']}` : ''),
    async ask(rows) {
      await desk.loadQuotes(rows);
      return new Map();
    },
    send: desk.order,
  };
}

/** As a confirmation shows it. */
export function asked({ rules, algorithm }: OrdinaryDesk, row: ImportRow): TradeRow {
  const input = { ...row, qty: numberOf(row.qty), price: numberOf(row.price) || 0 };
  return { ...rules.toPopupData({ inputData: input, paramStore: algorithm() }), kid: row['kid'], source: input };
}

/** What is sent of it, with what was typed over. */
export function requestOf(rules: ImportRules, row: TradeRow, wishes: RequestWishes): InstrOrderRequest {
  const source = row['source'] as ImportRow;
  const { algorithm, isTrial, remark = '' } = wishes;
  const isLimited = source.price_mode === PriceMode.LIMIT_PRICE;
  const isChase = (algorithm as { type?: string } | undefined)?.type === SelectType.AutoOrder;
  const isLeft = algorithm?.orderName && !algorithm.error && !(isChase && isHKMarket(source.market ?? ''));
  const datas = [
    {
      ...source,
      ...{ qty: row['qty'], price: isLimited ? row['price'] : source.price },
      ...(isTrial && { risk_precalc_str: textOf(source['importLine']) }),
    },
  ];
  const [request] = rules.createOrderData({
    ...{ datas, investstrategy: remark, risk_precalc: isTrial ? 1 : 0 },
    ...(isLeft && { orderParamSetting: { [algorithm.orderName!]: algorithm.value } }),
  });
  return request!;
}

/** Only those who carry out all of them may leave the price open. */
export const mayUseAnyPrice = ({ isTrader }: Pick<OrdinaryDesk, 'isTrader'>, rows: readonly ImportRow[]): boolean =>
  rows.length > 0 && rows.every(isTrader);
