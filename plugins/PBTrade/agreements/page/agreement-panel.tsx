import type { AgreementType } from '../common/contracts';
import { ContractTabs } from './contract-tabs';
import { Declarations } from './declaration-panels';
import './agreement-panel.css';

interface PanelProps {
  isShown: boolean;
}

/** What stands above the day's lists on the tab of an agreed business: the forms in which it begins, and its contracts. */
function AgreementPanel({ type, isShown }: PanelProps & { type: AgreementType }) {
  return (
    <Declarations type={type} isShown={isShown}>
      <ContractTabs type={type} />
    </Declarations>
  );
}

export const ShRepurchasePanel = (props: PanelProps) => <AgreementPanel type="sh_repurchase" {...props} />;
export const SzRepurchasePanel = (props: PanelProps) => <AgreementPanel type="sz_repurchase" {...props} />;
export const SzBondLendingPanel = (props: PanelProps) => <AgreementPanel type="sz_bond_lending" {...props} />;
