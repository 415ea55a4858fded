import { accountsOf, Dict, type RowHost } from '@ob/trade';
import { accountRules } from '../../common/query-checks';
import { askedQuery, choiceOf, type QueryFormHost, securitiesOf } from '../../common/query-form';
import { numberedPages, type PagesHost } from '../../common/query-pages';

export interface ContractHost extends RowHost, QueryFormHost, PagesHost {
  stktype(market: string, stkcode: string): string;
  /** The firm takes what repos in Shenzhen agree on besides. */
  hasAgreedNumbers(): boolean;
}

/** Contracts of one kind, as they stand on a day. `kinds` are their types or states, by code. */
export function contractQuery(
  host: ContractHost,
  funcid: number,
  label: string,
  kinds: Readonly<Record<string, string>>,
) {
  return askedQuery(host, {
    fields: [
      ...(['funds', 'date', 'intraday'] as const),
      choiceOf('market', '交易市场', Dict.MarketCn),
      choiceOf('kinds', label, kinds),
      'input_stock',
    ],
    rules: ['查询日期不为空', '查询日期格式', '查询日期为交易日', '查询日期小于当天', ...accountRules],
    question: (values) => {
      const { funds, date, intraday, kinds: chosen } = values;
      const day = Number(intraday ? host.businessDate() : date);
      return numberedPages(host, funcid, {
        ...{ accounts: accountsOf(funds, 'projectid', host.assets()).join(), begin_date: day, end_date: day },
        ...{ contr_type: chosen.join(), ...securitiesOf(values) },
      });
    },
  });
}
