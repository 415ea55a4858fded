import { byCode } from './by-code';
import { riskOperation } from './codes';

/** All codes under one name, for those who read many of them: `Constants.PriceMode.LIMIT_PRICE`. */
export * as Constants from './codes';

/** `riskOperation` of the trading plugin, which shows an instruction without risk control as one that passed. */
export const tradingRiskOperation = byCode({ ...riskOperation, '-1': { text: '通过', color: 'green' } });
