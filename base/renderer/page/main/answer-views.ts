/*
 * Connects the main window to its embedded views in both directions. It registers an answer for
 * each topic that views may ask about, and it posts to them when the clock difference, trade lock
 * or skin changes or the system settings are to be shown. All of it is set up in one call that
 * hands back nothing to undo it, so a second call on the same host would register everything
 * again.
 */
import { answersForViews } from '../../../backend/common/base-info/view-cache';
import { systemClock } from '../../../core/common/clock';
import { Events } from '../../../core/common/vocabulary/app-constants';
import { AppDispatcher } from '../../../core/common/vocabulary/dispatcher';
import { type BaseCacheOptions, buildBaseCacheInfo } from '../../../host/common/base-cache-info';
import type { Params } from '../../../host/common/history';
import { answersToCalls } from '../../../host/common/view-calls';
import { answersToListeners } from '../../../host/common/view-events';
import { answerParts } from '../../../host/common/view-held';
import { baseTopics } from '../../../host/common/view-messages';
import { answersToWatchers } from '../../../host/common/view-watches';
import type { Host } from '../../../host/page/host';
import { getMSkinName } from '../../../host/page/skin';
import { serverClock } from '../server-clock';
import type { Session } from '../session';

/** What embedded views ask of the main window, and what they hear from it. */
export function answerViews({ views, router, appSettings, loginInfo }: Host, { info, backend, dict }: Session): void {
  // Built anew for each request. The time difference goes in as a function, so it is read when
  // needed and not fixed at setup. Object() turns null or undefined options into an empty object.
  views.answer(baseTopics.syncTopic, (options) =>
    buildBaseCacheInfo(
      {
        ...{ user: backend.user, cache: info.cache, dict, skin: getMSkinName },
        timeDiff: () => serverClock.timeDiff,
      },
      Object(options) as BaseCacheOptions,
    ),
  );
  for (const [topic, answer] of Object.entries(answersForViews(info.cache))) views.answer(topic, answer);
  answerParts(views, {
    ...answersToCalls(backend.messages, systemClock),
    ...answersToListeners({
      messages: (event, tell) => backend.messages.on(event, tell),
      quotes: (type, tell) => info.quotes.on(type, tell),
      futures: (topic, tell) => info.futuresQuotes.subscribe(topic, tell),
    }),
    ...answersToWatchers(info.quotes),
  });
  serverClock.onTold(() => views.postMessage({ topic: baseTopics.timeDiff, payload: serverClock.timeDiff }));
  views.answer(baseTopics.isMenuPreload, (_menu, view) => view.isPreload);
  views.answer(baseTopics.navigate, (place) => {
    // A request without a place still gives an object, with menuid undefined. Otherwise { menuid:
    // 5, params: p } becomes navigateTo(5, { params: p }).
    const { menuid, ...options } = Object(place) as { menuid?: number; params?: Params };
    return router.navigateTo(menuid, options);
  });
  // The type comes after the spread, so a type sent by the view cannot turn the request into
  // another action.
  views.answer(baseTopics.backendDownload, (request) =>
    AppDispatcher.handleViewAction({ ...Object(request), type: Events.ShowDownloadCenter }),
  );
  views.answer(baseTopics.tradeLock, () => loginInfo.isTradeLocked());
  // Both events ask loginInfo for the state, so what is posted agrees with what the topic above
  // answers. They are called detached from loginInfo and must not depend on `this`.
  for (const change of [loginInfo.onTradeLock, loginInfo.onTradeUnlock]) {
    change(() => views.postMessage({ topic: baseTopics.tradeLock, payload: loginInfo.isTradeLocked() }));
  }
  AppDispatcher.register(({ action }) => {
    const { type, ...payload } = action;
    if (type === Events.ShowSystemSettings) views.postMessage({ topic: baseTopics.showSystemSettings, payload });
  });
  appSettings.onChange(({ name, value }) => {
    if (name === 'Skin') views.postMessage({ topic: baseTopics.themeChange, payload: value });
    if (name === 'setZoom') views.zoom();
  });
}
