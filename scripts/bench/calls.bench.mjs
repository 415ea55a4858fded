// Calls of the back end, from the main window's page to the practice firm and back: through the terminal, and on a bare
// socket of that page to the same site. Both ways take turns, so that a busy moment of the machine hits both.
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { root } from '../setup.mjs';
import { build } from './modules.mjs';
import { openTerminal, typeLogin, until } from './terminal.mjs';

const CALLS = 200;
const JSON_CALL = 100030;
const BINARY_CALL = 44006;

export async function* figures() {
  mkdirSync(join(root, '.run'), { recursive: true });
  const folder = mkdtempSync(join(root, '.run', 'calls-'));
  const terminal = await openTerminal(folder);
  try {
    const page = await logIn(terminal);
    const session = await page.evaluate("import('@ob/renderer').then(({ User }) => User.PB_GPARAMS)");
    const params = { action_type: 2, userid: session.g_userid, config_list: [] };
    const frame = await binaryFrame(folder, session, params);
    const json = {
      topic: 'qxpb.http',
      data: { method: 'asyncSend', funcid: JSON_CALL, jgparams: session, jparams: {} },
    };
    const calls = [
      ['JSON', { funcid: JSON_CALL, params: {}, bare: JSON.stringify(json) }],
      ['binary', { funcid: BINARY_CALL, params, bare: [...frame] }],
    ];
    for (const [name, call] of calls) {
      const { ours, plain } = await page.evaluate(measure, { ...call, count: CALLS });
      yield [`calls: ${name}, round trip, mean of the middle half`, ours, 'ms'];
      yield [`calls: ${name}, against a bare socket (aim: 2)`, ours / plain, 'x'];
    }
  } finally {
    await terminal.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
  }
}

async function logIn({ login, main }) {
  await typeLogin(login);
  await login.getByLabel('密码').press('Enter');
  await until(() => login.isClosed());
  // what the login has started is done by then
  await new Promise((resolve) => setTimeout(resolve, 3000));
  return main;
}

async function binaryFrame(folder, gparams, callersParams) {
  const outfile = join(folder, 'tools.mjs');
  const modules = ['schema/node/terminal', 'schema/common/convert', 'core/common/clock'];
  const contents = modules.map((path) => `export * from './base/${path}';`).join('\n');
  const common = { bundle: true, packages: 'external', platform: 'node', format: 'esm', logLevel: 'error' };
  await build({ ...common, stdin: { contents, resolveDir: root }, outfile, loader: { '.proto': 'text' } });
  const { convertRequest, encodeRequest, systemClock } = await import(pathToFileURL(outfile).href);
  const { params, serverGroup } = convertRequest(BINARY_CALL, callersParams, { groups: [], instructionProjects: {} });
  const request = { funcid: BINARY_CALL, gparams: { ...gparams, g_reqmsgid: 'bench' }, params, serverGroup };
  return encodeRequest(request, systemClock);
}

/** Runs in the page. */
async function measure({ funcid, params, bare, count }) {
  const { api } = await import('@ob/renderer');
  const { sites } = JSON.parse(window.OB.env.NOVRA_PRACTICE);
  const [{ HOST, PORT }] = sites.northCentre;
  const socket = new WebSocket(`${HOST}:${PORT}/req`, 'msg-novra');
  await new Promise((resolve) => socket.addEventListener('open', resolve));
  const data = typeof bare === 'string' ? bare : new Uint8Array(bare);
  const ways = {
    ours: async () => {
      const { errcode, errmsg } = await api.callLBMAsync(funcid, params);
      if (errcode) throw new Error(errmsg);
    },
    plain: () =>
      new Promise((resolve) => {
        socket.onmessage = resolve;
        socket.send(data);
      }),
  };
  const times = { ours: [], plain: [] };
  for (let call = 0; call < count; call++) {
    for (const [name, run] of Object.entries(ways)) {
      // answers that follow each other closely come to the window together
      await new Promise((resolve) => setTimeout(resolve, 20));
      const begin = performance.now();
      await run();
      times[name].push(performance.now() - begin);
    }
  }
  socket.close();
  // a page's clock counts tenths of a millisecond: the median alone would jump by a tenth of the figure
  const middle = (values) => {
    const half = values.sort((a, b) => a - b).slice(values.length / 4, (values.length * 3) / 4);
    return half.reduce((sum, value) => sum + value, 0) / half.length;
  };
  return { ours: middle(times.ours), plain: middle(times.plain) };
}
