import {
  type CachedQuote,
  PBDicts as F,
  formatIntToTime,
  momentOf,
  numberOf,
  PriceMode,
  type TradeCache,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { namesPrice } from '../../rules/common/make-up';
import { calcInstrPrice } from './price-params';

export interface PriceAtSending {
  readonly price: number;
  /** It is the instruction's own. */
  readonly isOwn: boolean;
  /** Why it isn't what the market says now, for the user who has to know. Mostly "". */
  readonly doubt: string;
}

/**
 * What a service orders at that acts for a user who doesn't look on: it waits for no quote. Where there is none, or an old
 * one, the younger of two prices counts: what the old quote comes to, or that of the instruction. 0 where there is neither:
 * nothing can be ordered then.
 */
export function priceAtSending(
  cache: Pick<TradeCache, 'quote'>,
  instr: TradeRow,
  choice: { readonly priceMode: string; readonly priceType: string },
): PriceAtSending {
  const quote = cache.quote(textOf(instr[F.FN_MARKET]), textOf(instr[F.FN_STKCODE])) as CachedQuote | undefined;
  const own = { price: numberOf(instr[F.FN_INSTRPRICE]) || 0, isOwn: true };
  const isNamed = namesPrice(instr);
  const found = calcInstrPrice(cache, instr, choice);
  // a price that the market makes needs no quote
  const isFollowing = (choice.priceMode || PriceMode.FOLLOW_PRICE) === PriceMode.FOLLOW_PRICE;
  if (!isFollowing || (found && !quote?.isOld)) {
    return { ...(found ? { price: found, isOwn: false } : own), doubt: '' };
  }
  // some tell milliseconds
  const time = textOf(instr[F.FN_DIRECTTIME]);
  const digits = time.length > 6 ? time.padStart(9, '0') : `${time.padStart(6, '0')}000`;
  const placed = momentOf(`${textOf(instr[F.FN_DIRECTDATE])}${digits}`);
  const code = textOf(instr[F.FN_STKCODE]);
  if (!found && !(isNamed && own.price)) return { price: 0, isOwn: false, doubt: `${code}没有行情，也没有指令价` };
  if (!found || (isNamed && momentOf(quote?.time) < placed)) {
    return { ...own, doubt: `${code}${quote?.isOld ? '行情已停止更新' : '没有行情'}而按指令价${own.price}委托` };
  }
  const at = formatIntToTime(String(quote?.time).slice(8, 14));
  return { price: found, isOwn: false, doubt: `${code}行情已停止更新而按${at}的${found}委托` };
}
