/*
 * Sets up the block trade tab with three forms and what must be signed before an order goes out.
 * Intended and priced orders need the monitored-stock notice alone; negotiated ones go through the
 * notice first and the declaration second, and `prepare` joins what both have signed.
 */
import { OriParamValue, type TradeRow, textOf } from '@ob/trade';
import { showMonitoredStockRiskTipPopup } from '../../disclosures/page/disclosures';
import { DeclaredDesk } from '../../order-entry/page/declared-desk';
import { type Declare, intended, negotiated, priced } from '../common/block-trade';
import { AgreedTools, agreedParts } from './agreed-parts';
import { declare } from './declare';

const { TradePanel } = OriParamValue.Module;

/** Who buys a security that the exchanges watch has read what that means; what he signed goes out too. */
async function signed(input: TradeRow): Promise<TradeRow | undefined> {
  const { market, stkcode, bsFlag: bsflag } = input;
  // Must stay the same object across the await: the popup leaves the signature in this row, where
  // it is read afterwards.
  const row: TradeRow = { market, stkcode, bsflag };
  if (!(await showMonitoredStockRiskTipPopup({ orderData: [row] }))) return undefined;
  const zdzqSignId = row['monitorStockSignStr'];
  return zdzqSignId ? { ori_paramvalue: OriParamValue.setVal('{}', TradePanel, { zdzqSignId }) } : {};
}

const prepare: Declare = async (input, order) => {
  const read = await signed(input);
  const declared = read && (await declare(input, order));
  // Refusing either step stops here; a refused notice means that the declaration isn't opened at
  // all.
  if (!declared) return undefined;
  const own = OriParamValue.getVal(read['ori_paramvalue'], TradePanel);
  if (!own) return declared;
  // Both steps may fill `ori_paramvalue`. The notice's part is set into the declaration's text,
  // since returning either alone would lose the other signature.
  return { ori_paramvalue: OriParamValue.setVal(textOf(declared['ori_paramvalue']) || '{}', TradePanel, own) };
};

const forms = [negotiated(prepare), { ...intended, prepare: signed }, { ...priced, prepare: signed }];

export const BlockTradePanel = ({ isShown }: { isShown: boolean }) => (
  <DeclaredDesk
    name="block_trade"
    forms={forms}
    isShown={isShown}
    {...agreedParts}
    tools={<AgreedTools type="block_trade" />}
  />
);
