import { api } from '@ob/renderer';
import { PB_LBM, type TradeRow } from '@ob/trade';
import { type PlatformAnswer, platformAnswer } from '../common/featured-products';

/** Asks the service platform. */
export const askPlatform = async (interface_id: number, body: TradeRow = {}): Promise<PlatformAnswer> =>
  platformAnswer(
    await api.callConnectorAsync({
      ...{ system_id: PB_LBM.FEATURE_PRODUCT_SYSTEM, interface_id, method: 'POST', params: body },
    }),
  );
