import {
  type BusinessType,
  bsFlagConst,
  type Day,
  Dict,
  isSHRepurchaseAgreement,
  isSZBondLendingAgreement,
  isSZRepurchaseAgreement,
  marketType,
  brpContractStatus as status,
  type TradeRow,
  textOf,
} from '@ob/trade';

// Contracts of agreed repos and loans that run, as the firm pushes them: rates and ratios are fractions. Those of pledge
// repos stand among them, whose rates are percentages: they are none of ours.

/** Businesses of the bond page that two sides agree on, and that run on for days. */
export type AgreementType = Extract<BusinessType, 'sh_repurchase' | 'sz_repurchase' | 'sz_bond_lending'>;

const belongs: Readonly<Record<AgreementType, (row: TradeRow) => boolean>> = {
  sh_repurchase: isSHRepurchaseAgreement,
  sz_repurchase: isSZRepurchaseAgreement,
  sz_bond_lending: ({ bsflag, market }) => isSZBondLendingAgreement(textOf(bsflag), textOf(market)),
};

export const isContractOf = (type: AgreementType, row: TradeRow): boolean => belongs[type](row);

/** Whether the account has borrowed: money against bonds, or bonds. The other side has lent. */
export function hasBorrowed({ bsflag }: TradeRow): boolean {
  const flag = textOf(bsflag);
  return flag === bsFlagConst.XYZHG || Dict.lendingDirection[flag] === '证券借入';
}

/** By which both sides and the exchange know it. */
export const contractSno = ({ market, orig_report_id, trdmatchid }: TradeRow): string =>
  textOf(textOf(market) === marketType.sz ? orig_report_id : trdmatchid);

/** A day on which nothing is settled lies between: it is due until the next one that is. */
export type Due = 'earlier' | 'today' | 'later';

export interface BusinessDays {
  today(): Day;
  /** The day itself where it is one of trading, or the next. */
  settledOn(day: Day): Day;
}

export function dueOf({ bb_matchdate }: TradeRow, { today, settledOn }: BusinessDays): Due {
  const [day, now] = [textOf(bb_matchdate), today()];
  if (day > now) return 'later';
  return day === now || settledOn(day) >= now ? 'today' : 'earlier';
}

export interface ContractKind {
  readonly id: 'all' | 'mature' | 'premature' | 'overdue';
  readonly label: string;
  readonly states: readonly string[];
  readonly due?: Due;
}

const { effect, buyback, continueRep, pledgedChangeRep, freePledgeRep, confirm } = status;

export const contractKinds: readonly ContractKind[] = [
  {
    ...{ id: 'all', label: '未结算协议' },
    states: [effect, buyback, continueRep, pledgedChangeRep, freePledgeRep, confirm],
  },
  { id: 'mature', label: '到期协议', states: [effect, continueRep, confirm], due: 'today' },
  { id: 'premature', label: '未到期协议', states: [effect, pledgedChangeRep, confirm], due: 'later' },
  { id: 'overdue', label: '过期协议', states: [effect, freePledgeRep, confirm], due: 'earlier' },
];

export const isOfKind = ({ states, due }: ContractKind, row: TradeRow, days: BusinessDays): boolean =>
  states.includes(textOf(row['brp_contract_status'])) && (!due || dueOf(row, days) === due);
