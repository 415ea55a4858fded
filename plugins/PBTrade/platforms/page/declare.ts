/*
 * Turns the input of a form into the request that `declareTrade` expects, and its answer into
 * fields that go out with the order.
 */
import { type TradeRow, textOf } from '@ob/trade';
import { partnerOf } from '../../disclosures/common/agreed-trades';
import { declareTrade } from '../../disclosures/page/agreed-trades';
import type { DeclaredBusiness } from '../../order-entry/common/declared-order';

/**
 * Just the menu id is needed, so a caller needn't have a whole order.
 */
interface Declared {
  readonly business: Pick<DeclaredBusiness, 'menuid'>;
}

/** Before a declaration is asked about: what has to be signed for it, which goes out with it. */
export async function declare(input: TradeRow, { business }: Declared): Promise<TradeRow | undefined> {
  const text = (name: string) => textOf(input[name]);
  const declared = await declareTrade({
    ...{ projectid: input['projectid'], market: text('market'), stkcode: text('stkcode'), bsflag: text('bsFlag') },
    ...{ price: input['price'], num: input['num'], reductionType: input['isReductionType'], menuid: business.menuid },
    ...partnerOf(input),
  });
  // Undefined has to be caught before the test for emptiness: it stops the order, whereas an empty
  // answer lets it go out with nothing added.
  if (declared === undefined) return undefined;
  return declared ? { ori_paramvalue: declared } : {};
}
