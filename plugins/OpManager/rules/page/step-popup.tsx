/*
 * Edits, adds and deletes the steps in a rule's risk_ctrl. A stored step is turned into what the
 * popup's form holds; on confirming, stepOf turns that back into a step, which is checked against
 * the others before the rule store gets a change that puts the list in order again. Deleting asks
 * first and then hands over a shorter copy.
 */
import { type RiskRule, type RuleType, riskComparisons } from '@ob/trade';
import { confirm, FormRow, NumberField, RadioGroup, Select } from '@ob/ui';
import {
  actionDict,
  BAN,
  checkriskCtrlItem,
  createRiskCtrlItem,
  inOrder,
  newGrading,
  stepOf,
  TransformDire2sign,
  WARN,
} from '../common/gradings';
import { directionText } from '../common/sentence';
import { editOrTell, riskRuleStore } from './rule-host';
import { showPopup } from './show-popup';

// From which value on a rule warns or forbids.

const directions = Object.keys(riskComparisons).map((code) => ({
  value: Number(code),
  label: `${TransformDire2sign(code)} ${directionText(code)}`,
}));

/** At a place, or a new one. */
export function editGrading(rule: RiskRule, riskType: RuleType, place?: number): Promise<void> {
  const before = place === undefined ? undefined : rule.risk_ctrl[place];
  // Left out by identity, not by contents: another step that looks the same stays among the
  // others. For a new step nothing is left out.
  const others = rule.risk_ctrl.filter((one) => one !== before);
  const isPart = rule.risk_param_deno.risk_factor_param.length > 0;
  return showPopup({
    title: before ? '编辑分档' : '新增分档',
    value: before ? createRiskCtrlItem(before, isPart) : newGrading,
    draw: (item, change) => (
      <>
        {riskType !== 'I' && (
          <>
            <FormRow label="比较方向">
              <Select
                options={directions}
                value={item.compare_direction}
                onChange={(compare_direction) => change({ compare_direction })}
              />
            </FormRow>
            <FormRow label="阈值">
              <NumberField
                {...{ autoFocus: true, decimals: 4, minus: true, 'aria-label': '阈值' }}
                value={item.ctrl_value}
                unit={isPart ? '%' : undefined}
                onChange={(ctrl_value) => change({ ctrl_value })}
              />
            </FormRow>
          </>
        )}
        <FormRow label="风控操作" group>
          <RadioGroup
            label="风控操作"
            value={item.action}
            options={[WARN, BAN].map((value) => ({ value, label: actionDict(value) }))}
            onChange={(action) => change({ action })}
          />
        </FormRow>
      </>
    ),
    take(item) {
      if (!item.ctrl_value) return '请输入阈值';
      const step = stepOf(item, isPart, before);
      // An untouched step closes the popup without a check or an edit. The texts are compared, so
      // the same keys in another order would count as a change.
      if (before && JSON.stringify(step) === JSON.stringify(before)) return '';
      const fault = checkriskCtrlItem(step, others, riskType);
      const change = (now: RiskRule) => ({ ...now, risk_ctrl: inOrder([...others, step]) });
      return fault || riskRuleStore.editAsOf(rule, change);
    },
  });
}

/**
 * The rule is read before the question, so the edit is made as of what the user saw, even if the
 * store moves on meanwhile.
 */
export async function deleteGrading(place: number): Promise<void> {
  const { currRiskDetailInfo: rule } = riskRuleStore;
  if (!rule || !(await confirm({ title: '删除分档', message: '是否删除该分档？' }))) return;
  editOrTell(rule, (now) => ({ ...now, risk_ctrl: now.risk_ctrl.toSpliced(place, 1) }));
}
