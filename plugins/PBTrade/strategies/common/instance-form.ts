import { Form, formatIntToTime, numberOf, type TradeRow, textOf } from '@ob/trade';

// What a user says of an instance before it runs, or of one that runs already.

export interface InstanceValues {
  mode: string;
  name: string;
  /** Their paths. */
  files: readonly string[];
  frameLogger: string;
  remark: string;
}

export interface Choice {
  readonly value: string;
  readonly label: string;
}

export interface InstanceFormHost {
  readonly modes: readonly Choice[];
  readonly levels: readonly Choice[];
  /** What the user has chosen before. */
  readonly runtype: string;
  readonly frameLogger: string;
  onSubmit(form: Form<InstanceValues>): unknown;
}

const fitting = (choices: readonly Choice[], value: unknown) =>
  choices.some((choice) => choice.value === textOf(value)) ? textOf(value) : '';

/** From a strategy, or with `isEdit` from one of its instances: of that only the remark and the files can be changed. */
export function instanceForm(host: InstanceFormHost, data: TradeRow, isEdit: boolean): Form<InstanceValues> {
  const { modes, levels } = host;
  const form = new Form<InstanceValues>({
    fields: [
      { name: 'mode', label: '运行模式', kind: 'select', required: true, disabled: isEdit, props: { options: modes } },
      { name: 'name', label: '策略实例名称', required: true, disabled: isEdit },
      { name: 'files', label: '策略配置文件', kind: 'files', value: [] },
      { name: 'frameLogger', label: '框架日志输出', kind: 'select', disabled: isEdit, props: { options: levels } },
      { name: 'remark', label: '备注' },
    ],
    onSubmit: (sent) => host.onSubmit(sent),
  });
  const given = isEdit
    ? {
        ...{ mode: fitting(modes, data['instance_mode']), frameLogger: fitting(levels, data['logger_level']) },
        ...{ name: textOf(data['instance_name']), remark: textOf(data['instance_description']) },
      }
    : {
        ...{ mode: fitting(modes, host.runtype), frameLogger: fitting(levels, host.frameLogger) },
        name: `${textOf(data['strategy_name'])}_${(numberOf(data['run_times']) || 0) + 1}`,
      };
  form.set(given);
  return form;
}

const CLOSING = '160000';
/** Until when strategies run, as users read it. */
export const forbiddenTime = (parameter: string): string => formatIntToTime(parameter.trim() || CLOSING);
