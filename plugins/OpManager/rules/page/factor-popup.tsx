import { FOR_ALL, type RuleType, riskTypes, stockClassType } from '@ob/trade';
import { confirm, FormRow, MultipleCombobox, NumberField, SingleCombobox } from '@ob/ui';
import { checkFactorItem, consequencesOf, isFree, mayAddFactor } from '../common/factor-checks';
import {
  DAYS,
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
  SECURITIES,
} from '../common/factors';
import { withFactor, withoutFactor } from '../common/rule-edits';
import { riskRuleStore, ruleTables, tell } from './rule-host';
import { showPopup } from './show-popup';

// One of the things that a rule counts.

/** At a place, or a new one. */
export async function editFactor(catalog: FactorCatalog, place?: number): Promise<void> {
  const { currRiskDetailInfo: rule, factorIndexList: rows, denominatorOption: denominator } = riskRuleStore;
  const [first] = rows;
  const riskType = first?.riskType ?? catalog.riskTypeList[0];
  const param = place === undefined ? undefined : rule?.risk_param[place];
  if (!rule || !riskType) return;
  const refusal = place === undefined && mayAddFactor(rows);
  if (refusal) return tell('校验不通过', refusal);
  const panel = param
    ? catalog.transformFactorToTableData(param, riskType)
    : catalog.createFactorPanelShowData(riskType, first?.factor);
  if (!panel) return;
  const isFixed = rows.length > (param ? 1 : 0) && !isFree(riskType);
  await showPopup({
    title: param ? '编辑因子指标' : '新增因子指标',
    value: panel,
    draw: (value, change) => (
      <FactorForm {...{ catalog, change }} panel={value} isTypeFixed={rows.length > 0} isIndicatorFixed={isFixed} />
    ),
    async take(given) {
      const fault = checkFactorItem(given, { rows, place, denominator, catalog });
      if (fault) return fault === 'close' ? '' : fault;
      const consequences = consequencesOf(given.factor, rule, rows, place);
      for (const { message } of consequences) if (!(await confirm({ message }))) return undefined;
      riskRuleStore.edit((now) => {
        const changed = consequences.reduce((one, { change }) => change(one), now);
        return withFactor(changed, factorIndexDataToTableItem(given), place, catalog);
      });
      return '';
    },
  });
}

export async function deleteFactor(place: number): Promise<void> {
  const { currRiskDetailInfo: rule } = riskRuleStore;
  const isLast = rule?.risk_param.length === 1 && rule.risk_ctrl.length > 0;
  const message = isLast ? '是否删除该因子指标？分母指标和分档将一并清空。' : '是否删除该因子指标？';
  if (await confirm({ title: '删除因子指标', message })) riskRuleStore.edit((now) => withoutFactor(now, place));
}

interface FactorFormProps {
  catalog: FactorCatalog;
  panel: FactorPanel;
  isTypeFixed: boolean;
  isIndicatorFixed: boolean;
  change(changes: Partial<FactorPanel>): void;
}

function FactorForm({ catalog, panel, isTypeFixed, isIndicatorFixed, change }: FactorFormProps) {
  const { riskType, factor, factorShowList } = panel;
  const indicators = catalog.indicators(riskType).map((one) => ({ value: one.detail_type, label: one.detail_name }));
  const begin = (type: RuleType, indicator?: string) => {
    const chosen = catalog.indicators(type).find(({ detail_type }) => detail_type === indicator);
    change(catalog.createFactorPanelShowData(type, chosen) ?? {});
  };
  const put = (param_id: string, value: string) =>
    change({
      factorShowList: factorShowList.map((one) =>
        one.param_id === param_id ? { ...one, selectedOption: optionOf(one, value) } : one,
      ),
    });
  const days = [DAYS, FIRST_DAY, LAST_DAY];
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
      {factorShowList
        .filter(({ param_id }) => !days.includes(param_id) || needsDays(panel, param_id))
        .map((one) => (
          <FormRow key={one.param_id} label={one.paramname}>
            <ParameterField parameter={one} onChange={(value) => put(one.param_id, value)} />
          </FormRow>
        ))}
    </>
  );
}

/** Classes of which others are made by ratings aren't chosen alone. */
const own: readonly string[] = [
  ...[stockClassType.list, stockClassType.composite, stockClassType.rating, stockClassType.issuers],
];

function ParameterField({ parameter, onChange }: { parameter: PanelParameter; onChange(value: string): void }) {
  const { param_id, paramname, dictList, selectedOption, status } = parameter;
  const disabled = status !== '0' && !isTyped(parameter);
  const field = { disabled, placeholder: `请选择${paramname}`, 'aria-label': paramname };
  if (isTyped(parameter)) {
    return <NumberField {...field} placeholder="" value={selectedOption.value} decimals={0} onChange={onChange} />;
  }
  if (param_id === PERSONS) {
    const all = { value: FOR_ALL, label: '全部' };
    const chosen = selectedOption.value.split(',');
    return (
      <MultipleCombobox
        {...{ ...field, all, options: dictList }}
        value={selectedOption.value === FOR_ALL ? [all] : dictList.filter(({ value }) => chosen.includes(value))}
        onSelect={(picked) => onChange(picked.map(({ value }) => value).join(','))}
      />
    );
  }
  const options =
    param_id === SECURITIES ? ruleTables.classes.filter(({ class_type }) => own.includes(class_type)) : dictList;
  return (
    <SingleCombobox
      {...{ ...field, options, filterByFirstletter: param_id === SECURITIES }}
      value={selectedOption.value}
      onSelect={(value) => onChange(String(value))}
    />
  );
}
