/*
 * Reads sheets of bond declarations, checks them and makes requests of them. In fixedIncomeImport,
 * build turns the words of a row into codes and leaves blank what it can't read, and the checks
 * report those blanks. ask fetches how the bonds are traded into a map that the last check reads,
 * so that check needs ask to have finished. Later declaredRow wraps a row for the confirmation,
 * declarationOf unwraps it into a request through inputOf, and sendDeclared hands an input to its
 * platform.
 */
import {
  add,
  Bond_Investor_Type,
  businessProps,
  div,
  FixedIncomeTradingType,
  FixedIncomeType,
  getFixedIncomeBsflag,
  type ImportColumn,
  type ImportDescription,
  type ImportLooks,
  isBondStkType,
  marketType,
  numberOf,
  OriParamValue,
  opTypeConst,
  SettleType,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { stockName } from '../../confirm-popups/common/row-values';
import type { BondRules } from '../../order-entry/common/declared-order';
import { beijing, type Platform, shanghai, shenzhen } from '../../platforms/common/platform-orders';
import type { RulesCache } from '../../rules/common/order-form';
import type { RequestWishes } from '../../rules/common/order-request';
import { accountFault, accountText } from './amounts';
import { marketOf, partnerText, wholeCode } from './sheet-words';

// Bonds that are traded on the exchanges' fixed-income platforms, as a sheet declares them.

export interface FixedIncomeDesk {
  readonly cache: RulesCache;
  readonly bond: BondRules;
  account(exfundacct: string): TradeRow | undefined;
  /** How bonds are traded on their platform, by market, code and trading type joined by ":". */
  units(market: string, codes: readonly string[], tradingtype: string): Promise<ReadonlyMap<string, TradeRow>>;
  /** What kind of entity the other side is. */
  loadInvestors(): Promise<unknown>;
  /**
   * inputOf calls it detached from the desk, so it can't rely on `this`.
   */
  investorType(investor: string): string;
  readonly order: ImportDescription['send'];
}

const { specify, ensure, merge } = FixedIncomeType;
const { consult, click } = FixedIncomeTradingType;
/**
 * Also the list of accepted markets: a market without an entry here fails the import's check.
 */
const platforms: Readonly<Record<string, Platform>> = {
  ...{ [marketType.sh]: shanghai, [marketType.sz]: shenzhen, [marketType.NT]: beijing },
};
const sides: Readonly<Record<string, string>> = { 债券买入: opTypeConst.Buy, 债券卖出: opTypeConst.Sale };
const ways: Readonly<Record<string, string>> = { 协商成交: specify, 点击成交: ensure };
/**
 * Read both ways: build goes from text to type, settlementOf from type back to text, so no two
 * texts may share a type.
 */
const settlements: Readonly<Record<string, string>> = { 多边净额: SettleType.DBJS, 逐笔全额: SettleType.FDBJS };

export const fixedIncomeColumns: readonly ImportColumn[] = [
  { label: '外部序号', title: 'extraId', width: 72 },
  { label: '资金账号', title: 'exfundacct', width: 110, isRequired: true },
  { label: '产品/账户', title: 'accountname', width: 150, isBuilt: true },
  { label: '交易市场', title: 'marketname', width: 72, isRequired: true },
  { label: '债券代码', title: 'code', width: 76, isRequired: true },
  { label: '债券名称', title: 'stkname', width: 100, isBuilt: true },
  { label: '买卖方向', title: 'side', width: 84, isRequired: true },
  { label: '交易类型', title: 'way', width: 84 },
  { label: '是否合并申报', title: 'merged', width: 96 },
  { label: '委托价格', title: 'price', width: 84, isRequired: true },
  { label: '委托金额', title: 'instramt', width: 110, dataType: 'money', isRequired: true },
  { label: '结算方式', title: 'settlement', width: 84 },
  { label: '对方交易员', title: 'trdrivaltrader', width: 92 },
  { label: '对方交易主体', title: 'trdrivalinvestor', width: 104 },
  { label: '对方交易商', title: 'trdrivalcompany', width: 92 },
  { label: '约定编号', title: 'contractno', width: 84 },
  { label: '申报备注', title: 'declarestrategy', width: 110 },
];

/**
 * A declaration to a partner is negotiated in every market, a merged one only in Shanghai. The
 * rest, a still unreadable type included, counts as click.
 */
const tradingTypeOf = ({ market, fixedIncomeType }: TradeRow) =>
  fixedIncomeType === specify || (market === marketType.sh && fixedIncomeType === merge) ? consult : click;
const brokers: readonly string[] = [Bond_Investor_Type.JGJJ, Bond_Investor_Type.GRJJ];

/** What a declaration to a partner lacks. It may go out like that. */
export function missingIn(desk: Pick<FixedIncomeDesk, 'investorType'>, row: TradeRow): string[] {
  if (row['fixedIncomeType'] !== specify) return [];
  const [trader, number] = [
    ['trdrivaltrader', '对方交易员'],
    ['contractno', '约定编号'],
  ] as const;
  // Matters for Shenzhen only: there the number is asked for just when the other side is of one of
  // the types in brokers.
  const needsNumber = brokers.includes(desk.investorType(textOf(row['trdrivalinvestor'])));
  // The order here is the order of the captions in the message. A Beijing row with only a trader
  // gives 对方交易商 and 约定编号.
  const fields =
    row['market'] === marketType.NT
      ? [trader, ['trdrivalcompany', '对方交易商'] as const, number]
      : row['market'] === marketType.sz
        ? [trader, ['trdrivalinvestor', '对方交易主体'] as const, ...(needsNumber ? [number] : [])]
        : [trader, number];
  return fields.filter(([field]) => !textOf(row[field])).map(([, caption]) => caption);
}

/** The number of an agreement has as many characters as its exchange takes. */
export function numberFault({ fixedIncomeType, market, contractno }: TradeRow): string {
  if (fixedIncomeType !== specify && fixedIncomeType !== merge) return '';
  // Shanghai takes exactly 3 characters, so a blank number is a fault there, while elsewhere blank
  // passes and only a ninth character fails.
  const { length } = textOf(contractno);
  if (market === marketType.sh) return length === 3 ? '' : '固收约定编号必须填3位';
  if (length <= 8) return '';
  return market === marketType.sz ? '深圳固收约定编号最多填写8位' : '北证固收约定编号最多填写8位';
}

const lacking = (captions: readonly string[]) =>
  captions.length ? `申报信息未录入${captions.join('、')}信息，请确认` : '';

/** What the question about these rows says above them. */
export function declarationTips(desk: Pick<FixedIncomeDesk, 'investorType'>, rows: readonly TradeRow[]): string {
  const missing = new Set(rows.flatMap((row) => missingIn(desk, row)));
  // Missing fields go before wrong numbers, and of several number faults the last row's is shown.
  return lacking([...missing]) || (rows.map(numberFault).findLast(Boolean) ?? '');
}

export function fixedIncomeImport(desk: FixedIncomeDesk): ImportDescription {
  const { cache, bond } = desk;
  // Filled by ask and read by the last check. Later calls of ask add to it or overwrite the same
  // keys.
  const units = new Map<string, TradeRow>();
  // Must be built like the keys that desk.units answers with, or the check finds no unit.
  const unitKey = (row: TradeRow) => `${row['market']}:${row['stkcode']}:${tradingTypeOf(row)}`;
  // Makes a check that looks at the built field `from` but quotes the sheet's own text in `field`,
  // so the user sees what was typed.
  const unknown = (field: string, what: string, from: string) => (row: TradeRow) =>
    row[from] ? '' : `无法识别${what}“${textOf(row[field])}”`;
  return {
    name: 'fileFixedIncome',
    columns: fixedIncomeColumns,
    build(row) {
      const market = marketOf(row['marketname']);
      const stkcode = wholeCode(row['code'], market);
      const asset = desk.account(textOf(row['exfundacct']));
      const opType = sides[textOf(row['side'])] ?? '';
      // A merged row is `merge` whatever its way says; with both blank the type is '' and the
      // check on way reports it.
      const fixedIncomeType = row['merged'] === '是' ? merge : (ways[textOf(row['way'])] ?? '');
      // Only a bond recorded as FDBJS is settled so by default; a bond that isn't found gets DBJS
      // like the rest.
      const usual = cache.bond(market, stkcode)?.settletype === SettleType.FDBJS ? SettleType.FDBJS : SettleType.DBJS;
      // The bond's own mode stands in for a blank cell only. A text that isn't known gives '', so
      // that it is reported and not silently replaced.
      const settle_type = row['settlement'] ? (settlements[textOf(row['settlement'])] ?? '') : usual;
      // instrqty counts pieces of 100 yuan face: an instramt of 1000000 gives 10000.
      return {
        ...{ projectid: asset?.['projectid'], accountname: accountText(asset), market, stkcode, opType },
        ...{ stkname: stockName(cache, { market, stkcode }), fixedIncomeType },
        ...{ bsflag: getFixedIncomeBsflag(opType, fixedIncomeType) ?? '', settle_type, settle_period: settle_type },
        instrqty: div(numberOf(row['instramt']) || 0, 100),
      };
    },
    checks: [
      accountFault,
      (row) => (platforms[textOf(row['market'])] ? '' : `无法识别交易市场“${textOf(row['marketname'])}”`),
      ({ market, stkcode }) => {
        const security = cache.stock(textOf(market), textOf(stkcode));
        return security && isBondStkType(security.stktype, security.stkcode) ? '' : '债券代码不存在';
      },
      unknown('side', '买卖方向', 'opType'),
      ({ merged }) => (['', '是', '否'].includes(textOf(merged)) ? '' : `无法识别是否合并申报“${textOf(merged)}”`),
      unknown('way', '交易类型', 'fixedIncomeType'),
      unknown('settlement', '结算方式', 'settle_type'),
      (row) => {
        // Needs a market that passes the check above, since only those have a platform.
        const rules = platforms[textOf(row['market'])]!.rules(bond);
        const input = { ...inputOf(desk, row), priceUnitInfo: units.get(unitKey(row)) };
        // what belongs to the other side may be filled in later
        const found =
          row['fixedIncomeType'] === specify
            ? rules.validate.matchDeclare(input, true)
            : rules.validate.priceDeclare(input);
        return found.errorMsg;
      },
    ],
    warnings: [(row) => lacking(missingIn(desk, row)), numberFault],
    async ask(rows) {
      // One request for each pair of market and trading type, with each code in it once: three
      // Shanghai click rows of two bonds make one request for two codes.
      const kinds = new Map<string, { market: string; type: string; codes: Set<string> }>();
      for (const row of rows) {
        const [market, type] = [textOf(row['market']), tradingTypeOf(row)];
        const kind = kinds.get(`${market}:${type}`) ?? { market, type, codes: new Set() };
        kinds.set(`${market}:${type}`, kind);
        kind.codes.add(textOf(row['stkcode']));
      }
      const asked = [...kinds.values()].map(async ({ market, type, codes }) => {
        for (const [key, unit] of await desk.units(market, [...codes], type)) units.set(key, unit);
      });
      // The requests run side by side, and one that fails makes ask fail.
      await Promise.all([desk.loadInvestors(), ...asked]);
      return new Map();
    },
    send: desk.order,
  };
}

/** As the rules of its platform take it. */
function inputOf({ cache, investorType }: FixedIncomeDesk, row: TradeRow): TradeRow {
  const platform = platforms[textOf(row['market'])]!;
  const account = cache.asset(row['projectid']) as TradeRow | undefined;
  const { trdrivaltrader, trdrivalinvestor, trdrivalcompany, contractno } = row;
  // Some values go under two names, such as contractno as contractNo and cbpconfer_id. Later
  // spreads win, so what the platform adds for the account can't replace the partner's fields or
  // the settlement below it.
  return {
    ...{ projectid: row['projectid'], market: row['market'], stkcode: row['stkcode'], opType: row['opType'] },
    ...{ bsFlag: row['bsflag'], price: row['price'], num: row['instrqty'], fixincomeType: row['fixedIncomeType'] },
    ...(account && platform.own(account)),
    ...{ contactor: trdrivaltrader, trdrivaltrader, trdrivalinvestor, trdrivalcompany },
    ...{ contractNo: contractno, cbpconfer_id: contractno, quote_id: '', exec_id: '' },
    ...{ settle_type: row['settle_type'], settle_period: row['settle_period'], remark: row['declarestrategy'] },
    trdrivalinvestorType: investorType(textOf(trdrivalinvestor)),
  };
}

/** As a confirmation shows it. */
export const declaredRow = (row: TradeRow): TradeRow => ({
  ...{ kid: row['kid'], projectid: row['projectid'], market: row['market'], stkcode: row['stkcode'] },
  ...{ bsflag: row['bsflag'], qty: row['instrqty'], money: numberOf(row['instramt']), source: row },
  ...{ price: numberOf(row['price']), settlement: settlementOf(row) },
  ...{ partner: partnerText(row), number: row['contractno'] },
});

/** Also where the sheet leaves it to the bond. */
const settlementOf = ({ settle_type }: TradeRow) =>
  Object.keys(settlements).find((text) => settlements[text] === settle_type) ?? '';

/** `sendDeclared` takes it. */
export function declarationOf(desk: FixedIncomeDesk, given: TradeRow, { isTrial, remark = '' }: RequestWishes) {
  // Takes a row as declaredRow makes it, with the sheet's row in source; the compliance fields and
  // signed aren't set there and have to be added before this call.
  const { source, serialNum, pellmarStatus: status, signed } = given;
  const row = source as TradeRow;
  // what the compliance service said goes with the declaration, and what was signed for it
  const { TradePanel } = OriParamValue.Module;
  const ori_paramvalue = OriParamValue.setVal(textOf(signed) || '{}', TradePanel, {
    ...OriParamValue.getVal(signed, TradePanel),
    pellmar: { status, serialNum },
  });
  // A trial is marked by the number 1 and names the sheet's line; a real declaration sends the
  // text '0'.
  const trial = isTrial ? { risk_precalc: 1, risk_precalc_str: textOf(row['importLine']) } : { risk_precalc: '0' };
  // Left out altogether when there is neither a compliance number nor a signature.
  const told = serialNum || signed ? { ori_paramvalue } : {};
  return { datas: [{ ...inputOf(desk, row), ...trial, ...told, investstrategy: remark }] };
}

export function sendDeclared({ bond }: FixedIncomeDesk, input: TradeRow) {
  return platforms[textOf(input['market'])]!.rules(bond).instrOrder(input);
}

/**
 * Merged rows match none of these, so their money is in no total.
 */
const amounts = [
  ['协商买入总金额', specify, opTypeConst.Buy],
  ['协商卖出总金额', specify, opTypeConst.Sale],
  ['点击买入总金额', ensure, opTypeConst.Buy],
  ['点击卖出总金额', ensure, opTypeConst.Sale],
] as const;

/**
 * Each label is both the key of a sum and the name its total looks it up by, so both are made from
 * the one table.
 */
export const fixedIncomeLooks: ImportLooks = {
  label: '指令下达',
  sums: Object.fromEntries(
    amounts.map(([label, way, side]) => [
      label,
      (row: TradeRow) =>
        row['fixedIncomeType'] === way && row['opType'] === side ? add(numberOf(row['instramt']) || 0, 0) : 0,
    ]),
  ),
  totals: amounts.map(([label]) => ({ label, sum: label, decimals: 2 })),
  cellClass: (field, row) =>
    field === 'side' ? `${businessProps[textOf(row['bsflag'])]?.color || 'white'} text-left` : '',
};

/** Asked before the rows go out, where some don't say how they are settled. */
export function settlementNote(rows: readonly TradeRow[]): string {
  // Looks at the sheet's own column: settle_type can't tell, as build fills it in for blank cells
  // too.
  const count = rows.filter(({ settlement }) => !settlement).length;
  if (!count) return '';
  return `导入指令明细中存在${count}笔指令的【结算方式】字段为空，因此字段为必填项，现按照系统默认处理逻辑为：如债券为担保交收模式，则默认结算方式为多边净额；如债券为非担保交收模式，则默认结算方式为逐笔全额。`;
}
