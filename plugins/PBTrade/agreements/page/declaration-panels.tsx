/*
 * Puts together the desk on which a repo or a loan is declared: its forms, the controls for the
 * pledge and the toolbar. `businesses` maps a type to its controls and a function that makes its
 * forms, and `Declarations` hands these to `DeclaredDesk`. While the desk is shown, its forms are
 * offered through `offerForms`, so that other parts can open one with data.
 */
import type { TradeRow } from '@ob/trade';
import type { ControlProps } from '@ob/ui';
import { type ReactNode, useCallback, useState } from 'react';
import type { DeclaredOrder } from '../../order-entry/common/declared-order';
import { DeclaredDesk } from '../../order-entry/page/declared-desk';
import { agreedParts } from '../../platforms/page/agreed-parts';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import type { AgreementType } from '../common/contracts';
import { repoForms } from '../common/first-declarations';
import { firstLoan } from '../common/first-loan';
import { loanPledges, type PledgeBook, type PledgedEntry, repoPledges } from '../common/pledged-list';
import { agreementDesk } from './agreement-desk';
import { AgreementToolbar } from './agreement-toolbar';
import { type OpenForm, offerForms } from './declaring';
import { PledgedBonds, PledgeMode } from './pledged-list';

// What stands above the lists of the three businesses: the forms in which they begin.

const { bond } = orderRulesRegistry;
/**
 * One book serves the repos of both exchanges, so both go by the same rule for a pledged bond;
 * loans have a book without that rule.
 */
const ofRepos = repoPledges(agreementDesk, (input: TradeRow) => bond.SHRepurchase.pledgedBond(input));
const ofLoans = loanPledges(agreementDesk);

/**
 * The controls for the pledge come after the agreed ones and would win over any of the same name.
 */
const controlsWith = (book: PledgeBook) => (order: DeclaredOrder) => ({
  ...agreedParts.controlsOf?.(order),
  pledgeMode: (field: ControlProps<string>) => <PledgeMode {...{ ...field, order, book }} />,
  pledgedBonds: ({ value, onChange }: ControlProps<readonly PledgedEntry[] | ''>) => (
    <PledgedBonds {...{ book, order, value, onChange }} />
  ),
});
/**
 * `forms` is a function, so that forms are made when a desk needs them and not as the module
 * loads.
 */
const loans = { controls: controlsWith(ofLoans), forms: () => [firstLoan(agreementDesk)] };
const repos = (type: 'sh_repurchase' | 'sz_repurchase') => ({
  ...{ controls: controlsWith(ofRepos), forms: () => repoForms(type, agreementDesk) },
});
const businesses = {
  ...{ sh_repurchase: repos('sh_repurchase'), sz_repurchase: repos('sz_repurchase') },
  sz_bond_lending: loans,
};

interface DeclarationsProps {
  type: AgreementType;
  isShown: boolean;
  /** The rest of the width. */
  children: ReactNode;
}

export function Declarations({ type, isShown, children }: DeclarationsProps) {
  const { controls, forms } = businesses[type];
  // Passed as an initialiser: the forms are made on the first render and then kept, along with
  // what the user typed. A later change of `type` on the same instance would not replace them; the
  // panels each pass a fixed one.
  const [own] = useState(forms);
  // Keeps its identity between renders as long as the type stays the same, so the desk isn't given
  // a new callback each time.
  const whileShown = useCallback((open: OpenForm) => offerForms(type, open), [type]);
  return (
    <DeclaredDesk
      name={type}
      {...{ isShown, whileShown, tools: <AgreementToolbar {...{ type, isShown }} /> }}
      forms={own}
      controlsOf={controls}
    >
      {() => children}
    </DeclaredDesk>
  );
}
