/*
 * Draws the fixed-income tabs of three exchanges from one panel. The business type decides the
 * forms, the tools and whether quotes stand with them, while `desk` lends the forms the page's
 * cache, dictionaries and dialogs.
 */
import { CacheStore, systemDict } from '@ob/renderer';
import { type BusinessType, SYS_PARAMS } from '@ob/trade';
import { useState } from 'react';
import { priceUnits, tradeCacheStore } from '../../data/page/trade-data';
import { DeclaredDesk } from '../../order-entry/page/declared-desk';
import { type PlatformDesk, platformForms } from '../common/platform-orders';
import { AgreedTools, agreedParts } from './agreed-parts';
import { counterparty } from './counterparty';
import { declare } from './declare';
import { choosesSettlement, QuoteDesk, quoteTabs } from './quote-desk';

const desk: PlatformDesk = {
  ...{ cache: tradeCacheStore, declare, counterparty, choosesSettlement },
  unitOf: (market, stkcode, tradingtype) => priceUnits.getFixedIncomePriceUnit(market, stkcode, tradingtype),
  // A code that the dictionary lacks gives an empty text instead of undefined.
  text: (dictionary, code) => systemDict[dictionary][code] ?? '',
  // A function, so the parameter is read when a form asks and not when this module loads.
  hasMinimumDeals: () => CacheStore.sysParamValue(SYS_PARAMS.SZBOND_THIRD_RULE) === '1',
};

interface PanelProps {
  isShown: boolean;
}

/** The tab of an exchange's fixed-income platform. */
function PlatformPanel({ type, isShown }: PanelProps & { type: BusinessType }) {
  // The initializer runs once per mount. Building forms at each render would hand the desk new
  // ones each time; a changed `type` would not rebuild them, so each panel below passes a fixed
  // one.
  const [forms] = useState(() => platformForms(type, desk));
  return (
    <DeclaredDesk name={type} {...{ ...agreedParts, forms, isShown }} tools={<AgreedTools type={type} />}>
      {type in quoteTabs ? () => <QuoteDesk type={type} /> : undefined}
    </DeclaredDesk>
  );
}

export const ShFixedIncomePanel = (props: PanelProps) => <PlatformPanel type="sh_fixedincome" {...props} />;
export const SzFixedIncomePanel = (props: PanelProps) => <PlatformPanel type="sz_fixedincome" {...props} />;
export const BjFixedIncomePanel = (props: PanelProps) => <PlatformPanel type="bj_fixedincome" {...props} />;
