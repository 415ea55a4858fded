import type { MsgManager } from '../../backend/common/msg-manager';
import type { SessionRecord } from '../../backend/common/session-record';
import { Emitter } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { textOf } from '../../core/common/trade/row';

export interface ServerSwitchHost {
  readonly user: Pick<SessionRecord, 'PB_USERINFO'>;
  readonly messages: Pick<MsgManager, 'resetMsgLastSno' | 'setMsgLastSno'>;
  resetConnections(): void;
}

interface Heartbeat {
  userid: unknown;
  switch_flag: unknown;
}

/** Where the answer to a subscription tells the numbers of the last pushes. */
const lastNumbers = 3;

/** Notices when the firm has moved its users to another server: then everything that was counted there starts anew. */
export class XCServerManager {
  private flag: unknown = null;
  private isChanged = false;
  private readonly checked = new Emitter<void>();
  /** The new server has accepted the subscription. */
  readonly onSubscribed = this.checked.event;

  constructor(private readonly host: ServerSwitchHost) {}

  get isXTServerChange(): boolean {
    return this.isChanged;
  }

  handleHeartbeatRes(rows: readonly Heartbeat[]): void {
    const { user, messages, resetConnections } = this.host;
    const row = rows.find(({ userid }) => textOf(userid) === textOf(user.PB_USERINFO.uid));
    const flag = row?.switch_flag;
    // an answer without one says nothing of the server
    if (flag === undefined || flag === null || flag === this.flag) return;
    const isFirst = this.flag === null;
    this.flag = flag;
    processLog.info('[XCServerManager]', `${isFirst ? '[记录]' : '[变更]'}switch_flag:${flag}`);
    if (isFirst) return;
    this.isChanged = true;
    resetConnections();
    messages.resetMsgLastSno({ mMsgLastSno: true });
  }

  onSubCheckSuccess(result: Readonly<Record<string | number, unknown>>): void {
    if (!this.isChanged) return;
    const numbers = result[lastNumbers];
    if (numbers) {
      this.host.messages.setMsgLastSno(numbers as Parameters<MsgManager['setMsgLastSno']>[0]);
      processLog.info('[XCServerManager]', `[订阅成功] msglastsno:${JSON.stringify(numbers)}`);
      this.host.messages.resetMsgLastSno();
    }
    this.isChanged = false;
    this.checked.fire();
  }
}
