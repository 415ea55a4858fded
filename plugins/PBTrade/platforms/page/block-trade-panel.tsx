import { DeclaredDesk } from '../../order-entry/page/declared-desk';
import { intended, negotiated, priced } from '../common/block-trade';
import { AgreedTools, agreedParts } from './agreed-parts';
import { declare } from './declare';

const forms = [negotiated(declare), intended, priced];

export const BlockTradePanel = ({ isShown }: { isShown: boolean }) => (
  <DeclaredDesk
    name="block_trade"
    forms={forms}
    isShown={isShown}
    {...agreedParts}
    tools={<AgreedTools type="block_trade" />}
  />
);
