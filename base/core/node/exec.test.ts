/*
 * Runs real commands through both functions: the exit code is in `code` for the asynchronous one,
 * in `status` for the other, which drops the partial output.
 */
import { expect, it } from 'vitest';
import { execPromisfy, execSync } from './exec';

it('reports a failed command in the result, with what it had written', async () => {
  const command = `node -e "console.log(' partly '); process.exitCode = 3"`;
  expect(await execPromisfy(command)).toMatchObject({ stdout: 'partly', error: { code: 3 } });
  expect(execSync(command)).toMatchObject({ stdout: '', error: { status: 3 } });
  expect(execSync('node -p 1+1')).toEqual({ stdout: '2', stderr: '', error: null });
});
