import { DeclaredDesk } from '../../order-entry/page/declared-desk';
import { intended, negotiated, priced } from '../common/block-trade';
import { Calculator } from './calculator';
import { declare } from './declare';

const forms = [negotiated(declare), intended, priced];

export const BlockTradePanel = ({ isShown }: { isShown: boolean }) => (
  <DeclaredDesk name="block_trade" forms={forms} isShown={isShown} beside={(order) => <Calculator order={order} />} />
);
