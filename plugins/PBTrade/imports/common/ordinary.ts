/*
 * Describes how a sheet of ordinary instructions is read, checked, shown and sent. The build step
 * turns the words of a line into codes and display texts, and the checks and warnings then rely on
 * those built fields. For the confirmation, asked fixes the terms of a row in its source, from
 * which requestOf later makes the request together with what the user typed over. The algorithm
 * chosen at the desk runs through all of it: a row that it supports leaves its pricing to the
 * algorithm, and one that it doesn't may still go as an ordinary instruction.
 */
import type { CachedQuote } from '@ob/trade';
import {
  bsFlagConst,
  businessProps,
  Dict,
  type ImportColumn,
  type ImportDescription,
  isBondStkType,
  isHKMarket,
  KFQXAlgoTypeList,
  marketType,
  numberOf,
  PriceMode,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { stockName } from '../../confirm-popups/common/row-values';
import { algoTypeOf } from '../../rules/common/algorithm-checks';
import type { AlgoSupport, ImportRow, ImportRules } from '../../rules/common/instr-import';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import type { AlgoSelection, RulesCache } from '../../rules/common/order-form';
import type { RequestWishes } from '../../rules/common/order-request';
import { type AmountsHost, accountFault, accountText } from './amounts';
import { codeOf, isNumber, marketOf, priceModeOf, wholeCode } from './sheet-words';

// Instructions for all that the exchanges trade, as a sheet has them: one a line, or several that are one basket.

export interface OrdinaryDesk extends AmountsHost {
  readonly cache: RulesCache;
  readonly rules: ImportRules;
  /** Those that the user may trade for by a sheet, as accounts are numbered there. */
  account(exfundacct: string): TradeRow | undefined;
  /** The instruction ends with a trader, who finds the price. */
  isTrader(row: ImportRow): boolean;
  /** Prices of the securities are in the cache then. */
  loadQuotes(rows: readonly ImportRow[]): Promise<unknown>;
  /**
   * Left out of the description altogether where the desk has none.
   */
  readonly watch?: NonNullable<ImportDescription['watch']>;
  /** Asks the user, and sends what he agrees to. */
  readonly order: ImportDescription['send'];
}

const { ZQMR, ZQMC, BONDB, BONDS, RZMR, RQMC, ZXRQMC, MQHQ, MQHK, ZXMQHQ, ZHG, NHG } = bsFlagConst;
const sides = [ZQMR, ZQMC, BONDB, BONDS, RZMR, RQMC, ZXRQMC, MQHQ, MQHK, ZXMQHQ, ZHG, NHG];
/**
 * Captions of the sides, as a sheet has them, lead to their flags. The two plain words are set
 * afterwards, so they mean the ordinary flags whatever captions the others have; build turns them
 * into those of bonds.
 */
const flagsByText = new Map<string, string>(sides.map((flag) => [businessProps[flag]!.text, flag]));
flagsByText.set('买入', ZQMR).set('卖出', ZQMC);
const ofBonds: Readonly<Record<string, string>> = { [ZQMR]: BONDB, [ZQMC]: BONDS };

/**
 * Price mode and price type are there twice under the same label: the unseen column holds what was
 * typed, the built one shows what will apply. Titles are the keys by which build and the checks
 * read a row, so they have to change together.
 */
export const ordinaryColumns: readonly ImportColumn[] = [
  { label: '资金账号', title: 'exfundacct', width: 92, isRequired: true },
  { label: '产品/账户', title: 'accountname', width: 136, isBuilt: true },
  { label: '交易市场', title: 'marketname', width: 68, isRequired: true },
  { label: '证券代码', title: 'code', width: 68, isRequired: true },
  { label: '证券名称', title: 'stkname', width: 84, isBuilt: true },
  { label: '指令类型', title: 'instrtype', width: 72, isBuilt: true },
  { label: '业务类型', title: 'business', width: 72, isRequired: true },
  { label: '价格模式', title: 'mode', isUnseen: true },
  { label: '价格模式', title: 'modetext', width: 68, isBuilt: true },
  { label: '价格类型', title: 'type', isUnseen: true },
  { label: '价格类型', title: 'typetext', width: 92, isBuilt: true },
  { label: '指令价格', title: 'price', width: 72, dataType: 'price' },
  { label: '指令数量', title: 'qty', width: 76, dataType: 'number', isRequired: true },
  { label: '最新价', title: 'lastprice', width: 72, dataType: 'price', isBuilt: true },
  { label: '篮子编号', title: 'group_no', width: 72 },
  { label: '篮子名称', title: 'group_name', width: 84 },
];

/** Of the same side of the book: A to E are the other's, F to J one's own. */
const firstLevel = (type: string) => (type < 'F' ? 'A' : 'F');
const ONE_LEVEL = '港股跟盘价仅支持一档，系统自动改为跟盘价一档';
const followed: Readonly<Record<string, string>> = Dict.instr_import_price_type_select;
/** Kinds of market orders, as the exchanges have them. */
export const marketKinds: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  [marketType.sz]: Dict.market_price_sz,
  [marketType.sh]: Dict.st_market_price_sh,
  [marketType.NT]: Dict.market_price_nt,
};

/** What the price types of a row can be. */
const typesOf = (market: string, mode: string) =>
  mode === PriceMode.MARKET_PRICE ? (marketKinds[market] ?? {}) : followed;

/** What a row becomes: part of a basket or an instruction of its own, or whoever carries it out. */
function kindOf(row: ImportRow, algorithm: AlgoSelection | undefined, { shouldDoOrder, isSupportAlgo }: AlgoSupport) {
  // Without support the row either goes as an ordinary instruction, and is then not named after
  // the algorithm, or it fails and keeps the name.
  const goesWithout = !isSupportAlgo && shouldDoOrder;
  const name = algorithm?.selectType && !goesWithout ? algorithm.selectStore?.currentAlgoName : '';
  return name || (row.group_no ? '篮子' : '单券');
}

const WITHOUT = '按普通指令下达';
const modes: Readonly<Record<string, string>> = Dict.price_mode;

/** '' while there is none, or only one from before an outage. */
export function lastPriceOf(cache: Pick<RulesCache, 'quote'>, { market = '', stkcode = '' }: ImportRow): number | '' {
  // A price of 0 counts as none too, and gives ''.
  const { lastprice, isOld } = (cache.quote(market, stkcode) as CachedQuote | undefined) ?? {};
  return (!isOld && lastprice) || '';
}

export function ordinaryImport(desk: OrdinaryDesk): ImportDescription {
  const { cache, rules } = desk;
  // What validate found for a row, kept for the warnings, which would otherwise have to ask the
  // rules again. Rows are known by identity, so a copy of a row has no entry, and entries go with
  // their rows.
  const validated = new WeakMap<TradeRow, ReturnType<ImportRules['validate']>>();
  const validate = (row: ImportRow) => {
    const found = rules.validate({ inputData: row, paramStore: desk.algorithm() });
    validated.set(row, found);
    // An error with which the row may still be ordered is no fault. It is left to
    // withoutAlgorithm, which shows it as a warning.
    return found.hasError && !found.shouldDoOrder ? found.errorMsg : '';
  };
  /** What the algorithm prices is none of the row's concern. */
  const isPriced = (row: ImportRow, mode: string) => row.price_mode === mode && !row['isLeft'];
  const isFollowed = (row: ImportRow) => isPriced(row, PriceMode.FOLLOW_PRICE);
  const termsOf = (row: ImportRow) => rules.termsOf({ inputData: row, paramStore: desk.algorithm() });
  const withoutAlgorithm = (row: ImportRow) => {
    // A row that validate has not seen has no warning either.
    const { shouldDoOrder, errorMsg, errorField } = validated.get(row) ?? {};
    if (!shouldDoOrder || !errorMsg) return '';
    return errorField === 'instrtype' ? `${errorMsg}，${WITHOUT}` : errorMsg;
  };
  const isUnknown = (text: unknown, what: string) => `无法识别${what}“${textOf(text)}”`;
  return {
    name: 'file_instr_import',
    columns: ordinaryColumns,
    build(row) {
      const market = marketOf(row['marketname']);
      // The market comes first, as it decides how many digits a code has: 700 becomes 00700 for
      // Hong Kong, and 1 becomes 000001 for Shenzhen. Without a market the code stays as typed.
      const stkcode = wholeCode(row['code'], market);
      const security = cache.stock(market, stkcode);
      const asset = desk.account(textOf(row['exfundacct']));
      // Words that nobody knows become '' here and in the other codes, and the checks below tell
      // the user which they were.
      const flag = flagsByText.get(textOf(row['business'])) ?? '';
      const isBond = security !== undefined && isBondStkType(security.stktype, stkcode);
      const price_mode = priceModeOf(row['mode']);
      // The same word is looked up among the kinds of market orders of that exchange, or among the
      // levels of the book, depending on the mode.
      const types = typesOf(market, price_mode);
      const type = codeOf(types, row['type']);
      // Hong Kong has only the first level of either side. C becomes A and H becomes F, while A
      // and F stay and are not reported as changed. An unknown type is '' and doesn't match, so it
      // still fails its check.
      const isFar = isHKMarket(market) && price_mode === PriceMode.FOLLOW_PRICE && /^[B-EG-J]$/.test(type);
      const price_type = isFar ? firstLevel(type) : type;
      const projectid = asset?.['projectid'];
      // Sheets say buy or sell for bonds too, but bonds have flags of their own. Other flags, and
      // an unknown one, stay as they are.
      const bsflag = (isBond && ofBonds[flag]) || flag;
      // The rules have to see the codes found here, which are not yet on the row itself.
      const own = { ...row, projectid, market, stkcode, bsflag, price_mode, price_type };
      const algorithm = desk.algorithm();
      const support = rules.isSupportAlgo({ inputData: own, paramStore: algorithm });
      // Pricing is left to the algorithm only if one is chosen and it supports this very row. The
      // checks of the row's own price mode then don't apply.
      const isLeft = algoTypeOf(algorithm) !== '' && support.isSupportAlgo;
      // Typed fields are not overwritten, so a check can quote them. Where no caption is found for
      // a code, the typed text is shown in its place.
      return {
        ...{ projectid, accountname: accountText(asset), market, stkcode, bsflag, price_mode, price_type },
        ...{ stkname: stockName(cache, { market, stkcode }), isLevelChanged: isFar },
        instrtype: kindOf(own, algorithm, support),
        ...{ goesWithout: !support.isSupportAlgo && support.shouldDoOrder, isLeft },
        modetext: modes[(isLeft && algorithm?.selectStore?.priceMode) || price_mode] ?? textOf(row['mode']),
        typetext: isLeft ? '' : (types[price_type] ?? textOf(row['type'])),
        lastprice: lastPriceOf(cache, { market, stkcode }),
      };
    },
    checks: [
      accountFault,
      (row) => (row['market'] ? '' : isUnknown(row['marketname'], '交易市场')),
      (row) => (row['bsflag'] ? '' : isUnknown(row['business'], '业务类型')),
      (row) => (row['price_mode'] ? '' : isUnknown(row['mode'], '价格模式')),
      (row) => (isFollowed(row) && !row['price_type'] ? isUnknown(row['type'], '价格类型') : ''),
      (row) => {
        const { price_type, market, type } = row;
        if (!isPriced(row, PriceMode.MARKET_PRICE) || price_type) return '';
        // The kinds are listed for the user to choose from. A market without an entry, such as
        // Hong Kong, has none and takes no market orders.
        const kinds = Object.values(marketKinds[textOf(market)] ?? {}).join('、');
        if (!kinds) return '该市场不支持市价';
        // A blank type gets only the list, and an unknown one is quoted before it.
        return `${type ? `无法识别价格类型“${textOf(type)}”，` : ''}市价指令的价格类型须为${kinds}`;
      },
      ({ qty }) => (isNumber(qty) ? '' : `指令数量“${qty}”不是数字`),
      ({ qty }) => (Number.isInteger(Number(qty)) ? '' : `指令数量“${qty}”不是整数`),
      (row) => {
        // The terms count, not the words of the sheet: an algorithm may work with limit prices
        // although the row has another mode. The message tells the two cases apart, since the
        // second can also be mended at the algorithm.
        const { price_mode, price } = termsOf(row);
        if (price_mode !== PriceMode.LIMIT_PRICE || numberOf(price) > 0) return '';
        const isOwn = row['price_mode'] === PriceMode.LIMIT_PRICE;
        return isOwn ? '限价指令须填写大于0的指令价格' : '算法按限价执行，须填写指令价格，或改为任意价执行';
      },
      (row) =>
        isPriced(row, PriceMode.ANY_PRICE) && !desk.isTrader(row) ? '该账户的指令不经交易员执行，不支持任意价' : '',
      validate,
    ],
    warnings: [
      withoutAlgorithm,
      (row) => (row['isLevelChanged'] && isFollowed(row) ? ONE_LEVEL : ''),
      ({ code, stkcode }) => (code === stkcode ? '' : `代码按 ${stkcode} 处理`),
    ],
    // Rows with the same basket number share this key, and '' stands for a row on its own.
    together: (row) => (row['group_no'] ? `${row['group_no']}` : ''),
    async ask(rows) {
      // The wait is what matters here: prices are in the cache before it goes on. The map that
      // follows is empty.
      await desk.loadQuotes(rows);
      return new Map();
    },
    ...(desk.watch && { watch: desk.watch }),
    send: desk.order,
  };
}

/** As a confirmation shows it: what is agreed to is what goes out. */
export function asked({ rules, algorithm }: Pick<OrdinaryDesk, 'rules' | 'algorithm'>, row: ImportRow): TradeRow {
  const paramStore = algorithm();
  // Cells may hold text, so quantity and price become numbers here. A price that is blank or
  // unreadable becomes 0.
  const own = { ...row, qty: numberOf(row.qty), price: numberOf(row.price) || 0 };
  // The terms come last and replace the row's own where the algorithm sets them. This source is
  // kept on the result, as requestOf sends from it and not from the sheet.
  const source = { ...own, ...rules.termsOf({ inputData: own, paramStore }) };
  // Asked with the row as it was, before the terms of the algorithm were put over it.
  const { isSupportAlgo, errorMsg } = rules.isSupportAlgo({ inputData: own, paramStore });
  // no remark, which would be why it was held back
  const note = isSupportAlgo ? '' : `${errorMsg}，${WITHOUT}`;
  return { ...rules.toPopupData({ inputData: source, paramStore }), kid: row['kid'], source, note };
}

/** What is sent of it, with what was typed over. */
export function requestOf(rules: ImportRules, row: TradeRow, wishes: RequestWishes): InstrOrderRequest {
  // The row has to come from asked, which puts the source there.
  const source = row['source'] as ImportRow;
  const { isTrial, remark = '', checks } = wishes;
  const algorithm = wishes.algorithm as AlgoSelection['selectStore'];
  // A price typed over counts only for limit orders. In other modes the one of the source is kept.
  const isLimited = source.price_mode === PriceMode.LIMIT_PRICE;
  const paramStore = algorithm && { selectType: algorithm.type, selectStore: algorithm };
  // The algorithm is the one of the confirmation, and not of the desk, so each row is asked again
  // whether it is supported. One that is not goes out without the algorithm's parameters.
  const isLeft = algorithm?.orderName && rules.isSupportAlgo({ inputData: source, paramStore }).isSupportAlgo;
  const { serialNum, pellmarStatus, monitorStockSignStr } = row;
  // The order of the spreads matters: the source comes first, and then what was signed and typed
  // over since. A trial also names the line of the sheet, and checks are set only if the wishes
  // have some.
  const datas = [
    {
      ...{ ...source, serialNum, pellmarStatus, monitorStockSignStr },
      ...{ qty: row['qty'], price: isLimited ? row['price'] : source.price },
      ...(isTrial && { risk_precalc_str: textOf(source['importLine']) }),
      ...(checks && { avlcheckflag: checks }),
    },
  ];
  // One row goes in, so the first request is the one for it. Joining the rows of a basket is left
  // to sendImported.
  const [request] = rules.createOrderData({
    ...{ datas, investstrategy: remark, risk_precalc: isTrial ? 1 : 0 },
    ...(isLeft && { orderParamSetting: { [algorithm.orderName!]: algorithm.value } }),
  });
  return request!;
}

/** Above the rows, where some of them go without the algorithm. */
export function partialNote(algorithm: AlgoSelection | undefined, rows: readonly TradeRow[]): string {
  // No note if the algorithm is not of the listed types, or if every row can go with it.
  if (!KFQXAlgoTypeList.includes(algoTypeOf(algorithm)) || !rows.some((row) => row['goesWithout'])) return '';
  return `${algorithm?.selectStore?.currentAlgoName}类型算法暂不支持港股、非ETF基金、非可转债、正逆回购`;
}

/** Only where a trader finds the price of all of them may it be left open. */
export function mayUseAnyPrice({ isTrader }: Pick<OrdinaryDesk, 'isTrader'>, rows: readonly ImportRow[]): boolean {
  // thousands of rows are of a few kinds
  const kinds = new Map(rows.map((row) => [`${row.projectid}:${row.bsflag}:${row.market}`, row]));
  // The trader is asked about one row of each account, side and market. Without rows the answer is
  // no, although every would say yes to an empty list.
  return kinds.size > 0 && [...kinds.values()].every(isTrader);
}
