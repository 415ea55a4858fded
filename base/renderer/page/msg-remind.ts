/*
 * Gives a page the user's messages and passes on what he does with them. The records are taken
 * from the plugin store by loadData, and the look-ups and read marks work on the map it took last,
 * so loadData has to come first. A change isn't made in that map here: it goes by IPC to the trade
 * window, where onUpdate hands it to a listener.
 */
import { IPC_EVENTS } from '../../core/common/ipc-events';
import type { Disposable } from '../../core/common/lifecycle';
import { isRecord, type TradeRow, textOf } from '../../core/common/trade/row';
import { AppConstants } from '../../core/common/vocabulary/app-constants';
import { PBCacheStore } from '../../core/common/vocabulary/codes';
import { PBDicts } from '../../core/common/vocabulary/pbdicts';
import { host } from '../../host/page/host';
import { pageContext } from './page-context';

type Notices = ReadonlyMap<string, TradeRow>;
/**
 * The type and the check in onUpdate both come from this list, so an action added here is known to
 * both.
 */
const actions = ['setRead', 'setNoRemind'] as const;
export type MsgUpdate = (typeof actions)[number];

/** The user's messages, for plugins in any page. It is the main window that knows which of them are read. */
export class MsgRemindService {
  private notice: Notices = new Map();
  private msgRemind: unknown;
  private window: Promise<unknown> | undefined;

  constructor() {
    pageContext()
      .ipc.channel(AppConstants.asyncLatestMsgRemind)
      .onMessage((message) => {
        if (isRecord(message)) this.msgRemind = message['msgRemind'];
      });
  }

  /** What the page knows. A view has no records of its own. */
  loadData(): Notices {
    const cache = host.pluginStore.getImpl(`PBTrade:${PBCacheStore}`) as { getNotice?(): Notices } | undefined;
    // Without the plugin or its getNotice, the map from the last call stays.
    this.notice = cache?.getNotice?.() ?? this.notice;
    return this.notice;
  }

  /** By the type of message: whether and how the user is reminded. */
  loadMsgRemind(): unknown {
    // What came over the channel wins; the saved preference counts while nothing has come.
    return this.msgRemind ?? host.prefs.getPref('msgremind');
  }

  searchNotice(kid: string): TradeRow {
    return this.notice.get(kid) ?? {};
  }

  setRead(kid: string): void {
    const row = this.notice.get(kid);
    // An unknown kid, or one already read, sends nothing.
    if (row && !row[PBDicts.FN_EX_NOTICE_ISREAD]) this.updateNotice([kid]);
  }

  setAllRead(): void {
    this.updateNotice([...this.notice.keys()]);
  }

  updateNotice(kids: readonly string[]): void {
    void this.send('setRead', kids);
  }

  setNoRemind(payload: unknown): void {
    void this.send('setNoRemind', payload);
  }

  /** For the main window. */
  static onUpdate(update: (action: MsgUpdate, kids: readonly string[]) => void): Disposable {
    return pageContext().ipc.on(IPC_EVENTS.request.updateMsg, (_event, message) => {
      const { action, payload } = Object(message) as { action?: unknown; payload?: unknown };
      const known = actions.find((one) => one === action);
      // One kid or a list will do: 'a' becomes ['a'], and ['a', 'b'] stays as it is. Other actions
      // are dropped.
      if (known) update(known, [payload].flat().map(textOf));
    });
  }

  private async send(action: MsgUpdate, payload: unknown): Promise<void> {
    const { ipc } = pageContext();
    // The promise is kept, not its result, so two changes sent at once share one request for the
    // window's id.
    this.window ??= ipc.invoke(IPC_EVENTS.invoke.getTradeWinId);
    ipc.sendTo(Number(await this.window), IPC_EVENTS.request.updateMsg, { payload, action });
  }
}
