/*
 * Prepares the detail view of a chosen account: its title, the function to call, the parameters
 * for it, and the answer as labelled facts. The tableLayer of the node steers the first three
 * alike, where anything but "2" is handled as an account with money.
 */
import { ADMIN_PAGE_LBM, type TradeRow, textOf } from '@ob/trade';
import type { Dictionaries } from '../../common/dictionaries';
import { transValueByLbmout } from '../../forms/common/columns';
import type { LbmoutField } from '../../forms/common/definitions';
import type { Fact } from '../../forms/common/fact';

// What the firm knows of the account that was chosen: at the counter, or at an exchange.

export interface AccountNode extends TradeRow {
  /** "1" an account with money, "2" a shareholder's. */
  readonly tableLayer: string;
}

export const titleOf = ({ tableLayer }: AccountNode): string => (tableLayer === '2' ? '股东账号详情' : '资金账号详情');

export const detailFunction = ({ tableLayer }: AccountNode): number =>
  tableLayer === '2' ? ADMIN_PAGE_LBM.QUERY_SHARE_HOLDER_ACCOUNT : ADMIN_PAGE_LBM.QUERY_FUND_ACCOUNT;

export function detailParams({ tableLayer, fundacct, fundaccttype, market, secuid }: AccountNode): TradeRow {
  // A shareholder's account is identified by market and secuid, so the fund account is sent blank.
  if (tableLayer === '2') return { market, secuid, fundacct: '' };
  return { fundacct, fundaccttype, brokerid: '', brokerorg: '', exfundacct: '', fundacctname: '', trademode: '' };
}

/** In the firm's order, without what it hides. */
export const detailFacts = (columns: readonly LbmoutField[], row: TradeRow, dicts: Dictionaries): Fact[] =>
  columns
    .filter(({ visible }) => textOf(visible) !== '0')
    .map((column) => ({
      field: column.fieldname,
      label: textOf(column.displayname),
      value: textOf(said(column, row, dicts)),
    }));

/**
 * Two fields are put together from several columns of the row; the others go through the general
 * conversion.
 */
function said(column: LbmoutField, row: TradeRow, dicts: Dictionaries): unknown {
  const { fieldname, dictitem } = column;
  const { brokerid, brokerorg, orgid, orgname } = row;
  if (fieldname === 'brokerorg_s') {
    // A broker named Alpha with branch 12 gives "Alpha:12"; if both are blank, no lone colon is
    // shown.
    const parts = [dicts.getDictSubItemName(dictitem, brokerid), textOf(brokerorg)];
    return parts.some(Boolean) ? parts.join(':') : '';
  }
  // Blank parts are dropped before joining: 10 and Main give "10-Main", Main alone stays "Main".
  if (fieldname === 'orgname') return [orgid, orgname].map(textOf).filter(Boolean).join('-');
  return transValueByLbmout(row, column, dicts);
}
