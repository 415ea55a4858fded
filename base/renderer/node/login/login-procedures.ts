import { join } from 'node:path';
import type { Router } from '../../../../shared/common/procedure-server';
import { CONTENT_FILES } from '../../../backend/common/content-files';
import type { FirmSettings } from '../../../backend/common/firm-settings';
import { LOGIN_CENTRE_PATH } from '../../../backend/common/login-answer';
import { encryptLoginSecret } from '../../../backend/node/login-cipher';
import { raceTimeout } from '../../../core/common/async';
import type { Clock } from '../../../core/common/clock';
import { formatDate } from '../../../core/common/date';
import { toDisposable } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { type AppPaths, getBinary } from '../../../core/node/env';
import { HttpClient } from '../../../core/node/http-client';
import { getNetworkInfoByOS } from '../../../core/node/network';
import { openSocket } from '../../../core/node/socket';
import type { LoginProcedures } from '../../common/login/login-services';
import { measureSite } from '../../common/login/speed';
import type { UpdateInfo } from '../../common/update/update-check';
import { Updates } from '../update/updates';
import { ContentStore } from './content-store';
import { protect, unprotect } from './kept-secret';
import { packLogs, uploadReport } from './problem-report';
import { readDiskSerial, readSecrets, run } from './safe-input';

export interface LoginProceduresHost {
  clock: Clock;
  env: Readonly<Record<string, string | undefined>>;
  paths: Pick<AppPaths, 'userData' | 'temp' | 'downloads' | 'logToday' | 'resource'>;
  firm: FirmSettings;
}

const PROGRESS = 100;
const PROBE = 5000;

/** Each piece of a download is no news. */
function throttled(tell: (loaded: number, total: number) => void, clock: Clock): typeof tell {
  let last = -PROGRESS;
  return (loaded, total) => {
    if (loaded !== total && clock.passed() - last < PROGRESS) return;
    last = clock.passed();
    tell(loaded, total);
  };
}

/** As users read it: what isn't said in their language is for the log. */
function faultOf(error: unknown): string {
  const { message = '', code } = Object(error) as { message?: string; code?: string };
  if (code === 'ENOSPC' || code === 'EDQUOT') return '磁盘空间不足，请清理后重试';
  if (/\p{Script=Han}/u.test(message)) return message;
  if (/: (digest|longer than) /.test(message)) return '升级包校验未通过，已删除，请重试';
  return '下载未完成，请检查网络后重试';
}

export function loginProcedures({ clock, env, paths, firm }: LoginProceduresHost): Router<LoginProcedures> {
  const http = new HttpClient();
  const content = new ContentStore(http, clock, firm.contentServer, paths.userData);

  async function encrypt(text: string): Promise<string> {
    const helper =
      env['OB_LOGINHELPER_GET_MAC'] === '1' || process.platform !== 'linux' ? getBinary('loginhelper') : '';
    const enciphered = helper && (await run(helper, ['getenc'], text).catch(() => ''));
    if (enciphered) return enciphered;
    if (helper) processLog.warn('[safeinput][encrypt] loginhelper getenc error, the own cipher is used');
    const key = firm.loginPublicKey || (await content.readStations())?.['login_public_key'];
    if (typeof key !== 'string') throw new Error('未能获取登录配置，请检查网络后重试');
    return encryptLoginSecret(text, key);
  }

  const secrets = {
    env,
    encrypt,
    macAddress: () => getNetworkInfoByOS()[0]?.mac ?? 'NA',
    diskSerial: () => readDiskSerial(getBinary('loginhelper')),
  };
  const updates = new Updates({ env, paths, http, installer: () => getBinary('update') });
  const archive = (folder: string) =>
    join(folder, `Ombrel日志-${formatDate('yyyyMMdd-hhmmss', new Date(clock.now()))}.zip`);

  return {
    stationFile: { query: () => content.readStations() },
    noticeFile: { query: () => content.get(CONTENT_FILES.notice, firm.noticeServer) },
    pictureFile: { query: () => content.get(CONTENT_FILES.pictures) },
    secrets: {
      query: (input) => {
        const { keys, password } = input as LoginProcedures['secrets']['input'];
        return readSecrets(secrets, keys, password);
      },
    },
    encrypt: { query: (text) => encrypt(String(text)) },
    askLoginCentre: {
      async query(input) {
        const { host, msgid, query } = input as LoginProcedures['askLoginCentre']['input'];
        const headers = { 'content-type': 'application/json', msgid };
        const { body, response } = await http.post(host + LOGIN_CENTRE_PATH, query, headers);
        return { status: response.statusCode ?? 0, text: body.toString('utf8') };
      },
    },
    measureSite: { query: (address) => measureSite(String(address), openSocket, clock) },
    protect: { query: (text) => protect(String(text), paths.userData) },
    unprotect: { query: (text) => unprotect(String(text), paths.userData) },
    update: {
      load: {
        subscription(info, emit) {
          const user = new AbortController();
          const onProgress = throttled((loaded: number, total: number) => emit({ loaded, total }), clock);
          updates.load(info as UpdateInfo, { onProgress, signal: user.signal }).then(
            (path) => emit({ path }),
            (error) => user.signal.aborted || emit({ fault: faultOf(error) }),
          );
          return toDisposable(() => user.abort());
        },
      },
      install: {
        mutation(input) {
          const { info, path } = input as LoginProcedures['update']['install']['input'];
          return updates.install(info, path);
        },
      },
    },
    probe: {
      query(address) {
        const status = http.get(String(address)).then(
          ({ response }) => response.statusCode ?? 0,
          () => 0,
        );
        return raceTimeout(status, PROBE, () => 0, clock);
      },
    },
    packLogs: { mutation: () => packLogs(paths.logToday, archive(paths.downloads)) },
    reportProblem: {
      async mutation(input) {
        const { account, description } = input as LoginProcedures['reportProblem']['input'];
        if (!firm.fileService) throw new Error('未配置上报地址，请压缩日志后发送给客服人员');
        const note = `账户：${account}\n${description}\n`;
        await uploadReport(firm.fileService, await packLogs(paths.logToday, archive(paths.temp), note));
      },
    },
  };
}
