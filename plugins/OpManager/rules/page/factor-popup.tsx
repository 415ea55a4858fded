/*
 * Lets the user add, change or delete one factor of the rule held in riskRuleStore. editFactor
 * builds a panel from the catalog and shows it in a popup; the form keeps no state of its own, so
 * values come down from the panel and changes go up through change. On confirmation the panel is
 * checked, consequences are agreed to, and the result is written through editAsOf. Both entry
 * points read the rule before they wait and hand that same object back with the change, because
 * the rule may have moved on meanwhile.
 */
import { FOR_ALL, type RuleType, riskTypes } from '@ob/trade';
import { confirm, FormRow, MultipleCombobox, NumberField, SingleCombobox } from '@ob/ui';
import { ClassifySearch } from '../../classes/page/class-select';
import { checkFactorItem, consequencesOf, isFree, mayAddFactor } from '../common/factor-checks';
import {
  DAYS,
  EQUATION,
  type FactorCatalog,
  type FactorPanel,
  FIRST_DAY,
  factorIndexDataToTableItem,
  isTyped,
  LAST_DAY,
  needsDays,
  optionOf,
  type PanelParameter,
  PERSONS,
  repurchaseVariableParameterIndexs,
  SECURITIES,
  withEquation,
  withUnknown,
} from '../common/factors';
import { withFactor, withoutFactor } from '../common/rule-edits';
import { editOrTell, riskRuleStore, tell } from './rule-host';
import { showPopup } from './show-popup';

// One of the things that a rule counts.

/** At a place, or a new one. */
export async function editFactor(catalog: FactorCatalog, place?: number): Promise<void> {
  const { currRiskDetailInfo: rule, factorIndexList: rows, denominatorOption: denominator } = riskRuleStore;
  const [first] = rows;
  const orgid = rule?.risk_info.orgid ?? '';
  const riskType = first?.riskType ?? catalog.riskTypeList[0];
  // No place means a new factor, and then param stays undefined; the title, the panel and the
  // limits below follow from that.
  const param = place === undefined ? undefined : rule?.risk_param[place];
  if (!rule || !riskType) return;
  // Asked for a new factor alone: changing one adds no row. A text from mayAddFactor is the reason
  // shown, and no popup opens.
  const refusal = place === undefined && mayAddFactor(rows);
  if (refusal) return tell('校验不通过', refusal);
  // A new factor starts from the type and indicator of the first row, if there is one, so that it
  // fits those already counted.
  const panel = param
    ? catalog.transformFactorToTableData(param, riskType)
    : catalog.createFactorPanelShowData(riskType, first?.factor);
  if (!panel) return;
  // The row being edited does not count as another one. With a single row, editing gives 1 > 1, so
  // the indicator can still be changed; adding gives 1 > 0, so it is fixed unless the type is
  // free. The type itself is fixed as soon as there is a row.
  const isFixed = rows.length > (param ? 1 : 0) && !isFree(riskType);
  await showPopup({
    title: param ? '编辑因子指标' : '新增因子指标',
    value: panel,
    draw: (value, change) => (
      <FactorForm
        {...{ catalog, change, orgid }}
        panel={value}
        isTypeFixed={rows.length > 0}
        isIndicatorFixed={isFixed}
      />
    ),
    async take(given) {
      const fault = checkFactorItem(given, { rows, place, denominator, catalog });
      // 'close' is no text for the user: it becomes '' and the rule stays as it was. Other faults
      // are handed back as they are.
      if (fault) return fault === 'close' ? '' : fault;
      const consequences = consequencesOf(given.factor, rule, rows, place);
      // Questions come one after another. The first refusal ends it with nothing changed, since
      // the changes are applied only after the last answer.
      for (const { message } of consequences) if (!(await confirm({ message }))) return undefined;
      return riskRuleStore.editAsOf(rule, (now) => {
        // Consequences are folded in order onto the rule as it is now, not onto the one read at
        // the start; the factor is put in last, into the rule they have left.
        const changed = consequences.reduce((one, { change }) => change(one), now);
        return withFactor(changed, factorIndexDataToTableItem(given), place, catalog);
      });
    },
  });
}

export async function deleteFactor(place: number): Promise<void> {
  const { currRiskDetailInfo: rule } = riskRuleStore;
  if (!rule) return;
  // Only the wording depends on this: the longer question is for a sole factor whose rule still
  // has steps. The change made is the same.
  const isLast = rule.risk_param.length === 1 && rule.risk_ctrl.length > 0;
  const message = isLast ? '是否删除该因子指标？分母指标和分档将一并清空。' : '是否删除该因子指标？';
  if (await confirm({ title: '删除因子指标', message })) editOrTell(rule, (now) => withoutFactor(now, place));
}

interface FactorFormProps {
  orgid: string;
  catalog: FactorCatalog;
  panel: FactorPanel;
  isTypeFixed: boolean;
  isIndicatorFixed: boolean;
  change(changes: Partial<FactorPanel>): void;
}

function FactorForm({ orgid, catalog, panel, isTypeFixed, isIndicatorFixed, change }: FactorFormProps) {
  const { riskType, factor, factorShowList } = panel;
  const indicators = catalog.indicators(riskType).map((one) => ({ value: one.detail_type, label: one.detail_name }));
  // Another type or indicator starts a fresh panel, so parameters entered so far are replaced. A
  // new type comes without an indicator and leaves the choice to the catalog; if that yields no
  // panel, the empty change keeps the present one.
  const begin = (type: RuleType, indicator?: string) => {
    const chosen = catalog.indicators(type).find(({ detail_type }) => detail_type === indicator);
    change(catalog.createFactorPanelShowData(type, chosen) ?? {});
  };
  // Replaces one parameter and keeps the others as they are. The whole list then goes through
  // withEquation, because the label of the equation is shown as a hint beside its terms.
  const put = (param_id: string, value: string) =>
    change({
      factorShowList: withEquation(
        factorShowList.map((one) =>
          one.param_id === param_id ? { ...one, selectedOption: optionOf(one, value) } : one,
        ),
      ),
    });
  const days = [DAYS, FIRST_DAY, LAST_DAY];
  const equation = factorShowList.find(({ param_id }) => param_id === EQUATION);
  const isTerm = ({ param_id }: PanelParameter) => repurchaseVariableParameterIndexs.includes(param_id);
  // The equation and its terms are drawn together further down, so they are left out here; terms
  // without an equation are not drawn at all. The three day parameters appear only where needsDays
  // asks for them.
  const others = factorShowList.filter(
    (one) => one !== equation && !isTerm(one) && (!days.includes(one.param_id) || needsDays(panel, one.param_id)),
  );
  return (
    <>
      <FormRow label="因子类别">
        <SingleCombobox
          options={catalog.riskTypeList.map((value) => ({ value, label: riskTypes[value].caption }))}
          value={riskType}
          disabled={isTypeFixed}
          placeholder="请选择因子类别"
          onSelect={(type) => begin(type as RuleType)}
        />
      </FormRow>
      <FormRow label="因子指标" hint={factor.remark}>
        <SingleCombobox
          options={indicators}
          value={factor.detail_type}
          disabled={isIndicatorFixed}
          placeholder="搜索因子指标"
          onSelect={(indicator) => begin(riskType, String(indicator))}
        />
      </FormRow>
      {others.map((one) => (
        <FormRow key={one.param_id} label={one.paramname}>
          <ParameterField parameter={one} orgid={orgid} onChange={(value) => put(one.param_id, value)} />
        </FormRow>
      ))}
      {equation && (
        <FormRow label={equation.paramname} hint={equation.selectedOption.label} group>
          {factorShowList.filter(isTerm).map((one) => (
            <VariableParameterContainer key={one.param_id} parameter={one} onChange={put} />
          ))}
        </FormRow>
      )}
    </>
  );
}

interface ParameterFieldProps {
  parameter: PanelParameter;
  /** Whose rule it is: of its classes one can be chosen. */
  orgid: string;
  onChange(value: string): void;
}

/**
 * Chooses the control: a number for typed parameters, then the two special ids, and a plain list
 * for the rest. Whatever the control, onChange gets one text.
 */
function ParameterField({ parameter, orgid, onChange }: ParameterFieldProps) {
  const { param_id, paramname, dictList, selectedOption, status } = parameter;
  // Status '0' leaves a field open. A typed parameter stays open whatever its status.
  const disabled = status !== '0' && !isTyped(parameter);
  const field = { disabled, placeholder: `请选择${paramname}`, 'aria-label': paramname };
  if (isTyped(parameter)) {
    const unit = param_id === DAYS ? '天' : '日';
    return <NumberField {...{ ...field, unit, onChange }} placeholder="" value={selectedOption.value} decimals={0} />;
  }
  if (param_id === PERSONS) {
    const all = { value: FOR_ALL, label: '全部', isOwn: true };
    // Several users are kept as one text: '12,15' becomes ['12', '15'] here and is joined again on
    // selection. The marked ones are filtered from users, so a chosen id absent from dictList has
    // to be added first, or it would not show as chosen.
    const chosen = selectedOption.value.split(',');
    const users = withUnknown(dictList, chosen);
    return (
      <MultipleCombobox
        {...{ ...field, all, options: users }}
        value={selectedOption.value === FOR_ALL ? [all] : users.filter(({ value }) => chosen.includes(value))}
        summary={selectedOption.label || undefined}
        onSelect={(picked, isAll) => onChange(isAll ? FOR_ALL : picked.map(({ value }) => value).join(','))}
      />
    );
  }
  if (param_id === SECURITIES) {
    // The search wants a class, so one is put together from the chosen option. Clearing the choice
    // stores ''.
    const value = { sno: selectedOption.value, name: selectedOption.label, orgid: '' };
    return (
      <ClassifySearch label={paramname} value={value} orgid={orgid} onSelect={(part) => onChange(part?.sno ?? '')} />
    );
  }
  return (
    <SingleCombobox
      {...{ ...field, options: dictList }}
      value={selectedOption.value}
      onSelect={(value) => onChange(String(value))}
    />
  );
}

/** In pixels. */
const widths: Readonly<Record<string, number>> = { F11043: 58, F11044: 45, F11045: 50, F11046: 50, F11047: 76 };

/**
 * Unlike the onChange of ParameterField, this one names the parameter, so one function serves all
 * terms of the equation.
 */
interface TermProps {
  parameter: PanelParameter;
  onChange(param_id: string, value: string): void;
}

/** One term of a buy-back: a percent, or one of a list. */
function VariableParameterContainer({ parameter, onChange }: TermProps) {
  // Status alone decides here whether a term is open, with no exception for typed ones. Datatype
  // 'F' gives a number with two decimals, anything else a list; an id without an entry in widths
  // gets no fixed width.
  const { param_id, paramname, datatype, dictList, selectedOption, status } = parameter;
  const field = { 'aria-label': paramname, title: paramname, disabled: status !== '0' };
  return (
    <span style={{ flex: 'none', width: widths[param_id] }}>
      {datatype === 'F' ? (
        <NumberField
          {...field}
          decimals={2}
          value={selectedOption.value}
          onChange={(value) => onChange(param_id, value)}
        />
      ) : (
        <SingleCombobox
          {...{ ...field, options: dictList, virtual: true }}
          value={selectedOption.value}
          onSelect={(value) => onChange(param_id, String(value))}
        />
      )}
    </span>
  );
}
