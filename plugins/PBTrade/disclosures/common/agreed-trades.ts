import {
  bsFlagConst,
  businessProps,
  isBondStkType,
  isGpStkType,
  OriParamValue,
  opTypeConst,
  PBDicts,
  signAgreement,
  subStkType_const,
  type TradeRow,
  textOf,
} from '@ob/trade';

// What is signed for a trade that two sides have agreed on: whose shares change hands, and that some bonds are for
// professionals who know them.

/** What kind of shares changes hands. */
export const reductionTypes = { unrestricted: '0', restricted: '1', bidding: '2', holder: '3' } as const;

const { unrestricted, restricted, bidding, holder } = reductionTypes;
const { DZJYB, DZJYS } = bsFlagConst;

export const reductionChoices = [
  { value: unrestricted, label: '无限售股份' },
  { value: restricted, label: '限售股份' },
  { value: bidding, label: '竞价取得股份' },
  { value: holder, label: '股东股份' },
];

const shareAgreements: Readonly<Record<string, readonly [buy: string, sale: string]>> = {
  [restricted]: [signAgreement.bTradeBuyLimit, signAgreement.bTradeSaleLimit],
  [unrestricted]: [signAgreement.bTradeBuyUnLimit, signAgreement.bTradeSaleUnLimit],
  [bidding]: [signAgreement.bTradeBidBuyUnLimit, signAgreement.bTradeBidSaleUnLimit],
};

const isBuying = (bsflag: string) => businessProps[bsflag]?.opType === opTypeConst.Buy;

/** Block trades of shares say which shares they are. */
export function saysWhichShares(bsflag: string, stktype: string): boolean {
  return (bsflag === DZJYB || bsflag === DZJYS) && isGpStkType(stktype);
}

export interface SecurityKind {
  readonly stktype?: string | undefined;
  readonly stkcode?: string;
  readonly substktype?: unknown;
}

/** The agreement that a trade needs, or nothing. */
export function agreementOf(bsflag: string, security: SecurityKind, reduction: unknown): string | undefined {
  const { stktype = '', stkcode, substktype } = security;
  const side = isBuying(bsflag) ? 0 : 1;
  if (saysWhichShares(bsflag, stktype)) return shareAgreements[textOf(reduction) || unrestricted]?.[side];
  // convertible bonds that were placed with a few
  const isSpecific = isBondStkType(stktype, stkcode) && textOf(substktype) === subStkType_const.DXKZZ;
  return isSpecific ? [signAgreement.specificBondBuy, signAgreement.specificBondSale][side] : undefined;
}

/** Who has to be asked about his shares first, and by whom. Nothing for any other shares. */
export function holderHint(reduction: unknown, bsflag: string): string {
  if (reduction !== holder) return '';
  const whom = isBuying(bsflag) ? '对手方和客户经理' : '客户经理';
  return `请联系您的${whom}核实股份情况后再行申报`;
}

/** What the agreement is about, by the names of its places. */
export type Places = Readonly<Record<string, string>>;

const escapes: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };
const escaped = (text: string) => text.replace(/[&<>"]/g, (sign) => escapes[sign]!);

/** The firm's text has places like "##STK_CODE##". Those that nobody knows stay empty. */
export const withPlaces = (html: string, places: Places): string =>
  html.replace(/##(\w+)##/g, (_mark, name: string) => escaped(places[name] ?? ''));

export const signedContent = (places: Places): string =>
  Object.entries(places)
    .map(([name, value]) => `[${value}=${name}];`)
    .join('');

/** With whom it was agreed on, and under which number: each business and each screen calls these otherwise. */
export function partnerOf(trade: TradeRow): Readonly<Record<'targetSeat' | 'contractNo', string>> {
  const first = (...names: readonly string[]) => names.map((name) => textOf(trade[name])).find(Boolean) ?? '';
  return {
    targetSeat: first('targetSeat', 'targetseat', 'trdrivaltrader', 'contactor'),
    contractNo: first('contractno', 'contractNo', 'cbpconfer_id'),
  };
}

/** What is kept of an order whose shares somebody else signs for. */
export const declaredShares = (reductionType: unknown): TradeRow => ({ reductionType });

/** What its manager has said of the shares. The record has a field for that, too, but with a character's code. */
export const reductionOf = (instr: TradeRow): unknown =>
  OriParamValue.getVal(instr[PBDicts.FN_ORI_PARAM_VALUE_INSTR_STK])['reductionType'];
