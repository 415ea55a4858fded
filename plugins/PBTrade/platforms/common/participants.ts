import { type Ask, PB_LBM, type TradeRow, textOf } from '@ob/trade';
import { counterpartyDoubt, type PartnerField } from './address-book';

// Who may trade bonds on an exchange's platform: traders, the entities that they trade for, and dealers.

export interface Participant {
  readonly code: string;
  readonly name: string;
  /** Code and name of its dealer. */
  readonly dealer: string;
  readonly dealerName: string;
  /** Of an entity: what it is. */
  readonly type: string;
  /** For the address book. */
  readonly entry: Readonly<Partial<Record<PartnerField, string>>>;
}

interface LookUp {
  readonly funcid: number;
  /** In which its code or name is asked for. */
  readonly asked: string;
  readonly code: string;
  readonly name: string;
}

/** By what the address book calls their codes. */
const lookUps = {
  trader_id: { funcid: PB_LBM.BOND_TRADE_ID_INFO, asked: 'traderinfo', code: 'tradercode', name: 'tradername' },
  investor_id: {
    ...{ funcid: PB_LBM.BOND_TRADE_INVENSTOR_INFO, asked: 'investorinfo' },
    ...{ code: 'investorid', name: 'investorname' },
  },
  agency_no: { funcid: PB_LBM.BOND_TRADE_AGENCY_INFO, asked: 'memberinfo', code: 'memberid', name: 'membername' },
} as const satisfies Partial<Record<PartnerField, LookUp>>;
export type ParticipantKind = keyof typeof lookUps;

export const isParticipantKind = (column = ''): column is ParticipantKind => column in lookUps;

/** No more fit into a list. */
const MOST = 50;

const participantOf = (row: TradeRow, kind: ParticipantKind): Participant => {
  const { code, name } = lookUps[kind];
  const [own, called] = [textOf(row[code]), textOf(row[name])];
  const [dealer, dealerName] = [textOf(row['memberid']), textOf(row['membername'])];
  return {
    ...{ code: own, name: called, dealer, dealerName, type: textOf(row['investortype']) },
    entry: { partyName: dealerName || called, agency_no: dealer, [kind]: own },
  };
};

/** By a part of a code or name. Throws with the firm's reason where it gives none. */
export async function findParticipants(
  ask: Ask,
  { market, kind, text }: { market: string; kind: ParticipantKind; text: string },
): Promise<Participant[]> {
  const { funcid, asked } = lookUps[kind];
  const { errcode, errmsg, data } = await ask(funcid, { market, [asked]: text, limit_num: MOST });
  if (errcode) throw new Error(textOf(errmsg) || '没有应答');
  return data.map((row) => participantOf(row, kind));
}

export interface CheckedCounterparty {
  /** What speaks against it. */
  readonly doubt: string;
  /** What kind of entity it is: some have to name the number of the agreement. */
  readonly trdrivalinvestorType: string;
}

/**
 * Whether a trader and the entity that he is said to trade for belong to each other: by what the exchange has registered,
 * then by the user's own address book, which knows who of a dealer trades for whom.
 */
export async function checkCounterparty(
  ask: Ask,
  { market, trader, investor }: { market: string; trader: string; investor: string },
): Promise<CheckedCounterparty> {
  const find = async (kind: ParticipantKind, text: string) =>
    text ? (await findParticipants(ask, { market, kind, text })).find(({ code }) => code === text) : undefined;
  try {
    const [person, entity, book] = await Promise.all([
      find('trader_id', trader),
      find('investor_id', investor),
      trader ? ask(PB_LBM.QUERY_TRADE_PARTNER) : undefined,
    ]);
    const trdrivalinvestorType = entity?.type ?? '';
    if (!trader || !investor) return { doubt: '', trdrivalinvestorType };
    const unknown = [!person && `对方交易员 ${trader}`, !entity && `对方交易主体 ${investor}`].filter(Boolean);
    if (unknown.length) return { doubt: `交易所登记信息中没有${unknown.join('、')}`, trdrivalinvestorType };
    const isOther = person?.dealer !== entity?.dealer;
    const doubt = isOther
      ? `对方交易员 ${trader} 与交易主体 ${investor} 不属于同一交易商`
      : counterpartyDoubt(book?.data ?? [], trader, investor);
    return { doubt, trdrivalinvestorType };
  } catch (fault) {
    return { doubt: `对手方信息未能核对（${(fault as Error).message}）`, trdrivalinvestorType: '' };
  }
}

/** What else a form asks for of who is picked: his dealer, in the place of the one before, who isn't his. */
export function broughtAlong(
  known: Readonly<Record<string, string>>,
  { dealer, dealerName }: Pick<Participant, 'dealer' | 'dealerName'>,
  from: string,
): Record<string, string> {
  const told: Readonly<Record<string, string>> = { agency_no: dealer, partyName: dealerName };
  const brought = Object.entries(known).map(([field, column]) => [field, told[column] ?? ''] as const);
  return Object.fromEntries(brought.filter(([field, value]) => field !== from && value));
}
