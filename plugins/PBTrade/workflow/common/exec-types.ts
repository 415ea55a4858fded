import {
  bondPledge,
  bondPutOption,
  bsFlagConst,
  collaTransfer,
  PBDicts as F,
  fundRedemption,
  IPOTrade,
  isBlockTradeFlag,
  isFixedIncomeFlag,
  isFtMarket,
  isHedge,
  isHKMarket,
  isPreferredStockAssign,
  isQuoteRepoTrade,
  isRepoTrade,
  isSHRepurchaseAgreement,
  isSZBondLendingAgreement,
  isSZRepurchaseAgreement,
  marginTradeRe,
  marketType,
  PriceMode,
  type TradeRow,
  textOf,
  transferBank,
} from '@ob/trade';

// What a dealer may say about an instruction that he carries out, by what is traded.

type Test = (row: TradeRow) => boolean;
const flagOf = (row: TradeRow) => textOf(row[F.FN_BSFLAG]);
const marketOf = (row: TradeRow) => textOf(row[F.FN_MARKET]);
const flagIn = (flags: readonly string[]): Test => {
  const known = new Set(flags);
  return (row) => known.has(flagOf(row));
};
const onPlatform =
  (market: string): Test =>
  (row) =>
    marketOf(row) === market && isFixedIncomeFlag(flagOf(row));

/** The first that fits. */
const types = {
  hedge: isHedge,
  preferredStockAssign: (row) => isPreferredStockAssign(flagOf(row)),
  SHFixedincomeTrade: onPlatform(marketType.sh),
  SZFixedincomeTrade: onPlatform(marketType.sz),
  BJFixedincomeTrade: (row) => isFixedIncomeFlag(flagOf(row)),
  blockTrade: (row) => isBlockTradeFlag(flagOf(row)),
  quoteRepo: (row) => isQuoteRepoTrade(flagOf(row)),
  bondPutOption: flagIn(bondPutOption),
  bondPledge: flagIn(bondPledge),
  collaTransfer: flagIn(collaTransfer),
  transferBank: flagIn(transferBank),
  hkTrade: (row) => isHKMarket(marketOf(row)),
  SHRepurchaseAgreementTrade: isSHRepurchaseAgreement,
  SZRepurchaseAgreementTrade: isSZRepurchaseAgreement,
  otcFund: (row) => marketOf(row) === marketType.CW,
  fundRedemption: flagIn(fundRedemption),
  futureTrade: (row) => isFtMarket(marketOf(row)),
  bondTrade: flagIn([bsFlagConst.BONDB, bsFlagConst.BONDS]),
  marginTradeRe: flagIn(marginTradeRe),
  bondLending: (row) => isSZBondLendingAgreement(flagOf(row), marketOf(row)),
  common: () => true,
} satisfies Record<string, Test>;
export type InstrTradeType = keyof typeof types;

export function getTradeType(row: TradeRow): InstrTradeType {
  return (Object.keys(types) as InstrTradeType[]).find((type) => types[type](row))!;
}

export interface ExecFields {
  /** Its caption. A rate is shown in percent, and kept as a fraction. */
  readonly price?: string;
  readonly isRate?: boolean;
  /** It may be carried out in parts. */
  readonly hasParts?: boolean;
  /** Bonds: how many there are can be told by their face value. */
  readonly hasFace?: boolean;
}

const traded: ExecFields = { price: '执行价格', hasParts: true };
const agreed: ExecFields = { price: '执行价格' };
const hasFace = true;
/** What is neither traded at a price nor in parts isn't named. */
const fields: Readonly<Partial<Record<InstrTradeType, ExecFields>>> = {
  ...{ common: traded, futureTrade: traded, hkTrade: traded, bondTrade: { ...traded, hasFace } },
  ...{ preferredStockAssign: agreed, blockTrade: agreed, bondPledge: { hasFace }, bondPutOption: { hasFace } },
  SHFixedincomeTrade: { ...agreed, hasFace },
  SZFixedincomeTrade: { ...agreed, hasFace },
  BJFixedincomeTrade: { ...agreed, hasFace },
  SHRepurchaseAgreementTrade: { price: '回购利率', isRate: true, hasFace },
  SZRepurchaseAgreementTrade: { price: '回购利率', isRate: true, hasFace },
  bondLending: { price: '到期年利率', isRate: true, hasFace },
};

/** Of these the price isn't the dealer's, or there is none: who subscribes twice is heard once. */
const hasIssuersTerms = flagIn([...IPOTrade, bsFlagConst.ETFSG, bsFlagConst.ETFSH, bsFlagConst.WSXJRG]);
/** At the price that the contract names. */
const isExercise = flagIn([bsFlagConst.QQRGXQ, bsFlagConst.QQRHXQ]);

/** Orders at the market's price have none of their own. */
export function execFieldsOf(row: TradeRow): ExecFields {
  if (hasIssuersTerms(row)) return {};
  if (isExercise(row)) return { hasParts: true };
  const { price, ...others } = fields[getTradeType(row)] ?? {};
  const isAtMarket = textOf(row[F.FN_PRICEMODE]) === PriceMode.MARKET_PRICE;
  return {
    ...others,
    ...(price && !isAtMarket && { price: isRepoTrade(flagOf(row)) ? '执行利率' : price }),
    ...(isRepoTrade(flagOf(row)) && { hasFace }),
  };
}
