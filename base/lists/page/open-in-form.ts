import type { TradeRow } from '../../core/common/trade/row';
import { toast } from '../../ui/page/kit/toast';
import { intoForm } from '../common/into-form';

/** What a double click does with a row that goes into a form. */
export const openInForm = (take: (row: TradeRow) => void) =>
  intoForm(take, (content) => void toast({ type: 'warning', content }));
