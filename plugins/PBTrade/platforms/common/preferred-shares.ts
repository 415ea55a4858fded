import {
  type Account,
  accountBusiFlag,
  bsFlagConst,
  canTrade,
  marketType,
  PB_MENU,
  type Security,
  stkType_const,
  type TradeRow,
  textOf,
} from '@ob/trade';
import {
  bySide,
  type DeclaredBusiness,
  type DeclaredRules,
  declared,
  declaredFields,
} from '../../order-entry/common/declared-order';
import type { NegotiatedTradeRules } from '../../rules/common/negotiated-trades';

// Preferred shares of the third board: two sides agree on a transfer and declare it with the same number, or one declares a
// price to everybody.

const { HBQRMR, HBQRMC, DJB, DJS } = bsFlagConst;
const kinds: readonly string[] = [stkType_const.gkyxg, stkType_const.fgkyxg];

export const isPreferredShare = ({ market, stktype }: Pick<Security, 'market' | 'stktype'>): boolean =>
  market === marketType.NT && kinds.includes(stktype);

/** Who trades without the passwords of accounts has those alone that were given to him. `traded`: those that the user may trade. */
export const mayTransfer = (
  account: Pick<Account, 'busiflag' | 'projectid'>,
  { isAgency, traded }: { readonly isAgency: boolean; readonly traded: readonly unknown[] },
): boolean =>
  account.busiflag === accountBusiFlag.stock &&
  traded.some((projectid) => textOf(projectid) === textOf(account.projectid)) &&
  (!isAgency || canTrade(account, { isAgency }));

export interface PreferredDesk {
  readonly rules: NegotiatedTradeRules;
  /** Whether the user can declare for the account. */
  serves(account: Account): boolean;
}

const labels: Readonly<Record<string, string>> = { opType: '买卖方向', price: '证券价格' };
const text = (name: string) => (input: TradeRow) => textOf(input[name]);

export const rulesOf = (rules: NegotiatedTradeRules): DeclaredRules => ({
  validate: (input, isTrader) => rules.validate(input, isTrader),
  missing: (input) => rules.validateOptionParam(input),
  available: (input) => rules.getTradeAvaliCalcInfo(input),
  send: (input) => rules.instrOrder(input),
});

/** 互报成交 and 定价, in this order. */
export function preferredForms({ rules, serves }: PreferredDesk): readonly DeclaredBusiness[] {
  const business = {
    ...declared,
    ...{
      type: 'preferred_stock_assign',
      menuid: PB_MENU.NEEQ_PREFERRED_STOCK_ASSIGN,
      market: marketType.NT,
      unit: '股',
    },
    fields: (order) => declaredFields(order).map((field) => ({ ...field, label: labels[field.name] ?? field.label })),
    lines: ['opType', 'stock', 'price', 'num', 'projectid'],
    admits: isPreferredShare,
    serves,
    rules: () => rulesOf(rules),
    details: [],
  } satisfies Partial<DeclaredBusiness>;
  return [
    {
      ...{ ...business, name: '互报成交申报', bsflagOf: bySide(HBQRMR, HBQRMC) },
      fields: (order) => [
        ...business.fields(order),
        { name: 'targetSeat', label: '对方席号', kind: 'partner' },
        { name: 'targetSecUid', label: '对方股东', kind: 'text' },
        { name: 'contractNo', label: '约定编号', kind: 'text' },
      ],
      partner: { targetSeat: 'targetseat' },
      lines: [...business.lines, 'targetSeat', 'targetSecUid', 'contractNo'],
      steps: ['stock', 'price', 'num', 'targetSeat', 'contractNo'],
      details: [
        { title: '对方席号', value: text('targetSeat') },
        { title: '对方股东账户', value: text('targetSecUid') },
        { title: '约定编号', value: text('contractNo') },
      ],
    },
    { ...business, name: '定价申报', bsflagOf: bySide(DJB, DJS) },
  ];
}
