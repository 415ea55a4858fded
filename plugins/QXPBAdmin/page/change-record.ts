import { sendChange } from '@ob/renderer';
import type { TradeRow } from '@ob/trade';
import { toast } from '@ob/ui';
import { formatLbminCtrlStyles } from '../forms/common/ctrl-styles';
import type { FormAction, LbminField } from '../forms/common/definitions';
import { askForAction } from '../forms/page/action-popup';

export interface RecordChange {
  readonly title: string;
  readonly funcid: number;
  /** "A" adds, "U" changes, "D" removes. */
  readonly action: 'A' | 'U' | 'D';
  readonly fields?: readonly LbminField[];
  /** What says which record it is, and which version of it the user has seen. */
  readonly params?: TradeRow;
  readonly row?: TradeRow | undefined;
  readonly subject?: string;
  /** What its user should know before he fills it in. */
  readonly hint?: string;
}

const actiontypes = { A: '3', U: '4', D: '2' } as const;

/** Lets the user fill in a change of a record, or asks whether he means it. Answers whether it was done. */
export async function changeRecord({ title, funcid, action, ...change }: RecordChange): Promise<boolean> {
  const { fields = [], params = {}, row, subject = '', hint } = change;
  const described: FormAction = {
    ...{ actionid: action, actionname: title, actionnameShow: title, actiontype: actiontypes[action], callid: funcid },
    defaultParams: {},
  };
  const sent = await askForAction({
    ...{
      action: described,
      fields: fields.map(withStyles),
      params: { ...params, action },
      row,
      subject,
      ...(hint && { hint }),
    },
    async send(filled, add) {
      const { errcode, errmsg } = await (action === 'A' ? add : sendChange)(funcid, filled);
      return { errcode, errmsg, data: [] };
    },
  });
  if (sent) toast({ type: 'success', content: `${title}成功` });
  return sent !== undefined;
}

const withStyles = (field: LbminField): LbminField => {
  const own = { paramtype: 'S', ...field };
  formatLbminCtrlStyles(own, false);
  return own;
};
