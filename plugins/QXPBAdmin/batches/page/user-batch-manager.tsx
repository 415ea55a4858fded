import type { MenuPageProps } from '@ob/renderer';
import type { TradeRow } from '@ob/trade';
import { dictionaries } from '../../page/admin-host';
import { userBatch, userColumns, userSearch, withUserTexts } from '../common/user-batch';
import { BatchManager } from './batch-manager';

const tables = ['@org', '@job'];
const viewOf = (user: TradeRow) => withUserTexts(user, dictionaries);

/** Settings of many users at once. */
export default function UserBatchManager({ isShown }: MenuPageProps) {
  return <BatchManager batch={userBatch} search={userSearch} columns={userColumns} {...{ isShown, tables, viewOf }} />;
}
