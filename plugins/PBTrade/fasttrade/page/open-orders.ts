import { User } from '@ob/renderer';
import { filterCancelData, type TradeRow } from '@ob/trade';
import { rowHost } from '../../lists/page/list-host';
import { isCancellable } from '../common/fast-lists';

export const canCancel = (instr: TradeRow) => filterCancelData(instr, User.PB_USERINFO.uid);

/** The order rests at its exchange, and the user can take it back. */
export const isOpen = isCancellable({ ...rowHost, canCancel });
