import { type AvailCheckKind, avlcheckflag, bsFlagMargin, type TradeRow, textOf } from '@ob/trade';

// What the firm holds an instruction against before it takes it: the account's money and holdings as it knows them. A user
// whose accounts also live elsewhere may do without, for each kind of account.

type Check = keyof typeof AvailCheckKind;

export const availableChecks: readonly { readonly caption: string; readonly money: Check; readonly holdings: Check }[] =
  [
    { caption: '普通账户', money: 'checkAsset', holdings: 'checkHold' },
    { caption: '融资融券', money: 'checkCrdtAsset', holdings: 'checkCrdtHold' },
    { caption: '担保品买卖', money: 'checkAssureAsset', holdings: 'checkAssureHold' },
  ];

/** Where the user's choices are kept. */
export const AVAILABLE_CHECKS = 'pbtradeAvailableChecks';

export const isChecked = (choices: Readonly<TradeRow>, check: Check): boolean => choices[check] !== false;

/** With what is borrowed, or to give it back. All else that a credit account trades is its collateral: bonds too. */
const onCredit = new Set<string>(bsFlagMargin);

/** What an instruction tells the firm of it. Nothing as long as all is checked, which the firm does by itself. */
export function checksOf({ bsflag }: TradeRow, isCredit: boolean, choices: Readonly<TradeRow>): string | undefined {
  const { money, holdings } = availableChecks[isCredit ? (onCredit.has(textOf(bsflag)) ? 1 : 2) : 0]!;
  const [hasMoney, hasHoldings] = [isChecked(choices, money), isChecked(choices, holdings)];
  if (hasMoney && hasHoldings) return undefined;
  if (hasMoney) return avlcheckflag.noCheckHoldEnable;
  return hasHoldings ? avlcheckflag.noCheckEnable : avlcheckflag.noCheckAllEnable;
}
