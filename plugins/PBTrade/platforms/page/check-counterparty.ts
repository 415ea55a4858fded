import { bsFlagConst, PB_LBM, type TradeRow, textOf } from '@ob/trade';
import { confirm } from '@ob/ui';
import { ask } from '../../data/page/trade-data';
import { counterpartyDoubt } from '../common/address-book';

const flags: readonly string[] = [bsFlagConst.XQBXSSB, bsFlagConst.XQSXSSB];

/** Whether a bond may be declared to this trader of this entity: what the address book knows otherwise is asked about. */
export async function checkCounterparty(bsflag: string, terms: TradeRow): Promise<boolean> {
  const [trader, investor] = [textOf(terms['trdrivaltrader']), textOf(terms['trdrivalinvestor'])];
  if (!trader || !investor || !flags.includes(bsflag)) return true;
  // without the book the exchange still knows
  const { data } = await ask(PB_LBM.QUERY_TRADE_PARTNER);
  const message = counterpartyDoubt(data, trader, investor);
  return !message || confirm({ title: '对手方核对', message });
}
