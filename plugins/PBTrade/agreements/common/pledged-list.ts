/*
 * Describes how bonds are put on a list of pledges: the fields that are typed into, the check that
 * makes an entry of them, the columns and totals that show the list. One shape, PledgeBook, is
 * filled in twice. For repos ratio and amount are tied to each other by the face value, which is
 * calculated again whenever it is shown; for loans the face value is fetched once and kept in the
 * entry. Values go from fields through entryOf into the list, and valuesOf brings an entry back
 * into the fields. turnPledgeMode changes between one bond and several and empties what both ways
 * had.
 */
import {
  add,
  Dict,
  type FieldSpec,
  type Form,
  formatMoneyDefault,
  formatQty,
  isBlankValue,
  isReitsStkType,
  numberOf,
  PledgedMode,
  parseStkid,
  type RepoCalc,
  type Security,
  smaller,
  type TradeRow,
  textOf,
  toFixed,
  type ValidationSummary,
} from '@ob/trade';
import { runInAction } from 'mobx';
import type { ChosenSecurity } from '../../order-entry/common/order-business';

// Several bonds that one side pledges. Repos have a ratio and an amount for each, loans a face value.

export interface PledgedEntry extends TradeRow {
  /**
   * Market and code in one. An entry holds no name; bondOf takes the id apart and looks the bond
   * up when it is shown.
   */
  readonly stkid: string;
  readonly impawnqty: number;
  /** Of repos: yuan, and what that is of the face value in percent. */
  readonly impawnamt?: number;
  readonly exchrate?: number;
  /** Of loans. */
  readonly stock_property?: string;
  /**
   * Kept because a fund's value needs a price that has to be waited for, while columns and totals
   * are worked out at once.
   */
  readonly denomination?: number;
}

/**
 * Both kinds of book share these. Repos read ratio and matchamt, loans read stock_property.
 * Numbers are still the text that was typed.
 */
export interface EntryValues {
  stock: ChosenSecurity | '' | undefined;
  instrqty: string;
  ratio: string;
  matchamt: string;
  stock_property: string;
}
type EntryField = FieldSpec<string, Form<EntryValues>>;

export interface PledgeHost {
  readonly cache: { stock(market: string, stkcode: string): (Security & ChosenSecurity) | undefined };
  readonly calc: RepoCalc;
  /** The last price of a fund that is pledged; nothing when nobody tells. */
  closingPrice(market: string, stkcode: string): Promise<number | undefined>;
}

interface Column {
  readonly title: string;
  value(entry: PledgedEntry): string;
}

export interface PledgeBook {
  /** Of the declaration's form: those that hold a bond which is pledged alone. The bond comes first. */
  readonly alone: readonly string[];
  readonly columns: readonly Column[];
  /**
   * How many entries the list may have: no bound for repos, 30 for loans.
   */
  readonly most: number;
  /**
   * The form comes as a function, so it is read when a handler or props run and not when the
   * fields are made.
   */
  fields(form: () => Form<EntryValues>, search: NonNullable<SearchStock>): readonly EntryField[];
  /** With what is typed: the entry, or why there can't be one. */
  entryOf(values: EntryValues, list: readonly PledgedEntry[]): Promise<PledgedEntry | string>;
  /** An entry as its fields hold it. */
  valuesOf(entry: PledgedEntry): Partial<EntryValues>;
  totals(list: readonly PledgedEntry[]): readonly (readonly [caption: string, value: string])[];
}
type SearchStock = (text: string) => readonly ChosenSecurity[] | Promise<readonly ChosenSecurity[]>;

/**
 * An entry that lacks the field counts as 0, so one sum serves repos and loans.
 */
const sumOf = (list: readonly PledgedEntry[], name: keyof PledgedEntry) =>
  add(0, ...list.map((entry) => numberOf(entry[name]) || 0));

/**
 * Gives nothing both for an id that can't be taken apart and for a bond that the cache doesn't
 * know; callers have to allow for that.
 */
const bondOf = (cache: PledgeHost['cache'], { stkid }: PledgedEntry) => {
  const bond = parseStkid(stkid);
  return bond && cache.stock(bond.market, bond.stkcode);
};
const code = (cache: PledgeHost['cache']): Column => ({
  title: '质押券',
  value: (entry) => pledgedName(cache, entry),
});

export function pledgedName(cache: PledgeHost['cache'], entry: PledgedEntry): string {
  // A bond that isn't found is shown by its whole id, with no name.
  const { stkcode = entry.stkid, name = '' } = bondOf(cache, entry) ?? {};
  return `${stkcode} ${name}`;
}
const quantity: Column = { title: '数量(张)', value: ({ impawnqty }) => formatQty(impawnqty) };
const term = ({ cache, calc }: Pick<PledgeHost, 'cache' | 'calc'>): Column => ({
  title: '剩余期限',
  value(entry) {
    const bond = bondOf(cache, entry);
    // An unknown bond has no days either, and its cell stays empty.
    const days = bond && calc.getInstrDuration({ market: bond.market, code: bond.stkcode });
    return isBlankValue(days) ? '' : `${textOf(days)}天`;
  },
});

/** Whichever of ratio and amount was typed makes the other. */
export function linkAmounts(form: object, calc: RepoCalc, faceValue: () => number | undefined) {
  // faceValue is a function because quantity and bond change while the form is open; it is asked
  // anew at each edit.
  const amounts = form as Form<{ ratio: string; matchamt: string }>;
  const refit = () => {
    // With a face value of 100,000 and a ratio of 95 the amount becomes 95000.00. When it can't be
    // calculated, for instance before a bond is chosen, the amount stays as it is.
    const matchamt = calc.getMatchamt({ denomination: faceValue(), ratio: amounts.$('ratio').value });
    if (matchamt !== undefined) amounts.set({ matchamt: toFixed(matchamt, 2) });
  };
  return {
    /** Another quantity brings another amount at the same ratio. */
    refit,
    ratio(text: string) {
      amounts.$('ratio').edit(text);
      refit();
    },
    // Must not call refit: the ratio is rounded to two decimals and wouldn't lead back to what was
    // typed. An amount of 33,333 on 100,000 gives 33.33, and from that refit would make 33330.00.
    // An amount without a known face value empties the ratio, so that an old one doesn't stay
    // beside it.
    matchamt(text: string) {
      amounts.$('matchamt').edit(text);
      const ratio = calc.getRatio({ matchamt: text, denomination: faceValue() });
      amounts.set({ ratio: ratio === undefined ? '' : toFixed(ratio, 2) });
    },
  };
}

export const pledgeModes = [
  { value: String(PledgedMode.single), label: '单质押券' },
  { value: String(PledgedMode.multiple), label: '多质押券' },
];

/** One bond, or several. What was typed for the other way is lost, so the user is asked. */
export async function turnPledgeMode(
  form: Form,
  { alone }: Pick<PledgeBook, 'alone'>,
  mode: string,
  ask: (question: string) => Promise<boolean>,
): Promise<void> {
  const { pledgedMode, impawn_list: list } = form.values as {
    pledgedMode: string;
    impawn_list: readonly object[] | '';
  };
  // Looks at the mode that is being left. With several bonds any entry counts, and '' for the list
  // has length 0 as well; with one bond the first name in alone decides, which is why the bond has
  // to come first there.
  const isLost = pledgedMode === String(PledgedMode.multiple) ? list.length > 0 : Boolean(form.values[alone[0]!]);
  // The mode has to be one of pledgeModes, or this throws.
  const name = pledgeModes.find(({ value }) => value === mode)!.label;
  if (isLost && !(await ask(`您的质押券信息将被清空，请确认是否切换至${name}模式？`))) return;
  // In one action, so that observers don't see the new mode with the old bonds. A refusal has
  // returned before this and leaves the form untouched.
  runInAction(() => {
    for (const field of [...alone, 'impawn_list']) form.$(field).reset();
    form.$('pledgedMode').edit(mode);
  });
}

type Check = (input: TradeRow) => ValidationSummary;

/** `check`: what the rules say of one that is added. */
export const repoPledges = ({ cache, calc }: PledgeHost, check: Check): PledgeBook => ({
  most: Number.POSITIVE_INFINITY,
  alone: ['stock', 'num', 'ratio', 'matchamt'],
  columns: [
    code(cache),
    quantity,
    { title: '面值', value: (entry) => formatMoneyDefault(faceOfEntry(entry, calc) ?? 0, 0) },
    { title: '折算', value: ({ exchrate }) => `${toFixed(exchrate ?? 0, 2)}%` },
    { title: '成交金额', value: ({ impawnamt }) => formatMoneyDefault(impawnamt ?? 0) },
    term({ cache, calc }),
  ],
  fields(form, search) {
    // Made anew for each use, so that the face value is that of the form's present values.
    const linked = () => linkAmounts(form(), calc, () => faceOf(form().values, calc));
    // The edit has to come first, since refit reads bond and quantity back from the form.
    const refit = (name: 'stock' | 'instrqty') => (value: never) => {
      form().$(name).edit(value);
      linked().refit();
    };
    return [
      { name: 'stock', label: '质押券代码', kind: 'stock', props: () => ({ search, onChange: refit('stock') }) },
      {
        ...{ name: 'instrqty', label: '质押数量', kind: 'quantity' },
        props: () => ({ decimals: 0, step: 10, unit: '张', onChange: refit('instrqty') }),
      },
      {
        ...{ name: 'ratio', label: '折算比例', kind: 'number' },
        props: () => ({ decimals: 2, unit: '%', onChange: linked().ratio }),
      },
      {
        ...{ name: 'matchamt', label: '成交金额', kind: 'number' },
        props: () => ({ decimals: 2, unit: '元', onChange: linked().matchamt }),
      },
    ];
  },
  // Leaves all judgement to check, which sees the new values along with the list so far. A string
  // as result is the reason for a refusal, an object is the entry.
  async entryOf({ stock, instrqty, ratio, matchamt }, list) {
    const { market = '', stkcode = '' } = stock || {};
    const found = check({ ...{ market, stkcode, instrqty, ratio, matchamt }, pledgedMode: 0, impawn_list: list });
    if (!found.shouldDoOrder) return found.errorMsg;
    const amounts = { impawnqty: numberOf(instrqty), impawnamt: numberOf(matchamt), exchrate: numberOf(ratio) };
    return { stkid: textOf(cache.stock(market, stkcode)?.stkid), ...amounts };
  },
  // The opposite way of entryOf: numbers become text again, ratio and amount with two decimals as
  // linkAmounts writes them.
  valuesOf: (entry) => ({
    stock: bondOf(cache, entry),
    ...{ instrqty: String(entry.impawnqty), ratio: toFixed(entry.exchrate ?? 0, 2) },
    matchamt: toFixed(entry.impawnamt ?? 0, 2),
  }),
  totals: (list) => [
    ['质押总数量：', formatQty(sumOf(list, 'impawnqty'))],
    ['质押面值总额：', formatMoneyDefault(add(0, ...list.map((entry) => faceOfEntry(entry, calc) ?? 0)), 0)],
    ['总成交金额：', formatMoneyDefault(sumOf(list, 'impawnamt'))],
  ],
});

/** Funds count at what they were last worth, bonds at their face value. */
export async function pledgedFace(host: PledgeHost, stock: ChosenSecurity, qty: unknown): Promise<number | undefined> {
  const { market, stkcode, stktype = '' } = stock;
  // Bonds need no price, so closingPrice isn't asked for them.
  if (!isReitsStkType(stktype)) return host.calc.getDenomination({ market, code: stkcode, qty });
  // A price that is missing or 0 counts as 1. So 1,000 shares at 3.2 are worth 3,200, and 1,000
  // when nobody tells the price. That makes the result for a fund a number in either case.
  const price = (await host.closingPrice(market, stkcode)) || 1;
  return price * (numberOf(qty) || 0);
}

/** Only funds can have been bought before they could be sold. */
export const propertiesOf = (stock: ChosenSecurity | '' | undefined) =>
  Object.entries<string>(Dict.stockPropertyCn)
    .filter(([value]) => value === '00' || !stock || isReitsStkType(stock.stktype ?? ''))
    .map(([value, label]) => ({ value, label }));

/**
 * In yuan. Exactly 10,000 passes, 9,999 doesn't.
 */
const LEAST_FACE = 10_000;
/** What is wrong with the face value of all that is pledged. */
export const faceFault = (face: number): string =>
  smaller(face, LEAST_FACE) ? `您的质押债券面值总额为${face}元，小于最小申报数量1万元，请确认核实` : '';

export const loanPledges = (host: PledgeHost): PledgeBook => ({
  most: 30,
  alone: ['pledged', 'instrqty', 'stock_property'],
  columns: [
    code(host.cache),
    quantity,
    { title: '性质', value: ({ stock_property = '' }) => (Dict.stockPropertyCn as Row)[stock_property] ?? '' },
    { title: '面值', value: ({ denomination }) => formatMoneyDefault(denomination ?? 0, 0) },
    term(host),
  ],
  fields: (form, search) => [
    {
      ...{ name: 'stock', label: '质押券代码', kind: 'stock', required: '请填写【质押券代码】' },
      props: () => ({
        search,
        // Another bond puts the property back to '00', which propertiesOf offers for all
        // securities. Otherwise one that only funds have could stay behind with a bond.
        onChange(stock: EntryValues['stock']) {
          form().$('stock').edit(stock);
          form().set({ stock_property: '00' });
        },
      }),
    },
    {
      ...{ name: 'instrqty', label: '质押数量', kind: 'quantity', required: '请填写【质押数量】' },
      props: { decimals: 0, step: 10, unit: '张' },
    },
    {
      ...{ name: 'stock_property', label: '质押券性质', kind: 'select', value: '00' },
      // Worked out from the chosen bond each time, since it decides which properties there are.
      props: () => ({ options: propertiesOf(form().values.stock) }),
    },
  ],
  async entryOf({ stock, instrqty, stock_property }, list) {
    if (!stock) return '请填写【质押券代码】';
    const impawnqty = numberOf(instrqty);
    // Written as a negation so that text which isn't a number is refused too.
    if (!(impawnqty > 0)) return '请填写大于0的【质押数量】';
    const stkid = textOf(host.cache.stock(stock.market, stock.stkcode)?.stkid);
    // Only the id is compared: the same bond with another property is refused as well.
    if (list.some((entry) => entry.stkid === stkid)) return '质押库内已存在相同的证券，系统暂不支持重复质押券入质。';
    // Comes after the other checks because it may have to wait for a price.
    const denomination = await pledgedFace(host, stock, instrqty);
    // Can only happen for bonds, as pledgedFace has a number for funds even without a price. An
    // entry without a face value would make the total too small.
    if (denomination === undefined) return '无法取得该质押券的面值，请稍后重试';
    return { stkid, impawnqty, stock_property, denomination };
  },
  valuesOf: (entry) => ({
    stock: bondOf(host.cache, entry),
    ...{ instrqty: String(entry.impawnqty), stock_property: entry.stock_property ?? '00' },
  }),
  totals: (list) => [
    ['质押证券数量：', String(list.length)],
    ['质押总数量：', formatQty(sumOf(list, 'impawnqty'))],
    ['质押面值总额：', formatMoneyDefault(sumOf(list, 'denomination'))],
  ],
});
type Row = Readonly<Record<string, string>>;

/**
 * Without a bond there is no face value, which linkAmounts takes as a reason to leave the amount
 * alone.
 */
const faceOf = ({ stock, instrqty }: EntryValues, calc: RepoCalc) =>
  stock ? calc.getDenomination({ market: stock.market, code: stock.stkcode, qty: instrqty }) : undefined;

/**
 * Undefined when the id can't be taken apart or the quantity is blank. Columns and totals of repos
 * show that as 0.
 */
export function faceOfEntry({ stkid, impawnqty }: PledgedEntry, calc: RepoCalc): number | undefined {
  const bond = parseStkid(stkid);
  return bond && !isBlankValue(impawnqty)
    ? calc.getDenomination({ market: bond.market, code: bond.stkcode, qty: impawnqty })
    : undefined;
}
