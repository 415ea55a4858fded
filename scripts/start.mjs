// npm start: installs what is missing, builds what has changed, and runs the terminal.
import { spawn } from 'node:child_process';
import { root, setup } from './setup.mjs';

setup();
const { build } = await import('./build.mjs');
await build();

// a sixth faster without source maps; NODE_OPTIONS=--enable-source-maps has every program read its own
const terminal = spawn(process.execPath, ['dist/node/main.js', ...process.argv.slice(2)], {
  cwd: root,
  stdio: 'inherit',
});
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => terminal.kill(signal));
terminal.on('exit', (code) => process.exit(code ?? 1));
