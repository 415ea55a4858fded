/*
 * Turns the two sheets of an agreed repo workbook into declarations, checks them and sends them.
 * In agreedRepoImport, build translates what is written in a row, complete has declare work out
 * the declaration from the row and its pledged bonds, and the checks read the faults from it. What
 * declare gives is either a Declared, with its input and its sender, or a string that says why
 * there is none. The row travels on as the source of declaredRepo, from which repoRequest makes
 * what sendRepo and sendNoted take. termsToExplain and doubtOfContracts gather over all rows what
 * the user should be asked.
 */
import {
  bsFlagConst,
  Dict,
  type Doubt,
  type ImportColumn,
  type ImportDescription,
  type ImportLooks,
  importDetailsOf,
  isBlankValue,
  entrustProp as kinds,
  type LbmAnswer,
  marketType,
  numberOf,
  outcomeIn,
  type RowOutcome,
  type TradeRow,
  textOf,
  toFixed,
  type ValidationSummary,
} from '@ob/trade';
import { agreementBusinesses } from '../../agreements/common/businesses';
import { type AgreementType, isContractOf } from '../../agreements/common/contracts';
import { type Desk, inputOf, type OperationName, refusalOf } from '../../agreements/common/operation';
import { changes } from '../../agreements/common/repo-pledge-change';
import { formatRepoOpValue, roads } from '../../agreements/common/units';
import type { BondRules } from '../../order-entry/common/declared-order';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import type { RulesCache } from '../../rules/common/order-form';
import type { RequestWishes } from '../../rules/common/order-request';
import { accountFault, accountText } from './amounts';
import { firstDeclaration } from './first-repo';
import { codeOf, isNumber, marketOf, partnerText, wholeCode } from './sheet-words';

// Agreed repos from a workbook: one sheet says what is declared, the other what is pledged for it.

export interface AgreedRepoDesk {
  readonly cache: RulesCache & { getBuybackContract(): ReadonlyMap<string, TradeRow> };
  readonly bond: BondRules;
  account(exfundacct: string): TradeRow | undefined;
  /** Both sides agree on a number, which the exchange is told. */
  hasNumbers?(): boolean;
  /** What a declaration about a contract is worked out from. */
  deskOf(contract: TradeRow): Desk;
  readonly order: ImportDescription['send'];
}

/** What goes out for a row, and what its rules say to it. */
export interface Declared {
  readonly input: TradeRow;
  /**
   * An error in it stops the row only when shouldDoOrder is not set; otherwise its errorMsg is
   * shown as a warning.
   */
  readonly found: ValidationSummary;
  /**
   * Whether a risk trial may be made of it. sendRepo turns a trial down when this is false.
   */
  readonly isTried: boolean;
  /**
   * Takes the input anew and doesn't keep the one above, because repoRequest adds the risk fields
   * and the remark to it first.
   */
  send(input: TradeRow): Promise<readonly LbmAnswer[]>;
  /** That it is about. */
  readonly contract?: TradeRow;
}

/**
 * The names on the right also pick the rule and the order in declare, as rules.validate[name] and
 * rules.order[name].
 */
const operations: Readonly<Record<string, OperationName>> = {
  ...{ 到期购回: 'expiredPurchase', 提前终止: 'earlyStop', 解除质押: 'releasePledge' },
  ...{ 质押券变更: 'pledgeChange', 到期续做: 'expiredContinue' },
};
/**
 * Declarations that begin a repo. A type found here needs pledged bonds and no contract; the types
 * in operations need the number of a contract.
 */
export const firstKinds: Readonly<Record<string, string>> = {
  ...{ 成交申报: kinds.XYHGCJSB, 意向申报: kinds.XYHGYXSB, 初始申报: kinds.XYHGCSJY },
};
const changeTypes: Readonly<Record<string, string>> = {
  ...{ 换入换出: changes.both, 仅换入: changes.in, 仅换出: changes.out, 换出孳息: changes.fruits },
};
/**
 * A word that is missing here gives an empty bsflag in build, which a check then reports.
 */
const directions: Readonly<Record<string, string>> = { 正回购: bsFlagConst.XYZHG, 逆回购: bsFlagConst.XYNHG };

/**
 * A title is the key of the value in a row. Columns with isBuilt are filled by build and complete,
 * not read from the sheet; the fraction in rate stays unseen and percent is shown for it.
 */
export const repoColumns: readonly ImportColumn[] = [
  { label: '外部序号', title: 'extraId', width: 72, isRequired: true },
  { label: '资金账号', title: 'exfundacct', width: 110, isRequired: true },
  { label: '产品/账户', title: 'accountname', width: 150, isBuilt: true },
  { label: '申报类型', title: 'declared', width: 84, isRequired: true },
  { label: '回购方向', title: 'direction', width: 72, isRequired: true },
  { label: '质押券', title: 'bondname', width: 110, isBuilt: true },
  { label: '回购利率', title: 'rate', isUnseen: true },
  { label: '回购利率(%)', title: 'percent', width: 92, dataType: 'string', isBuilt: true },
  { label: '指令金额', title: 'instramt', width: 110, dataType: 'money' },
  { label: '回购期限', title: 'buybackDays', width: 72 },
  { label: '对方交易员', title: 'trdrivaltrader', width: 92 },
  { label: '对方交易商名称', title: 'trdrivaltradername', width: 112 },
  { label: '对方交易商', title: 'trdrivalcompany', width: 92 },
  { label: '对方交易主体', title: 'trdrivalinvestor', width: 104 },
  { label: '合约编号', title: 'oriReportId', width: 110 },
  { label: '续做类型', title: 'renewal', width: 84 },
  { label: '变更类型', title: 'change', width: 84 },
  { label: '质押券处置', title: 'disposal', width: 84 },
  { label: '宽限期', title: 'grace_days', width: 72 },
  { label: '约定号', title: 'cbpconfer_id', width: 84 },
  { label: '备注', title: 'remarks', width: 110 },
];

export const repoColumnsOf = (hasNumbers: boolean) =>
  repoColumns.filter(({ title }) => hasNumbers || title !== 'cbpconfer_id');

export const pledgeColumns: readonly ImportColumn[] = [
  { label: '外部序号', title: 'extraId', width: 84, isRequired: true },
  { label: '质押券代码', title: 'code', width: 92 },
  { label: '质押券名称', title: 'bondname', width: 110, isBuilt: true },
  { label: '交易市场', title: 'marketname', width: 84 },
  { label: '质押方向', title: 'way', width: 84 },
  { label: '质押数量（张）', title: 'qty', width: 112, dataType: 'number' },
  { label: '成交金额（元）', title: 'amount', width: 130, dataType: 'money', isRequired: true },
  { label: '质押券性质（深市）', title: 'property', width: 130 },
];

const [IN, OUT] = ['入质', '出质'];

/** What else would be taken for what stands there when nothing is written. */
const words: readonly (readonly [field: string, what: string, known: readonly string[]])[] = [
  ['renewal', '续做类型', ['原对手方', '新对手方']],
  ['change', '变更类型', Object.keys(changeTypes)],
  ['disposal', '质押券处置', Object.values(Dict.disposalFlagCn)],
];
function wordFault(row: TradeRow): string {
  // A blank word passes, since each of these has a meaning when left out. Only the first unknown
  // word of a row is told.
  const found = words.find(([field, , known]) => row[field] && !known.includes(textOf(row[field])));
  return found ? `无法识别${found[1]}“${textOf(row[found[0]])}”` : '';
}

/** A change takes one bond in and one out, or what its type says. Others in the sheet would be left out without a word. */
function changeFault(row: TradeRow, { market }: TradeRow): string {
  // A blank type counts as 换入换出, so one bond is then wanted each way.
  const type = changeTypes[textOf(row['change'])] ?? changes.both;
  const gone = importDetailsOf(row).filter(({ way }) => way === OUT).length;
  // Whatever is not marked 出质 counts as coming in, a blank direction included. valuesOf divides
  // the bonds in the same way, and the two must stay alike.
  const come = importDetailsOf(row).length - gone;
  if (market === marketType.sh) return come === 1 ? '' : '沪市质押券变更须有且只有一只入质的质押券';
  if (type === changes.fruits) return '';
  // How many should come in and go out: 1 and 1 for 换入换出, 1 and 0 for 仅换入, 0 and 1 for 仅换出. A
  // sheet with two 入质 under 仅换入 has 2 and 0 and is refused.
  const wanted = [type === changes.out ? 0 : 1, type === changes.in ? 0 : 1];
  if (come === wanted[0] && gone === wanted[1]) return '';
  return `该质押券变更须有${wanted[0]}只入质、${wanted[1]}只出质的质押券，文件中为${come}只、${gone}只`;
}

/** Everything that is typed into the form for a contract, as the sheet says it; what it doesn't say stays as it is. */
function valuesOf(
  row: TradeRow,
  operation: OperationName,
  desk: Desk,
  fields: readonly { name: string; value?: unknown }[],
) {
  const isShanghai = desk.contract['market'] === marketType.sh;
  // Takes the first bond each way and no more, so it relies on changeFault having counted them.
  const [come, gone] = [
    importDetailsOf(row).find(({ way }) => way !== OUT),
    importDetailsOf(row).find(({ way }) => way === OUT),
  ];
  const bondOf = (one: TradeRow | undefined) => one && { market: one['market'], stkcode: one['stkcode'], name: '' };
  // Only 新对手方 gives '1'; a blank counts as the old partner. Shanghai gets this digit alone, other
  // markets get it behind a 1, so 新对手方 becomes '1' or '11'.
  const renewal = textOf(row['renewal']) === '新对手方' ? '1' : '0';
  // Holds more than any one operation needs: instramt, for instance, stands under both matchamt
  // and yieldAmount. The fields of the operation decide below what is taken.
  const typed: TradeRow = {
    ...{ price: roads.repoRate.toForm(row['rate']), matchamt: row['instramt'], yieldAmount: row['instramt'] },
    ...{ buybackDays: row['buybackDays'], buybackRemark: row['remarks'], investstrategy: '' },
    buybackMatchdate: desk.calc.getBuybackMatchdate({ from: desk.today, days: row['buybackDays'] }),
    bprsrcStatus: isShanghai ? renewal : `1${renewal}`,
    ...{ trdrivaltrader: row['trdrivaltrader'], trdrivalcompany: row['trdrivalcompany'] },
    ...{ trdrivaltradername: row['trdrivaltradername'], trdrivalinvestor: row['trdrivalinvestor'] },
    ...{ grace_days: row['grace_days'], disposal_flag: codeOf(Dict.disposalFlagCn, row['disposal']) },
    ...(operation === 'pledgeChange' && {
      ...{ changeType: changeTypes[textOf(row['change'])], stkcode: bondOf(come), instrqty: come?.['qty'] },
      ...{ stock_property: come?.['stock_property'], oriStkcode: bondOf(gone), oriInstrqty: gone?.['qty'] },
    }),
  };
  // Goes by the form's fields, so a typed value without a field is dropped. A field the sheet
  // leaves blank keeps the form's own value, or '' if it has none.
  return Object.fromEntries(
    fields.map(({ name, value = '' }) => [name, isBlankValue(typed[name]) ? value : typed[name]]),
  );
}

/** The declaration of a row, or why there is none. */
export function declare(desk: AgreedRepoDesk, row: TradeRow): Declared | string {
  const { cache, bond } = desk;
  const account = cache.asset(row['projectid']) as TradeRow | undefined;
  const declared = textOf(row['declared']);
  const kind = firstKinds[declared];
  if (kind) {
    // There is no contract yet, so an empty one is passed, and only the calculations and the day
    // are taken from the desk.
    const calc = desk.deskOf({}).calc;
    const bonds = importDetailsOf(row);
    if (!bonds.length) return '没有对应的质押券信息';
    // 成交申报 may pledge several bonds; the other two kinds take exactly one.
    if (bonds.length > 1 && declared !== '成交申报') return `${declared}只支持一只质押券`;
    // 初始申报 belongs to Shenzhen and the other two kinds to Shanghai. A single bond of the wrong
    // market refuses the whole row.
    const isShenzhen = kind === kinds.XYHGCSJY;
    if (bonds.some(({ market }) => market !== (isShenzhen ? marketType.sz : marketType.sh))) {
      return `${declared}的质押券须为${isShenzhen ? '深市' : '沪市'}债券`;
    }
    const input = firstDeclaration({ row, bonds, kind, account, calc, today: desk.deskOf({}).today });
    // The amount in the row is optional and serves as a cross-check. With bonds of 600000 and
    // 400000 it must be 1000000 or blank; what goes out is the sum over the bonds either way.
    if (row['instramt'] && numberOf(row['instramt']) !== input['matchamt']) {
      return `指令金额与质押券的成交金额之和 ${textOf(input['matchamt'])} 不符`;
    }
    if (kind === kinds.XYHGYXSB) {
      const { validate, order } = bond.SHRepurchase;
      const found = validate.intentionDeclaration(input);
      return { input, found, isTried: true, send: (told) => order.intentionDeclaration(told) };
    }
    const { validate, order } = isShenzhen ? bond.SZRepurchaseNew : bond.SHRepurchase;
    const found = validate.transactionDeclaration(input);
    return { input, found, isTried: true, send: (told) => order.transactionDeclaration(told) };
  }
  const name = operations[declared];
  if (!name) return `无法识别申报类型“${declared}”`;
  const number = textOf(row['oriReportId']);
  if (!number) return `${declared}须填写合约编号`;
  // The number may be either of the two that a contract carries, and it counts only within the
  // account of the row. Several contracts can match, so each is tried in turn.
  const contracts = [...cache.getBuybackContract().values()].filter(
    (one) =>
      textOf(one['projectid']) === textOf(row['projectid']) &&
      [one['orig_report_id'], one['trdmatchid']].map(textOf).includes(number),
  );
  const types: readonly AgreementType[] = ['sh_repurchase', 'sz_repurchase'];
  // Stands if no contract matches, or if none of those that match has the operation at all.
  let refusal = `该账户没有编号为 ${number} 的协议回购合约`;
  // The first contract that nothing speaks against is declared. If all are refused, the user reads
  // the reason found last.
  for (const contract of contracts) {
    const type = types.find((one) => isContractOf(one, contract));
    const business = type && agreementBusinesses[type];
    const operation = business?.operations.find((one) => one.name === name);
    if (!business || !operation) continue;
    const about = desk.deskOf(contract);
    const { calc, today } = about;
    const days = { today: () => today, settledOn: (day: string) => calc.getSettleDate(day) };
    // Sets the reason anew for each contract, so one left by the contract before doesn't count
    // against this one. An empty answer of refusalOf stays empty and lets the next tests run.
    refusal = refusalOf(operation, contract, days) && `合约 ${number} 的状态、到期日或方向不支持${declared}`;
    // what is bought back is so for both sides
    const isOther = name !== 'expiredPurchase' && textOf(contract['bsflag']) !== row['bsflag'];
    if (!refusal && isOther) refusal = '回购方向与合约不符';
    if (!refusal && name === 'pledgeChange') refusal = changeFault(row, contract);
    if (refusal) continue;
    const rules = business.rules(bond);
    const input = inputOf(operation, { ...about, values: valuesOf(row, name, about, operation.fields(about)) });
    // Only for operations whose input has such a number. One written in the sheet goes before the
    // one worked out, which is kept when the sheet has none.
    if ('cbpconfer_id' in input) input['cbpconfer_id'] = row['cbpconfer_id'] || input['cbpconfer_id'];
    return {
      ...{ input, contract, found: rules.validate[name](input), isTried: operation.isTried === true },
      send: (told) => rules.order[name](told),
    };
  }
  return refusal;
}

export function agreedRepoImport(desk: AgreedRepoDesk): ImportDescription {
  const { cache } = desk;
  const faultOf = ({ declaration }: TradeRow) => {
    if (typeof declaration === 'string') return declaration;
    const { found } = declaration as Declared;
    // An error that may still be ordered is no fault here and comes up under warnings instead.
    return found.hasError && !found.shouldDoOrder ? found.errorMsg : '';
  };
  return {
    ...{ name: 'repurchase_instr_import', sheet: '协议回购指令', columns: repoColumnsOf(desk.hasNumbers?.() ?? true) },
    build(row) {
      const asset = desk.account(textOf(row['exfundacct']));
      // the sheet has a fraction, as all requests do; what is shown of it goes out
      const percent = isNumber(row['rate']) ? toFixed(roads.repoRate.toForm(row['rate']), 3) : row['rate'];
      return {
        ...{ projectid: asset?.['projectid'], accountname: accountText(asset), percent },
        bsflag: directions[textOf(row['direction'])] ?? '',
        ...(isNumber(percent) && { rate: roads.repoRate.toWire(percent) }),
      };
    },
    complete(row) {
      // Without an account, a direction or a readable rate nothing is declared. The declaration is
      // then '', which faultOf doesn't take for a fault, so the user reads the check that names
      // the real cause.
      const isKnown = row['projectid'] !== undefined && row['bsflag'] && !(row['rate'] && !isNumber(row['rate']));
      const declaration = isKnown ? declare(desk, row) : '';
      const { input } = typeof declaration === 'string' ? {} : (declaration as Partial<Declared>);
      return { declaration, bondname: input ? `${textOf(input['stkcode'])}` : '' };
    },
    checks: [
      accountFault,
      (row) => (row['bsflag'] ? '' : `无法识别回购方向“${row['direction']}”`),
      (row) => (row['rate'] && !isNumber(row['rate']) ? `回购利率“${row['rate']}”不是数字` : ''),
      wordFault,
      // the first of them would get what is pledged for the others
      ({ extraId }, all) => {
        // The row itself is among these, so more than one means a repetition. Repeated numbers
        // pass as long as none of the rows has pledged bonds.
        const same = all.filter((other) => other['extraId'] === extraId);
        return same.length > 1 && same.some((one) => importDetailsOf(one).length) ? `外部序号 ${extraId} 重复` : '';
      },
      faultOf,
    ],
    warnings: [({ declaration }) => (declaration as Declared).found.errorMsg],
    details: {
      ...{ name: 'repurchase_pledges', label: '质押券', sheet: '质押库', key: 'extraId', columns: pledgeColumns },
      build(part) {
        // The market comes first, because the code is completed for it and the security is looked
        // up by both.
        const market = marketOf(part['marketname']);
        const stkcode = wholeCode(part['code'], market);
        const security = cache.stock(market, stkcode) as TradeRow | undefined;
        // A blank property is taken for 非限售流通, so the check below only stops a word that is not
        // known.
        return {
          ...{ market, stkcode, bondname: textOf(security?.['stkname']), isKnown: security !== undefined },
          stock_property: codeOf(Dict.stockPropertyCn, part['property'] || '非限售流通'),
        };
      },
      checks: [
        (part) => (part['isKnown'] ? '' : `质押券 ${part['code']} 不存在，请确认代码和交易市场`),
        ({ way }) => (['', IN, OUT].includes(textOf(way)) ? '' : `无法识别质押方向“${textOf(way)}”`),
        (part) => (part['stock_property'] ? '' : `无法识别质押券性质“${textOf(part['property'])}”`),
        ({ qty }) => (numberOf(qty) > 0 ? '' : '质押数量必须大于0'),
        ({ amount }) => (isNumber(amount) ? '' : `成交金额“${amount}”不是数字`),
      ],
    },
    send: desk.order,
  };
}

/** As a confirmation shows it. */
export function declaredRepo(row: TradeRow): TradeRow {
  // Expects a row whose declaration is a Declared and not a reason, so rows with faults must be
  // kept out before.
  const { input } = row['declaration'] as Declared;
  return {
    ...{ kid: row['kid'], projectid: row['projectid'], market: input['market'], stkcode: input['stkcode'] },
    ...{ bsflag: input['bsFlag'], qty: numberOf(input['instrqty']), money: numberOf(input['matchamt']), source: row },
    ...{ declared: row['declared'], partner: partnerText(input) },
    rate: formatRepoOpValue('price', input['price'], textOf(input['market'])),
    maturity: formatRepoOpValue('buybackMatchdate', input['buybackMatchdate']),
  };
}

/**
 * Each type is the key of a sum and of a total. A row counts 1 for its own type and 0 for the
 * others, so the sums are numbers of rows, and the totals stand in this order.
 */
const types = [...Object.keys(firstKinds), '到期续做', '提前终止', '到期购回', '质押券变更', '解除质押'];
export const agreedRepoLooks: ImportLooks = {
  label: '指令下达',
  clearing: '所有协议回购指令信息与质押券信息将同步清空，请确认是否清空',
  // Instructions and pledged bonds come through the same question; only an instruction has the
  // field declared.
  removal: (row) =>
    'declared' in row
      ? '该条指令信息相关的质押券信息也将同步删除，删除后质押券信息可能不完整，请确认是否删除'
      : '是否确定将所选的质押券明细进行删除，指令的最后一条质押券删除时，相关的指令信息也将同步删除',
  sums: Object.fromEntries(types.map((type) => [type, (row: TradeRow) => Number(row['declared'] === type)])),
  totals: types.map((type) => ({ label: type === '到期续做' ? '到期续作' : type, sum: type, needs: type })),
};

/** `sendRepo` takes it. */
export function repoRequest({ source }: TradeRow, { isTrial = false, remark = '' }: RequestWishes): InstrOrderRequest {
  // The whole imported row, as declaredRepo kept it; the confirmation's own fields are only for
  // show.
  const row = source as TradeRow;
  const declaration = row['declaration'] as Declared;
  const risk = isTrial ? { risk_precalc: 1, risk_precalc_str: textOf(row['importLine']) } : { risk_precalc: '0' };
  return {
    datas: [
      {
        declaration,
        isTrial,
        caption: row['declared'],
        input: { ...declaration.input, ...risk, investstrategy: remark },
      },
    ],
  };
}

export async function sendRepo({ declaration, isTrial, input }: TradeRow): Promise<readonly LbmAnswer[]> {
  const { isTried, send } = declaration as Declared;
  // Answered here without a request, in the form of a failed answer, so that the caller handles it
  // like any other.
  if (isTrial && !isTried) return [{ errcode: -1, errmsg: '该申报类型不做风控试算' }];
  try {
    // The await matters: with the bare promise returned, a rejection would pass by the catch
    // below.
    return await send(input as TradeRow);
  } catch (found) {
    // the rules have kept it: nothing was sent
    const { errorMsg } = found as Partial<ValidationSummary>;
    // What the rules throw has an errorMsg, even if it is empty, and becomes an answer. Anything
    // else is a real failure and is thrown on.
    if (errorMsg === undefined) throw found;
    return [{ errcode: -1, errmsg: errorMsg }];
  }
}

const NAMED = 5;

/** What is said of some rows, by their lines. */
function toldOf(found: readonly { readonly row: TradeRow; readonly text: string | undefined }[]): string {
  // Rows without a text are left out before counting. With 7 rows to tell of, the first 5 are
  // named and a last line says 共7行; with 5 or fewer there is no such line.
  const lines = found.flatMap(({ row, text }) => (text ? `第${textOf(row['importLine'])}行：${text}` : []));
  return lines.slice(0, NAMED).join('\n') + (lines.length > NAMED ? `\n共${lines.length}行` : '');
}

type BondOf = (market: string, stkcode: string) => TradeRow | undefined;

/** What the exchanges want to be told of some of these, which forms ask for single ones; '' where they want nothing. */
export function termsToExplain(rows: readonly TradeRow[], bondOf: BondOf): string {
  const found = rows.map((row) => {
    const { input } = row['declaration'] as Declared;
    // A warning is optional for a business; where there is none the text is undefined, and toldOf
    // leaves the row out.
    return { row, text: agreementBusinesses.sh_repurchase.warning?.(input, bondOf) };
  });
  return toldOf(found);
}

/** That something is declared about the same contracts already, which forms ask about single ones. */
export function doubtOfContracts(
  rows: readonly TradeRow[],
  doubtAbout: (contract: TradeRow) => Doubt<string>,
): Doubt<TradeRow> {
  /** The first row about each contract: the exchange takes one declaration at a time. */
  const firsts = new Map<string, TradeRow>();
  // Goes through the rows in their order, since a later row is compared with the first one about
  // its contract. Rows that begin a repo have no contract and drop out.
  const found = rows.flatMap((row) => {
    const { contract } = row['declaration'] as Declared;
    if (!contract) return [];
    const key = textOf(contract['kid']);
    const doubt = doubtAbout(contract);
    const first = firsts.get(key);
    // Only the first row is kept, so a third row about the contract also points to the first and
    // not to the second.
    if (!first) firsts.set(key, row);
    const isTwice =
      first && `与第${textOf(first['importLine'])}行（${textOf(first['declared'])}）是同一合约，确定都申报？`;
    // A doubt that exists already goes before the one about a repetition, so a row has one text at
    // most. Rows without any text stay in the list, because something may still come up about
    // them.
    return [{ row, key, ...doubt, text: doubt.text || isTwice }];
  });
  return {
    text: toldOf(found),
    // Asks each row's own doubt again by the key of its contract, then answers with those agreed
    // rows about which something has come up since. Rows are matched by their own kid, which is
    // not the kid of the contract.
    cameSince(agreed) {
      const came = new Set(found.flatMap(({ row, key, cameSince }) => (cameSince([key]).length ? row['kid'] : [])));
      return agreed.filter(({ kid }) => came.has(kid));
    },
  };
}

/** Hears of a declaration about a contract when it leaves. */
export type NoteDeclared = (contract: TradeRow, caption: string, outcome: Promise<RowOutcome>) => void;

/** The same, so that who declares something about the contract by hand is asked first, as after a declaration of his own. */
export function sendNoted(row: TradeRow, note: NoteDeclared): Promise<readonly LbmAnswer[]> {
  // Sent first and noted right after, without waiting, so the contract is marked while the answer
  // is still on its way.
  const answering = sendRepo(row);
  const { contract } = row['declaration'] as Declared;
  // A failed sending becomes an outcome without an answer, so the promise that is noted doesn't
  // reject. The caller gets the original one and still sees the failure.
  const outcome = () => answering.catch(() => []).then(([answer]) => outcomeIn(row, answer));
  // A trial declares nothing, and a repo that is only beginning has no contract to note it under.
  if (contract && !row['isTrial']) note(contract, textOf(row['caption']), outcome());
  return answering;
}
