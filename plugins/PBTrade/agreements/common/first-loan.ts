/*
 * Declares one business, the first declaration of a Shenzhen bond loan, as an object that holds
 * its form, live figures, checks, record and confirmation text. The form's own security is the
 * bond that is borrowed, while the pledge lives in separate fields: one bond, or a list when
 * `isMultiple(order)` holds. `input` turns the form into a record, whose `impawn_list` has the
 * same shape in both modes, and the rules read that record. `prepare` needs it already built,
 * since it takes the list from there and returns it with face values and their total, or returns
 * undefined to stop.
 */
import {
  accountBusiFlag,
  add,
  Bond_Investor_Type,
  bsFlagConst,
  formatMoneyDefault,
  formatQty,
  isBlankValue,
  isBondStkType,
  isReitsStkType,
  entrustProp as kinds,
  marketType,
  numberOf,
  opTypeConst,
  PB_MENU,
  PledgedMode,
  parseStkid,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import {
  type DeclaredBusiness,
  type DeclaredOrder,
  type Detail,
  declaredFields,
} from '../../order-entry/common/declared-order';
import type { ChosenSecurity, OrderField } from '../../order-entry/common/order-business';
import { unitOf } from '../../rules/common/order-remarks';
import {
  type AgreementDesk,
  endsOnTradeDay,
  fieldOf,
  isMultiple,
  listOf,
  modeField,
  partnerDetails,
  partnerFields,
  shenzhenPartners as partners,
  pledgeDoubt,
  readDay,
  settlementFigures,
  termFields,
  textIn,
  warningsIn,
} from './first-declarations';
import { faceFault, type PledgedEntry, pledgedFace, pledgedName, propertiesOf } from './pledged-list';
import { settlementOf } from './repo-terms';
import { roads } from './units';

// Bonds that are borrowed in Shenzhen against others, as the borrower declares it first.

const typed = ['buybackDays', 'buybackMatchdate', 'cbpconfer_id', 'buybackRemark', ...partners.map(([name]) => name)];

/** The bond that is pledged alone has fields of its own, since the form's security is the one that is borrowed. */
const pledgeFields = (order: DeclaredOrder): readonly OrderField[] => {
  // Both ways of pledging are always in the list, and `isMultiple` decides which is hidden: bond,
  // quantity and property for a single pledge, or the list of bonds. Hidden fields may keep their
  // values, so readers such as `input` have to ask `isMultiple` too.
  return [
    modeField(true),
    {
      ...{ name: 'pledged', label: '质押券代码', kind: 'stock', hidden: () => isMultiple(order) },
      props: () => ({
        search: order.search,
        // The choices for the property come from the pledged bond, so a property picked for the
        // former bond might not exist for the new one. Each change of bond therefore puts it back
        // to '00', the field's starting value.
        onChange(stock: unknown) {
          order.form.$('pledged').edit(stock);
          order.form.set({ stock_property: '00' });
        },
      }),
    },
    {
      ...{ name: 'instrqty', label: '质押数量', kind: 'quantity', hidden: () => isMultiple(order) },
      props: { decimals: 0, unit: '张' },
    },
    {
      ...{ name: 'stock_property', label: '质押券性质', kind: 'select', value: '00', hidden: () => isMultiple(order) },
      props: () => ({ options: propertiesOf(pledgedIn(order)) }),
    },
    { name: 'impawn_list', label: '质押券', kind: 'pledgedBonds', hidden: () => !isMultiple(order) },
  ];
};

/**
 * The `||` folds an empty string or null into undefined, so callers need a single test for "no
 * bond chosen". The cast checks nothing; it relies on the field holding the security that
 * `onChange` was given.
 */
const pledgedIn = ({ form }: DeclaredOrder) => (form.values['pledged'] || undefined) as ChosenSecurity | undefined;

export function firstLoan(desk: AgreementDesk): DeclaredBusiness {
  const { calc, cache } = desk;
  // Names taken out of the common fields. `num` and `price` come back below with labels and units
  // of this business, and `face` does not come back. Without the filter, `num` and `price` would
  // be in the form twice.
  const own = new Set(['price', 'face', 'num']);
  return {
    ...{
      type: 'sz_bond_lending',
      market: marketType.sz,
      menuid: PB_MENU.BOND_SZ_LENDING,
      name: '债券借贷初始交易',
      question: '债券借贷初始交易确认',
      isRate: true,
      isLong: true,
    },
    sides: [{ value: opTypeConst.Buy, label: '证券借入', theme: 'buy' }],
    bsflagOf: () => bsFlagConst.ZQJRCSJYSB,
    fields(order) {
      // The split goes by position: once the names in `own` are gone, the first two common fields
      // have to be the operation type and the security. The type is then hidden, as there is only
      // one side to choose.
      const [opType, stock, ...others] = declaredFields(order).filter(({ name }) => !own.has(name));
      return [
        { ...opType!, hidden: true },
        { ...stock!, label: '借入债券' },
        { name: 'num', label: '借入数量', kind: 'quantity', props: () => ({ decimals: 0, unit: order.unit }) },
        { name: 'price', label: '到期年利率', kind: 'number', props: { decimals: 2, unit: '%' } },
        ...termFields(order, desk, '借贷期限', '归还日期'),
        ...pledgeFields(order),
        ...others,
        ...partnerFields(partners),
        { name: 'cbpconfer_id', label: '合约号', kind: 'text' },
        { name: 'buybackRemark', label: '备注', kind: 'text' },
      ];
    },
    lines: [
      ...['stock', 'num', 'price', ['buybackDays', 'buybackMatchdate'], 'pledgedMode', 'pledged'],
      ...[['instrqty', 'stock_property'], 'impawn_list', 'projectid', ...partners.map(([name]) => name)],
      ...['cbpconfer_id', 'buybackRemark'],
    ],
    steps: ['stock', 'num', 'price', 'buybackDays', 'pledged', 'instrqty', ...partners.map(([name]) => name)],
    admits: ({ market, stktype, stkcode }) =>
      market === marketType.sz && (isBondStkType(stktype, stkcode) || isReitsStkType(stktype)),
    serves: ({ busiflag }) => busiflag === accountBusiFlag.stock,
    // its own goes to the exchange
    hasNoRemark: true,
    partner: Object.fromEntries(partners.map(([name, , , of]) => [name, of])),
    figures: {
      // Days and date are two ways to state the same end of the loan, so both are handed over and
      // `settlementOf` works out the settlement from them.
      buybackDays(order) {
        const [days, date] = [fieldOf(order, 'buybackDays'), fieldOf(order, 'buybackMatchdate')];
        return settlementFigures(settlementOf(calc, { days, date }));
      },
      instrqty(order) {
        const [pledged, { asset }] = [pledgedIn(order), order];
        // The value is dropped, so this line exists for the read alone. It looks like dead code
        // but is not the same as having no line here.
        void order.rechecks;
        // The pledgeable quantity depends on both the bond and the holder's project, so no figure
        // is shown until both are chosen.
        if (!pledged || !asset) return [];
        const bond = { market: pledged.market, code: pledged.stkcode };
        const free = calc.getAvalNum({ ...bond, projectid: asset.projectid });
        return [{ label: '可质押', value: formatQty(free), unit: '张' }];
      },
    },
    rules: ({ SZBondLending: { validate, order, validateOptionParam } }) => ({
      validate(input) {
        const found = validate.initTransaction(input);
        // The library's verdict comes first, and a refusal from it is returned untouched. Only an
        // order it would let through is tested for the contract number, so the user meets one
        // error at a time.
        return found.shouldDoOrder && lacksNumber(input) ? numberNeeded : found;
      },
      missing(input) {
        // Only a list of exactly one entry yields a bond to look up. With none or with several,
        // `bond` and `free` stay undefined. The doubt about quantity is raised in single mode
        // alone, where an unknown free quantity counts as 0.
        const [only, ...others] = input['impawn_list'] as readonly PledgedEntry[];
        const bond = only && !others.length ? parseStkid(only.stkid) : undefined;
        const free =
          bond && calc.getAvalNum({ projectid: input['projectid'], market: bond.market, code: bond.stkcode });
        const doubt = input['pledgedMode'] === PledgedMode.single ? pledgeDoubt(only?.impawnqty, free ?? 0) : '';
        return warningsIn(doubt, validateOptionParam(input));
      },
      available: () => ({ numAvail: 0, placeholder: '' }),
      send: (input) => order.initTransaction(input),
    }),
    input(order) {
      const { values } = order.form;
      const pledged = pledgedIn(order);
      // The chosen security is looked up again in the cache, because the record needs its `stkid`.
      // If no bond is chosen or the cache has none, `single` is falsy and the pledge list ends up
      // empty.
      const bond = pledged && cache.stock(pledged.market, pledged.stkcode);
      const single = bond && {
        ...{ stkid: textOf(bond.stkid), impawnqty: numberOf(values['instrqty']) },
        stock_property: textOf(values['stock_property']),
      };
      const impawn_list = isMultiple(order) ? listOf(order) : single ? [single] : [];
      // Beware of `instrqty`, which changes meaning here. In the form it is the pledged quantity;
      // in the record it is the borrowed one, taken from `num`. Borrowing 1000 against 1200
      // pledged gives `instrqty` 1000 and an `impawnqty` of 1200 in the list's one entry.
      return {
        ...Object.fromEntries(typed.map((name) => [name, textOf(values[name])])),
        ...{
          entrustProp: kinds.ZQJDCSJY,
          price: roads.loanRate.toWire(values.price),
          instrqty: values.num,
          impawn_list,
        },
        pledgedMode: isMultiple(order) ? PledgedMode.multiple : PledgedMode.single,
        oriParam: {},
      };
    },
    async lookUp({ trdrivalinvestor }) {
      // An investor left empty gives the type '' at once, without asking the desk. An undefined
      // answer from the desk makes the whole result undefined, which keeps "not found out" apart
      // from "nothing entered".
      const investor = textOf(trdrivalinvestor);
      const trdrivalinvestorType = investor ? await desk.investorType(marketType.sz, investor) : '';
      return trdrivalinvestorType === undefined ? undefined : { trdrivalinvestorType };
    },
    async prepare(input, order) {
      // The end date is checked before any face value is asked for, so a loan that fails here
      // costs no further request.
      if (!(await endsOnTradeDay(order, desk))) return undefined;
      const [pledged, list] = [pledgedIn(order), input['impawn_list'] as readonly PledgedEntry[]];
      const single = pledged && (await pledgedFace(desk, pledged, order.form.values['instrqty']));
      const faces = isMultiple(order) ? list.map(({ denomination }) => denomination) : [single];
      // A missing face counts as 0 in this sum, which would make the total too small. That is why
      // the next line looks for undefined first: faces of 100000 and undefined add up to 100000,
      // but the fault reported is the missing face, and the total is not judged.
      const total = add(0, ...faces.map((face) => face ?? 0));
      const fault = faces.includes(undefined) ? '无法取得质押券的面值，请稍后重试' : faceFault(total);
      if (fault) {
        // The fault is attached to the field that is visible in the current mode; on the other one
        // the user would not see it.
        order.form.invalidate(fault, isMultiple(order) ? 'impawn_list' : 'instrqty');
        return undefined;
      }
      // Faces are matched to entries by position, so both must keep the same order. The entries
      // are copied, and those in `input` stay as they were.
      const impawn_list = list.map((entry, at) => ({ ...entry, denomination: faces[at] }));
      return { impawn_list, total_ticketprice: total };
    },
    subject: [
      { title: '借入债券', value: ({ stkcode, stkname }) => `${textOf(stkcode)} ${textOf(stkname)}` },
      {
        title: '借入数量',
        value: ({ instrqty, stktype }) => `${formatQty(textOf(instrqty))} ${unitOf(textOf(stktype))}`,
      },
      {
        title: '到期年利率',
        // The record holds the rate in wire form, so it is converted back before display. A blank
        // rate gives an empty text instead of a percent sign with no real number.
        value: ({ price }) => (isBlankValue(price) ? '' : `${toFixed(roads.loanRate.toForm(price), 2)}%`),
      },
      { title: '借贷期限', value: ({ buybackDays }) => `${textOf(buybackDays)} 天` },
      { title: '归还日期', value: ({ buybackMatchdate }) => readDay(textOf(buybackMatchdate)) },
      ...pledgedDetails(desk),
    ],
    details: [
      ...partnerDetails(partners),
      { title: '合约号', value: textIn('cbpconfer_id') },
      { title: '备注', value: textIn('buybackRemark') },
    ],
  };
}

/** Whoever trades through a broker of institutions is found by the number of the contract. */
const lacksNumber = ({ trdrivalinvestorType, cbpconfer_id }: TradeRow) =>
  trdrivalinvestorType === Bond_Investor_Type.JGJJ && isBlankValue(cbpconfer_id);
/**
 * Stands in for the library's result in `validate`, so it has to carry the same `shouldDoOrder`
 * flag; `errorField` names the contract number as the field to fill in.
 */
const numberNeeded = {
  ...{ hasError: true, shouldDoOrder: false, errorField: 'cbpconfer_id' },
  errorMsg: '交易对手方的交易主体类型为“机构经纪”，请确认填写【合约号】后下单',
};

/**
 * `firstLoan` calls this while it builds its object, so it must not be called before this module
 * has finished loading. The total shown is the `total_ticketprice` that `prepare` returns.
 */
const pledgedDetails = ({ cache }: AgreementDesk): readonly Detail[] => [
  {
    title: '质押券',
    value: ({ impawn_list }: TradeRow) =>
      (impawn_list as readonly PledgedEntry[])
        .map((entry) => `${pledgedName(cache, entry)} ${formatQty(entry.impawnqty)}张`)
        .join('、'),
  },
  { title: '质押面值总额', value: ({ total_ticketprice }) => `${formatMoneyDefault(numberOf(total_ticketprice))} 元` },
];
