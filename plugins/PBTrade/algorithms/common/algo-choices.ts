import { BusinessType, HXQXAlgoTypeList, numberOf, textOf } from '@ob/trade';

// Which algorithms a user may choose in a form.

export interface AlgoChoice {
  readonly text: string;
  /** Its place among the others. */
  readonly val: unknown;
  readonly key: string;
  readonly isAlgoFee?: boolean;
}

/** What the firm says of an algorithm that a form can fill in. */
export interface AlgoSupport {
  /** The only businesses that it serves. */
  readonly onlysupport?: readonly string[];
  readonly nosupport?: readonly string[];
}

export interface AlgoCatalog {
  /** Every algorithm there is, and those that one of the user's accounts may use. */
  readonly all: readonly string[];
  readonly granted: readonly string[];
  nameOf(id: string): string;
  readonly orders: readonly { readonly id: unknown; readonly order: unknown; readonly isAlgoFee: boolean }[];
}

/** These forms work on what is there: they ask what accounts may do, and not what the user wants to see. */
const onInstructions = new Set<string>(['issueOrders', 'ClosePositions']);

export function algoCandidates(tradeType: string, { all, granted, nameOf, orders }: AlgoCatalog): AlgoChoice[] {
  const ids = onInstructions.has(tradeType) ? granted : all;
  if (!ids.length) return [{ text: '', val: 0, key: '' }];
  const choices = ids.map((id) => {
    const told = orders.find((order) => textOf(order.id) === id);
    return { text: nameOf(id), val: told?.order || id, key: id, isAlgoFee: told?.isAlgoFee ?? false };
  });
  return choices.sort((a, b) => numberOf(a.val) - numberOf(b.val) || Number(a.key) - Number(b.key));
}

/** What is set now and done later: `systemSetting` itself, and what is named after it. */
export const isOfSettings = (tradeType: string): boolean => /^systemSetting\b/.test(tradeType);

export interface AlgoForm {
  readonly tradeType: string;
  /** The business that the form is for now. */
  readonly business: string;
  readonly supports: ReadonlyMap<string, AlgoSupport>;
  /** Algorithms that the user doesn't want to see. */
  readonly hidden: ReadonlySet<string>;
}

export function allowedAlgos(candidates: readonly AlgoChoice[], form: AlgoForm): AlgoChoice[] {
  const { tradeType, business, supports, hidden } = form;
  return candidates.filter(({ key }) => {
    const support = supports.get(key);
    if (!support) return false;
    if (isOfSettings(tradeType) && HXQXAlgoTypeList.includes(key)) return false;
    if (tradeType === 'any') return true;
    if (!onInstructions.has(tradeType) && hidden.has(key)) return false;
    if (support.onlysupport) return support.onlysupport.includes(business);
    return business !== BusinessType.stockoption_trade && !support.nosupport?.includes(business);
  });
}
