import {
  isRecord,
  letterOf,
  numberOf,
  type RiskRule,
  type RuleType,
  riskSource,
  riskStatus,
  type TradeRow,
  textOf,
  typeOfForm,
} from '@ob/trade';
import { isFor, type RelatedPair } from './rule-edits';

// The rules that there are, as the list shows them.

export interface RiskRow {
  /** 0: not saved yet. */
  readonly risk_id: number;
  readonly summary: string;
  readonly status: string;
  /** The user may change it. */
  readonly is_edit: boolean;
  readonly risk_source: number;
  readonly ctrl_fund_pro: string;
  readonly riskType: RuleType | undefined;
}

export const riskRowOf = (row: TradeRow): RiskRow => ({
  risk_id: numberOf(row['risk_id']),
  summary: textOf(row['summary']),
  status: letterOf(row['status']),
  is_edit: textOf(row['is_edit']) === '1',
  risk_source: numberOf(row['risk_source']) || 0,
  ctrl_fund_pro: textOf(row['ctrl_fund_pro']),
  riskType: typeOfForm(row['risk_form']),
});

/** A new rule stands before the others. */
export const unsavedRow = (rule: RiskRule): RiskRow => ({
  ...{ risk_id: 0, summary: rule.risk_info.summary, status: rule.risk_info.status, is_edit: true },
  ...{ risk_source: riskSource.admin, riskType: typeOfForm(rule.risk_info.risk_form) },
  ctrl_fund_pro: rule.risk_account_ctrl_param.ctrl_fund_pro,
});

export const relatedPairOf = (row: unknown): RelatedPair => {
  const { risk_id_1, risk_id_2 } = isRecord(row) ? row : {};
  return { risk_id_1: textOf(risk_id_1), risk_id_2: textOf(risk_id_2) };
};

const statusTexts: Readonly<Record<string, string>> = { [riskStatus.on]: '已启用', [riskStatus.off]: '未启用' };
export const genRiskStatus = ({ risk_id, status }: Pick<RiskRow, 'risk_id' | 'status'>): string =>
  (risk_id && statusTexts[status]) || '-';

export const checkIsAdminRisk = ({ risk_source }: RiskRow): boolean => risk_source === riskSource.admin;

/** Whether a row's switch can be used. */
export const checkIsEnable = (row: RiskRow): boolean => row.is_edit && row.risk_id > 0 && checkIsAdminRisk(row);

export interface RuleFilter {
  readonly fundid: string;
  readonly riskType: RuleType | undefined;
  readonly searchWord: string;
  readonly filterUnable: boolean;
}

/** The latest first. */
export function filterRiskList(rows: readonly RiskRow[], filter: RuleFilter): RiskRow[] {
  const { fundid, riskType, filterUnable } = filter;
  const word = filter.searchWord.trim().toLowerCase();
  return rows
    .filter(
      (row) =>
        (!fundid || isFor(row.ctrl_fund_pro, fundid)) &&
        (!riskType || row.riskType === riskType) &&
        (!filterUnable || row.status === riskStatus.on) &&
        (!word || String(row.risk_id).includes(word) || row.summary.toLowerCase().includes(word)),
    )
    .sort((one, other) => other.risk_id - one.risk_id);
}

/** Products that a rule can be made for, and those that it has already. */
export const offeredProducts = <T extends { readonly value: string; readonly isOperated: boolean }>(
  products: readonly T[],
  chosen: readonly string[] = [],
): T[] => products.filter(({ value, isOperated }) => isOperated || chosen.includes(value));

/** Of a rule that was saved for other products than the one that is looked at: the greatest as text. */
export function productToShow(ctrl_fund_pro: string, fundid: string): string {
  if (!fundid || isFor(ctrl_fund_pro, fundid)) return fundid;
  return ctrl_fund_pro.split(',').toSorted().at(-1) ?? fundid;
}
