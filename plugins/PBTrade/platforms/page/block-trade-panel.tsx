import { DeclaredDesk } from '../../order-entry/page/declared-desk';
import { intended, negotiated, priced } from '../common/block-trade';

const forms = [negotiated, intended, priced];

export const BlockTradePanel = ({ isShown }: { isShown: boolean }) => (
  <DeclaredDesk name="block_trade" forms={forms} isShown={isShown} />
);
