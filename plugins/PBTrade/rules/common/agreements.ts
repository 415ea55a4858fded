import {
  type Account,
  AgreementID,
  AlgoStrategyType,
  type BusinessType,
  type DictRow,
  isGpStkType,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { singlesOf } from '../../data/common/untold-instrs';
import { algoTypeOf } from './algorithm-checks';
import type { AlgoSelection, RulesCache } from './order-form';

// Whoever lets an algorithm trade more than shares may have to sign the agreement with its provider again.

export interface AgreementHost {
  readonly cache: Pick<RulesCache, 'asset' | 'stock' | 'getAgreementResignList'>;
  /** Who provides which algorithms, by the codes of these. */
  providers(): readonly DictRow[];
}

export function mustSignAgain({ cache, providers }: AgreementHost, account: Account, algoType: string): boolean {
  const fundacct = textOf((account as unknown as TradeRow)['exfundacct']);
  const isProvided = (service: string) =>
    providers().some(({ subitem, subitemname }) => subitemname === service && subitem === algoType);
  return cache
    .getAgreementResignList()
    .some(
      ({ agree_id_type, fund_account, sub_type }) =>
        textOf(agree_id_type) === AgreementID.ZZYJXY &&
        textOf(fund_account) === fundacct &&
        isProvided(textOf(sub_type)),
    );
}

/** Which rows are looked at: whether the first is for a share, all of them, or those that are for something else. */
const scopes: Readonly<Partial<Record<BusinessType, 'first' | 'all' | 'others'>>> = {
  ...{
    instr_trade: 'first',
    instr_sti: 'first',
    instr_contract: 'first',
    instr_credit: 'first',
    instr_margin: 'first',
  },
  ...{ fund_trade: 'all', multi_fund_trade: 'all', bond_trade: 'all', minstr_margin: 'others', minstr_trade: 'others' },
  ...{ issueOrders: 'others', ClosePositions: 'others' },
};

export interface AlgorithmOrders {
  readonly rows: readonly TradeRow[];
  readonly algorithm: AlgoSelection | undefined;
  readonly businessType: BusinessType;
  /** What the firm says of an algorithm: only those that trade actively need the agreement. */
  strategyTypeOf(algoType: string): unknown;
}

/** The accounts that have to sign before these orders can be left to their algorithm. */
export function unsignedAccounts(host: AgreementHost, orders: AlgorithmOrders): string[] {
  const { rows, algorithm, businessType, strategyTypeOf } = orders;
  const algoType = algoTypeOf(algorithm);
  const scope = scopes[businessType];
  if (!algoType || !scope || strategyTypeOf(algoType) !== AlgoStrategyType.active) return [];
  const isShare = ({ market, stkcode }: TradeRow) =>
    isGpStkType(host.cache.stock(textOf(market), textOf(stkcode))?.stktype ?? '');
  if (scope === 'first' && (!rows[0] || isShare(rows[0]))) return [];
  const concerned = scope === 'others' ? rows.flatMap(singlesOf).filter((row) => !isShare(row)) : rows;
  const accounts = new Set(concerned.flatMap(({ projectid }) => host.cache.asset(projectid) ?? []));
  return [...accounts]
    .filter((account) => mustSignAgain(host, account, algoType))
    .map((account) => {
      const { exfundacct, fundname, projectname } = account as unknown as TradeRow;
      return `${textOf(exfundacct)} ${textOf(fundname)}/${textOf(projectname)}`;
    });
}
