import type { MenuPageProps } from '@ob/renderer';
import { Button } from '@ob/ui';
import { areChosen, contractsOf } from '../common/contract-orders';
import { collateral } from '../common/credit-orders';
import { hongKong } from '../common/hong-kong-orders';
import { instrTabs } from '../common/instr-tabs';
import { ContractPicker } from './contract-picker';
import { creditDesk } from './credit-desk';
import { openCreditTransfer } from './credit-transfer';
import { HongKongPreview } from './hong-kong-preview';
import { OrderPage, type OrderPageParts } from './order-page';

const parts: OrderPageParts = {
  catalog: 'instr',
  tabs: instrTabs(creditDesk('instr_contract')),
  details: (order) =>
    order.business === collateral && (
      <Button kind="link" className="collateral-transfer" onClick={openCreditTransfer}>
        担保品划转
      </Button>
    ),
  below(order) {
    if (order.business === hongKong) return <HongKongPreview order={order} />;
    const contracts = areChosen(order) ? contractsOf(order) : undefined;
    return contracts && <ContractPicker store={contracts} height={contracts.showFlag ? undefined : 32} />;
  },
};

/** Single securities. */
export default function InstrOrderPage({ isShown }: MenuPageProps) {
  return <OrderPage parts={parts} isShown={isShown} />;
}
