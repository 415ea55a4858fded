/*
 * Checks files that leave the terminal: exports that it keeps writing into a chosen folder, and a
 * finished archive saved from the download centre. The tests read the folders on disk and compare
 * them with the accounts of the practice firm. Since files are written some time after a click,
 * their contents are polled.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { unzip } from '../../../base/core/node/archive';
import { accountRight } from '../account-right';
import { logInFirst, main, practice } from '../logged-in';
import { answerWithFolder, chooseFolder } from '../terminal';

// Files that the user has for other programs: those that the terminal keeps up to date, and those that the firm makes.

const running = logInFirst(100001, { projects: 60 });

/**
 * Lies inside the terminal's own data folder; one that exists already is no error.
 */
function makeFolder(name: string): string {
  const folder = join(running.terminal.userData, name);
  mkdirSync(folder, { recursive: true });
  return folder;
}

test('exports are started in the settings, go on after a new start, and are stopped there', async () => {
  const open = async () => {
    await main.getByRole('button', { name: '系统设置' }).click();
    await main.getByRole('tab', { name: '导出', exact: true }).click();
  };
  await open();
  const start = main.getByRole('button', { name: '启动导出' });
  // Tried without a folder first: the export has to ask for one before it starts.
  await start.click();
  await main.getByText('请选择导出文件夹').waitFor();
  const folder = makeFolder('day');
  await chooseFolder(main.getByRole('button', { name: '导出文件夹' }), folder);
  await start.click();
  await main.getByText('实时导出中').waitFor();
  // Reads the file anew at each call, whatever its extension. No file gives an empty list, and
  // slice drops the heading line, so that one entry is left for each account.
  const assets = () => {
    const name = readdirSync(folder).find((one) => one.startsWith('asset.'));
    return name ? readFileSync(join(folder, name), 'latin1').trim().split(/\r?\n/).slice(1) : [];
  };
  // Turned into text and then sorted, as the column from the file is; sorted as numbers the two
  // could differ in order.
  const accounts = [...practice.exchange.accounts.keys()].map(String).sort();
  await expect
    .poll(
      () =>
        assets()
          .map((line) => line.split(',')[0])
          .sort(),
      { timeout: 20_000 },
    )
    .toEqual(accounts);
  // nobody knows today's new issues
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.QUERY_IPO_Info, times: 1000, text: '柜台忙' });
  // The exports have to resume by themselves, although the query for new issues is refused from
  // here on.
  await running.restart();
  await open();
  await main.getByText('实时导出中').waitFor();
  // The file is there from before the restart, so its presence shows nothing. That account 1003
  // leaves it and returns shows that it is still being written.
  const owners = () => new Set(assets().map((line) => line.split(',')[0]));
  const right = accountRight(100001, 1003);
  right.take();
  await expect.poll(() => owners().has('1003'), { timeout: 20_000 }).toBe(false);
  right.give();
  await expect.poll(() => owners().has('1003'), { timeout: 20_000 }).toBe(true);
  // Much of the thousand refusals would otherwise remain for the next test.
  practice.faults.clear();
  await main.getByRole('button', { name: '停止导出' }).click();
  await main.getByText('未启动实时导出').waitFor();
  await main.keyboard.press('Escape');
});

test('a file that the firm has made is saved whole, and no log has the credential of its address', async () => {
  await main.getByRole('button', { name: '下载中心' }).click();
  // the firm says when it is ready
  const save = main.getByRole('button', { name: /^另存为 当日委托/ });
  await save.click();
  const folder = makeFolder('saved');
  await answerWithFolder(main, folder);
  // Counts names that end in .zip, so a file under a temporary name is not taken for the finished
  // one.
  await expect.poll(() => readdirSync(folder).filter((name) => name.endsWith('.zip')).length).toBe(1);
  // Unpacking is the test for wholeness: an archive that was cut short would not open.
  await unzip(join(folder, readdirSync(folder)[0]!), join(folder, 'out'));
  expect(existsSync(join(folder, 'out'))).toBe(true);
  expect(running.terminal.log()).not.toMatch(/[?&]auth=/);
});
