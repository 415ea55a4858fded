import type { TradeRow } from '@ob/trade';
import { formatLbminCtrlStyles } from './ctrl-styles';
import type { FormAction, LbminField, LbmoutField } from './definitions';
import type { FormPageConfig } from './form-config';

// A page in the firm's words that the terminal itself writes: for records whose functions are known, and whose forms aren't described.

export interface WrittenAction {
  readonly caption: string;
  readonly funcid: number;
  readonly fields?: readonly LbminField[];
  /** What it is sent with, whatever is filled in. */
  readonly params?: TradeRow;
  /** All that the record has goes along, though neither the list nor the form shows it. */
  readonly isWhole?: boolean;
  readonly prepare?: FormAction['prepare'];
  readonly open?: FormAction['open'];
  readonly done?: FormAction['done'];
}

export interface WrittenPage {
  readonly key: string;
  readonly title: string;
  readonly columns: readonly LbmoutField[];
  readonly query: WrittenAction;
  readonly add?: WrittenAction;
  readonly modify?: WrittenAction;
  readonly remove?: WrittenAction;
  /** More that is done with the record that is chosen, or, with a dialog of its own, without one. */
  readonly others?: readonly WrittenAction[];
  readonly hasExport?: boolean;
  /** The column whose values stand in a tree at the left. */
  readonly tree?: { readonly field: string; readonly title: string };
}

const QUERY = 1001;
const OTHER = 1101;
const kinds = { query: '1', add: '3', modify: '4', remove: '2' } as const;

export function writtenPage(page: WrittenPage): FormPageConfig {
  const named = Object.entries(kinds).flatMap(([name, actiontype], index) => {
    const action = page[name as keyof typeof kinds];
    return action ? [{ action, actiontype, actionid: QUERY + index }] : [];
  });
  const others = (page.others ?? []).map((action, index) => ({ action, actiontype: '4', actionid: OTHER + index }));
  const given = [...named, ...others];
  const fieldsOf = (action: WrittenAction) =>
    (action.fields ?? []).map((field) => {
      const own = { ...field };
      formatLbminCtrlStyles(own, false);
      return own;
    });
  const formaction = given.map(
    ({ action, actiontype, actionid }): FormAction => ({
      ...(actionid >= OTHER && { fields: fieldsOf(action) }),
      ...{ actionid, actiontype, actionname: action.caption, actionnameShow: action.caption, callid: action.funcid },
      ...{ pageid: 1, isshow: actiontype === kinds.query ? '2' : '1', defaultParams: action.params ?? {} },
      // a record that is changed, or removed, is the one that is chosen
      mustparamvalue: !action.open && (actiontype === kinds.modify || actiontype === kinds.remove) ? 1 : 0,
      ...(actionid === QUERY + 2 && { shortcut: '@' }),
      afterexecactid: actiontype === kinds.query ? 0 : QUERY,
      describe: page.title,
      ...(page.tree &&
        actiontype === kinds.query && {
          linkctrl: `j1|keyfield=${page.tree.field};displaytopname=${page.tree.title}`,
        }),
      ...(action.isWhole && { isWhole: true }),
      ...(action.prepare && { prepare: action.prepare }),
      ...(action.open && { open: action.open }),
      ...(action.done && { done: action.done }),
    }),
  );
  const lbmin = named.map(({ action, actiontype }) => [actiontype, fieldsOf(action)] as const);
  const lbmout = named.map(({ actiontype }) => [actiontype, [...page.columns]]);
  const formpage = { caption: page.title, defexecactid: String(QUERY), defcreateact: page.hasExport ? 8 : 0 };
  return {
    ...{ key: page.key, pageid: 1, formpage, formaction },
    ...{ lbmin: Object.fromEntries(lbmin), lbmout: Object.fromEntries(lbmout) as FormPageConfig['lbmout'] },
  };
}
