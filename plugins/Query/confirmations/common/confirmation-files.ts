import {
  bsFlagConst,
  diskName,
  PBDicts as F,
  type FileTask,
  formatDate,
  getBsflagName,
  type TradeRow,
  textOf,
} from '@ob/trade';

// Confirmations of orders and matches as files: what the firm's service is asked for, and what a file is called.

export type ConfirmationKind = 'order' | 'fund' | 'instock';

/** As the file service knows a confirmation. */
export interface ConfirmationItem {
  readonly stkcode: string;
  readonly stkname: string;
  readonly bsflag: string;
  readonly path: string;
}

export interface ConfirmationTask extends FileTask {
  readonly item: ConfirmationItem;
  readonly kind: ConfirmationKind;
}

/** `business` is what the firm calls a delivery. A conversion is about the fund that it ends in. */
export function toConfirmationDownloadItem(row: TradeRow, kind: ConfirmationKind, business: string): ConfirmationItem {
  const path = textOf(row['file_path']);
  if (kind === 'instock') {
    return { stkcode: textOf(row['stock_code']), stkname: textOf(row['stock_name']), bsflag: business, path };
  }
  const isConversion = row[F.FN_BSFLAG] === bsFlagConst.JJZH;
  const [code, name] = isConversion ? [F.FN_EXCHANGECODE, F.FN_EXCHANGENAME_S] : [F.FN_STKCODE, F.FN_STKNAME];
  return { stkcode: textOf(row[code]), stkname: textOf(row[name]), bsflag: getBsflagName(row, 'order'), path };
}

const titles: Readonly<Record<ConfirmationKind, (direction: string) => string>> = {
  order: (direction) => `基金${direction}委托确认单`,
  fund: (direction) => `基金${direction}确认单`,
  instock: (direction) => `${direction}成交确认单`,
};

export function confirmationName({ item, kind }: Pick<ConfirmationTask, 'item' | 'kind'>, now: Date): string {
  const name = item.stkname.replaceAll('*', '＊');
  const title = titles[kind](item.bsflag.replace('确认', ''));
  return diskName(`${item.stkcode}_${name}_${title}_${formatDate('yyyyMMddhhmmss', now)}`, 'pdf');
}
