import { processLog, type TradeRow, textOf } from '@ob/trade';
import type { FormAction, FormDefinition, FormFieldInfo, FormPage, LbminField, LbmoutField } from './definitions';

// What the pages of a form are made of: the actions that the user may use, with their fields, columns and defaults.

/** What a page gets. */
export interface FormPageConfig extends FormPage {
  /** The fields and columns of the functions, by the type of the action that calls them. */
  readonly lbmin: Readonly<Record<string, LbminField[]>>;
  readonly lbmout: Readonly<Record<string, LbmoutField[]>>;
}

export type FormConfig = Omit<FormDefinition, 'formpageList'> & {
  readonly formpageList: readonly FormPageConfig[];
  readonly actionInfo: FormFieldInfo;
};

export interface ConfigHost {
  /** Whether the user has this menu. */
  hasMenu(menuid: number): boolean;
  /** What a text such as "{@sysdate}" stands for now. */
  getSysVarValue(text: string): string;
}

const isFree = (record: TradeRow, { hasMenu }: ConfigHost) => {
  const menuid = Number(record['authorityid'] || 0);
  return !menuid || hasMenu(menuid);
};

/** The form as this user has it. Pages and actions that belong to menus of others aren't there. */
export function formConfigOf(definition: FormDefinition, actionInfo: FormFieldInfo, host: ConfigHost): FormConfig {
  const formpageList = definition.formpageList
    .filter(({ formpage }) => isFree(formpage, host))
    .map((page) =>
      pageOf(
        page,
        page.formaction.filter((action) => isFree(action, host)),
        actionInfo,
        host,
      ),
    );
  const formaction = definition.formaction?.filter((action) => isFree(action, host)) ?? null;
  return { ...definition, formpageList, formaction, actionInfo, errcode: definition.errcode || actionInfo.errcode };
}

function pageOf(
  page: FormPage,
  formaction: readonly FormAction[],
  { lbmin, lbmout }: FormFieldInfo,
  host: ConfigHost,
): FormPageConfig {
  const byType = <T>(lists: Readonly<Record<string, T[]>>) =>
    Object.fromEntries(
      formaction.flatMap(({ callid, actiontype }) => {
        const list = lists[textOf(callid)];
        return list ? [[actiontype, list]] : [];
      }),
    );
  // of two actions of one type each has its own fields
  const actions = formaction.map((action) => {
    const fields = lbmin[textOf(action.callid)];
    return { ...action, defaultParams: { ...action.defaultParams }, ...(fields?.length && { fields }) };
  });
  const config = { ...page, formaction: actions, lbmin: byType(lbmin), lbmout: byType(lbmout) };
  for (const action of actions) {
    const fields = getFormConfigByFormaction(action, config).lbmin;
    const defaults = getDefaultValues(fields, actions, host);
    action.defaultParams = joined(defaults, action.defaultParams);
  }
  return config;
}

/** All of a form that has no pages, as one. */
export function genSingleFormPage({ form, formaction, actionInfo }: FormConfig, host: ConfigHost): FormPageConfig {
  const formid = textOf(form?.['formid']);
  const formpage = {
    ...{ formid, pageid: 0, parentid: 0, rootgroupid: 0, caption: textOf(form?.['title']), align: 0, groupstyle: 5 },
    ...{ bordersides: 7, defcreateact: 1, externalformdef: '', deftop: -1, defleft: -1, defwidth: 0, defheight: 0 },
    defexecactid: Number(textOf(form?.['defexecactid']).split(';').at(-1)) || 0,
    ...{ authorityid: formid, describe: '' },
  };
  return pageOf({ key: `${formid}-0`, pageid: 0, formpage, formaction: [] }, formaction ?? [], actionInfo, host);
}

/** What a panel beside the rows is told: "j" is the tree at the left. */
export interface LinkedPanel {
  readonly group: string;
  readonly attrs: Readonly<Record<string, string>>;
}

export interface ActionConfig {
  readonly actiontype: string;
  readonly lbmin: readonly LbminField[];
  readonly lbmout: readonly LbmoutField[];
  readonly linkctrl?: Readonly<Record<string, LinkedPanel>>;
}

/** One action, given by itself or by its number. It may borrow fields and columns of another one. */
export function getFormConfigByFormaction(
  given: FormAction | string | number,
  { formaction, lbmin, lbmout }: Pick<FormPageConfig, 'formaction' | 'lbmin' | 'lbmout'>,
): ActionConfig {
  const action =
    typeof given === 'object' ? given : formaction.find(({ actionid }) => Number(actionid) === Number(given));
  if (!action) {
    processLog.warn('未找到指定对应的动作配置：', given);
    return { actiontype: '', lbmin: [], lbmout: [] };
  }
  const { actiontype, callid, sameparamactid, samefieldactid } = action;
  const borrowed = <T>(lists: Readonly<Record<string, T[]>>, from: unknown): readonly T[] => {
    const own = lists[actiontype] ?? [];
    if (own.length || !Number(from) || Number(from) === Number(callid)) return own;
    const lender = formaction.find((one) => Number(one.callid) === Number(from));
    return (lender && lists[lender.actiontype]) ?? [];
  };
  const linkctrl = actiontype === '1' && textOf(action['linkctrl']) ? linksOf(textOf(action['linkctrl'])) : undefined;
  return {
    ...{
      actiontype,
      lbmin: action.fields ?? borrowed(lbmin, sameparamactid),
      lbmout: borrowed(lbmout, samefieldactid),
    },
    ...(linkctrl && { linkctrl }),
  };
}

/** Reads "j1|keyfield=orgid;displayfield=orgname#…". */
const linksOf = (text: string): Record<string, LinkedPanel> =>
  Object.fromEntries(
    text.split('#').map((part) => {
      const [head = '', settings = ''] = part.split('|');
      const attrs = settings.split(';').flatMap((setting) => {
        const at = setting.indexOf('=');
        const value = setting.slice(at + 1).trim();
        return at > 0 ? [[setting.slice(0, at).trim().toLowerCase(), value.replace(/^(['"])(.*)\1$/, '$2')]] : [];
      });
      return [head.trim()[0] ?? '', { group: head.trim()[1] ?? '', attrs: Object.fromEntries(attrs) }];
    }),
  );

/** Kinds of controls in which something is chosen from a list. */
const isChoice = ({ ctrltype = '' }: LbminField) => /^[3-9]$/.test(ctrltype);

/** What a later one says counts. A value that is told anew each time still is. */
const joined = (...all: readonly TradeRow[]): TradeRow =>
  Object.defineProperties({}, Object.assign({}, ...all.map(Object.getOwnPropertyDescriptors)));

/**
 * What fields begin with. A default such as "1001=A;1002=D" is one for each action, and goes there. What today is called is told
 * when somebody asks: pages stay open overnight.
 */
export function getDefaultValues(
  fields: readonly LbminField[],
  actions: Pick<FormAction, 'actionid' | 'defaultParams'>[],
  { getSysVarValue }: Pick<ConfigHost, 'getSysVarValue'>,
): TradeRow {
  const defaults: TradeRow = {};
  for (const field of fields) {
    if (field.paramtype === 'U') continue;
    const said = textOf(field['defaultvalue']);
    if (said.includes('=') && !said.startsWith('{@')) {
      for (const part of said.split(';')) {
        const [id, value = ''] = part.split('=').map((one) => one.trim());
        const action = actions.find(({ actionid }) => textOf(actionid) === id);
        if (action) action.defaultParams = joined(action.defaultParams, { [field.paramname]: value });
      }
      continue;
    }
    const get = () => {
      const value = said.startsWith('{@') ? getSysVarValue(said) : said;
      return isChoice(field) ? listOf(value, field) : value;
    };
    Object.defineProperty(defaults, field.paramname, { get, enumerable: true, configurable: true });
  }
  return defaults;
}

function listOf(value: string, { ctrlstyle, ctrlstyles = {} }: LbminField): string[] {
  if (!value) return [];
  if (textOf(ctrlstyle) && ctrlstyles['separate'] === false) return [value];
  return value.split(textOf(ctrlstyles['separator']) || ',').map((one) => one.trim());
}

/** Under which number the firm keeps how records are imported on a page. */
export const getImportExportConfigCode = ({ key, pageid }: Pick<FormPage, 'key' | 'pageid'>): number =>
  (Number.parseInt(key, 10) + Number(pageid)) * 10;
