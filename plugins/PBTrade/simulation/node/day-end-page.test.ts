import { ADMIN_PAGE, ADMIN_PAGE_LBM } from '@ob/trade';
import { buttonIn } from './dialogs.testing';
import { isSeen, question, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// The day's end on its page, with steps that fail, answers that get lost, a colleague who goes on with it and a page that dies: no
// step begins that nobody has agreed to, none is done again that is done, and what the page says of each is so.

const { DAY_END_QUERY, BACKUP_RUN, ACTION_ARCHIVE_DATA } = ADMIN_PAGE_LBM;
const others = [DAY_END_QUERY, BACKUP_RUN, ACTION_ARCHIVE_DATA];
const MINUTE = 60_000;
/** What is under way when somebody stops it has been sent. */
const SENT = 1000;
const states = { 未完成: '00', 已完成: '20', 已完成可操作: '21', 未完成可操作: '01' };

simulatePages('day-end page', async (world) => {
  const { pick, pass, chance, tell, between, firm, clock } = world;
  const { dayEnd, faults: harms, day } = firm.practice;
  const { today, next } = day;
  const window = await openWindow(world, '80012', true);
  const { hand } = window;
  const faults: string[] = [];
  const open = async () => {
    const { host } = await import('@ob/renderer');
    host.router.navigateTo(ADMIN_PAGE.DAY_END);
    await pass(2000);
  };
  await open();
  dayEnd.pace = pick([30, 300, 3000]);

  /** What he has agreed to last, and when he has stopped it since. */
  let [agreed, stoppedAt, isColleague] = ['', Number.POSITIVE_INFINITY, false];
  const subsOf = (stepno: unknown) => dayEnd.subRows(Number(stepno));
  const steps = () => dayEnd.rows()[1];
  /** Whether the firm has come to the end of each that it has begun for him. */
  const ended = new Map<unknown, boolean>();
  const { work } = dayEnd;
  dayEnd.work = (funcid, said, standing, done) => {
    const step = steps().find(({ stepno }) => subsOf(stepno).some(({ lbmid }) => lbmid === funcid));
    const name = step ? String(step['stepname']) : funcid === BACKUP_RUN ? '备份' : '数据归档';
    tell(`the firm begins ${funcid} of ${name}${isColleague ? ' for a colleague' : ''}`);
    if (!isColleague) {
      const failed = steps().flatMap(({ stepno }) => subsOf(stepno).filter(({ status }) => status === '2'));
      if (!agreed.includes(name)) faults.push(`nobody has agreed to ${name}`);
      if (clock.passed() > stoppedAt + SENT) faults.push(`${name} goes on though it was stopped`);
      if (failed.some(({ lbmid }) => lbmid !== funcid) && name !== '数据归档')
        faults.push(`${name} goes on after ${failed.map(({ childname }) => childname)} has failed`);
    }
    if (isColleague) return work.call(dayEnd, funcid, said, standing, done);
    ended.set(funcid, false);
    return work.call(dayEnd, funcid, said, standing, () => {
      ended.set(funcid, true);
      done();
    });
  };
  /** What the log of the step that is shown says became of each piece of its last run. */
  const misread = () =>
    [...(page()?.querySelectorAll('.operation-log .depth-0:last-child .depth-1') ?? [])].flatMap((task) => {
      const text = readable(task);
      const sub = steps()
        .flatMap(({ stepno }) => subsOf(stepno))
        .find(({ lbmid, childname }) => lbmid && text.includes(String(childname)));
      // what is under way has no end yet, and of some he is told that nobody knows
      const isOver = task.ariaExpanded === 'false' || /任务完成/.test(text);
      if (!sub || !isOver || /未知|未重复执行/.test(text)) return [];
      const isDone = ended.get(sub['lbmid']) ?? sub['status'] === '1';
      return task.matches('.red') === isDone ? `${text} is ${isDone ? 'done' : 'not done'} at the firm` : [];
    });

  function goOnBeside(): void {
    const step = steps().find(({ statusActive }) => statusActive === '01');
    const sub = step && subsOf(step['stepno']).find(({ status }) => status !== '1');
    if (!sub?.['lbmid']) return;
    isColleague = true;
    const begun = dayEnd.runSubStep(Number(sub['lbmid']), dayEnd.batchno, next, { uid: 80013, name: '严守一' });
    isColleague = false;
    if (typeof begun === 'string') return;
    for (const { late, afterwards } of begun) clock.after(late, afterwards);
  }

  const page = () => seen('.day-end');
  for (let step = between(8, 30); step > 0 && !faults.length && day.today === today; step--) {
    for (let times = between(0, 3); times > 0; times--) {
      const kind = pick(['fail', 'fail', 'fail', 'lose', 'late', 'drop', 'refuse', 'twice'] as const);
      const all = steps()
        .flatMap(({ stepno }) => subsOf(stepno).map(({ lbmid }) => Number(lbmid)))
        .filter(Boolean);
      const funcid = pick([...all, ...others]);
      harms.add({ kind, funcid, ms: pick([500, 20_000]), text: '处理失败' });
      tell(`harm ${kind} ${funcid}`);
    }
    if (chance(10)) goOnBeside();
    if (chance(8)) {
      await window.reload(world.isSudden());
      await open();
    }
    const buttons = [...(page()?.querySelectorAll('button') ?? [])].filter(
      (one) => isSeen(one) && !one.matches(':disabled'),
    );
    const main = buttons.filter((one) => /^(开始|重新执行)$/.test(readable(one)));
    const button = main.length && chance(70) ? pick(main) : pick(buttons);
    if (button) {
      tell(`presses ${readable(button).slice(0, 30)}`);
      if (readable(button) === '停止') stoppedAt = clock.passed();
      await hand.click(button);
      await pass(between(400, 900));
      const asked = question();
      const text = readable(asked);
      if (/将依次执行/.test(text)) {
        const isYes = chance(85);
        tell(`${isYes ? 'agrees to' : 'leaves'} ${text}`);
        if (isYes) [agreed, stoppedAt] = [text, Number.POSITIVE_INFINITY];
        await hand.click(buttonIn(asked, isYes ? /^开始/ : /^取消/));
      }
    }
    await pass(pick([100, 2000, 10_000, MINUTE]));
    if (question()) tell(`reads ${readable(question())}`);
    await tidyUp(world, hand);
    faults.push(...window.faults(), ...(day.today === today ? misread() : []));
  }
  harms.clear();
  await pass(3 * MINUTE);
  dayEnd.work = work;
  if (day.today === today) {
    for (const row of page()?.querySelectorAll('.steps .step') ?? []) {
      const known = steps().find(({ stepno }) => readable(row).startsWith(`${stepno} `));
      const said = readable(row.querySelector('em'));
      if (known && states[said as keyof typeof states] !== known['statusActive'])
        faults.push(`${readable(row)} is ${known['statusActive']} at the firm`);
    }
    tell(readable(page()).slice(0, 600));
  } else {
    tell('the next day has begun');
    if (!agreed.includes('完成后进入下一交易日')) faults.push('nobody has agreed to the next day');
  }
  await window.close();
  return faults;
});
