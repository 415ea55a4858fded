/*
 * Joins the shared controls and tools to forms whose trade is agreed with a known partner.
 * `agreedParts` is spread into a desk and gives it the partner input and the calculator, both
 * bound to the order at hand; `AgreedTools` goes behind the tabs.
 */
import type { BusinessType } from '@ob/trade';
import type { ControlProps } from '@ob/ui';
import type { ComponentProps } from 'react';
import type { DeclaredOrder } from '../../order-entry/common/declared-order';
import type { DeclaredDesk } from '../../order-entry/page/declared-desk';
import { ToldCode } from '../../order-entry/page/order-controls';
import { TradeRulesButton } from '../../order-entry/page/trade-rules';
import { AddressBookSettingsButton, type OtherSide, PartnerInput } from './address-book';
import { Calculator } from './calculator';
import { platformRules } from './platform-rules';

/** What stands beside every form for a trade that two sides agree on. */
export const agreedParts: Pick<ComponentProps<typeof DeclaredDesk>, 'controlsOf' | 'beside'> = {
  controlsOf: (order) => ({
    stock: ToldCode,
    partner: (field: ControlProps<string>) => <PartnerInput {...field} side={otherSideOf(order)} />,
  }),
  beside: (order) => <Calculator order={order} />,
};

/**
 * Worked out again at each call, so the market follows the chosen security and falls back to that
 * of the business. `ordered` is left out: a picked partner brings all its codes.
 */
const otherSideOf = (order: DeclaredOrder): OtherSide => ({
  ...{ known: order.business.partner ?? {}, market: order.stock?.market ?? order.business.market },
  take: (values) => order.choose(values),
});

/** Behind the tabs of its forms. */
export function AgreedTools({ type }: { type: BusinessType }) {
  // A type without an entry has no rules button.
  const rules = platformRules[type];
  return (
    <span className="agreed-tools">
      <AddressBookSettingsButton />
      {rules && <TradeRulesButton rules={rules} businessType={type} />}
    </span>
  );
}
