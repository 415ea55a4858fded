import {
  Bond_Investor_Type,
  entrustProp,
  FixedIncomeType,
  bsFlagConst as f,
  marketType,
  OriParamValue,
  PBDicts,
  type TradeRow,
  textOf,
} from '@ob/trade';

// With whom a trade was agreed on. Managers may leave that to the dealer who declares it.

export interface OtherSideField {
  readonly label: string;
  /** Records and requests have it under several names; the first that is filled in counts. */
  readonly names: readonly [string, ...string[]];
  /** What the address book calls it. */
  readonly ofBook?: string;
  readonly isOptional?: boolean;
}

const number: OtherSideField = { label: '约定编号', names: [PBDicts.FN_REPUR_CBPCONFER_ID, PBDicts.FN_CONTRACTNO] };
/** Shenzhen asks for it only where a broker stands between. */
const numberOfBrokers: OtherSideField = { ...number, isOptional: true };
const brokers: readonly string[] = [Bond_Investor_Type.JGJJ, Bond_Investor_Type.GRJJ];
const trader: OtherSideField = {
  ...{ label: '对方交易员', ofBook: 'trader_id' },
  names: [PBDicts.FN_TRDRIVALTRADER, PBDicts.FN_CONTACTOR],
};
const investor: OtherSideField = {
  ...{ label: '对方主体', ofBook: 'investor_id' },
  names: [PBDicts.FN_REPUR_EX_OPPO_TRDRIVAL_INVESTOR],
};
const company: OtherSideField = {
  ...{ label: '对方交易商', ofBook: 'agency_no' },
  names: [PBDicts.FN_REPUR_EX_OPPO_TRDRIVAL_COMPANY],
};
const seat: OtherSideField = { label: '对方席号', names: [PBDicts.FN_TARGETSEAT], ofBook: 'targetseat' };
const contact: readonly OtherSideField[] = [
  { label: '联系人', names: [PBDicts.FN_CONTACTOR, PBDicts.FN_TRDRIVALTRADER], ofBook: 'contactor', isOptional: true },
  { label: '联系方式', names: [PBDicts.FN_CONTACTINFOR], ofBook: 'contactinfo', isOptional: true },
];

const companyName: OtherSideField = {
  ...{ label: '交易商名称', ofBook: 'partyName' },
  names: [PBDicts.FN_REPUR_EX_OPPO_TRDRIVAL_TRADER_NAME],
};

type Told = (row: TradeRow) => readonly OtherSideField[];
const toldFor = (flags: readonly string[], told: Told) => flags.map((flag) => [flag, told] as const);

const told = new Map<string, Told>([
  ...toldFor([f.DZJYB, f.DZJYS, f.HBQRMR, f.HBQRMC, f.QRWTMR, f.QRWTMC], () => [seat, number]),
  ...toldFor([f.YXB, f.YXS, f.DJB, f.DJS], () => contact),
  // who offers to all names nobody, and who answers an offer names that
  ...toldFor([f.GDSYMR, f.GDSYMC], (row) =>
    row[PBDicts.FN_FIXIDINCOME_TYPE] === FixedIncomeType.specify ? [trader, number] : [],
  ),
  // an intention names nobody, and answers go to who has declared
  ...toldFor(
    [f.XYZHG, f.XYNHG],
    (row) =>
      ({
        [entrustProp.XYHGCJSB]: [trader, company, companyName],
        [entrustProp.XYHGCSJY]: [trader, investor, company],
      })[textOf(row[PBDicts.FN_REPUR_TRADEDECLARE_TYPE])] ?? [],
  ),
  ...toldFor([f.ZQJRCSJYSB], () => [trader, investor, company]),
  ...toldFor([f.XQBXSSB, f.XQSXSSB], (row) =>
    row[PBDicts.FN_MARKET] === marketType.sz ? [trader, investor, numberOfBrokers] : [trader, company, number],
  ),
]);

/** What is told of the other side. Nothing of trades in the book. */
export const otherSideOf = (row: TradeRow): readonly OtherSideField[] =>
  told.get(textOf(row[PBDicts.FN_BSFLAG]))?.(row) ?? [];

export const otherSideValue = (row: TradeRow, { names }: OtherSideField): string =>
  names.map((name) => textOf(row[name])).find(Boolean) ?? '';

/** What kind of entity its manager has named, where he has. */
const investorTypeOf = (row: TradeRow): unknown =>
  OriParamValue.getVal(row[PBDicts.FN_ORI_PARAM_VALUE_INSTR_STK], OriParamValue.Module.FixedIncome)[
    'trdrivalinvestorType'
  ];

/** What has to be told of the other side before the exchange takes the trade, and isn't. `type`: what kind of entity that is. */
export const untoldOf = (row: TradeRow, other = row, type = investorTypeOf(row)): OtherSideField | undefined =>
  otherSideOf(row).find((field) => {
    const isNeeded = !field.isOptional || (field === numberOfBrokers && brokers.includes(textOf(type)));
    return isNeeded && !otherSideValue(other, field);
  });
