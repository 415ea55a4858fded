import type { Ipc } from '../../../shell/common/types';
import type { Disposable } from '../../core/common/lifecycle';
import { isRecord } from '../../core/common/trade/row';
import type { LoadReport } from '../../core/common/vocabulary/base-cache';
import { UnityLoginBroadcastChannelName } from '../../core/common/vocabulary/codes';
import type { CenterName } from '../../core/common/vocabulary/enums';
import type { StationEntry } from './content-files';

// What the login window and the main window, which does the login, tell each other. Either may be there first: the main
// window says `LoginReady` when it begins to listen, and again whenever it gets a `StationConnectionCheck`. A new
// `DoLogin` ends the one before it, whatever that one waits for.

/** All that a login takes. Passwords, MAC address and disk id are cipher texts. */
export interface LoginRequest {
  /** The account as typed. */
  userId: string;
  password: string;
  mac: string;
  hdd: string;
  /** JSON of the user's own choice of sites (`TradeSites.getTradeSites` reads it); null leaves it to the terminal. */
  site: string | null;
  /** As in `AppConstants.lightMode` and `AppConstants.stationMode`. */
  lightMode: 0 | 1;
  StationMode: '0' | '1';
  isAcceptProtocol: true;
  requestCenterName: CenterName;
  isAutoLogin: boolean;
  /** The user was asked (`MultiLogin`) and ends the other session. */
  forceLogin?: true;
}

export type FromLoginWindow =
  | { action: 'DoLogin'; param: LoginRequest /** Sites meant for this account. */; cdn_pro?: StationEntry }
  /** Of the content server's station file, unread; nothing when the file could not be had. */
  | { action: 'StationConnectionCheck'; param?: unknown }
  | { action: 'DoChangePwd'; param: { oldpwd: string; newpwd: string } }
  /** The user goes on with the version that runs, or nothing newer is there. */
  | { action: 'SetUpdateInfo'; param: object }
  | { action: 'Quit'; param: object };

export type ToLoginWindow =
  | { action: 'LoginReady' }
  /** The site is connected, and the login goes on with the pre-login check. */
  | { action: 'PreLoginCheck'; param: object }
  /** 0 to 1. */
  | { action: 'LoginProgress'; param: number }
  | { action: 'LoginInfoMsg'; param: LoadReport }
  /** The steps of an online registration, the latest last. */
  | { action: 'SetRegistering'; param: { showRegisterMsg: boolean; steps?: string[] } }
  /** The login is over, for the reason that the user reads. */
  | { action: 'LoginError'; param: string }
  /** Asks whether to end the session elsewhere. Yes is another `DoLogin`, no is silence. */
  | { action: 'MultiLogin'; param: { message: string } }
  /** The login waits for a new password, which comes with `DoChangePwd`, and then goes on by itself. */
  | { action: 'ChangePasswd'; param: { message?: string; rule?: string } }
  | { action: 'ChangePwdFail'; param: string }
  | { action: 'ChangePwdSuccess' }
  | { action: 'CheckUpdateTips'; param: string }
  /** There are newer versions: `updateInfos` is what the firm says of them. The login waits for the same action in return. */
  | { action: 'SetUpdateInfo'; param: { updateInfos: unknown; userId: string; password: string } }
  | { action: 'LoadingFinished' };

/** The parts of the main window hear each other here as well. */
export type ToMainWindow =
  FromLoginWindow | Extract<ToLoginWindow, { action: 'PreLoginCheck' | 'LoginError' | 'LoginInfoMsg' }>;

export interface LoginChannel<Sent, Received> extends Disposable {
  post(message: Sent): void;
  onMessage(listener: (message: Received) => void): Disposable;
}

/** The login window's end. */
export function openLoginWindowChannel(ipc: Pick<Ipc, 'channel'>): LoginChannel<FromLoginWindow, ToLoginWindow> {
  return open(ipc);
}

/** The main window's end. */
export function openMainWindowChannel(ipc: Pick<Ipc, 'channel'>): LoginChannel<ToLoginWindow, ToMainWindow> {
  return open(ipc);
}

function open<Sent, Received>(ipc: Pick<Ipc, 'channel'>): LoginChannel<Sent, Received> {
  const channel = ipc.channel(UnityLoginBroadcastChannelName);
  return {
    post: (message) => channel.postMessage(message),
    onMessage: (listener) =>
      channel.onMessage((message) => {
        if (isRecord(message) && typeof message.action === 'string') listener(message as Received);
      }),
    dispose: () => channel.close(),
  };
}
