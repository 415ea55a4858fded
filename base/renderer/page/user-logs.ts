import { LOG_CHANNEL } from '../../core/common/log/entries';
import { pageContext } from './page-context';

/** Files beside the program's own log, which the log thread writes as well. */
export const userLogs = {
  post(subTopic: string, data: object): void {
    channel ??= pageContext().ipc.channel(LOG_CHANNEL);
    channel.postMessage({ payload: { subTopic, data } });
  },
  /** The folder of the day's. */
  get folder(): string {
    const { appPaths } = (window as unknown as { OB: { appPaths: Readonly<Record<string, string>> } }).OB;
    return `${appPaths['logToday']}/user`;
  },
};

let channel: ReturnType<ReturnType<typeof pageContext>['ipc']['channel']> | undefined;
