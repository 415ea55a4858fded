// The balances that stand beside a transfer between counters, by where they are.

export type Balance = `${'enable' | 'fetch'}_balance_${'uft' | 'uf20'}` | `enable_balance_${'atpsh' | 'atpsz'}`;

interface Item {
  readonly label: string;
  /**
   * The account's name is the one key that is no balance.
   */
  readonly key: Balance | 'projectName';
}

const item = (label: string, key: Item['key']): Item => ({ label, key });
const account = item('资金账号', 'projectName');
/**
 * UFT, ATP and HTS read the same two fields and differ in their labels alone.
 */
const traded = (name: string) => [
  account,
  item(`${name}可用资金`, 'enable_balance_uft'),
  item(`${name}可取资金`, 'fetch_balance_uft'),
];

/**
 * `satisfies` checks the rows but keeps the literal names, so a lookup by a misspelt counter
 * doesn't compile.
 */
export const detailItems = {
  uft: traded('UFT'),
  ATP: traded('ATP'),
  hts: traded('HTS'),
  uf20: [account, item('UF20可用资金', 'enable_balance_uf20'), item('UF20可取资金', 'fetch_balance_uf20')],
  atpsh: [account, item('ATP上海可用资金', 'enable_balance_atpsh')],
  atpsz: [account, item('ATP深圳可用资金', 'enable_balance_atpsz')],
} as const satisfies Readonly<Record<string, readonly Item[]>>;
