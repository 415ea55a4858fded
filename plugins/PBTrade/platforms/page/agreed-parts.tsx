import type { ComponentProps } from 'react';
import type { DeclaredDesk } from '../../order-entry/page/declared-desk';
import { AddressBookSettingsButton, PartnerInput } from './address-book';
import { Calculator } from './calculator';

/** What stands beside every form for a trade that two sides agree on. */
export const agreedParts: Pick<ComponentProps<typeof DeclaredDesk>, 'controlsOf' | 'tools' | 'beside'> = {
  controlsOf: (order) => ({
    partner: (field: Omit<ComponentProps<typeof PartnerInput>, 'known' | 'onTake'>) => (
      <PartnerInput {...field} known={order.business.partner ?? {}} onTake={(values) => order.choose(values)} />
    ),
  }),
  tools: <AddressBookSettingsButton />,
  beside: (order) => <Calculator order={order} />,
};
