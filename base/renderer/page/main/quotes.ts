/*
 * Builds the quote subscription of the window and answers the quote requests of the views, both
 * over the same two engines. An engine gets its implementation from the plugin store after PBTrade
 * has loaded. The messages of the session set the levels, and dispatched actions keep the level 2
 * login up to date for the views.
 */
import { engineOf, lazyEngine } from '../../../backend/common/quote/engine';
import { levelsOf, mayUseLevel2 } from '../../../backend/common/quote/open-quote-sub';
import { QuoteSub } from '../../../backend/common/quote/quote-sub';
import { LEVEL2_LOGIN, level2Messages, quoteRequests, ViewQuotes } from '../../../backend/common/quote/view-quotes';
import { systemClock } from '../../../core/common/clock';
import { AppDispatcher } from '../../../core/common/vocabulary/dispatcher';
import { quoteSubKeys } from '../../../core/common/vocabulary/quote-sub-keys';
import { SYS_PARAMS } from '../../../core/common/vocabulary/sys-params';
import type { Host } from '../../../host/page/host';
import type { Session } from '../session';

/** Live quotes for this window and the views in it. The trading plugin, which is loaded for them, has the engines. */
export function createQuoteSub({ pluginStore, views }: Host, { info, backend }: Session): QuoteSub {
  const { messages, user } = backend;
  const engine = (key: string) =>
    lazyEngine(async () => {
      await pluginStore.loadPlugin('PBTrade');
      return engineOf(pluginStore.getImpl(key));
    });
  const engines = { level1: engine(quoteSubKeys.l1QuoteSubKey), level2: engine(quoteSubKeys.l2QuoteSubPlusKey) };
  // Begins with level 1 alone; the other levels wait for the system parameters and the user's
  // rights.
  const quotes = new QuoteSub(engines, ['level1']);
  messages.on(messages.event.sysParamsLoaded, async () => {
    const levels = levelsOf(info.cache.sysParamValue(SYS_PARAMS.QUOTE_EXCHANGE_CONFIG), mayUseLevel2(user));
    await quotes.setLevels(levels);
    // The first level is the one in use, and level 1 if the list is empty.
    await quotes.changeQuote(levels[0] ?? 'level1');
  });

  const viewQuotes = new ViewQuotes(systemClock, engines, (message, viewId) => views.postMessage(message, viewId));
  for (const topic of quoteRequests) {
    views.answer(topic, (payload, { vmc }) => viewQuotes.answer({ topic, payload }, vmc.viewId));
  }
  views.onPageLeft((viewId) => viewQuotes.drop(viewId));

  // The last payload sent, kept for views that ask after the message went out; undefined until
  // then.
  let level2Login: unknown;
  views.answer(LEVEL2_LOGIN, () => level2Login);
  AppDispatcher.register(({ action }) => {
    const messages = level2Messages(action, level2Login);
    for (const message of messages) {
      if (message.topic === LEVEL2_LOGIN) level2Login = message.payload;
      views.postMessage(message);
    }
    if (messages.length) void quotes.retry('level2');
  });
  return quotes;
}
