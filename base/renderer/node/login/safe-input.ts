import { spawn } from 'node:child_process';
import { safeJSONParse } from '../../../core/common/json';
import { processLog } from '../../../core/common/process-log';
import { isRecord } from '../../../core/common/trade/row';
import type { Secret } from '../../common/login/login-services';

// Passwords, MAC addresses and disk ids leave the machine only as cipher texts. Here the clear ones end; a log gets
// their names at most.

export interface SecretsHost {
  env: Readonly<Record<string, string | undefined>>;
  encrypt(text: string): Promise<string>;
  macAddress(): string;
  diskSerial(): Promise<string>;
}

/** Prepared cipher texts, for tests of a deployment. */
const prepared: Record<Secret, string> = {
  password: 'NOVRA_PWD_CIPHER_TEXT',
  mac: 'NOVRA_MAC_CIPHER_TEXT',
  hdd: 'NOVRA_HDD_CIPHER_TEXT',
};
const longestSerial = 64;
/** A program that hangs must not keep the login waiting. */
const patience = 10_000;

/** In the order of the keys. An empty password stays empty, unless the deployment logs in without one. */
export function readSecrets(host: SecretsHost, keys: readonly Secret[], password: string): Promise<string[]> {
  return Promise.all(
    keys.map(async (key) => {
      const given = host.env[prepared[key]];
      processLog.info('[safeinput] getAll', key, given ? prepared[key] : '');
      if (given) return given;
      if (key === 'mac') return host.encrypt(host.macAddress());
      if (key === 'hdd') return host.encrypt(cleanSerial(await host.diskSerial()));
      return withoutPassword(host.env, password) ?? (password && host.encrypt(password));
    }),
  );
}

function withoutPassword(env: SecretsHost['env'], typed: string): string | undefined {
  const { NOVRA_NO_PASS: mode, NOVRA_NO_PASS_PWD: given = '', NOVRA_NO_PASS_TABLE: table } = env;
  if (mode !== '2' && !(mode === '1' && !typed)) return undefined;
  const parsed = table ? safeJSONParse(table) : {};
  const texts = new Map(isRecord(parsed) ? Object.entries(parsed) : []);
  return String(texts.get(given) ?? (given || (texts.get(typed) ?? texts.get('1') ?? '')));
}

/** What a disk that can't be asked is known by. */
function cleanSerial(output: string): string {
  return /error/i.test(output) ? 'NA' : output.slice(0, longestSerial).replace(/\s/g, '');
}

/** The serial number of the first disk. `helper` is the program that knows it where the system has no way to ask. */
export async function readDiskSerial(helper: string): Promise<string> {
  try {
    if (process.platform !== 'linux') return await run(helper, ['getserial']);
    const disks = await run('lsblk', ['-dno', 'NAME,TYPE']);
    const name = /^(\S+)\s+disk$/m.exec(disks)?.[1];
    return name ? await run('lsblk', ['-dno', 'SERIAL', `/dev/${name}`]) : 'error';
  } catch (error) {
    processLog.warn('[safeinput] the disk serial could not be read', error);
    return 'error';
  }
}

/** Runs a program, hands it the text and answers what it prints. Rejects when it takes longer than `timeout`. */
export function run(program: string, args: string[], text = '', timeout = patience): Promise<string> {
  return new Promise((resolve, reject) => {
    const options = { timeout, killSignal: 'SIGKILL', windowsHide: true } as const;
    const child = spawn(program, args, { ...options, stdio: ['pipe', 'pipe', 'ignore'] });
    let output = '';
    child.stdout.setEncoding('utf8').on('data', (piece: string) => {
      output += piece;
    });
    // what it has started itself may keep the pipe open for longer
    child.on('exit', (_code, signal) => signal && reject(new Error(`${program} was ended by ${signal}`)));
    child.on('error', reject).on('close', () => resolve(output.trim()));
    child.stdin.on('error', () => {}).end(text);
  });
}
