import { PB_LBM, type TradeRow } from '@ob/trade';
import { toast } from '@ob/ui';
import { ask } from '../../data/page/trade-data';

/** Asks the firm which bonds are pledged for a contract. */
export const askPledge = ({ trddate: clear_date, hs_contract_id: sno, projectid }: TradeRow) =>
  ask(PB_LBM.QUERY_CONTRACT_PLEDGE_BOND_INFO, { clear_date, sno, projectid });

/** To be shown. Nothing when the firm doesn't tell: the user knows then. */
export async function readPledge(contract: TradeRow): Promise<readonly TradeRow[] | undefined> {
  const { errcode, errmsg, data } = await askPledge(contract);
  if (!errcode) return data;
  toast({ type: 'error', content: `合约质押券读取失败：${errmsg}` });
  return undefined;
}
