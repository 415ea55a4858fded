import { LangUtil } from '@ob/trade';

const { Lang } = LangUtil;

/** An order from where a price stands: what it is called, and which form of the plugin for quick orders it opens. */
export interface QuickEntry {
  title: string;
  form: 'QuickTrade' | 'QuickCredit';
  opType: number;
}

const entriesFor = (form: QuickEntry['form'], titles: readonly string[]) =>
  titles.map((title, at): QuickEntry => ({ title: Lang(title), form, opType: at + 1 }));

export const quickEntries: readonly QuickEntry[] = [
  ...entriesFor('QuickTrade', ['GeneBuy', 'GeneSell']),
  ...entriesFor('QuickCredit', ['CollBuy', 'CollSell', 'FinaBuy', 'MargSell']),
];
