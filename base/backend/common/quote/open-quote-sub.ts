import type { Clock } from '../../../core/common/clock';
import { type Disposable, DisposableStore, type Event } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { isRecord } from '../../../core/common/trade/row';
import { PB_MENU } from '../../../core/common/vocabulary/menus';
import type { SessionRecord } from '../session-record';
import type { Level } from './engine';
import { QuoteSub } from './quote-sub';
import { choose, levelsIn, QuoteRace, readRaceConfig } from './race';
import { LEVEL2_INFO, LEVEL2_LOGIN, type ViewLine, ViewQuoteEngine } from './view-quotes';

/** Whether the user may log in to the second level. */
export function mayUseLevel2(user: SessionRecord): boolean {
  return user.isT0User() || user.hasMenu(PB_MENU.L2_COMMON_QUOTE, PB_MENU.L2_PLUS_QUOTE);
}

/** An embedded view, which may be hidden for a while. */
export interface QuoteView {
  readonly line: ViewLine;
  readonly onHide: Event<void>;
  readonly onShow: Event<void>;
}

/** Of a view that knows nothing of its user yet. */
export function createViewQuotes(line: ViewLine) {
  const engines = { level1: new ViewQuoteEngine(line, 'level1'), level2: new ViewQuoteEngine(line, 'level2') };
  return { engines, quotes: new QuoteSub(engines, ['level1']) };
}

/** The quotes of a view. Where both levels are in use, it changes over to the one that serves it better. */
export function openViewQuoteSub(
  { line, onHide, onShow }: QuoteView,
  config: string,
  canUseLevel2: boolean,
  clock: Clock,
  { engines, quotes } = createViewQuotes(line),
): QuoteSub & Disposable {
  const race = readRaceConfig(config);
  // the second level counts once the window says that the user is logged in to it
  void quotes.setLevels(levelsOf(config, false));
  const probes = new QuoteRace(clock, engines, race, (activity) => {
    const [preferred = 'level1'] = levelsIn(race, true);
    const next = choose(quotes.active, preferred, activity, race);
    if (next !== quotes.active) void quotes.changeQuote(next);
  });
  let hasLevel2 = false;
  let isHidden = false;
  const follow = () => {
    const levels = levelsOf(config, hasLevel2);
    if (levels.length > 1 && !isHidden) probes.start();
    else probes.stop();
    return quotes.setLevels(levels);
  };
  const setLevel2 = (isIn: boolean) => {
    hasLevel2 = isIn && canUseLevel2;
    return follow();
  };
  const setHidden = (hidden: boolean) => {
    isHidden = hidden;
    void quotes.setHidden(hidden).then(follow);
  };

  const hearLogin = (payload: unknown) => {
    const state = isRecord(payload) ? payload['data'] : undefined;
    const isIn = state === 'lv2plusLogin';
    if (isIn !== hasLevel2 && (isIn || state === 'lv2plusLogout')) void setLevel2(isIn);
  };
  const owned = new DisposableStore();
  owned.add(probes);
  owned.add(onHide(() => setHidden(true)));
  owned.add(onShow(() => setHidden(false)));
  owned.add(line.onTopic(LEVEL2_LOGIN, ({ payload }) => hearLogin(payload)));
  // the login may have been before this view
  void line.request({ topic: LEVEL2_LOGIN }).then(({ payload }) => hearLogin(payload));
  owned.add(
    line.onTopic(LEVEL2_INFO, async ({ payload }) => {
      const data = isRecord(payload) ? payload['data'] : undefined;
      const had = hasLevel2;
      await setLevel2(false);
      // this source has a login of its own, which is told separately
      if (had && !(isRecord(data) && data['szL2Source'] === 'plus')) await setLevel2(true);
    }),
  );
  return Object.assign(quotes, { dispose: () => owned.dispose() });
}

/** The levels in use, the preferred one first. `config` is the system parameter QUOTE_EXCHANGE_CONFIG. */
export function levelsOf(config: string, canUseLevel2: boolean): Level[] {
  const levels = levelsIn(readRaceConfig(config), canUseLevel2);
  if (!levels.length) processLog.error('[QuoteSub][init]没有可使用的行情等级配置');
  return levels;
}
