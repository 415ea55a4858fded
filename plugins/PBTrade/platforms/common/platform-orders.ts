import {
  accountBusiFlag,
  type BusinessType,
  bsFlagConst,
  FixedIncomeTradingType,
  FixedIncomeType,
  formatQty,
  getFixedIncomeBsflag,
  getSettleTypeList,
  isBondStkType,
  marketType,
  mul,
  nextInterest,
  numberOf,
  PB_MENU,
  PBDicts,
  type TradeCache,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import {
  type BondRules,
  bySide,
  type DeclaredBusiness,
  type DeclaredOrder,
  type DeclaredRules,
  type Detail,
  declared,
  declaredFields,
} from '../../order-entry/common/declared-order';
import type { OrderField } from '../../order-entry/common/order-business';

// Bonds on the exchanges' fixed-income platforms: agreed with a partner, or offered to all at a firm price. One table says
// what differs between the platforms.

export interface PlatformDesk {
  readonly cache: Pick<TradeCache, 'bond'>;
  /** How a bond is traded on its platform: the smallest quantity and its unit. */
  unitOf(market: string, stkcode: string, tradingtype: string): Promise<TradeRow>;
  /** The caption of a code in one of the firm's dictionaries. */
  text(dictionary: 'settle_type' | 'settle_period', code: string): string;
  /** Has signed for what has to be signed for. */
  readonly declare: NonNullable<DeclaredBusiness['prepare']>;
  /** Has looked up who the other side is, as Shenzhen's exchange knows it. */
  readonly counterparty: NonNullable<DeclaredBusiness['lookUp']>;
  /** Who declares says how it is settled. */
  choosesSettlement(): boolean;
  /** The smallest deal of a declaration is told to the exchange. */
  hasMinimumDeals(): boolean;
}

export interface Platform {
  readonly type: BusinessType;
  readonly menuid: number;
  readonly market: string;
  /** How it settles where nobody says. */
  readonly usualSettlement?: string;
  rules(bond: BondRules): BondRules['fixedIncome'];
  /** Who declares, as the platform wants to know it. */
  own(account: TradeRow): TradeRow;
}

/** A typed field of a declaration, and what it is called in full where its question shows it. */
type Told = readonly [name: string, label: string, title?: string];

interface Way {
  readonly name: string;
  /** Above its question, where that isn't its name. */
  readonly question?: string;
  readonly platform: Platform;
  readonly isFirm: boolean;
  readonly told: readonly Told[];
  /** Who declares, as its question says it. */
  readonly ownTold?: readonly (readonly [name: string, title: string])[];
  bsflagOf(opType: string): string;
  readonly more?: TradeRow;
}

const { consult, click } = FixedIncomeTradingType;
const { GDSYMR, GDSYMC, XQBXSSB, XQSXSSB } = bsFlagConst;

export const shanghai: Platform = {
  ...{ type: 'sh_fixedincome', menuid: PB_MENU.BOND_SH_FIXINCOME, market: marketType.sh },
  usualSettlement: '104',
  rules: ({ fixedIncome }) => fixedIncome,
  own: (account) => ({ trader_id: account[PBDicts.FN_REPUR_TRADER_ID] }),
};
export const shenzhen: Platform = {
  ...{ type: 'sz_fixedincome', menuid: PB_MENU.BOND_SZ_FIXINCOME, market: marketType.sz },
  rules: ({ szFixedIncome }) => szFixedIncome,
  own: (account) => ({
    trader_id: account[PBDicts.FN_REPUR_TRADER_ID_SZ],
    bond_investor_id: account[PBDicts.FN_INVESTOR_ID_SZ],
    account_name: account['fundacctfullname'],
  }),
};
export const beijing: Platform = {
  ...{ type: 'bj_fixedincome', menuid: PB_MENU.BOND_BJ_FIXINCOME, market: marketType.NT },
  rules: ({ bjFixedIncome }) => bjFixedIncome,
  // codes of its own, which stand beside those of Shanghai
  own: ({ trader_id_bj, agency_no_bj }) => ({ trader_id: trader_id_bj, agency_no: agency_no_bj }),
};

/** What the address book calls the other side's codes. */
const partners: Readonly<Record<string, string>> = {
  ...{ contactor: 'trader_id', trdrivaltrader: 'trader_id' },
  ...{ trdrivalinvestor: 'investor_id', trdrivalcompany: 'agency_no' },
};

const number: Told = ['cbpconfer_id', '约定编号'];

/** Who answers a firm price takes at least so much of it. */
const minimum = {
  ...{ name: 'min_deal_amount', label: '最小成交', kind: 'number', value: '' },
  props: { unit: '张', decimals: 0 },
} as const;

const ways: readonly Way[] = [
  {
    ...{ platform: shanghai, name: '协商成交申报', isFirm: false, bsflagOf: bySide(GDSYMR, GDSYMC) },
    told: [
      ['contactor', '对方交易员'],
      ['contractNo', '约定编号'],
    ],
    more: { fixincomeType: FixedIncomeType.specify },
  },
  {
    ...{ platform: shanghai, name: '点击成交申报', isFirm: true, bsflagOf: bySide(GDSYMR, GDSYMC), told: [] },
    more: { fixincomeType: FixedIncomeType.ensure },
  },
  {
    ...{ platform: shenzhen, name: '协商成交申报', isFirm: false, bsflagOf: bySide(XQBXSSB, XQSXSSB) },
    told: [
      ['trdrivaltrader', '对方交易员', '对方交易员代码'],
      ['trdrivalinvestor', '对方主体', '对方交易主体代码'],
      number,
      ['remark', '申报备注'],
    ],
  },
  {
    ...{ platform: shenzhen, name: '点击成交报价', question: '点击成交申报', isFirm: true, told: [] },
    bsflagOf: (opType) => getFixedIncomeBsflag(opType, FixedIncomeType.ensure) ?? '',
    ownTold: [
      ['trader_id', '本方交易员代码'],
      ['bond_investor_id', '本方交易主体代码'],
      ['account_name', '投资者名称'],
    ],
  },
  {
    ...{ platform: beijing, name: '协商成交申报', isFirm: false, bsflagOf: bySide(XQBXSSB, XQSXSSB) },
    told: [
      ['trdrivaltrader', '对方交易员', '对方交易员代码'],
      ['trdrivalcompany', '对方交易商', '对方交易商代码'],
      number,
    ],
  },
];

function describe(desk: PlatformDesk, way: Way): DeclaredBusiness {
  const { platform, name, question = name, isFirm, told, ownTold = [], bsflagOf, more } = way;
  const text = (field: string) => (input: TradeRow) => textOf(input[field]);
  const settling = ({ stock }: DeclaredOrder) =>
    stock && desk.choosesSettlement() ? getSettleTypeList(desk.cache, stock.market, stock.stkcode, desk.text) : [];
  /** The chosen way of settling, where the bond still has it; else its first. */
  const settleOf = (order: DeclaredOrder) => {
    const offered = settling(order).map(({ value }) => value);
    const chosen = textOf(order.form.values['settle_type']);
    if (!desk.choosesSettlement()) return platform.usualSettlement ?? '';
    return offered.includes(chosen) ? chosen : (offered[0] ?? platform.usualSettlement ?? '');
  };
  const hasMinimum = platform === shenzhen && isFirm && desk.hasMinimumDeals();
  const typed = [...told.map(([field]) => field), ...(hasMinimum ? [minimum.name] : [])];
  const partner = Object.fromEntries(told.flatMap(([field]) => (field in partners ? [[field, partners[field]!]] : [])));
  return {
    ...declared,
    ...{ type: platform.type, menuid: platform.menuid, name, question, bsflagOf, partner },
    fields: (order) => [
      ...declaredFields(order),
      ...told.map(
        ([field, label]): OrderField => ({ name: field, label, kind: field in partner ? 'partner' : 'text' }),
      ),
      { ...minimum, hidden: !hasMinimum },
      {
        ...{ name: 'settle_type', label: '结算方式', kind: 'select', hidden: () => !settling(order).length },
        props: () => ({ options: settling(order), value: settleOf(order) }),
      },
    ],
    lines: ['opType', 'stock', 'price', ['num', 'face'], 'projectid', ...typed, 'settle_type'],
    steps: ['stock', 'price', 'num', ...typed],
    admits: ({ market, stktype, stkcode }) => market === platform.market && isBondStkType(stktype, stkcode),
    serves: ({ busiflag }) => busiflag === accountBusiFlag.stock,
    ...(platform === shenzhen && !isFirm && { lookUp: desk.counterparty }),
    prepare: desk.declare,
    rules: (bond) => rulesOf(platform.rules(bond), isFirm),
    async factsOf({ market, stkcode }) {
      return { priceUnitInfo: await desk.unitOf(market, stkcode, isFirm ? click : consult) };
    },
    input(order) {
      const settle_type = settleOf(order);
      const account = order.asset as TradeRow | undefined;
      return { ...more, ...(account && platform.own(account)), settle_type, settle_period: settle_type };
    },
    isFace: true,
    details: [
      accruedInterest(desk.cache),
      ...(desk.choosesSettlement() ? settlement(desk.text) : []),
      ...told.map(([field, label, title = label]) => ({ title, value: text(field) })),
      { title: '最小成交数量', value: ({ [minimum.name]: most }) => (most ? `${formatQty(textOf(most))} 张` : '') },
      ...ownTold.map(([field, title]) => ({ title, value: text(field) })),
    ],
  };
}

/** What is paid for the bonds besides their price. */
export const accruedInterest = (cache: PlatformDesk['cache']): Detail => ({
  title: '应计利息',
  value({ market, stkcode, num }) {
    const interest = nextInterest(cache, textOf(market), textOf(stkcode));
    return `${toFixed(mul(interest, numberOf(num) || 0), 2)} 元`;
  },
});

/** As it is sent. */
export const settlement = (text: PlatformDesk['text']): readonly Detail[] => [
  { title: '结算方式', value: (input) => text('settle_type', textOf(input['settle_type'])) },
  { title: '结算周期', value: (input) => text('settle_period', textOf(input['settle_period'])) },
];

const rulesOf = (rules: BondRules['fixedIncome'], isFirm: boolean): DeclaredRules => ({
  validate: (input, isTrader) =>
    isFirm ? rules.validate.priceDeclare(input) : rules.validate.matchDeclare(input, isTrader),
  ...(!isFirm && { missing: (input: TradeRow) => rules.validateOptionParam(input) }),
  available: (input) => (isFirm ? rules.getFirmPriceCalcInfo(input) : rules.getNamedCounterpartyCalcInfo(input)),
  send: (input) => rules.instrOrder(input),
});

/** The forms of a platform's tab. */
export const platformForms = (type: BusinessType, desk: PlatformDesk): readonly DeclaredBusiness[] =>
  ways.filter(({ platform }) => platform.type === type).map((way) => describe(desk, way));
