/*
 * Lists, edits and deletes the limits of strategies, with one record for each organisation and one
 * common record. The firm answers with a row for each limit: limitRecords gathers these into
 * records, and withLabels adds the labels that the columns show. On the way back limitsEdit builds
 * a form from limitFields and saveArgs takes its values apart again into a list of keys and
 * values. So a limit is described once, in limitFields, and the columns, the form and the request
 * follow it.
 */
import {
  columnTable,
  type Form,
  type ListDescription,
  numberOf,
  PB_LBM,
  pagedQuery,
  type SpecOf,
  splitList,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { Choice } from '../../common/record-rows';
import { RecordEdit, type ScreenHost, tablesOf } from '../../common/screen-store';
import { type LimitField, limitFields } from './fields';

/** The record of all organisations that have none of their own. It is always there. */
export const COMMON = '@';

/**
 * The place in the list is the stored value: 3 is WARN, shown as '3-WARN'. Moving a level would
 * change what stored numbers mean.
 */
const levels = ['TRACE', 'DEBUG', 'INFO', 'WARN', 'ERROR'];
/**
 * Keyed by the option of a limit field. The nodes are missing here because they are fetched, so
 * whoever looks up nodeData has to bring them.
 */
const options: Readonly<Record<string, readonly Choice[]>> = {
  allow_start_security_sandbox_options: [
    { value: '0', label: '否' },
    { value: '1', label: '是' },
  ],
  logger_level: levels.map((level, at) => ({ value: String(at), label: `${at}-${level}` })),
};

/** What strategies can be kept from calling. */
const calls = ['send', 'sendto', 'sendmsg', 'connect', 'bind', 'listen', 'accept', 'fork', 'execve', 'kill', 'ptrace'];

export interface LimitsHost extends ScreenHost {
  organisations(): readonly { readonly orgid: string; readonly orgname: string }[];
}

const organisationChoices = (host: LimitsHost): Choice[] =>
  host.organisations().map(({ orgid, orgname }) => ({ value: orgid, label: orgname }));

/** Machines that strategies can be bound to. Throws why they can't be told. */
export async function fetchNodeData(host: LimitsHost): Promise<readonly Choice[]> {
  const [rows = []] = await tablesOf(host, PB_LBM.STRATEGY_ARG_NODE_QUERY, {});
  // A node without a name goes by its address.
  const name = (row: TradeRow) => textOf(row['node_name']) || textOf(row['node_ip']);
  return rows.map((row) => ({ value: textOf(row['node_sno']), label: `${textOf(row['node_sno'])}-${name(row)}` }));
}

/** One record for each organisation: the firm tells them limit by limit. */
export function limitRecords(rows: readonly TradeRow[], names: ReadonlyMap<string, string>): TradeRow[] {
  // Gathers rows by organisation, in the order in which each first appears. Rows ('@', a, 1),
  // ('1001', a, 3) and ('@', b, 2) become two records: '@' with a and b, then '1001' with a. If a
  // limit comes twice, the later value stays; an organisation without a known name shows its id.
  const records = new Map<string, TradeRow>();
  for (const row of rows) {
    const orgid = textOf(row['orgid']);
    const record = records.get(orgid) ?? { orgid, kid: orgid, orgName: names.get(orgid) ?? orgid };
    records.set(orgid, { ...record, [textOf(row['param_key'])]: textOf(row['param_value']) });
  }
  return [...records.values()];
}

const labelIn = (choices: readonly Choice[] | undefined, value: unknown) =>
  choices?.find((choice) => choice.value === textOf(value))?.label ?? textOf(value);

/** What is chosen from a list is shown by its label, which has a field of its own. */
const withLabels = (record: TradeRow, nodes: readonly Choice[]): TradeRow => ({
  ...record,
  ...Object.fromEntries(
    limitFields.flatMap(({ field, option, showField }) =>
      showField ? [[showField, labelIn(option === 'nodeData' ? nodes : options[option!], record[field])]] : [],
    ),
  ),
});

export interface LimitsLook {
  operations(row: TradeRow): object;
  /** Those that strategies can be bound to; none while they can't be told. */
  nodes(): Promise<readonly Choice[]>;
}

export function limitsList(host: LimitsHost, { operations, nodes }: LimitsLook): ListDescription {
  // Taken when the list is described. The common record needs a name of its own here, as '@' is a
  // marker and not an organisation's id.
  const names = new Map([
    [COMMON, '公共'],
    ...host.organisations().map(({ orgid, orgname }) => [orgid, orgname] as const),
  ]);
  // A field with a label column is shown by that; its raw value stays in the record for editing.
  const columnOf = ({ field, showField }: LimitField) => showField ?? field;
  return {
    name: 'intention-gird',
    columns: columnTable([
      { title: 'operation', label: '操作', width: 100, isDrawn: true },
      { title: 'orgName', label: '机构', sortable: true, width: 150 },
      // their names are long, and say which is which at their ends
      ...limitFields.map((limit) => {
        // A label of 5 characters gets 36 + 12 * 5 = 96 pixels.
        return { title: columnOf(limit), label: limit.text, sortable: true, width: 36 + 12 * limit.text.length };
      }),
    ]),
    ...pagedQuery<{ orgid: string }, never>({
      clock: host.clock,
      form: {
        fields: [
          {
            ...{ name: 'orgid', label: '机构', kind: 'select' },
            props: {
              options: [{ value: '', label: '全部机构' }, ...organisationChoices(host)],
              placeholder: '请选择机构',
            },
          },
        ],
      },
      question:
        ({ orgid }) =>
        async () => {
          // One organisation is asked for with 'I' and its id, all of them with 'A'.
          const params = { query_type: orgid ? 'I' : 'A', orgid };
          // Both are asked at once, and the rows wait for the nodes, whose labels they need. If
          // nodes rejected, the whole list would fail with it, so it has to answer with an empty
          // list instead.
          const [known, [rows = []]] = await Promise.all([nodes(), tablesOf(host, PB_LBM.STRATEGY_ARG_QUERY, params)]);
          const records = limitRecords(rows, names).map((record) => withLabels(record, known));
          return { rows: records, total: records.length };
        },
    }),
    values: {
      // The buttons need the whole row. The entries after it are for options without a label
      // column, such as the log levels: their own column shows the label, '4' as '4-ERROR'.
      operation: (row) => row,
      ...Object.fromEntries(
        limitFields
          .filter(({ option, showField }) => option && !showField)
          .map(({ field, option }) => [field, (row: TradeRow) => labelIn(options[option!], row[field])]),
      ),
    },
    drawings: { operation: (view) => operations(view['operation'] as TradeRow) },
    cellClass: () => 'white text-left',
    filters: [],
    sort: [],
    empty: '没有策略参数',
  };
}

/**
 * Texts, but for a DownSelect, which holds a list while it is in the form.
 */
type Limits = Record<string, string | readonly string[]>;

/** What an input takes: a number above 0, but for rates of single functions, which are several in a text. */
const isNumber = ({ type, field }: LimitField) => type === 'input' && field !== 'func_speed_nps';

/**
 * With a row this edits that record and keeps its organisation fixed; without one it begins a new
 * record from the defaults.
 */
export function limitsEdit(host: LimitsHost, nodes: readonly Choice[], row?: TradeRow): RecordEdit<Limits> {
  // An existing record offers just its own organisation, so the common one has a label too, though
  // it isn't an organisation to choose for a new record.
  const orgs = row ? [{ value: textOf(row['orgid']), label: textOf(row['orgName']) }] : organisationChoices(host);
  // Calls that the record already denies are offered next to the usual ones. Without them a stored
  // 'vfork' would have no option to stand for it.
  const known = splitList(row?.['syscall_deny_list']);
  const choices = (option: string | undefined): readonly Choice[] =>
    option === 'nodeData' ? [{ value: '', label: '不绑定' }, ...nodes] : (options[option ?? ''] ?? []);
  const fieldOf = (limit: LimitField): SpecOf<Limits, Form<Limits>> => {
    const { field: name, text: label, defaultValue, type, required, unit, option, disableString } = limit;
    const shared = { name, label, required: required && `请输入${label}` };
    if (type === 'select')
      return { ...shared, value: defaultValue, kind: 'select', props: { options: choices(option) } };
    if (type === 'DownSelect') {
      // The set drops doubles: the 11 usual calls with a stored 'vfork,send' make 12 options.
      const all = [...new Set([...calls, ...known])].map((value) => ({ value, label: value }));
      return {
        ...{ ...shared, value: splitList(defaultValue), kind: 'choices', props: { options: all } },
        ...(disableString && { disabled: (form) => form.$(disableString).value !== '1' }),
      };
    }
    // Rates of single functions are several in one text, so no number check may touch them.
    if (!isNumber(limit)) return { ...shared, value: defaultValue, kind: 'text' };
    // min lets a 0 be typed, and the validator then refuses it. It passes an empty text, which is
    // left to required, and the negated comparison also refuses what is no number.
    return {
      ...{ ...shared, value: defaultValue, kind: 'number', props: { decimals: 2, min: 0, ...(unit && { unit }) } },
      validators: [(value) => textOf(value) !== '' && !(numberOf(value) > 0) && `${label}应大于0`],
    };
  };
  return new RecordEdit<Limits>({
    raw: row,
    fields: [
      {
        ...{ name: 'orgid', label: '机构', kind: 'select', value: textOf(row?.['orgid']), required: '请选择机构' },
        ...{ disabled: Boolean(row), props: { options: orgs, placeholder: '请选择机构' } },
      },
      ...limitFields.map(fieldOf),
    ],
    record: Object.fromEntries(
      limitFields.map(({ field, type }) => [
        field,
        type === 'DownSelect' ? { read: splitList, write: (value) => (value as readonly string[]).join() } : {},
      ]),
    ),
    // The organisation comes from the form, which has it for a new record as well as for an
    // existing one.
    save: (changes, { orgid }) => saveArgs(host, textOf(orgid), changes, row),
  });
}

/**
 * ask is taken off its host here and in deleteItem, so it must work without this.
 */
function saveArgs({ ask }: LimitsHost, orgid: string, changes: TradeRow, row: TradeRow | undefined) {
  // what a record doesn't have it takes from the common one: it isn't given an empty text
  const told = limitFields.filter(({ field }) => !row || row[field] !== undefined || textOf(changes[field]));
  const manager_param_list = told.map(({ field: key, text: name }) => ({ key, value: textOf(changes[key]), name }));
  return ask(PB_LBM.STRATEGY_ARG_MANAGER, { cmd: row ? 'U' : 'A', orgid, manager_param_list }, false);
}

export const deleteItem = ({ ask }: LimitsHost, orgid: unknown) =>
  ask(PB_LBM.STRATEGY_ARG_MANAGER, { cmd: 'D', orgid }, false);
