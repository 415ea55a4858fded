import type { Clock } from '../../base/core/common/clock';
import { IPC_EVENTS } from '../../base/core/common/ipc-events';
import { type Disposable, DisposableStore } from '../../base/core/common/lifecycle';
import { processLog } from '../../base/core/common/process-log';
import type { ProcessContents } from '../../shell/node/contents';
import type { Shell } from '../../shell/node/shell';
import type { ShellWindow } from '../../shell/node/window';
import type { ContentsGuard } from './contents-guard';
import { handleInvokeValue } from './window-handlers';

export interface HiddenWindowHost {
  shell: Shell;
  clock: Clock;
  guard: ContentsGuard;
  tradeWindow(): ShellWindow | undefined;
  /** Opens a window that shows what the process logs, for who looks for a fault. */
  showLog?(name: string, width: number, height: number): void;
}

interface HiddenWindowKind {
  title: string;
  program: string;
  /** What the process calls itself in its log, and how large the window on it is. */
  runEnvId: string;
  size: [width: number, height: number];
  log: string;
  /** Where its contents id can be asked for. */
  idChannel: string;
  /** Only for some users: it starts when the trading window first speaks to it. */
  waits?: boolean;
  onLoaded(again: boolean): void;
  onClosed(willReturn: boolean): void;
}

/** A process that lives from the main window's start to the end of the program: it is made again whenever it ends. */
export class HiddenWindow implements Disposable {
  private contents: ProcessContents | undefined;
  private readonly owned = new DisposableStore();
  private wasMade = false;
  /** The trading window's page has known one that is gone. */
  private again = false;
  private isOver = false;
  private quickCrashes = 0;
  private madeAt = 0;

  constructor(
    private readonly host: HiddenWindowHost,
    private readonly kind: HiddenWindowKind,
  ) {
    // a reload asked for one window alone leaves this one as it is
    this.owned.add(
      host.shell.ipc.on(IPC_EVENTS.sys.reload, ({ senderId }, isAll = true) => {
        if (isAll === false && senderId !== 0) return;
        this.contents?.reload();
        processLog.info(`${kind.log} [重载] [__sys__.Reload Success] isAll:${isAll}`);
      }),
    );
    host.showLog?.(kind.runEnvId, ...kind.size);
    this.make();
  }

  get current(): ProcessContents | undefined {
    return this.contents;
  }

  /** The trading window's page was loaded anew: nothing of its former user may be left. */
  beginAnew(): void {
    this.again = false;
    this.contents?.reload();
    processLog.info(`${this.kind.log} 主窗口页面重载，重新启动`);
  }

  /** For good. */
  dispose(): void {
    if (this.isOver) return processLog.info(`${this.kind.log} 重复销毁`);
    this.isOver = true;
    processLog.info(`${this.kind.log} 销毁 isReinit:false`);
    this.owned.dispose();
    this.contents?.destroy();
    this.contents = undefined;
    this.kind.onClosed(false);
  }

  private make(): void {
    if (this.isOver) return;
    const { host, kind } = this;
    processLog.info(`${kind.log} 初始化`);
    this.again = this.wasMade;
    this.wasMade = true;
    this.madeAt = host.clock.passed();
    // the trading window, which has spoken to one that is gone, waits to hear of the next
    const waits = kind.waits === true && !this.again;
    const contents = host.shell.createHidden(kind.title, kind.program, { waits });
    this.contents = contents;
    handleInvokeValue(host.shell.ipc, kind.idChannel, contents.id);
    contents.onLoaded(() => {
      processLog.info(`${kind.log} 加载完毕`, `pid:${contents.pid}`);
      kind.onLoaded(this.again);
    });
    host.guard.guard(contents, {
      type: 'hide',
      onCrashed: () => {
        if (this.contents !== contents) return;
        this.contents = undefined;
        contents.destroy();
        processLog.info(`${kind.log} 关闭 onClose isReinit:true`);
        kind.onClosed(true);
        this.makeAgain();
      },
    });
  }

  /** At once after a long life; one that crashes at its start must not keep the machine busy. */
  private makeAgain(): void {
    const lived = this.host.clock.passed() - this.madeAt;
    this.quickCrashes = lived < 10_000 ? this.quickCrashes + 1 : 0;
    const pause = this.quickCrashes < 2 ? 0 : Math.min(500 * 2 ** (this.quickCrashes - 2), 30_000);
    this.owned.add(this.host.clock.after(pause, () => this.make()));
  }
}

/** Holds the back end's push connection in process mode. The trading window may close it for good. */
export function createReceiveWindow(host: HiddenWindowHost): HiddenWindow {
  const { ipc } = host.shell;
  const tell = (state: string) => host.tradeWindow()?.contents.send(IPC_EVENTS.pb.sendWsConnectionStatus, state);
  const window = new HiddenWindow(host, {
    title: 'receieWindow',
    program: 'receive-process',
    runEnvId: 'receiveProcess',
    size: [1400, 1000],
    log: '[接收进程]',
    idChannel: IPC_EVENTS.invoke.getReceiveWinId,
    onLoaded: (again) => again && tell('reconnect'),
    onClosed: (willReturn) => willReturn && tell('close'),
  });
  ipc.on(IPC_EVENTS.pb.closeMultiHideWin, () => window.dispose());
  ipc.on(IPC_EVENTS.pb.createMsgChannelPort, ({ ports: [port] }, message) => {
    if (port && !window.current?.postMessage(IPC_EVENTS.pb.createMsgChannelPort, message, [port])) port.close();
  });
  return window;
}

/** Lets other programs on this machine read trade data. */
export function createGatewayWindow(host: HiddenWindowHost): HiddenWindow {
  return new HiddenWindow(host, {
    title: 'localGatewayWindow',
    program: 'local-gateway',
    runEnvId: 'localGateway',
    size: [600, 800],
    log: '[本地网关]',
    idChannel: IPC_EVENTS.invoke.getGatewayWinId,
    waits: true,
    onLoaded: (again) => again && host.tradeWindow()?.contents.send(IPC_EVENTS.pb.sendGatewayWinReload),
    onClosed: () => {},
  });
}
