/*
 * Ties the subscription, the server switch and the heartbeat of one login together. News of the
 * push line goes to the subscription, its tables go to the server switch, and a switch resets the
 * connections and tells the subscription. The heartbeat starts when the login is finished. A
 * refused heartbeat or a notice of expiry ends the session, and `user.logoutSessionId` keeps that
 * from happening twice.
 */
import type { Ipc } from '../../../shell/common/types';
import type { Backend } from '../../backend/common/backend';
import { BusiHeartBreak } from '../../backend/common/busi-heartbeat';
import { CheckConnectorSubStatus, type SubscriptionHost } from '../../backend/common/connector-sub';
import { type AgentMessage, PUSH_CHANNELS } from '../../backend/common/envelope';
import { MSG_EVENTS } from '../../backend/common/msg-events';
import type { Clock } from '../../core/common/clock';
import { type Disposable, DisposableStore } from '../../core/common/lifecycle';
import { isRecord } from '../../core/common/trade/row';
import { XCServerManager } from '../../host/common/server-switch';

export interface SessionWatch extends Disposable {
  readonly subscription: CheckConnectorSubStatus;
  readonly serverSwitch: XCServerManager;
  readonly heartbeat: BusiHeartBreak;
}

/** Has the day's records come for as long as the firm serves the session, whichever of its servers does, and ends them with it. */
export function watchSession(
  { api, messages, pool, pushSides, user }: Pick<Backend, 'api' | 'messages' | 'pool' | 'pushSides' | 'user'>,
  {
    clock,
    ipc,
    ...parts
  }: Pick<SubscriptionHost, 'showMessage' | 'isOwn'> & { clock: Clock; ipc: Pick<Ipc, 'channel'> },
): SessionWatch {
  const owned = new DisposableStore();
  // The three refer to each other through callbacks. `serverSwitch` and `heartbeat` are constants
  // declared further down, so no callback that uses them may run before this function has reached
  // them.
  const subscription = new CheckConnectorSubStatus({
    ...{ clock, api, messages, ...parts },
    onSubscribed: (tables) => serverSwitch.onSubCheckSuccess({ ...tables }),
  });
  owned.add(subscription);
  // Only the loss is passed on here; that the line is ready again calls nothing.
  owned.add(pushSides.onReadyChange((isReady) => isReady || subscription.lineLost()));
  owned.add(pushSides.onAnsweringChange((isAnswering) => subscription.lineChanged(isAnswering)));
  const resetConnections = () => {
    // The pool is reset before the subscription hears of the change, so whatever it does in answer
    // comes after the reset.
    pool.reset();
    subscription.serverChanged();
  };
  const serverSwitch: XCServerManager = new XCServerManager({ user, messages, resetConnections });
  /** Every call is refused from now on, here as at the firm. */
  const endSession = (why: string) => {
    // Marked first: both ways to get here compare with this id, so a second report of the same
    // session shows no second message.
    user.logoutSessionId = user.PB_GPARAMS.g_sessionid;
    heartbeat.endBusiHeartBreak();
    subscription.sessionEnded();
    parts.showMessage('提示', why);
  };
  const heartbeat: BusiHeartBreak = new BusiHeartBreak(
    clock,
    api,
    (rows) => serverSwitch.handleHeartbeatRes(rows.flat().map(({ userid, switch_flag }) => ({ userid, switch_flag }))),
    (sessionId) => {
      // An answer may come late. If session A was refused but B is logged in by now, B goes on.
      if (sessionId !== user.PB_GPARAMS.g_sessionid || sessionId === user.logoutSessionId) return;
      endSession(
        '当前登录已失效，交易系统可能已重启：列表不再更新，也无法下单。请点击右上角“退出登录”，然后重新登录并核对委托。',
      );
    },
  );
  owned.add(heartbeat);
  owned.add(messages.on(MSG_EVENTS.loginFinish, () => heartbeat.startBusiHeartBreak()));
  owned.add(
    messages.on(MSG_EVENTS.basePbtrade, (notice) => {
      // Read when the notice comes, not when the listener is added, since another login changes
      // it. Without a session there is nothing to end.
      const { g_sessionid } = user.PB_GPARAMS;
      const isOver = isRecord(notice) && notice['type'] === 'trade.session.expired';
      if (!isOver || !g_sessionid || g_sessionid === user.logoutSessionId || user.PB_USERINFO.ignoreForceLogout) return;
      endSession(
        '当前会话已失效：该账户已在其他终端登录，或已被管理员冻结、注销。如需继续使用，请重新启动终端并登录。',
      );
    }),
  );
  owned.add(
    ipc.channel(PUSH_CHANNELS.agent).onMessage((message) => {
      // Other messages of this channel are left alone here.
      if ((message as AgentMessage).type === 'LOAD_AGAIN') void subscription.load();
    }),
  );
  return { subscription, serverSwitch, heartbeat, dispose: () => owned.dispose() };
}
