import { type TradeRow, textOf } from '@ob/trade';
import { type CtrlStyles, formatLbminCtrlStyles } from './ctrl-styles';

// What the firm says of a screen that nobody has programmed: a form has pages, a page has actions, an action calls a function,
// and a function has fields to fill in and columns to show.

/** A value as the firm sends it. */
type Said = string | number | undefined;

export interface FormAction extends TradeRow {
  readonly actionid: Said;
  readonly actionname: string;
  /** "1" asks, "2" changes the rows by its answer, "3" adds, "4" changes a record. */
  readonly actiontype: string;
  /** The function that it calls. */
  readonly callid: Said;
  /** As the search button says it. */
  readonly actionnameShow: string;
  /** What it is sent with, whatever is filled in. */
  defaultParams: TradeRow;
  /** Pages that are written for one thing make of what was filled in what is sent; a text refuses it. */
  prepare?(params: TradeRow, row: TradeRow | undefined): TradeRow | string;
  /** What is filled in, where the page has several actions of one type. */
  readonly fields?: readonly LbminField[];
  /** It is sent with all that the record has. */
  readonly isWhole?: boolean;
  /** They have a dialog of their own instead of the fields. `again` reads the list once more. */
  open?(row: TradeRow | undefined, again: () => Promise<void>): void;
  /** It was done: others may have to know. */
  done?(): unknown;
}

/** Of a page that asks for its own fields: "3" adds, "4" begins with what a record has. */
export const plainAction = (name: string, actiontype = '3'): FormAction => ({
  ...{ actionid: name, actionname: name, actionnameShow: name, actiontype, callid: undefined, defaultParams: {} },
});

/** A field to fill in. */
export interface LbminField extends TradeRow {
  readonly paramname: string;
  readonly caption?: string;
  readonly ctrltype?: string;
  /** "S" a text; "I", "F", "L" and "C" (money) numbers; "D" and "T" day and time; "U" is neither changed nor sent. */
  readonly paramtype?: string;
  ctrlstyles?: CtrlStyles;
  /** What it is filled in with, when that is a control of the page's own. */
  readonly control?: string;
  /** Pages write it themselves: more than a description can say. */
  onChange?(value: unknown, paramname: string): void;
  onBlur?(value: unknown, paramname: string): void;
  getSelectOptions?(options: readonly SelectOption[]): readonly SelectOption[];
}

/** What a page says of a control besides, or instead. */
export const withStyles = (field: LbminField, styles: CtrlStyles): LbminField => ({
  ...field,
  ctrlstyles: { ...formatLbminCtrlStyles({ ...field }), ...styles },
});

/** A column to show. */
export interface LbmoutField extends TradeRow {
  readonly fieldname: string;
  readonly displayname?: string;
  /** "C" money; "I", "F" and "L" numbers; others are texts. */
  readonly datatype?: string;
}

export interface SelectOption {
  readonly value: string;
  readonly label: string;
  readonly disabled?: boolean;
  /** What the pointer tells of it. */
  readonly title?: string;
  /** What it stands for. */
  readonly raw?: TradeRow;
}

export interface FormPage {
  readonly key: string;
  readonly pageid: Said;
  readonly formpage: TradeRow;
  formaction: FormAction[];
}

export interface FormDefinition<Raw = unknown> {
  form: TradeRow | null;
  formpageList: FormPage[];
  /** Of a form without pages. */
  formaction: FormAction[] | null;
  raw: Raw;
  errcode: number;
}

export interface FormFieldInfo<Raw = unknown> {
  /** By function. */
  readonly lbmin: Readonly<Record<string, LbminField[]>>;
  readonly lbmout: Readonly<Record<string, LbmoutField[]>>;
  readonly raw: Raw;
  readonly errcode: number;
}

interface Answer {
  readonly errcode: number;
  readonly data: unknown;
}

const rowsOf = (set: unknown): TradeRow[] => (Array.isArray(set) ? (set as TradeRow[]) : []);

/** The form with its pages and what can be done there. An answer that isn't whole makes none. */
export function formDefinitionOf<A extends Answer>(answer: A): FormDefinition<A> {
  const { errcode, data } = answer;
  const empty = { form: null, formpageList: [], formaction: null, raw: answer, errcode };
  if (!Array.isArray(data) || data.length !== 4) return empty;
  const actions = rowsOf(data[3]).map((row): FormAction => {
    const actionname = textOf(row['actionname']);
    const said = { ...row, actionname, actiontype: textOf(row['actiontype']) } as FormAction;
    return { ...said, actionnameShow: actionname.replace('&', '').replace('()', ''), defaultParams: {} };
  });
  const formpageList = rowsOf(data[1]).map((formpage) => {
    const pageid = formpage['pageid'] as Said;
    const formaction = actions.filter((one) => one['pageid'] === pageid);
    return { key: `${textOf(formpage['formid'])}-${textOf(pageid)}`, pageid, formpage, formaction };
  });
  const form = rowsOf(data[0])[0] ?? null;
  return { ...empty, form, formpageList, formaction: formpageList.length ? null : actions };
}

/** This form lets its user choose the organisation, whatever it says of the field. */
const CHOSEN_ORGANISATION = { formid: '80601400', paramname: 'orgid' };
const places = ['beginrow', 'begincol', 'endrow', 'endcol', 'sno'] as const;

/** The fields and columns of each function that a form calls. */
export function formFieldInfoOf<A extends Answer>(answer: A): FormFieldInfo<A> {
  const lbmin: Record<string, LbminField[]> = {};
  const lbmout: Record<string, LbmoutField[]> = {};
  for (const row of rowsOf(answer.data).flatMap(rowsOf)) {
    const lbmid = textOf(row['lbmid']);
    for (const name of ['datatype', 'paramtype']) {
      if (row[name] !== undefined) row[name] = textOf(row[name]).toUpperCase();
    }
    if ('fieldname' in row) {
      lbmout[lbmid] = [...(lbmout[lbmid] ?? []), row as LbmoutField];
      continue;
    }
    const { formid, paramname } = CHOSEN_ORGANISATION;
    if (row['formid'] === formid && row['paramname'] === paramname) row['ctrltype'] = '3';
    for (const name of places) if (row[name] !== undefined && row[name] !== '') row[name] = Number(row[name]);
    const field = row as LbminField;
    formatLbminCtrlStyles(field);
    lbmin[lbmid] = [...(lbmin[lbmid] ?? []), field];
  }
  for (const [lbmid, fields] of Object.entries(lbmin)) lbmin[lbmid] = fields.toSorted(byPlace);
  return { lbmin, lbmout, raw: answer, errcode: answer.errcode };
}

/** From top to bottom, from left to right. Those without a place come last. */
function byPlace(one: LbminField, other: LbminField): number {
  const place = (field: LbminField, name: string) => Number(field[name] ?? Number.POSITIVE_INFINITY);
  const compare = (a: number, b: number) => (a === b ? 0 : a < b ? -1 : 1);
  return (
    compare(place(one, 'beginrow'), place(other, 'beginrow')) ||
    compare(place(one, 'begincol'), place(other, 'begincol'))
  );
}
