/** Makes and reads messages by the names of their types. */
export interface TradeCodec {
  encode(type: string, record: object): Uint8Array;
  /** Throws when the bytes are none. */
  decode(type: string, bytes: Uint8Array): Record<string, unknown>;
}

/** Requests that only ask: whatever is given with them, nothing of it goes out. */
export const emptyRequests: ReadonlySet<string> = new Set([
  'QryRiskRequest',
  'MissingIdentityInfoQryRequest',
  'QryExtensibleListRequest',
  'QryRightsRequest',
  'BondListQueryRequest',
  'FdpListFundRequest',
  'FdpEntrustQueryRequest',
  'AppointCheckRightsRequest',
  'ProdcashAccountGetRequest',
  'HKTotalAssetQryRequest',
  'HktradeBalanceGetRequest',
  'LoginOhterByQxtRequest',
  'CheckPasswordRequest',
  'ZERIDUserUpdateRequest',
  'CheckRightsRequest',
  'FinDetailQryRequest',
  'SecurityCheckRightsRequest',
  'SecurityCouponSecinfoQryRequest',
  'QryCDRAssetRequest',
  'QryFundAssetRequest',
]);
