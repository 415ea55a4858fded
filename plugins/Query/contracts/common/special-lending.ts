/*
 * Describes two lists for accounts on credit: the special lending contracts, and the gaps in
 * securities that have to be given back. Each starts from a ready list of the trade library and
 * lays over it a query of its own, made by `askedQuery`. Their questions read account by account
 * through `everyAccount` and filter the rows here by what the form asks for. The markets, rules
 * and choice of accounts are also used by the list of movements on these contracts.
 */
import {
  captionText,
  Dict,
  PBDicts as F,
  gapRow,
  getPrivateContractInfo,
  type KeptAccount,
  type ListDescription,
  marketType,
  type RowHost,
  type SharedFilterKey,
  specialContractList,
  specialContractsOf,
  stockGapList,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type CounterHost, chosenAccounts, isAsked } from '../../common/counter-query';
import { everyAccount } from '../../common/every-account';
import { accountRules } from '../../common/query-checks';
import { askedQuery, choiceOf, type QueryValues, securitiesOf } from '../../common/query-form';

// Securities that the firm keeps for one account alone and lends it: the contracts, and what has to be given back. Only accounts
// on credit have any.

export type SpecialHost = CounterHost & RowHost;

const { sh, sz, NT } = marketType;
/**
 * The keys are the market codes that the form can choose. `flowsOf` compares their number with the
 * number chosen to tell whether all are meant, so a market added here counts there too.
 */
export const lendingMarkets = {
  [sh]: captionText(Dict.MarketCn, sh),
  [sz]: captionText(Dict.MarketCn, sz),
  [NT]: captionText(Dict.MarketCn, NT),
};
export const lendingMarket = choiceOf('market', '交易市场', lendingMarkets);
export const lendingRules = [...accountRules, '两融账户不为空'] as const;

/**
 * Accounts without credit are dropped silently from the choice; the rule '两融账户不为空' stands in
 * `lendingRules` beside this.
 */
export const creditAccounts = (values: QueryValues, host: CounterHost) =>
  chosenAccounts(values, host).filter((account) => account.isCreditAsset());

/** As everywhere in reports, a customer's number stands in groups. */
const reported = ({ columns }: Pick<ListDescription, 'columns'>) =>
  columns.map((column) => (column.title === F.FN_CUSTID ? { ...column, title: F.FN_CUSTID_S, width: 140 } : column));

/**
 * The query has to be made first, because `specialContractList` is built on its `source`.
 */
export function specialContracts(host: SpecialHost): ListDescription<SharedFilterKey> {
  const query = askedQuery(host, {
    fields: ['funds', lendingMarket, choiceOf('kinds', '合约状态', Dict.specialContractStatusCn), 'input_stock'],
    rules: lendingRules,
    question(values, isForFile) {
      const { kinds } = values;
      // No kind chosen means no limit. Otherwise the status is turned into text before it is
      // compared with the chosen codes.
      const isOfKind = (row: TradeRow) => !kinds.length || kinds.includes(textOf(row[F.FN_REFCOMPACT_STATUS]));
      const read = async (account: KeptAccount) => {
        const { rows, missing } = await specialContractsOf(host.ask, account);
        // The service is asked by account alone, so market, security and status are sifted from
        // the rows afterwards. `missing` is handed on untouched.
        return { rows: rows.filter(isAsked(values)).filter(isOfKind), missing };
      };
      return everyAccount(creditAccounts(values, host), read, isForFile);
    },
  });
  // Takes the grouping out of the ready list, so that this one shows its contracts ungrouped.
  const { group: _, groupValues: __, ...list } = specialContractList(host, query.source);
  // The order of the spreads decides: the query lies over the ready list, and name, columns and
  // the emptied filters and sort lie over both.
  return {
    ...{ ...list, ...query, name: 'query.contract.special', columns: reported(list), filters: [], sort: [] },
    widths: { [F.FN_CASH_COMPACT_ID]: { width: 140, minWidth: 140 } },
    exportName: '专项合约查询',
  };
}

export function specialStockGaps(host: SpecialHost): ListDescription<SharedFilterKey> {
  const query = askedQuery(host, {
    fields: ['funds', lendingMarket, 'input_stock'],
    rules: lendingRules,
    question(values, isForFile) {
      // Only the security goes into the request. The market is left to `isAsked`, which sifts the
      // rows.
      const { stkcode } = securitiesOf(values);
      const read = async (asset: KeptAccount) => {
        const { rows, error } = await getPrivateContractInfo(host.ask, { asset, stkcode });
        // A gap is first joined with its account into a row, since `isAsked` tests rows. An error
        // does not throw here: it goes on as `missing`, beside whatever rows came.
        return { rows: rows.map((gap) => gapRow(gap, asset)).filter(isAsked(values)), missing: error };
      };
      return everyAccount(creditAccounts(values, host), read, isForFile);
    },
  });
  const list = stockGapList(host, query.source);
  return {
    ...{ ...list, ...query, name: 'query.contract.gap', columns: reported(list), filters: [], sort: [] },
    exportName: '专项证券缺口查询',
  };
}
