/*
 * The order page for single securities: OrderPage with extras that depend on the order's business.
 * While lendingPlace holds a page, that one is shown and the order page is only hidden, so it
 * stays mounted and keeps its state.
 */
import { type MenuPageProps, Panel } from '@ob/renderer';
import { Button } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { lendingPlace } from '../../lending/page/lending-place';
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
  // Businesses are compared by identity, so the order has to carry the very object imported here.
  details: (order) =>
    order.business === collateral && (
      <Button kind="link" className="collateral-transfer" onClick={openCreditTransfer}>
        担保品划转
      </Button>
    ),
  below(order) {
    if (order.business === hongKong) return <HongKongPreview order={order} />;
    // Contracts are asked for only where they are chosen. A picker whose showFlag is off is held
    // to a height of 32; otherwise it gets no fixed height.
    const contracts = areChosen(order) ? contractsOf(order) : undefined;
    return contracts && <ContractPicker store={contracts} height={contracts.showFlag ? undefined : 32} />;
  },
};

/** Single securities. Who borrows some has another page in its place, and comes back to this one as he has left it. */
export default observer(function InstrOrderPage({ isShown }: MenuPageProps) {
  // A hidden OrderPage is also told that it isn't shown, even if the menu page itself is.
  const { Page: LendingPage } = lendingPlace;
  return (
    <>
      <Panel className="menu-page" hidden={LendingPage !== undefined}>
        <OrderPage parts={parts} isShown={isShown && !LendingPage} />
      </Panel>
      {LendingPage && <LendingPage />}
    </>
  );
});
