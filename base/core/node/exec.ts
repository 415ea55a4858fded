import { execSync as runSync, exec as start } from 'node:child_process';
import { processLog } from '../common/process-log';

export interface CommandResult {
  error: Error | null;
  stdout: string;
  stderr: string;
}

const outputLimit = 100 * 1024 * 1024;
// every running command listens on these
process.stdout.setMaxListeners(0);
process.stderr.setMaxListeners(0);

/** Runs a command in a shell. It never rejects: a failure is in the result. */
export function execPromisfy(command: string, debug = Boolean(process.env['DEBUG'])): Promise<CommandResult> {
  if (debug) processLog.debug('run CMD:', command);
  return new Promise((resolve) => {
    const child = start(command, { maxBuffer: outputLimit, windowsHide: true }, (error, stdout, stderr) => {
      if (error && debug) processLog.error('[exec]命令执行失败：', command, error.message, error);
      resolve({ error, stdout: stdout.trim(), stderr });
    });
    child.stderr?.pipe(process.stderr, { end: false });
    if (debug) child.stdout?.pipe(process.stdout, { end: false });
  });
}

/** Runs a command in a shell and waits for it. It never throws. */
export function execSync(
  command: string,
  stdio?: 'inherit' | 'pipe' | 'ignore',
  cwd: string = process.cwd(),
  debug = false,
): CommandResult {
  if (debug) processLog.debug('run CMD:', command);
  try {
    const options = { encoding: 'utf8', maxBuffer: outputLimit, windowsHide: true } as const;
    const output: string | null = runSync(command, { ...options, stdio: stdio ?? (debug ? 'inherit' : 'pipe'), cwd });
    return { error: null, stdout: output?.trim() ?? '', stderr: '' };
  } catch (thrown) {
    const error = thrown instanceof Error ? thrown : new Error(String(thrown));
    if (debug) processLog.error(error.message);
    return { error, stdout: '', stderr: error.message };
  }
}
