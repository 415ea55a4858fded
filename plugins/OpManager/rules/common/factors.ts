import { FOR_ALL, type RiskParam, type RuleType, riskTypes } from '@ob/trade';

// What a rule counts. The firm describes its indicators and their parameters; one that a rule counts has three forms: what its
// popup edits, a row of the table, and the keys and values that are stored.

export interface Option {
  readonly label: string;
  readonly value: string;
}

const letters = Object.keys(riskTypes) as RuleType[];

/** Something that can be counted, or, with `toolbar_type` "1", what it is divided by. */
export interface Indicator {
  readonly risk_form: string;
  readonly toolbar_type: string;
  readonly detail_type: string;
  readonly detail_name: string;
  readonly risk_type: string;
  /** "0": not for several products together. */
  readonly support_range: string;
  readonly remark: string;
  readonly factor_type: string;
}

export interface Parameter {
  readonly risk_form: string;
  readonly toolbar_type: string;
  readonly detail_type: string;
  readonly risk_type: string;
  readonly param_id: string;
  readonly paramname: string;
  readonly dictitem: string;
  readonly defaultvalue: string;
  readonly dispsno: string;
  /** "0": the user has to choose. "9": not shown. */
  readonly status: string;
  /** "F": a number. */
  readonly datatype: string;
}

export const SECURITIES = '021000';
export const PERSONS = 'F11020';
export const ACCUMULATION = 'F11010';
export const DAYS = 'F11011';
export const FIRST_DAY = 'F11012';
export const LAST_DAY = 'F11013';
/** What a buy-back has to be, made of its terms. */
export const EQUATION = 'F11048';
/** These terms, in the order in which they are read. */
export const repurchaseVariableParameterIndexs: readonly string[] = ['F11043', 'F11047', 'F11044', 'F11045', 'F11046'];
export const DIRECTION = '因子方向';
export const SUMMARY = '汇总方式';
const USUAL_DAYS = '60';

/** What users type in. */
const typed: ReadonlySet<string> = new Set([DAYS, FIRST_DAY, LAST_DAY, 'F11045', 'F11046', EQUATION]);
export const isTyped = ({ param_id }: { param_id: string }): boolean => typed.has(param_id);

const nothing: Option = { label: '', value: '' };

/** What most rules say. */
const usual: Readonly<Record<string, Option>> = {
  [SUMMARY]: { label: '单一证券', value: '1' },
  人员方式: { label: '按人员合计', value: '1' },
  累计方式: { label: '单笔', value: '0' },
  买卖方向: { label: '全部', value: FOR_ALL },
  持仓方向: { label: '全部', value: FOR_ALL },
  [DIRECTION]: { label: '+(加上)', value: '1' },
  价格类型: { label: '交易价格', value: '1' },
};

export interface PanelParameter extends Parameter {
  readonly dictList: readonly Option[];
  /** Of persons several, joined by a comma. */
  readonly selectedOption: Option;
}

/** One that is being edited. */
export interface FactorPanel {
  readonly riskType: RuleType;
  readonly factor: Indicator;
  readonly factorShowList: readonly PanelParameter[];
}

export interface FactorCell extends Option {
  readonly param_id: string;
  readonly paramname: string;
  readonly status: string;
}

export interface FactorRow {
  readonly riskType: RuleType;
  readonly factor: Indicator;
  readonly items: readonly FactorCell[];
}

export interface FactorTables {
  readonly indicators: readonly Indicator[];
  readonly parameters: readonly Parameter[];
  /** By the number or name that a parameter has in `dictitem`. */
  dictionary(dictitem: string): readonly Option[];
  classes(): readonly Option[];
}

export class FactorCatalog {
  constructor(private readonly tables: FactorTables) {}

  /** Only categories of which something can be counted. */
  get riskTypeList(): readonly RuleType[] {
    return letters.filter((letter) => this.indicators(letter).length);
  }

  indicators(letter: RuleType): readonly Indicator[] {
    return this.of(this.tables.indicators, letter, '0');
  }

  denominators(letter: RuleType): readonly Indicator[] {
    return this.of(this.tables.indicators, letter, '1').toSorted((one, other) =>
      one.detail_type < other.detail_type ? -1 : 1,
    );
  }

  /** Under which key an indicator itself is stored. */
  keyOf(letter: RuleType, isDenominator = false): string {
    const all = this.of(this.tables.parameters, letter, isDenominator ? '1' : '0');
    return all.find(({ defaultvalue, detail_type }) => defaultvalue === detail_type)?.param_id ?? '';
  }

  parametersOf({ risk_form, toolbar_type, detail_type }: Indicator): readonly Parameter[] {
    return this.tables.parameters.filter(
      (one) => one.risk_form === risk_form && one.toolbar_type === toolbar_type && one.detail_type === detail_type,
    );
  }

  /** A denominator that has ways of its own to sum up goes with these alone. */
  allows(denominator: Indicator, summary: string): boolean {
    const ways = this.parametersOf(denominator).find(({ paramname }) => paramname === SUMMARY);
    return !ways || this.creatFactorDictList(ways).some(({ value }) => value === summary);
  }

  createFactorPanelShowData(letter: RuleType, factor = this.indicators(letter)[0]): FactorPanel | undefined {
    if (!factor) return undefined;
    const key = this.keyOf(letter);
    const factorShowList = this.parametersOf(factor)
      .filter(({ param_id }) => param_id !== key)
      .map((one) => {
        const dictList = this.creatFactorDictList(one);
        return { ...one, dictList, selectedOption: firstOption(one, dictList) };
      })
      .toSorted((one, other) => Number(one.dispsno) - Number(other.dispsno));
    return { riskType: letter, factor, factorShowList: withEquation(factorShowList) };
  }

  /** Reads what is stored; nothing of an indicator that the firm doesn't know any more. */
  transformFactorToTableData({ risk_factor_param: stored }: RiskParam, letter: RuleType): FactorPanel | undefined {
    const storedIn = (id: string) => stored.find(({ factor_key }) => factor_key === id)?.factor_value;
    const name = storedIn(this.keyOf(letter));
    const factor = this.indicators(letter).find(({ detail_type }) => detail_type === name);
    const panel = factor && this.createFactorPanelShowData(letter, factor);
    if (!panel) return undefined;
    const factorShowList = panel.factorShowList.map((one) => {
      const value = storedIn(one.param_id);
      // days that another way of adding up didn't need are empty
      return value === undefined || (!value && one.param_id === DAYS)
        ? one
        : { ...one, selectedOption: optionOf(one, value) };
    });
    return { ...panel, factorShowList };
  }

  /** Numbers stand for dictionaries of the firm, a text with "|" is a list of its own. */
  private creatFactorDictList({ param_id, dictitem }: Parameter): readonly Option[] {
    if (param_id === SECURITIES) return this.tables.classes();
    if (!dictitem.includes('|')) return dictitem ? this.tables.dictionary(dictitem) : [];
    return dictitem
      .split(';')
      .filter(Boolean)
      .map((entry) => {
        const [value = '', label = ''] = entry.split('|');
        return { value, label };
      });
  }

  private of<T extends Indicator | Parameter>(all: readonly T[], letter: RuleType, kind: string): readonly T[] {
    return all.filter((one) => one.risk_form === riskTypes[letter].risk_form && one.toolbar_type === kind);
  }
}

function firstOption(one: Parameter, dictList: readonly Option[]): Option {
  const { param_id, paramname, status, defaultvalue } = one;
  if (param_id === PERSONS) return { label: '全部', value: FOR_ALL };
  if (param_id === DAYS) return { label: USUAL_DAYS, value: USUAL_DAYS };
  const isFixed = status !== '0' && !isTyped(one);
  const first = isFixed ? undefined : usual[paramname];
  if (first && (!dictList.length || dictList.some(({ value }) => value === first.value))) {
    return dictList.find(({ value }) => value === first.value) ?? first;
  }
  return defaultvalue ? optionOf({ param_id, dictList }, defaultvalue) : nothing;
}

/** An option that the firm doesn't offer any more keeps its value. Persons who are named aren't all, whomever this user knows. */
export function optionOf({ param_id, dictList }: Pick<PanelParameter, 'param_id' | 'dictList'>, value: string): Option {
  if (isTyped({ param_id })) return { label: value, value };
  if (param_id !== PERSONS) return dictList.find((one) => one.value === value) ?? { label: value && '-', value };
  if (value === FOR_ALL) return { label: '全部', value };
  const labelOf = (id: string) => dictList.find((one) => one.value === id)?.label ?? id;
  return { label: value.split(',').map(labelOf).join(','), value };
}

/** Those that are chosen stay there to be seen and kept, also when this user doesn't know them. */
export const withUnknown = (options: readonly Option[], chosen: readonly string[]): readonly Option[] => [
  ...options,
  ...chosen
    .filter((id) => id && id !== FOR_ALL && !options.some(({ value }) => value === id))
    .map((id) => ({ value: id, label: id })),
];

/** Says the terms of a buy-back anew. */
export function withEquation(list: readonly PanelParameter[]): readonly PanelParameter[] {
  const labelOf = (id: string) => list.find(({ param_id }) => param_id === id)?.selectedOption.label;
  const text = repurchaseVariableParameterIndexs.map(labelOf).filter(Boolean).join(' ');
  return list.map((one) =>
    one.param_id === EQUATION ? { ...one, selectedOption: { label: text, value: text } } : one,
  );
}

/** How long orders are added up: days that belong to another way of doing it aren't stored. */
const daysOf: Readonly<Record<string, readonly string[]>> = { '2': [DAYS], '3': [FIRST_DAY, LAST_DAY] };

export function needsDays(panel: FactorPanel, param_id: string): boolean {
  const way = panel.factorShowList.find((one) => one.param_id === ACCUMULATION)?.selectedOption.value;
  return way === undefined || Boolean(daysOf[way]?.includes(param_id));
}

const dayParameters: ReadonlySet<string> = new Set([DAYS, FIRST_DAY, LAST_DAY]);

export function factorIndexDataToTableItem(panel: FactorPanel): FactorRow {
  const { riskType, factor, factorShowList } = panel;
  const items = factorShowList.map((one): FactorCell => {
    const { param_id, paramname, status, selectedOption } = one;
    const isLeft = dayParameters.has(param_id) && !needsDays(panel, param_id);
    const { value, label } = isLeft ? nothing : selectedOption;
    return { param_id, paramname, status, value, label: value ? labelOf(param_id, value, label) : '-' };
  });
  return { riskType, factor, items };
}

function labelOf(param_id: string, value: string, label: string): string {
  if (param_id === DAYS) return `连续${value}个自然日`;
  return param_id === FIRST_DAY || param_id === LAST_DAY ? `${value}日` : label || '-';
}

export function createRiskFactorParam({ factor, items }: FactorRow, key: string): RiskParam {
  const own = { factor_key: key, factor_value: factor.detail_type };
  const others = items.filter(({ param_id }) => param_id);
  return {
    risk_factor_param: [own, ...others.map(({ param_id, value }) => ({ factor_key: param_id, factor_value: value }))],
  };
}

/** The names of the parameters that the table has columns for: without days that no row needs. */
export function mergeFactorTableHeader(rows: readonly FactorRow[]): readonly string[] {
  const [first, ...others] = rows.map(({ items }) =>
    items.filter(({ param_id, value }) => value || !dayParameters.has(param_id)).map(({ paramname }) => paramname),
  );
  return [...new Set([...(first ?? []), '证券分类', SUMMARY, ...others.flat()])];
}

/** What a row says in one line. The first one needs no plus. */
export function createFactorPreviewText(rows: readonly FactorRow[]): readonly string[] {
  return rows.map((row, index) => {
    const text = previewOf(row);
    return index ? text : text.replace(/^\+/, '');
  });
}

function previewOf({ factor, items }: FactorRow): string {
  const cellOf = (name: string) => items.find(({ paramname }) => paramname === name);
  const byId = (id: string) => items.find(({ param_id }) => param_id === id)?.value ?? '';
  const told = (name: string) => {
    const label = cellOf(name)?.label ?? '';
    return label === '-' ? '' : label;
  };
  const unlessAll = (name: string) => (told(name) === '全部' ? '' : told(name));
  const accumulated = () => {
    const way = cellOf('累计方式')?.value;
    if (way === '2') return `连续${byId(DAYS)}个自然日`;
    if (way === '3') return byId(FIRST_DAY) && byId(LAST_DAY) ? `${byId(FIRST_DAY)}日-${byId(LAST_DAY)}日` : '';
    return told('累计方式');
  };
  const direction = cellOf(DIRECTION);
  return [
    direction ? (direction.value === '1' ? '+' : '-') : '',
    told('证券分类'),
    cellOf(SUMMARY)?.status === '0' ? told(SUMMARY) : '',
    removePersonId(unlessAll('人员控制')),
    told('人员方式'),
    accumulated(),
    unlessAll('买卖方向'),
    unlessAll('持仓方向'),
    told('价格类型') || factor.detail_name,
  ].join('');
}

/** "100001 - 苏合,100002 - 江澄" are "苏合/江澄". */
const removePersonId = (labels: string): string =>
  labels
    .split(',')
    .map((label) => label.replace(/^\d+ - /, ''))
    .join('/');
