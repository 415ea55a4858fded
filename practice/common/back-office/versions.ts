import { type TradeRow, textOf } from '../../../base/core/common/trade/row';

/** Who changes a record says which one he has seen. Answers what to tell him when it has changed since, or ''. */
export function versionFault({ version }: { readonly version: number }, params: TradeRow, subject: string): string {
  return textOf(params['version']) === String(version) ? '' : `${subject}已被他人修改，本次未修改，请刷新后重试`;
}
