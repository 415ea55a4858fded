/*
 * Somebody works the strategy pages by hand, uploading and deleting files, running instances and
 * editing them, while calls are disturbed and the window is sometimes reloaded. Each action opens
 * its page, fills in the dialog and leaves the reading of the result to `hearOf`, then compares
 * that text with the files and instances the practice platform really holds. File contents come
 * from a running count, so a checksum tells a new version from an old one of the same name.
 */
import { createHash } from 'node:crypto';
import { PB_LBM, strategyInstanceStatus, textOf } from '@ob/trade';
import { buttonIn, choose as chooseIn, labelled, readQuestion, saidAbove, tickRows, titleOf } from './dialogs.testing';
import { question, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Somebody gives strategies their files, and instances files of their own. What he was told is there is what runs, and nothing runs
// with less than he has given it.

const calls = [
  ...[PB_LBM.CMBL_KELVOSTRATEGYFILEMANAGER, PB_LBM.CMBL_KELVOSTRATEGYFILEMANAGER, PB_LBM.CMBL_KELVOSTRATEGYFILEQUERY],
  ...[PB_LBM.CMBL_KELVOINSTANCEFILEMANAGER, PB_LBM.CMBL_KELVOINSTANCEFILEMANAGER, PB_LBM.STRATEGY_INSTANCE_MANAGE],
];
/**
 * Fifteen minutes of simulated time, looked at every 100 ms, which makes 9000 looks before
 * `hearOf` gives up.
 */
const PATIENCE = 15 * 60_000;
const { running } = strategyInstanceStatus;
const STRATEGY = 1001;

/**
 * `md5` is worked out from `text` in `write` and compared with the platform's record, so a file
 * counts as there only with the content last given.
 */
interface File {
  readonly name: string;
  readonly text: string;
  readonly md5: string;
}

simulatePages('strategy files page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { strategies } = firm.practice;
  const window = await openWindow(world);
  const { hand } = window;
  const faults: string[] = [];
  let count = 0;
  const open = async (tab: RegExp) => {
    await window.openMenu('策略平台');
    await pass(500);
    await hand.click(buttonIn(document.body, tab));
    await pass(1500);
  };
  /** Files that say something new, under names that may be there already. */
  const write = (names: readonly string[]): File[] =>
    names
      .filter(() => chance(60))
      .map((name) => ({ name, text: `version = ${++count}\n` }))
      .map((one) => ({ ...one, md5: createHash('md5').update(one.text).digest('hex') }));
  const choose = (files: readonly File[]) =>
    window.choose(Object.fromEntries(files.map(({ name, text }) => [name, text])));
  // The name alone wouldn't do: after a failed replacement the old version is still there under
  // the same name. Owners are keyed by a letter and a number, `s1001` for the strategy and `i`
  // with its number for an instance.
  const isThere = (owner: string, { name, md5 }: File) =>
    strategies.filesOf(owner).some((one) => one.file_name === name && one.file_md5 === md5);
  /** What a dialog says once its work is over. */
  const hearOf = async (title: string): Promise<string> => {
    const isStopped = chance(20);
    let stopped = 0;
    for (let left = PATIENCE; left > 0; left -= 100) {
      await pass(100);
      const asked = question();
      // The form that started the work may bear the same title, so a dialog that still has its
      // submit button isn't taken for the result.
      if (titleOf(asked) !== title || buttonIn(asked, /^(运行|提交修改)$/)) {
        // A notice that mentions the awaited title is closed and the waiting goes on. Any other
        // notice ends it at once, and a different dialog, or none, ends it after 200 seconds.
        const isNotice = /提示/.test(titleOf(asked));
        // it may be about something else
        if (isNotice && saidAbove().includes(title)) await hand.press('Escape');
        else if (isNotice || left < PATIENCE - 200_000) {
          tell(`leaves ${saidAbove()}`);
          return '';
        }
        continue;
      }
      const stop = buttonIn(asked, /^终止/);
      // Pressed only after more than a second, and again at every look while the button remains.
      // `stopped` keeps the time left at the first press: with 898,900 ms then, a button still
      // there at 883,800 has outlasted 15 seconds and is a fault.
      if (isStopped && stop && left < PATIENCE - 1000) {
        await hand.click(stop);
        stopped ||= left;
        // his orders are below
        if (stopped - left > 15_000) faults.push(`${title} can't be left: ${readable(asked)}`);
      }
      // While there is a stop button the work isn't over, even if the dialog can be confirmed, so
      // the text isn't read before it has gone.
      if (stop || !buttonIn(asked, /^确定/)) continue;
      const text = readable(asked);
      await hand.press('Enter');
      return text.includes('正在终止') ? '' : text;
    }
    faults.push(`nobody says what became of it: ${saidAbove()}`);
    return '';
  };

  const upload = async () => {
    await open(/^策略管理/);
    const files = write(['main.py', 'rules.py', 'codes.csv', 'more.csv']);
    const button = buttonIn(document.body, /^上传/);
    if (!files.length || !button) return;
    // The choice is laid ready before the click, since the click is what makes the page ask for
    // files.
    choose(files);
    tell(`uploads ${files.map(({ name }) => name)}`);
    await hand.click(button);
    await pass(1500);
    // he would choose others, which took the place of these
    if (!question()) faults.push('nothing says that files are on their way');
    const text = await hearOf('上传策略文件');
    const owner = `s${STRATEGY}`;
    tell(`is told "${text}"; there are ${files.filter((one) => isThere(owner, one)).map(({ name }) => name)}`);
    // Success as a whole needs the word for success and no mention of failure anywhere before or
    // after it, so a mixed result is judged file by file.
    const isAll = /^(?!.*失败).*上传成功/.test(text);
    for (const file of files) {
      // With several files only those named in the text count as failed: if it names rules.py
      // alone, main.py is expected to be there. A single file needs no naming.
      const isFailed = !isAll && (files.length === 1 || text.includes(file.name));
      if (text && !isFailed && !isThere(owner, file)) faults.push(`${file.name} was told as there: ${text}`);
      if (isFailed && isThere(owner, file) && !/平台未应答/.test(text))
        faults.push(`${file.name} was told as failed: ${text}`);
    }
  };
  const remove = async () => {
    await open(/^策略管理/);
    const names = strategies
      .filesOf(`s${STRATEGY}`)
      .map(({ file_name }) => file_name)
      .filter(() => chance(30));
    const list = seen('.strategy-lists');
    if (!names.length || !(await tickRows(hand, list, names))) return;
    tell(`deletes ${names}`);
    await hand.click(buttonIn(list, /^删除/));
    await pass(300);
    if (!(await readQuestion(world))) return;
    await hand.press('Enter');
    const text = await hearOf('删除策略文件');
    // Read again from the platform after the answer and narrowed to the names he had ticked, so
    // that files he left alone don't count.
    const left = strategies
      .filesOf(`s${STRATEGY}`)
      .map(({ file_name }) => file_name)
      .filter((name) => names.includes(name));
    tell(`is told "${text}"; there are ${left}`);
    if (text.includes('全部文件删除成功') && left.length) faults.push(`${left} were told as deleted`);
  };
  // With no files the button isn't touched, and the form goes out as it stands.
  const fillIn = async (form: HTMLElement, files: readonly File[]) => {
    const button = buttonIn(form, /^选择文件/);
    if (files.length) {
      choose(files);
      await hand.click(button);
      await pass(300);
    }
  };
  const run = async () => {
    await open(/^策略交易/);
    await hand.click(buttonIn(document.body, /^新建实例/));
    await pass(500);
    const form = question();
    if (titleOf(form) !== '新建策略实例') return;
    await chooseIn(world, hand, labelled(form, '运行模式'), '仿真');
    const files = write(['fast.json', 'slow.json', 'codes.csv']);
    await fillIn(form!, files);
    // Taken before the form is sent. Whatever numbers exist afterwards and aren't in this set were
    // begun by this one press, and success must have brought exactly one.
    const before = new Set(strategies.instances.keys());
    if (!(await readQuestion(world))) return;
    tell(`runs one with ${files.map(({ name }) => name)}`);
    await hand.click(buttonIn(form, /^运行$/));
    const text = await hearOf('运行策略实例');
    const own = [...strategies.instances.keys()].filter((sno) => !before.has(sno));
    const states = own.map((sno) => textOf(strategies.instances.get(sno)!['instance_status']));
    tell(`is told "${text}"; there are ${own}: ${states}`);
    if (/运行成功/.test(text) && own.length !== 1) faults.push(`${own.length} were begun: ${text}`);
    if (/运行失败/.test(text) && states.includes(running)) faults.push(`${own} runs: ${text}`);
    // Checked whatever the dialog said, even when it said nothing: an instance that runs must have
    // every file chosen for it, with the right content.
    for (const [at, sno] of own.entries())
      if (states[at] === running)
        for (const file of files)
          if (!isThere(`i${sno}`, file)) faults.push(`${sno} runs without ${file.name}: ${text}`);
  };
  const edit = async () => {
    await open(/^策略交易/);
    const sno = pick([...strategies.instances.keys()]);
    // The row is found by a cell that reads exactly as the number, so 12 doesn't match 112. If the
    // grid doesn't show it, there is no button and the step ends.
    const cell = [...document.querySelectorAll('.GridRow [role=gridcell]')].find((one) => readable(one) === `${sno}`);
    const button = cell?.closest('.GridRow')?.querySelector('button');
    if (!button) return;
    await hand.click(button);
    await pass(500);
    const form = question();
    if (titleOf(form) !== '修改策略实例') return;
    const files = write(['fast.json', 'slow.json']);
    await fillIn(form!, files);
    if (!(await readQuestion(world))) return;
    tell(`gives ${sno} ${files.map(({ name }) => name)}`);
    await hand.click(buttonIn(form, /^提交修改/));
    const text = await hearOf('修改策略实例');
    const there = files.filter((one) => isThere(`i${sno}`, one)).length;
    tell(`is told "${text}"; there are ${there}`);
    if (/修改成功/.test(text) && there < files.length) faults.push(`${sno} has ${there} of ${files.length}: ${text}`);
    // A failure told while some files did arrive is a fault, unless the text itself leaves the
    // result open or speaks of a timeout.
    if (/修改失败|上传失败/.test(text) && there && !/结果未知|超时/.test(text))
      faults.push(`${sno} has ${there}: ${text}`);
  };

  for (let step = between(5, 12); step > 0; step--) {
    if (chance(40)) world.harm(calls);
    // Leftover dialogs of the step before are cleared first. If something resists, two seconds
    // pass and a second attempt follows, and only what stays after that is reported.
    if (await tidyUp(world, hand)) await pass(2000);
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    // Of six equal shares, uploading and running have two each, deleting and editing one. One step
    // in ten reloads the window instead, so work begun earlier may lose its page.
    if (chance(90)) await pick([upload, upload, remove, run, run, edit])();
    else await window.reload(world.isSudden());
    // Collected after each step, so what the window itself complains of stands beside the action
    // that led to it.
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  await window.close();
  return faults;
});
