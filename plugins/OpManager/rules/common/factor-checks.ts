/*
 * Decides whether the factor in the panel may stand beside the others of its rule, and what else
 * taking it in would alter. mayAddFactor can refuse by the rows alone, while checkFactorItem goes
 * through the filled-in panel and returns the first objection it meets. consequencesOf changes
 * nothing itself: it returns messages, each with a function that makes the new rule once it is
 * called.
 */
import { type RiskRule, riskScope } from '@ob/trade';
import {
  ACCUMULATION,
  DAYS,
  type FactorCatalog,
  type FactorPanel,
  type FactorRow,
  FIRST_DAY,
  factorIndexDataToTableItem,
  type Indicator,
  LAST_DAY,
  needsDays,
  SUMMARY,
} from './factors';

// Whether a factor can be counted beside the others.

const single = /两融|期权/;
const SINGLE = '只能添加一个两融和期权类因子';

/** In categories that keep to one indicator, a further factor of these kinds could only be a second one. */
export const mayAddFactor = (rows: readonly FactorRow[]): string =>
  rows.some(({ riskType, factor }) => !isFree(riskType) && single.test(factor.detail_name)) ? SINGLE : '';

/** Whether the factors of a rule may be of several indicators. */
export const isFree = (riskType: string): boolean => riskType === 'A' || riskType === 'F';

export interface FactorContext {
  readonly rows: readonly FactorRow[];
  /** The row that is edited; nothing for a new one. */
  readonly place?: number | undefined;
  readonly denominator?: Indicator | undefined;
  readonly catalog: Pick<FactorCatalog, 'allows'>;
}

/** Why it can't; "close" when nothing was changed, '' when it can. */
export function checkFactorItem(panel: FactorPanel, { rows, place, denominator, catalog }: FactorContext): string {
  const isNew = place === undefined;
  // A new factor has no place, no index equals undefined, and so all rows remain.
  const others = rows.filter((_, index) => index !== place);
  const own = panel.factorShowList.find(({ paramname }) => paramname === SUMMARY)?.selectedOption;
  const others1st = others.flatMap(({ items }) => items.find(({ paramname }) => paramname === SUMMARY) ?? [])[0];
  // A new factor without a summary of its own is judged by the first one found among the other
  // rows; an edited factor is not.
  const summary = own ?? (isNew ? others1st : undefined);
  // Comes before the test for no change, so even an untouched factor is refused when the
  // denominator doesn't allow its summary.
  if (denominator && summary && !catalog.allows(denominator, summary.value)) {
    return `当前分母指标“${denominator.detail_name}”不支持“${summary.label}”汇总方式`;
  }
  const row = factorIndexDataToTableItem(panel);
  const edited = isNew ? undefined : rows[place];
  if (edited && signatureOf(row) === signatureOf(edited)) return 'close';
  if (others.some((one) => signatureOf(one) === signatureOf(row))) return '因子指标及参数与已有因子指标重复';
  // Here the category doesn't matter: in the free ones, too, a second factor of these kinds is
  // refused.
  if (single.test(panel.factor.detail_name) && others.some(({ factor }) => single.test(factor.detail_name))) {
    return SINGLE;
  }
  return daysFault(panel) || emptyFault(panel) || partFault(panel);
}

/**
 * Labels are left out: two factors are equal when category, type and the named values in their
 * order are.
 */
export const signatureOf = ({ riskType, factor, items }: FactorRow): string =>
  JSON.stringify([riskType, factor.detail_type, ...items.map(({ paramname, value }) => [paramname, value])]);

function daysFault(panel: FactorPanel): string {
  if (panel.riskType !== 'F') return '';
  const chosen = (id: string) => panel.factorShowList.find(({ param_id }) => param_id === id)?.selectedOption.value;
  const way = chosen(ACCUMULATION);
  // Way '2' needs a number of days above 0, which text that is no number fails too. Way '3' needs
  // both ends, which may be the same day; other ways need nothing.
  if (way === '2') return Number(chosen(DAYS)) > 0 ? '' : '请输入连续N个自然日';
  if (way !== '3') return '';
  const [first, last] = [chosen(FIRST_DAY), chosen(LAST_DAY)];
  if (!first) return '请输入开始日期';
  if (!last) return '请输入结束日期';
  return Number(first) > Number(last) ? '结束日期不能小于开始日期' : '';
}

function emptyFault(panel: FactorPanel): string {
  const days = [DAYS, FIRST_DAY, LAST_DAY];
  const empty = panel.factorShowList.find(
    ({ status, param_id, selectedOption }) =>
      status === '0' && !selectedOption.value && !(days.includes(param_id) && !needsDays(panel, param_id)),
  );
  return empty ? `请选择一个${empty.paramname}` : '';
}

/** Numbers of a buy-back are percents. */
function partFault({ factorShowList }: FactorPanel): string {
  // Negated so that text which is no number is caught as well: 'abc' gives NaN, and NaN <= 100 is
  // false.
  const wrong = factorShowList.find(
    ({ datatype, selectedOption }) => datatype === 'F' && !(Number(selectedOption.value) <= 100),
  );
  return wrong ? `${wrong.paramname}应为0到100` : '';
}

export interface Consequence {
  readonly message: string;
  readonly change: (rule: RiskRule) => RiskRule;
}

/** What taking a factor in would change besides: its user is asked first. */
export function consequencesOf(
  factor: Indicator,
  rule: RiskRule,
  rows: readonly FactorRow[],
  place: number | undefined,
): Consequence[] {
  const isJoint = rule.risk_account_ctrl_param.ctrl_onoff === riskScope.joint;
  const [first] = rows;
  // Only replacing a factor can clear the steps; adding one, which has no place, never does.
  const isOther = first?.riskType === 'I' && first.factor.detail_type !== factor.detail_type && place !== undefined;
  return [
    ...(factor.support_range === '0' && isJoint
      ? [
          {
            message: `${factor.detail_name} 因子不支持多产品联合控制，保存后汇总范围将改为单产品控制`,
            change: withSingleScope,
          },
        ]
      : []),
    ...(isOther && rule.risk_ctrl.length
      ? [
          {
            message: '新的因子指标与分档类型不一致，保存后将清空已有分档信息',
            // Works on the rule it is given, not the one examined above, so it can follow the
            // other change without undoing it.
            change: (one: RiskRule) => ({ ...one, risk_ctrl: [] }),
          },
        ]
      : []),
  ];
}

/**
 * Copies both levels, so the rule that was passed in stays as it was.
 */
export const withSingleScope = (rule: RiskRule): RiskRule => ({
  ...rule,
  risk_account_ctrl_param: { ...rule.risk_account_ctrl_param, ctrl_onoff: riskScope.single },
});
