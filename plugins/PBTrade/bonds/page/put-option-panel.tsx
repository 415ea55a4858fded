import { DeclaredDesk } from '../../order-entry/page/declared-desk';
import { agreedParts } from '../../platforms/page/agreed-parts';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { putOptionForms } from '../common/put-option';
import { goesOn } from './put-option-notice';

const forms = putOptionForms({ rules: orderRulesRegistry.bond.putOption, notice: goesOn });

/** The tab where bonds go back to who issued them, or become shares. */
export const PutOptionPanel = ({ isShown }: { isShown: boolean }) => (
  <DeclaredDesk name="bond_put_option" forms={forms} isShown={isShown} {...agreedParts} />
);
