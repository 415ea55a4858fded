/*
 * Wraps the shared stock field so that what is typed is searched among code templates of one kind.
 * A single CodeTemplates is made when the module loads and serves the fields rendered from here;
 * `template` only picks the kind.
 */
import { CacheStore, serverClock, systemDict } from '@ob/renderer';
import { type Event, fundDicts, isBuyBackStkType, storeEvent } from '@ob/trade';
import { StockField, type StockFieldProps } from '@ob/ui';
import { tradeCacheStore } from '../../data/page/trade-data';
import { type CodeTemplate, CodeTemplates, type TemplateKind } from '../common/code-templates';

const templates = new CodeTemplates({
  cache: tradeCacheStore,
  // A function, not a value: a page left open past midnight gets the new day with the next call.
  today: () => serverClock.now(),
  nameOfWay: (chaneltype) => systemDict.nameOf(fundDicts.channels, chaneltype),
  etfs: () => tradeCacheStore.getETF(),
  buybacks: () => [...CacheStore.stockInfo.values()].filter(({ stktype }) => isBuyBackStkType(stktype)),
});
const basketChanges: Event<unknown> = (listener) => tradeCacheStore.on(storeEvent.BasketInfoChange, listener);

export interface TemplateFieldProps extends Omit<StockFieldProps<CodeTemplate>, 'search' | 'news'> {
  template: TemplateKind;
}

/** The code field of forms that order a basket, an ETF's shares or the firm's own holding. */
export function TemplateField({ template, ...field }: TemplateFieldProps) {
  const search = (text: string) => templates.search(template, text);
  // `search` and `news` follow the spread, so callers can replace the placeholder and the length
  // but not these two.
  return <StockField placeholder="代码/名称" maxLength={8} {...field} search={search} news={basketChanges} />;
}
