import { div, mul } from '../../../base/core/common/decimal';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { riskDetailAction, riskLevel } from '../../../base/core/common/vocabulary/codes';
import type { Security } from '../securities';
import type { Account } from './account';
import type { InstrLine, Trader } from './rows';

// The firm's two risk rules. A trial tells what they say; an instruction that one of them bans is refused.

/** As the firm lists them. */
export const riskRules = {
  blacklist: { risk_id: 1, name: '证券黑名单', calc_type: '1', ctrl_value: '0' },
  share: { risk_id: 2, name: '单笔指令占净资产比例', calc_type: '2', ctrl_value: '20.00%' },
} as const;

const LARGEST_SHARE = 0.2;

/** What the rules said of a line when it was placed. */
export interface RiskCheck {
  readonly line: InstrLine;
  readonly security: Security;
  readonly user: Trader;
  /** None: all passed. */
  readonly details: readonly TradeRow[];
  /** As 20261231 and 93000. */
  readonly date: number;
  readonly time: number;
}

export interface RiskResult {
  summary: TradeRow;
  details: TradeRow[];
}

/** `last` counts where the line names no price. */
export function checkRisk(line: InstrLine, account: Account | undefined, last: number): RiskResult {
  const { stkcode, price, qty, amount } = line;
  const details: TradeRow[] = [];
  if (isBlacklisted(stkcode)) {
    details.push({
      ...{ risk_id: 1, detail_name: '证券黑名单', summary: `${stkcode}在公司黑名单中，禁止交易` },
      ...{ molecular: 1, denominator: 1, calc_value: 1, ctrl_value: 0, expr_json: '', action: riskDetailAction.ban },
    });
  }
  const value = amount || mul(price || last, qty);
  const netasset = Number(account?.assetRow().netasset) || 0;
  const share = netasset ? div(value, netasset) : 0;
  if (share > LARGEST_SHARE) {
    const [part, limit] = [share, LARGEST_SHARE].map((ratio) => `${(ratio * 100).toFixed(2)}%`);
    details.push({
      ...{ risk_id: 2, detail_name: '单笔指令占净资产比例', summary: `单笔指令占净资产${part}，超过预警值${limit}` },
      ...{ molecular: value, denominator: netasset, calc_value: part, ctrl_value: limit, expr_json: '' },
      action: riskDetailAction.warn,
    });
  }
  const isBanned = details.some(({ action }) => action === riskDetailAction.ban);
  const result = isBanned ? riskLevel.ban : details.length ? riskLevel.warn : riskLevel.pass;
  return { summary: { result, warncount: details.length, summary: String(details[0]?.summary ?? '') }, details };
}

export function isBlacklisted(stkcode: string): boolean {
  return stkcode.endsWith('13');
}
