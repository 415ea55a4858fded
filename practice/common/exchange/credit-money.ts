/*
 * Works out the money row of a credit account from its asset row, its open contracts in the credit
 * book and current prices. Loans and short sales are totalled apart, then go through one helper
 * that names their fields by prefix. Debt is added back to the net assets to get the gross ones,
 * on which the cover ratio rests.
 */
import { add, div, mul, round, sub } from '../../../base/core/common/decimal';
import { numberOf, type TradeRow } from '../../../base/core/common/trade/row';
import { asset_path_type, contractType } from '../../../base/core/common/vocabulary/codes';
import type { Account } from './account';
import type { Contract, CreditBook } from './credit';

type LastPrice = (security: { market: string; stkcode: string }) => number;

/** What the counter of a credit account says of its money: all as texts, "-" where it has no figure. */
export function creditMoneyRow(account: Account, credit: CreditBook, lastPrice: LastPrice): TradeRow {
  const { project } = account;
  const { netasset, stkasset, ext_fund_balance, ext_frozen_balance, credit_enable_margin } = account.assetRow();
  const [net, margin, free] = [numberOf(netasset), numberOf(credit_enable_margin), account.available];
  // Settled contracts are left out by open(), but one repaid in part still counts with its full
  // matchamt and premargin, as settling lowers only what is unrepaid.
  const loans = credit.open(project.projectid, contractType.financing);
  const shorts = credit.open(project.projectid, contractType.securities);
  // Starting from 0 gives an account without contracts 0.
  const sum = (rows: readonly Contract[], value: (row: Contract) => number) => round(add(0, ...rows.map(value)), 2);
  const premargin = (row: Contract) => numberOf(row['premargin']);
  // A loan stays at its booked amount, while a short follows the price: 1000 shares sold at 10 are
  // a debt of 12000 once the price is 12.
  const debt = {
    fin: sum(loans, (row) => row.total_unrepaid_contract_amt),
    slo: sum(shorts, (row) => mul(row.unrepaid_contract_qty, lastPrice(row))),
  };
  const bail = { fin: sum(loans, premargin), slo: sum(shorts, premargin) };
  const owed = add(debt.fin, debt.slo);
  const assets = add(net, owed);
  // The rows have to belong to the same side as the prefix, which alone picks debt and bail.
  const side = (of: 'fin' | 'slo', rows: readonly Contract[], rate: number) => ({
    ...{ [`${of}_enable_quota`]: margin, [`${of}_used_quota`]: debt[of], [`${of}_max_quota`]: add(margin, debt[of]) },
    ...{ [`${of}_year_rate`]: rate, [`${of}_used_bail`]: bail[of], [`${of}_debt`]: debt[of] },
    [`${of}_compact_balance`]: sum(rows, (row) => numberOf(row['matchamt'])),
    [`${of}_compact_fare`]: sum(rows, (row) => numberOf(row['fee'])),
    ...{ [`${of}_compact_interest`]: 0, [`${of}_income`]: sum(rows, (row) => numberOf(row['floatprofit'])) },
    [`${of}_market_value`]: sum(rows, (row) => mul(numberOf(row['matchqty']), lastPrice(row))),
  });
  // With nothing owed the ratio stays "-", which avoids dividing by zero. Net 100000 and owed
  // 20000 give assets of 120000 and a ratio of 6; free money of 15000 then leaves 0 to fetch, not
  // -5000.
  const row = {
    ...{ net_asset: net, asset_balance: assets, assure_asset: assets, total_debit: owed },
    ...{ cash_asset: ext_fund_balance, market_value: stkasset, frozen_balance: ext_frozen_balance },
    ...{ enable_balance: free, fetch_balance: Math.max(0, sub(free, owed)), enable_bail_balance: margin },
    ...{ used_bail_balance: add(bail.fin, bail.slo), assure_enbuy_balance: free, fin_enbuy_balance: free },
    ...{ fin_enrepaid_balance: free, slo_enrepaid_balance: free, ...side('fin', loans, 0.065) },
    ...{ ...side('slo', shorts, 0.085), slo_sell_balance: sum(shorts, (one) => numberOf(one['matchamt'])) },
    ...{ slo_used_balance: 0, slo_surplus_balance: 0, other_compact_balance: 0, other_compact_interest: 0 },
    ...{ other_fare: 0, per_assurescale_value: owed ? round(div(assets, owed), 4) : '-' },
    ...{ stib_client_conc_ratio: '-', reg_gem_conc_ratio: '-', registration_conc_ratio: '-' },
    assure_secudis_balance: project.pathtype === asset_path_type.uft ? 0 : stkasset,
  };
  return Object.fromEntries(Object.entries(row).map(([name, value]) => [name, String(value)]));
}
