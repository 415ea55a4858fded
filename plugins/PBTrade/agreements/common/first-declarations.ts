import {
  accountBusiFlag,
  add,
  bsFlagConst,
  Dict,
  formatMoneyDefault,
  formatQty,
  isBlankValue,
  isBondStkType,
  entrustProp as kinds,
  MULTI_PLEDGED_BOND_CODE,
  marketType,
  numberOf,
  opTypeConst,
  PB_MENU,
  PledgedMode,
  parseStkid,
  type RepoCalc,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import {
  type BondRules,
  type DeclaredBusiness,
  type DeclaredOrder,
  type DeclaredRules,
  type Detail,
  declaredFields,
  type Figure,
} from '../../order-entry/common/declared-order';
import type { ChosenSecurity, OrderField, OrderSide } from '../../order-entry/common/order-business';
import { faceOfEntry, linkAmounts, type PledgedEntry, type PledgeHost } from './pledged-list';
import { settlementOf } from './repo-terms';
import { roads } from './units';

// Repos as one side declares them first. What is done with them later is another matter.

export interface AgreementDesk extends PledgeHost {
  /** The business date. */
  today(): string;
  /** Numbers that both sides agree on are told to Shenzhen's exchange. */
  hasNumbers(): boolean;
  /** What kind of entity the other side trades for. Nothing when nobody tells: the user knows then. */
  investorType(market: string, investor: string): Promise<string | undefined>;
  /** The day, or another one that the user chose in place of a holiday. Nothing when he would rather not. */
  tradeDay(day: string): Promise<string | undefined>;
  /** The user has read what the exchange asks for at such terms, and goes on. */
  acceptsTerms(stock: ChosenSecurity, terms: { rate: number; matchamt: number; qty: number }): Promise<boolean>;
}

/** A field about the other side: what the form, the question and the address book call it. */
export type PartnerField = readonly [name: string, label: string, title: string, of: string];

interface Repo {
  readonly type: 'sh_repurchase' | 'sz_repurchase';
  readonly menuid: number;
  readonly market: string;
  readonly name: string;
  readonly kind: string;
  readonly sides: readonly OrderSide[];
  readonly partners: readonly PartnerField[];
  /** Several bonds can be pledged together. */
  readonly hasLists?: boolean;
  /** What only this exchange asks for. */
  fields?(desk: AgreementDesk): readonly OrderField[];
  /** What the exchange wants to be told again before it goes out. */
  readonly isWarned?: boolean;
  rules(bond: BondRules): Pick<DeclaredRules, 'validate' | 'missing' | 'send'>;
}

const { BondSellRepo, BondAntiRepo } = opTypeConst;
/** Who lends gets the pledge, and needs none of his own. */
const LENT = bsFlagConst.XYNHG;
const borrow: OrderSide = { value: BondSellRepo, label: '正回购', theme: 'buy' };
const lend: OrderSide = { value: BondAntiRepo, label: '逆回购', theme: 'sell' };

const shanghai = {
  type: 'sh_repurchase',
  menuid: PB_MENU.BOND_SH_REPURCHASE,
  market: marketType.sh,
  hasLists: true,
} as const;

export const shenzhenPartners: readonly PartnerField[] = [
  ['trdrivaltrader', '对方交易员', '对方交易员代码', 'trader_id'],
  ['trdrivalinvestor', '对方主体', '对方交易主体代码', 'investor_id'],
  ['trdrivalcompany', '对方交易商', '对方交易商代码', 'agency_no'],
];

const repos: readonly Repo[] = [
  {
    ...{ ...shanghai, name: '成交申报', kind: kinds.XYHGCJSB, sides: [borrow] },
    partners: [
      ['trdrivaltrader', '对手交易员', '对手交易员代码', 'trader_id'],
      ['trdrivalcompany', '对手交易商', '对手交易商代码', 'agency_no'],
      ['trdrivaltradername', '交易商名称', '对手交易商名称', 'partyName'],
    ],
    rules: ({ SHRepurchase: { validate, order, validateOptionParam } }) => ({
      validate: (input) => validate.transactionDeclaration(input),
      missing: validateOptionParam,
      send: (input) => order.transactionDeclaration(input),
    }),
  },
  {
    ...{ ...shanghai, name: '意向申报', kind: kinds.XYHGYXSB, sides: [borrow, lend], partners: [] },
    rules: ({ SHRepurchase: { validate, order } }) => ({
      validate: (input) => validate.intentionDeclaration(input),
      send: (input) => order.intentionDeclaration(input),
    }),
  },
  {
    ...{ type: 'sz_repurchase' as const, menuid: PB_MENU.BOND_SZ_REPURCHASE, market: marketType.sz },
    ...{ name: '初始交易', kind: kinds.XYHGCSJY, sides: [borrow], isWarned: true },
    partners: shenzhenPartners,
    fields: ({ hasNumbers }) => [
      choiceOf('stock_property', '质押券性质', Dict.stockPropertyCn),
      { name: 'grace_days', label: '宽限期', kind: 'number', value: '0', props: { decimals: 0, unit: '天' } },
      choiceOf('disposal_flag', '违约处置', Dict.disposalFlagCn),
      { name: 'cbpconfer_id', label: '约定号', kind: 'text', hidden: () => !hasNumbers() },
    ],
    rules: ({ SZRepurchaseNew: { validate, order, validateOptionParam } }) => ({
      validate: (input) => validate.transactionDeclaration(input),
      missing: validateOptionParam,
      send: (input) => order.transactionDeclaration(input),
    }),
  },
];

const choiceOf = (name: string, label: string, texts: Readonly<Record<string, string>>): OrderField => {
  const options = Object.entries(texts).map(([value, text]) => ({ value, label: text }));
  return { ...{ name, label, kind: 'select', value: options[0]!.value }, props: { options } };
};

/** The forms of an exchange's tab. */
export const repoForms = (type: Repo['type'], desk: AgreementDesk): readonly DeclaredBusiness[] =>
  repos.filter((repo) => repo.type === type).map((repo) => describe(repo, desk));

function describe(repo: Repo, desk: AgreementDesk): DeclaredBusiness {
  const { calc } = desk;
  const { type, menuid, market, name, kind, sides, partners, hasLists = false, isWarned = false } = repo;
  const more = repo.fields?.(desk) ?? [];
  const rest = [...more.map((field) => field.name), ...partners.map(([field]) => field), 'buybackRemark'];
  return {
    ...{ type, menuid, market, name, sides, question: `${name}确认`, isRate: true, isLong: true },
    fields: (order) => [
      ...pledgeFields(order, calc, hasLists),
      { name: 'price', label: '回购利率', kind: 'number', props: { decimals: 3, unit: '%' } },
      ...termFields(order, desk, '回购期限', '回购到期日'),
      ...more,
      ...partnerFields(partners),
      { name: 'buybackRemark', label: '回购备注', kind: 'text' },
    ],
    lines: [
      ...(sides.length > 1 ? ['opType'] : []),
      ...(hasLists ? ['pledgedMode', 'impawn_list'] : []),
      ...['stock', 'num', ['ratio', 'matchamt'], 'price', ['buybackDays', 'buybackMatchdate'], 'projectid', ...rest],
    ],
    steps: ['stock', 'num', 'ratio', 'price', 'buybackDays', ...partners.map(([field]) => field)],
    admits: (security) => security.market === market && isBondStkType(security.stktype, security.stkcode),
    serves: ({ busiflag }) => busiflag === accountBusiFlag.stock,
    bsflagOf: (opType) => (opType === BondAntiRepo ? LENT : bsFlagConst.XYZHG),
    partner: Object.fromEntries(partners.map(([field, , , of]) => [field, of])),
    figures: {
      num: (order) => pledgeFigures(order, calc),
      price(order) {
        const { interest, settleAmt } = termsOf(order, calc);
        if (interest === undefined) return [];
        return [moneyFigure('利息', interest), moneyFigure('到期结算金额', settleAmt)];
      },
      buybackDays: (order) => settlementFigures(termsOf(order, calc)),
    },
    input: (order) => repoInput(order, { calc, cache: desk.cache, kind, rest }),
    rules(bond) {
      const { missing, ...rules } = repo.rules(bond);
      return { ...rules, available: availableIn(calc), missing: (input) => warningsOf(input, calc, missing) };
    },
    async prepare({ stkcode, matchamt, instrqty }, order) {
      if (!(await endsOnTradeDay(order, desk))) return undefined;
      const { stock, form } = order;
      const terms = { rate: numberOf(form.values.price), matchamt: numberOf(matchamt), qty: numberOf(instrqty) };
      const isTold = isWarned && stock && stock.stkcode === stkcode;
      return !isTold || (await desk.acceptsTerms(stock, terms)) ? {} : undefined;
    },
    subject: repoSubject,
    details: [...partnerDetails(partners), { title: '回购备注', value: textIn('buybackRemark') }],
  };
}

// What all forms of agreements share

export const fieldOf = ({ form }: DeclaredOrder, name: string): string => textOf(form.values[name]);
export const listOf = ({ form }: DeclaredOrder) => (form.values['impawn_list'] || []) as readonly PledgedEntry[];
export const isMultiple = (order: DeclaredOrder): boolean =>
  fieldOf(order, 'pledgedMode') === String(PledgedMode.multiple);
export const textIn = (name: string) => (input: TradeRow) => textOf(input[name]);

export const partnerFields = (partners: readonly PartnerField[]): readonly OrderField[] =>
  partners.map(([name, label], index) => ({ name, label, kind: index ? 'text' : 'partner' }));

export const partnerDetails = (partners: readonly PartnerField[]): readonly Detail[] =>
  partners.map(([name, , title]) => ({ title, value: textIn(name) }));

export const modeField = (isOffered: boolean): OrderField => ({
  ...{ name: 'pledgedMode', label: '质押方式', kind: 'pledgeMode', value: String(PledgedMode.single) },
  hidden: !isOffered,
});

/** The days of a term and its last day, each typed by way of the other. */
export const termFields = (
  order: DeclaredOrder,
  { calc, today }: AgreementDesk,
  days: string,
  day: string,
): readonly OrderField[] => [
  {
    ...{ name: 'buybackDays', label: days, kind: 'number' },
    props: () => ({
      ...{ decimals: 0, unit: '天' },
      onChange(text: string) {
        order.form.$('buybackDays').edit(text);
        order.form.set({ buybackMatchdate: calc.getBuybackMatchdate({ from: today(), days: text }) });
      },
    }),
  },
  {
    ...{ name: 'buybackMatchdate', label: day, kind: 'date' },
    props: () => ({
      onChange(date: string) {
        order.form.$('buybackMatchdate').edit(date);
        order.form.set({ buybackDays: calc.getBuybackDays({ from: today(), to: date }) });
      },
    }),
  },
];

/**
 * What ends on a holiday can't be sent: the user chooses another day and looks at the form once more. So he does when midnight
 * has passed since he filled it in, and its days no longer lead to its last day.
 */
export async function endsOnTradeDay(order: DeclaredOrder, desk: AgreementDesk): Promise<boolean> {
  const date = fieldOf(order, 'buybackMatchdate');
  const day = await desk.tradeDay(date);
  const buybackDays = desk.calc.getBuybackDays({ from: desk.today(), to: day });
  const isOfToday = Number(buybackDays) === Number(fieldOf(order, 'buybackDays'));
  if (day === date && isOfToday) return true;
  if (day) order.form.set({ buybackMatchdate: day, buybackDays });
  if (day === date) order.form.invalidate(`期限不是从今天算起的，已按到期日改为${buybackDays}天，未申报，请核对`);
  return false;
}

interface Settlement {
  readonly takeUpDay: number | undefined;
  readonly settleDate: string;
}

export const settlementFigures = ({ takeUpDay, settleDate }: Settlement): readonly Figure[] =>
  takeUpDay === undefined
    ? []
    : [
        { label: '实际占款', value: String(takeUpDay), unit: '天' },
        { label: '到期结算日', value: readDay(settleDate) },
      ];

export const readDay = (day: string) => (day ? `${day.slice(0, 4)}-${day.slice(4, 6)}-${day.slice(6)}` : '');
const moneyFigure = (label: string, amount: number | undefined): Figure => ({
  ...{ label, value: amount === undefined ? '--' : formatMoneyDefault(amount) },
  unit: '元',
});

// Of repos alone

function pledgeFields(order: DeclaredOrder, calc: RepoCalc, hasLists: boolean): readonly OrderField[] {
  const isListed = () => isMultiple(order);
  const amounts = () => linkAmounts(order.form, calc, () => pledgeOf(order, calc).face);
  const own = new Set(['price', 'face', 'num']);
  const [opType, stock, ...others] = declaredFields(order).filter(({ name }) => !own.has(name));
  const refit = (name: 'stock' | 'num') => (value: never) => {
    if (name === 'stock') order.takeStock(value);
    else order.form.$(name).edit(value);
    amounts().refit();
  };
  return [
    opType!,
    modeField(hasLists),
    {
      ...{ ...stock!, label: '质押券代码', hidden: isListed },
      props: () => ({ search: order.search, maxLength: 8, onChange: refit('stock') }),
    },
    {
      ...{ name: 'num', label: '质押数量', kind: 'declaredQuantity', hidden: isListed },
      props: () => ({ onChange: refit('num') }),
    },
    {
      ...{ name: 'ratio', label: '折算比例', kind: 'number', hidden: isListed },
      props: () => ({ decimals: 2, unit: '%', onChange: amounts().ratio }),
    },
    {
      ...{ name: 'matchamt', label: '成交金额', kind: 'number', hidden: isListed },
      props: () => ({ decimals: 2, unit: '元', onChange: amounts().matchamt }),
    },
    { name: 'impawn_list', label: '质押券', kind: 'pledgedBonds', hidden: () => !isListed() },
    ...others,
  ];
}

/** What is pledged, whether one bond or a list, and what it brings. */
function pledgeOf(order: DeclaredOrder, calc: RepoCalc) {
  const known = (text: unknown) => (isBlankValue(text) ? undefined : numberOf(text));
  if (!isMultiple(order)) {
    const { stock, form } = order;
    const { num, matchamt, ratio } = form.values;
    const face = stock && calc.getDenomination({ market: stock.market, code: stock.stkcode, qty: num });
    // an amount that was typed before the quantity has left it empty
    const own = known(ratio) ?? calc.getRatio({ matchamt, denomination: face });
    return { qty: known(num), matchamt: known(matchamt), face, ratio: own };
  }
  const list = listOf(order);
  if (!list.length) return { qty: undefined, matchamt: undefined, face: undefined, ratio: undefined };
  const sum = (name: 'impawnqty' | 'impawnamt') => add(0, ...list.map((entry) => numberOf(entry[name]) || 0));
  const face = add(0, ...list.map((entry) => faceOfEntry(entry, calc) ?? 0));
  const matchamt = sum('impawnamt');
  return { qty: sum('impawnqty'), matchamt, face, ratio: calc.getRatio({ matchamt, denomination: face }) };
}

function termsOf(order: DeclaredOrder, calc: RepoCalc) {
  const { buybackDays: days, buybackMatchdate: date, price: rate } = order.form.values;
  return settlementOf(calc, { days, date, rate, matchamt: pledgeOf(order, calc).matchamt });
}

interface InputOf extends Pick<AgreementDesk, 'calc' | 'cache'> {
  kind: string;
  /** Fields that go out as they are. */
  rest: readonly string[];
}

function repoInput(order: DeclaredOrder, { calc, cache, kind, rest }: InputOf): TradeRow {
  const { values } = order.form;
  const list = listOf(order).map((entry) => ({ ...entry, exchrate: roads.ratio.toWire(entry.exchrate) }));
  // one bond in a list is declared as a single one
  const [only] = isMultiple(order) && list.length === 1 ? list : [];
  const isListed = isMultiple(order) && !only;
  const bond = only && parseStkid(only.stkid);
  const { qty, matchamt = '', face, ratio } = pledgeOf(order, calc);
  const price = roads.repoRate.toWire(values.price);
  const own = Object.fromEntries(
    ['buybackDays', 'buybackMatchdate', ...rest].map((name) => [name, textOf(values[name])]),
  );
  const impawn_list = isListed ? list : [];
  return {
    ...{ ...own, price, matchamt, entrustProp: kind, instrqty: qty ?? '', num: qty ?? '', impawn_list },
    ...(bond && { ...bond, stkname: cache.stock(bond.market, bond.stkcode)?.name }),
    ...(isListed && { market: marketType.sh, stkcode: MULTI_PLEDGED_BOND_CODE, stkname: '多质押券' }),
    accountname: textOf((order.asset as TradeRow | undefined)?.['fundacctfullname']),
    pledgedMode: isListed ? PledgedMode.multiple : PledgedMode.single,
    oriParam: {
      ...{ ...own, ...termsOf(order, calc), price, matchamt, denomination: face },
      ...{ ratio: only ? only.exchrate : roads.ratio.toWire(ratio), impawn_list },
      // all that read it know it by this name
      ...('stock_property' in own && { stockProperty: own['stock_property'] }),
    },
  };
}

function pledgeFigures(order: DeclaredOrder, calc: RepoCalc): readonly Figure[] {
  const { stock, asset } = order;
  if (!stock) return [];
  void order.rechecks;
  const ofAccount = asset && { projectid: asset.projectid, market: stock.market, code: stock.stkcode };
  const free = ofAccount && order.bsflag !== LENT ? calc.getAvalNum(ofAccount) : undefined;
  const { face } = pledgeOf(order, calc);
  return [
    ...(free === undefined ? [] : [{ label: '可质押', value: formatQty(free), unit: '张' }]),
    ...(face === undefined ? [] : [{ label: '面值', value: formatMoneyDefault(face, 0), unit: '元' }]),
  ];
}

/** More can be declared than is there now: the user is told. */
function warningsOf(input: TradeRow, calc: RepoCalc, missing: DeclaredRules['missing']) {
  const { projectid, market, stkcode, instrqty, pledgedMode, bsFlag } = input;
  const most = calc.getAvalNum({ projectid, market: textOf(market), code: textOf(stkcode) }) ?? 0;
  const isPledged = bsFlag !== LENT && pledgedMode === PledgedMode.single;
  return warningsIn(isPledged ? pledgeDoubt(instrqty, most) : '', missing?.(input));
}

export const pledgeDoubt = (qty: unknown, most: number): string =>
  numberOf(qty) > most ? `质押数量超过最大可质押数量${most}张，请确认核实` : '';

export function warningsIn(doubt: string, missing: ReturnType<NonNullable<DeclaredRules['missing']>> | undefined) {
  const found = [doubt, missing?.hasError && missing.errorMsg].filter(Boolean);
  return { hasError: found.length > 0, errorMsg: found.join('；') };
}

const availableIn =
  (calc: RepoCalc): DeclaredRules['available'] =>
  ({ projectid, market, stkcode, bsFlag }) => {
    const free = calc.getAvalNum({ projectid, market: textOf(market), code: textOf(stkcode) });
    const isTold = free !== undefined && stkcode && bsFlag !== LENT;
    return { numAvail: isTold ? free : 0, placeholder: isTold ? `可质押${free}` : '' };
  };

const ofTerms =
  (name: string, format: (value: number) => string) =>
  ({ oriParam }: TradeRow): string => {
    const value = (oriParam as TradeRow)[name];
    return isBlankValue(value) ? '' : format(numberOf(value));
  };
const percent = (decimals: number) => (value: number) => `${toFixed(roads.ratio.toForm(value), decimals)}%`;
const yuan = (value: number) => `${formatMoneyDefault(value)} 元`;
const days = (value: number) => `${value} 天`;

const repoSubject: readonly Detail[] = [
  { title: '质押券', value: ({ stkcode, stkname }) => `${textOf(stkcode)} ${textOf(stkname)}` },
  { title: '质押数量', value: ({ instrqty }) => `${formatQty(textOf(instrqty))} 张` },
  { title: '质押面值总额', value: ofTerms('denomination', (face) => `${formatMoneyDefault(face, 0)} 元`) },
  { title: '折算比例', value: ofTerms('ratio', percent(2)) },
  { title: '成交金额', value: ofTerms('matchamt', yuan) },
  { title: '回购利率', value: ofTerms('price', percent(3)) },
  { title: '回购期限', value: ofTerms('buybackDays', days) },
  { title: '回购到期日', value: ({ buybackMatchdate }) => readDay(textOf(buybackMatchdate)) },
  { title: '实际占款天数', value: ofTerms('takeUpDay', days) },
  { title: '到期结算日', value: ({ oriParam }) => readDay(textOf((oriParam as TradeRow)['settleDate'])) },
  { title: '回购利息', value: ofTerms('interest', yuan) },
  { title: '到期结算金额', value: ofTerms('settleAmt', yuan) },
];
