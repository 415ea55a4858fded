/*
 * Describes block trades as data for the form of declared orders: a negotiated deal, an intention
 * and a priced declaration. They spread one base, which hands checks, available amounts and
 * sending to the host's `blockTrade` rules, and differ in their extra fields, details and pair of
 * side flags. The negotiated one is a function because its caller supplies the step that runs as
 * `prepare`.
 */
import { accountBusiFlag, bsFlagConst, isBondStkType, PB_MENU, stkType_const, type TradeRow, textOf } from '@ob/trade';
import { reductionChoices, reductionTypes, saysWhichShares } from '../../disclosures/common/agreed-trades';
import {
  type BondRules,
  bySide,
  type DeclaredBusiness,
  type DeclaredOrder,
  type DeclaredRules,
  declared,
  declaredFields,
  type Figure,
} from '../../order-entry/common/declared-order';

// Large trades that two sides agree on, away from the book. Who looks for another side declares an intention.

/** Has signed for what has to be signed for. */
export type Declare = NonNullable<DeclaredBusiness['prepare']>;

const { DZJYB, DZJYS, YXB, YXS, DJB, DJS } = bsFlagConst;

/**
 * Called through the object, so that the methods keep their `this`; handed over bare they would
 * lose it.
 */
const rules = ({ blockTrade }: BondRules): DeclaredRules => ({
  validate: (input, isTrader) => blockTrade.validate(input, isTrader),
  missing: (input) => blockTrade.validateOptionParam(input),
  available: (input) => blockTrade.getCalcInfo(input),
  send: (input) => blockTrade.instrOrder(input),
});

const { gp, gkyxg, fgkyxg, reits } = stkType_const;
/** Besides bonds. */
const kinds: readonly string[] = [gp, gkyxg, fgkyxg, reits];

const blockTrade = {
  ...declared,
  type: 'block_trade',
  menuid: PB_MENU.BOND_BLOCK_TRADE,
  lines: ['opType', 'stock', 'price', ['num', 'face'], 'projectid'],
  rules,
  // A bond is told by type and code together, the other kinds by their type alone.
  admits: ({ stktype, stkcode }) => isBondStkType(stktype, stkcode) || kinds.includes(stktype),
  serves: ({ busiflag }) => busiflag === accountBusiFlag.stock,
} satisfies Partial<DeclaredBusiness>;

const text = (name: string) => (input: TradeRow) => textOf(input[name]);

const { unrestricted } = reductionTypes;
/**
 * Depends on the side and the stock, so it can change while the form is filled in. Both the
 * field's visibility and the order's input ask here, which keeps them in agreement.
 */
const isOfShares = ({ stock, bsflag }: DeclaredOrder) => saysWhichShares(bsflag, stock?.stktype ?? '');

/** The other side has to declare it. */
function ownSeat({ asset, stock, host }: DeclaredOrder): readonly Figure[] {
  const value = asset && stock && host.rules.bond.blockTrade.getSeat(asset.projectid, stock.market);
  // Without an asset, a stock or a seat there is no figure at all, rather than a label with
  // nothing beside it.
  return value ? [{ label: '本方席号', value }] : [];
}

/** Both sides declare it with the same number. */
export const negotiated = (declare: Declare): DeclaredBusiness => ({
  ...blockTrade,
  name: '协商成交',
  fields: (order) => [
    ...declaredFields(order),
    {
      ...{ name: 'reductionType', label: '股票类别', kind: 'select', value: unrestricted },
      hidden: () => !isOfShares(order),
      props: { options: reductionChoices },
    },
    { name: 'targetSeat', label: '对方席号', kind: 'partner' },
    { name: 'contractno', label: '约定编号', kind: 'text' },
  ],
  lines: [...blockTrade.lines, 'reductionType', 'targetSeat', 'contractno'],
  // Hiding the field doesn't clear its value, so it is left out here for what isn't of shares. The
  // form calls it `reductionType`, the order `isReductionType`.
  input: (order) => (isOfShares(order) ? { isReductionType: order.form.values['reductionType'] } : {}),
  prepare: declare,
  partner: { targetSeat: 'targetseat' },
  figures: { targetSeat: ownSeat },
  // The next order starts from the default again instead of inheriting the category of the last
  // one.
  sent: (order) => order.form.set({ reductionType: unrestricted }),
  steps: ['stock', 'price', 'num', 'targetSeat', 'contractno'],
  bsflagOf: bySide(DZJYB, DZJYS),
  details: [
    {
      title: '股票类别',
      // An order without a category matches no choice and shows an empty text.
      value: ({ isReductionType }) => reductionChoices.find(({ value }) => value === isReductionType)?.label ?? '',
    },
    { title: '对方席号', value: text('targetSeat') },
    { title: '约定编号', value: text('contractno') },
  ],
});

/**
 * Its `lines` replace those of the base when both are spread, which is why they repeat them first.
 */
const contact = {
  fields: (order) => [
    ...declaredFields(order),
    { name: 'contactor', label: '联系人', kind: 'partner' },
    { name: 'contactinfo', label: '联系方式', kind: 'text' },
  ],
  partner: { contactor: 'contactor', contactinfo: 'contactinfo' },
  lines: [...blockTrade.lines, 'contactor', 'contactinfo'],
  details: [
    { title: '联系人', value: text('contactor') },
    { title: '联系方式', value: text('contactinfo') },
  ],
} satisfies Partial<DeclaredBusiness>;

/**
 * `contact` has to come after `blockTrade`: the other way round the base's `lines` would win and
 * both contact fields would drop out of the layout.
 */
export const intended: DeclaredBusiness = {
  ...{ ...blockTrade, ...contact, name: '意向申报' },
  bsflagOf: bySide(YXB, YXS),
};

export const priced: DeclaredBusiness = {
  ...{ ...blockTrade, ...contact, name: '定价申报' },
  bsflagOf: bySide(DJB, DJS),
};
