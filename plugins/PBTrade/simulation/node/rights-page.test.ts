/*
 * Opens the dialogs for rights and roles as an administrator, ticks a few choices and saves, while
 * the save may be harmed. A colleague may take a right away after the dialog has been opened, so
 * that it works from an outdated state. The firm's books are compared before and after the save:
 * the message must fit what changed, no other record may change, and the right that was taken must
 * stay away. The run ends at the first step that finds a fault.
 */
import { ADMIN_PAGE, ADMIN_PAGE_LBM } from '@ob/trade';
import { isSeen, question, readable } from './layout.testing';
import { booksOf, differences } from './office-books.testing';
import { saveForm } from './office-form.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// What users and roles may do, while a colleague takes rights away and gives others: those of the one who was chosen change, and
// nobody gets back what was taken from him meanwhile.

const { USER_MANAGER, ROLE_MANAGER } = ADMIN_PAGE;
const pages = [USER_MANAGER, USER_MANAGER, ROLE_MANAGER];
const buttons = /权限设置$|^设置用户角色$/;
/**
 * Collects the function ids whose name starts with SET_; other names yield an empty list, which
 * flatMap drops.
 */
const setting = Object.entries(ADMIN_PAGE_LBM).flatMap(([name, funcid]) => (name.startsWith('SET_') ? funcid : []));
const choices = '[role=treeitem], .GridRow .check_box, input[type=checkbox], input[type=radio]';

simulatePages('rights page', async (world) => {
  const { pick, pass, chance, tell, between, firm } = world;
  const { faults: harms, staff } = firm.practice;
  const window = await openWindow(world, '80012', true);
  const { hand } = window;
  const { host } = await import('@ob/renderer');
  const faults: string[] = [];
  const rights = ['01', '02', '05', '09', '12', '18', '22', '26'];
  // Different starting rights give the dialogs different ticks from run to run.
  for (const user of staff.users) user.spright = rights.filter(() => chance(40));

  for (let step = between(6, 14); step > 0 && !faults.length; step--) {
    const menu = pick(pages);
    host.router.navigateTo(menu);
    await pass(between(1000, 2500));
    const page = seen(`[data-menu="${menu}"]`)!;
    // who takes his own roles away has no page any more
    const isOther = (one: Element) => isSeen(one) && !readable(one).includes('80012');
    const row = pick([...page.querySelectorAll('.GridRow')].filter(isOther));
    await hand.click(row.querySelector('[role=gridcell]'));
    await pass(400);
    // A leading number of four digits is dropped if another number follows it, then the first
    // number before a space is taken: '1001 80013 name' gives 80013, '12 name' gives 12.
    const id = Number(/\b\d+\b(?= )/.exec(readable(row).replace(/^\d{4} (?=\d+ )/, ''))?.[0]);
    const button = pick(
      [...page.querySelectorAll('button')].filter((one) => isSeen(one) && buttons.test(readable(one))),
    );
    await hand.click(button);
    await pass(between(2000, 4000));
    const asked = question();
    tell(`${readable(button)} of ${id}: ${readable(asked).slice(0, 120)}`);
    const holder = menu === USER_MANAGER ? staff.user(id) : staff.roles.find(({ roleid }) => roleid === id);
    if (!asked || !holder) continue;
    let taken: string | undefined;
    // This happens after the dialog is open, so its ticks may still include the right. A save that
    // sent the old state back whole would restore it.
    if (chance(40) && holder.spright.length) {
      taken = pick(holder.spright);
      holder.spright = holder.spright.filter((one) => one !== taken);
      tell(`a colleague takes ${taken} away`);
    }
    // A fingerprint of the choices. They are of different kinds, so the native state, the aria
    // state and the class of the row are joined; what doesn't apply to an element reads the same
    // each time.
    const chosen = () =>
      [...asked.querySelectorAll<HTMLInputElement>(choices)]
        .map((one) => `${one.checked}${one.ariaChecked}${one.closest('.GridRow')?.matches('.checked')}`)
        .join();
    const opened = chosen();
    for (let left = between(0, 3); left > 0; left--) {
      // Looked up anew for each tick, as a click can open, close or disable other choices.
      const all = [...asked.querySelectorAll(choices)].filter((one) => isSeen(one) && !one.matches(':disabled'));
      if (!all.length) break;
      const one = pick(all);
      tell(`ticks ${readable(one.closest('label, [role=treeitem], .GridRow, tr')).slice(0, 40)}`);
      await hand.click(one);
      await pass(200);
    }
    const kind = chance(35) ? pick(['lose', 'late', 'refuse', 'drop', 'twice'] as const) : undefined;
    // Set for all of the saving functions, so that it doesn't matter which one this dialog calls.
    if (kind) for (const funcid of setting) harms.add({ kind, funcid, ms: pick([500, 20_000]) });
    // Compared with the state on opening, so ticking the same box twice counts as no change.
    const isTicked = chosen() !== opened;
    // Taken after the colleague's change, which therefore isn't counted as an effect of the save.
    const before = booksOf(world);
    const { said, text } = await saveForm(world, hand);
    // Otherwise a harm that wasn't used up could strike in a later step.
    harms.clear();
    const changed = differences(before, booksOf(world));
    const told = `${readable(button)} of ${id} was told as ${said}${kind ? ` with ${kind}` : ''}: ${text.slice(0, 100)}`;
    tell(told);
    for (const { place, before: was, after } of changed.slice(0, 6))
      tell(`   ${place}: ${was?.slice(0, 80)} > ${after?.slice(0, 80)}`);
    // '3项已设置' says that part of it was saved, which explains changes beside a refusal; '0项已设置'
    // doesn't match.
    const isPart = /[1-9]\d*项已设置/.test(text);
    if (/refused|kept/.test(said) && changed.length && !isPart) faults.push(`${told}, and is there`);
    // Without a changed tick an empty difference is right, so it is a fault only if something was
    // ticked.
    if (said === 'done' && isTicked && !changed.length) faults.push(`${told}, and isn't there`);
    // The equals sign keeps ids apart: a record ending in =112 isn't taken for 12.
    const others = changed.filter(({ record }) => !record.endsWith(`=${id}`));
    if (others.length) faults.push(`${told}, and changes ${others.map(({ place }) => place)}`);
    if (taken && holder.spright.includes(taken)) faults.push(`${told}, and ${taken} is back`);
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    faults.push(...window.faults());
  }
  await window.close();
  return faults;
});
