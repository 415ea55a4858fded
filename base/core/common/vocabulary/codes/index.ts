// The codes that records, requests and settings hold, one subject a file. A table of names to codes is exact: a wrong
// name does not compile. A table of codes to captions, colours or levels takes any code, and gives nothing for an
// unknown one. Codes are texts and case-sensitive. Names and values keep their spelling, mistakes included.

export { businessProps } from '../business-props';
export {
  AgreementID,
  AlgoStrategyType,
  ConditionOffsetType,
  ETFSpecial,
  Exchange,
  FUNCID,
  fileModeType,
  InstrCancelSource,
  InstrCompleteStatus,
  PlatForm,
  RiseFallType,
  TPAMTType,
  tradeRecord,
} from '../enums';
export { ActionTypes, storeEvent } from '../events';
export { SYS_PARAMS } from '../sys-params';
export { BusinessType, bsFlagConst } from '../trade-types';
export * from './accounts';
export * from './algorithms';
export * from './back-office-work';
export * from './bonds';
export * from './client';
export * from './detail-queries';
export * from './file-orders';
export * from './futures';
export * from './instructions';
export * from './markets';
export * from './money';
export * from './notices';
export * from './orders';
export * from './timer-strategies';
