import type { ConfigMirror } from '../../../../shared/common/mirror';
import { type ProxyConfig, proxyProtocol } from '../../../core/common/proxy-config';
import { isRecord, textOf } from '../../../core/common/trade/row';
import { AppConstants } from '../../../core/common/vocabulary/app-constants';

// What the login window keeps between two starts. Other parts of the terminal read these settings by the same names.

export type LoginConfig = Pick<ConfigMirror, 'get' | 'set' | 'delete' | 'loadPrivate' | 'getPrivate'>;

export const storageKeys = {
  autoLogin: 'RidevLogin-AutoLogin',
  /** The update that was installed last: one that is offered all the same has changed nothing. */
  triedUpdate: 'RidevLogin-TriedUpdate',
  account: AppConstants.REMEMBER_ACCOUNT,
  accounts: 'RidevLogin-Accounts',
  consent: 'RidevLogin-Consent',
  lightMode: 'LoginLightMode',
  proxy: 'LoginProxyConfig',
  sites: 'LoginSiteSelect',
  recentAddresses: 'RidevLogin-RecentAddresses',
} as const;

const mostAccounts = 10;

/** A login that goes on after an update has restarted the terminal. The password is a cipher text, and stored under `protect`. */
export interface AutoLogin {
  account: string;
  password: string;
}

/** It is good for one login and doesn't stay on disk. */
export function takeAutoLogin(config: LoginConfig): AutoLogin | undefined {
  const record = config.get(storageKeys.autoLogin);
  if (!isRecord(record)) return undefined;
  config.delete(storageKeys.autoLogin);
  if (!record['isUpdate']) return undefined;
  return { account: textOf(record['account']), password: textOf(record['password']) };
}

export function readAccounts(config: LoginConfig): { remembered: string; used: string[] } {
  return { remembered: textOf(config.get(storageKeys.account)), used: texts(config.get(storageKeys.accounts)) };
}

/** The newest first. An account that is not to be remembered leaves no trace. */
export function saveAccount(config: LoginConfig, account: string, remember: boolean): string[] {
  const others = texts(config.get(storageKeys.accounts)).filter((other) => other !== account);
  const used = remember ? [account, ...others].slice(0, mostAccounts) : others;
  if (remember) config.set(storageKeys.account, account);
  else config.delete(storageKeys.account);
  config.set(storageKeys.accounts, used);
  return used;
}

export function readLightMode(config: LoginConfig): 0 | 1 {
  return Number(config.get(storageKeys.lightMode)) === AppConstants.lightMode.light ? 1 : 0;
}

export function readProxy(config: LoginConfig): ProxyConfig {
  const stored = config.get(storageKeys.proxy);
  const { isOpen, protocol, host, port } = isRecord(stored) ? stored : ({} as Record<string, unknown>);
  return {
    isOpen: Boolean(isOpen),
    protocol: protocol === proxyProtocol.socks ? 'socks' : 'http',
    host: textOf(host),
    port: textOf(port),
  };
}

/** The way of requests to the firm. No proxy leads to the practice firm, which is on this machine. */
export function firmProxy(
  config: LoginConfig,
  env: Readonly<Record<string, string | undefined>>,
): ProxyConfig | undefined {
  return env['NOVRA_PRACTICE'] ? undefined : readProxy(config);
}

export function texts(value: unknown): string[] {
  return Array.isArray(value) ? value.map(textOf).filter(Boolean) : [];
}
