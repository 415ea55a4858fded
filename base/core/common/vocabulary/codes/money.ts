// Money that moves between banks, counters and accounts.

export const BankTransferDirection = { toSecurities: '1', toBank: '2' } as const;

/** Into the account that trades, or out of it. */
export const FundTransferType = { in: '1', out: '2' } as const;

/** Between the counter UF20 and ATP, which has one centre for an account or two. */
export const AtpTransDirection = {
  SINGLE_PARTITIONS: '0',
  UF20_TO_ATP_SHENGHAI: '1',
  UF20_TO_ATP_SHENZHEN: '2',
  ATP_SHANGHAI_TO_UF20: '3',
  ATP_SHENEN_TO_UF20: '4',
  ATP_SHANGHAI_TO_SHENZHEN: '5',
  ATP_SHENZHEN_TO_ATP_SHANGHAI: '6',
} as const;

/** Whose account. */
export const AccountPassword = { trade: '1', fund: '2' } as const;
