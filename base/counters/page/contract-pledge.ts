import { toldOf } from '../../backend/common/ask';
import { api } from '../../backend/page/backend';
import type { TradeRow } from '../../core/common/trade/row';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { toast } from '../../ui/page/kit/toast';

/** Asks the firm which bonds are pledged for a contract. */
export async function askPledge({ trddate: clear_date, hs_contract_id: sno, projectid }: TradeRow) {
  const asked = { clear_date, sno, projectid };
  return toldOf(await api.callLBMAsync(PB_LBM.QUERY_CONTRACT_PLEDGE_BOND_INFO, asked, { isQuery: true }));
}

/** To be shown. Nothing when the firm doesn't tell: the user knows then. */
export async function readPledge(contract: TradeRow): Promise<readonly TradeRow[] | undefined> {
  const { errcode, errmsg, data } = await askPledge(contract);
  if (!errcode) return data;
  toast({ type: 'error', content: `合约质押券读取失败：${errmsg}` });
  return undefined;
}
