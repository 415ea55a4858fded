/*
 * Edits risk rules in the administrator's page while a colleague may change the same rules at the
 * firm and calls may be harmed. A rule at the firm and the rule on screen are both turned into one
 * line of text in the same format, so that they can be compared as strings. Edits gather in the
 * panel until a save, which is judged by what was typed, what the page then shows and what the
 * firm holds. Copied rules and related pairs are tried in their own steps. `beside` remembers
 * which rules a colleague has changed, so that a save over them without a question is noticed. The
 * run ends after the first step with faults.
 */
import { ADMIN_MENU, comparisonOf, PB_LBM, type RiskRule } from '@ob/trade';
import { buttonIn, labelled } from './dialogs.testing';
import { fieldIn, fill } from './fields.testing';
import { isSeen, question, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Risk rules: somebody changes names, thresholds and denominators, and switches rules, while a colleague does so, too. What the page
// says of a rule that is saved is what the firm holds orders against, percents and amounts alike.

const OFFICER = { orgid: '1001', isAdmin: true, funds: new Set<number>(), users: new Set<number>() };
/**
 * None has more than four decimals, which is as many as the comparisons keep, so rounding doesn't
 * change a typed value.
 */
const thresholds = ['0.5', '1', '4', '12.5', '33', '0.0125', '250', '7.77', '60000000'];
const PATIENCE = 150_000;
/**
 * With such a message the firm may or may not have saved, so neither state contradicts it.
 */
const UNKNOWN = /结果未知|未收到/;

/** What a rule says, however it is kept. */
function saysOf({ risk_info, risk_param_deno, risk_ctrl }: RiskRule): string {
  // A rule with a denominator is kept as a fraction and shown in percent: 0.125 becomes 12.5%.
  // Without one the value is an amount, and 60000000 becomes 60,000,000.
  const isPart = risk_param_deno.risk_factor_param.length > 0;
  const steps = risk_ctrl.map(({ compare_direction, ctrl_value, action }) => {
    // Rounding removes what the multiplication adds: 0.07 * 100 gives 7.000000000000001, which
    // would never equal the 7 on screen.
    const value = Number((isPart ? ctrl_value * 100 : ctrl_value).toFixed(4));
    const { sign } = comparisonOf(compare_direction)!;
    return `${sign} ${value.toLocaleString('en', { maximumFractionDigits: 4 })}${isPart ? '%' : ''} ${Number(action) === 2 ? '预警' : '禁止'}`;
  });
  return [risk_info.summary, ...steps].join(' | ');
}

simulatePages('risk page', async (world) => {
  const { pick, pass, chance, tell, between, firm } = world;
  const { faults: harms, exchange } = firm.practice;
  const { rules } = exchange.risk;
  const window = await openWindow(world, '80012', true);
  const { hand } = window;
  const faults: string[] = [];
  const { host } = await import('@ob/renderer');
  host.router.navigateTo(ADMIN_MENU.RISK_MANAGEMENT);
  await pass(4000);

  const panel = () => seen('.rule-panel');
  // The main loop takes a falsy number to mean that no rule is chosen.
  const idOf = () => Number(readable(panel()?.querySelector('header span')));
  const isUnsaved = () => Boolean(panel()?.querySelector('header .unsaved'));
  // Must give the same format as `saysOf`, name first and then the steps with the same separators,
  // as the two are compared letter by letter.
  const shown = () => {
    const steps = [...(panel()?.querySelectorAll('.gradings tbody tr') ?? [])].map((row) =>
      // without what it was before
      [row.querySelector('td')!.firstChild, row.querySelectorAll('td')[1]].map((one) => one!.textContent).join(' '),
    );
    return [(fieldIn(panel(), '风控名称') as HTMLInputElement | null)?.value, ...steps].join(' | ');
  };
  const rowsOf = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)].filter(isSeen);

  // Either click can raise a question, answered at random with yes or no. The old rule may
  // therefore still be chosen afterwards, with its edits.
  async function choose(): Promise<void> {
    await hand.click(pick(rowsOf('.rule-list [role=tab]')));
    await pass(600);
    if (question()) await hand.press(chance(50) ? 'Enter' : 'Escape');
    await pass(600);
    const rows = rowsOf('.rule-list .GridRow');
    if (rows.length) await hand.click(pick(rows).querySelectorAll('[role=gridcell]')[1]);
    await pass(1500);
    if (question()) await hand.press(chance(50) ? 'Enter' : 'Escape');
    await pass(1500);
  }

  async function changeStep(): Promise<void> {
    const buttons = rowsOf('.gradings button').filter((one) => /编辑|新增/.test(readable(one)));
    await hand.click(pick(buttons));
    await pass(between(300, 900));
    const asked = question();
    const value = labelled(asked, '阈值');
    if (value) await fill(hand, value, pick(thresholds));
    if (chance(30)) await hand.click(buttonIn(asked, pick([/^预警$/, /^禁止$/])));
    const isPart = readable(asked).includes('%');
    // Read back from the field, not from what was typed, and written as in the table. The space at
    // the end, with one put before it in the search, keeps 4% from being found within 12.4%.
    const meant = `${Number(value?.value.replaceAll(',', '')).toLocaleString('en', { maximumFractionDigits: 4 })}${isPart ? '%' : ''} `;
    await pass(600);
    await hand.click(buttonIn(asked, /^确定/));
    await pass(600);
    tell(`a step: ${meant}: ${shown()}`);
    // If the dialog is still open, the value wasn't taken over, and the table needn't show it.
    if (value && !question() && !shown().includes(` ${meant}`)) faults.push(`${meant} was typed: ${shown()}`);
  }

  async function changeDenominator(): Promise<void> {
    await hand.click(fieldIn(panel(), '分母指标'));
    await pass(400);
    const option = pick(rowsOf('[role=option]'));
    tell(`of ${readable(option)}`);
    await hand.click(option);
    await pass(between(600, 2000));
    if (question()) tell(`is asked ${readable(question())}`);
    // A question about the new denominator is always agreed to.
    if (question()) await hand.press('Enter');
    await pass(400);
  }

  // Changes the rule directly at the firm, either its name or its thresholds by half as much again
  // (0.04 becomes 0.06). It works on copies, and the rule is marked only if the save returns a
  // number; another result isn't counted as a change.
  function changeBeside(): void {
    const rule = rules.get(idOf());
    if (!rule) return;
    const { risk_info, risk_ctrl } = rule;
    const changed = chance(50)
      ? { ...rule, risk_info: { ...risk_info, summary: `${risk_info.summary.slice(0, 20)}同` } }
      : { ...rule, risk_ctrl: risk_ctrl.map((one) => ({ ...one, ctrl_value: one.ctrl_value * 1.5 })) };
    const saved = rules.save(changed, OFFICER);
    tell(`a colleague makes it ${saysOf(changed)}: ${saved}`);
    if (typeof saved === 'number') beside.add(rule.risk_id);
  }

  /** Rules that a colleague has changed since they were read. */
  const beside = new Set<number>();

  // Presses save, answers the questions that follow, then holds the page against the firm's rule.
  async function save(): Promise<void> {
    const id = idOf();
    // A deep copy, so that a later change to the rule at the firm can't alter what it is compared
    // with.
    const before = structuredClone(rules.get(id));
    const typed = shown();
    let [told, hasAgreed] = ['', false];
    await pass(1100);
    if (!isUnsaved()) return;
    await hand.click(buttonIn(panel(), /^保存/));
    // Over when ten rounds in a row, one second, show neither a question nor anything busy; either
    // of them starts the count again. Otherwise it ends when the patience is used up.
    for (let quiet = 0, left = PATIENCE; quiet < 10 && left > 0; left -= 100) {
      await pass(100);
      const asked = question();
      const isBusy = panel()?.querySelector('[aria-busy=true]');
      quiet = asked || isBusy ? 0 : quiet + 1;
      if (!asked) continue;
      told += readable(asked);
      await pass(between(600, 2000));
      // Only a question whether to go on can be answered with yes; others are read and closed.
      const isYes = /是否继续/.test(readable(asked)) && chance(50);
      hasAgreed ||= isYes;
      await hand.press(isYes ? 'Enter' : 'Escape');
      await pass(200);
    }
    const now = rules.get(id);
    tell(`saves ${id} as ${typed}: ${isUnsaved() ? 'unsaved' : 'saved'} ${told}; the firm has ${now && saysOf(now)}`);
    if (!now || !before) return;
    // A rule shown as saved must match on both sides: the firm has what was typed, and the panel
    // shows what the firm has.
    if (!isUnsaved() && saysOf(now) !== typed) faults.push(`${id} was saved as ${typed}, and is ${saysOf(now)}`);
    if (!isUnsaved() && shown() !== saysOf(now)) faults.push(`${id} is shown as ${shown()}, and is ${saysOf(now)}`);
    // While the panel is unsaved, anything but an unknown outcome means that the firm must be
    // unchanged, silence included. If the panel looks saved, only an explicit 保存失败 means so.
    const isRefused = isUnsaved() ? !UNKNOWN.test(told) : /保存失败/.test(told);
    if (isRefused && saysOf(now) !== saysOf(before))
      faults.push(`${id} was told as unsaved, and is ${saysOf(now)}: ${told}`);
    // Overwriting a colleague's change is allowed only after a question that the user agreed to.
    if (!isUnsaved() && beside.has(id) && !hasAgreed && saysOf(before) !== saysOf(now))
      faults.push(
        `what a colleague did to ${id} is gone without a word: it was ${saysOf(before)}, and is ${saysOf(now)}`,
      );
    // A successful save settles the matter; later changes by the colleague mark the rule again.
    if (!isUnsaved()) beside.delete(id);
    // Parameters and conditions aren't edited in this run, neither here nor by the colleague, so a
    // save must hand them back as they were.
    const others = ({ risk_param, risk_condition }: RiskRule) => JSON.stringify([risk_param, risk_condition]);
    if (others(now) !== others(before))
      faults.push(`${id} has changed in what nobody touched:\n${others(before)}\n${others(now)}`);
  }
  /** Beside the one that is chosen. He saves it once more when nobody knows what became of it, and says no to what may be there. */
  async function addRule(): Promise<void> {
    // The number of rules is the measure: however often he saves the new one, it may grow by one
    // at most.
    const before = rules.rows(OFFICER).length;
    const copies = rowsOf('.rule-list button[aria-label=复制]');
    if (!copies.length) return;
    await hand.click(pick(copies));
    await pass(800);
    // A question without a product field isn't the form yet; it is agreed to so that the form can
    // follow.
    if (question() && !fieldIn(question(), '产品范围')) await hand.press('Enter');
    await pass(800);
    const form = question();
    if (!form) return;
    await fill(hand, fieldIn(form, '风控名称'), `新规则${between(1, 999)}`);
    await hand.click(fieldIn(form, '产品范围'));
    await pass(500);
    await hand.click(pick(rowsOf('dialog [role=option]')));
    await hand.press('Tab');
    await pass(1100);
    await hand.click(buttonIn(form, /^确定/));
    await pass(2500);
    tell(`adds ${shown()}: ${readable(question())}`);
    // The form is still open or something else is asked, so there is no new rule to save.
    if (question()) return;
    const kind = chance(60) ? pick(['lose', 'late', 'refuse', 'drop', 'twice'] as const) : undefined;
    if (kind) harms.add({ kind, funcid: PB_LBM.RISKINFO_QUERY, ms: 20_000, after: between(0, 1) });
    if (kind) tell(`harm ${kind}`);
    // Tries up to three times, and only while the panel still calls the rule unsaved. This repeats
    // a save whose first answer may have been lost.
    for (let times = 0; times < 3 && isUnsaved(); times++) {
      // a name that he has thought better of
      if (times && chance(50)) await fill(hand, fieldIn(panel(), '风控名称'), `新规则${between(1, 999)}`);
      await hand.click(buttonIn(panel(), /^保存/));
      let told = '';
      for (let left = 45_000; left > 0; left -= 500) {
        await pass(500);
        if (!question()) continue;
        told += readable(question());
        await pass(between(600, 2000));
        // Says no to each question, so a second copy can't be explained by his consent.
        await hand.press('Escape');
      }
      const now = rules.rows(OFFICER).length - before;
      tell(`saves ${shown()}: ${isUnsaved() ? 'unsaved' : 'saved'} ${told}; there are ${now} more`);
      if (now > 1) faults.push(`${shown()} is there ${now} times`);
      if (!isUnsaved() && !now) faults.push(`${shown()} was told as saved, and isn't there`);
      if (isUnsaved() && !told) faults.push(`nobody says what became of ${shown()}`);
      // Judged on the first try only: later the rule may be there from an earlier attempt whose
      // outcome was unknown, whatever the present message says.
      if (isUnsaved() && now && !UNKNOWN.test(told) && !times) faults.push(`${shown()} was told as unsaved: ${told}`);
    }
    harms.clear();
  }

  /** Rules that are switched together, which a colleague may set, too. */
  async function relate(): Promise<void> {
    await hand.click(buttonIn(document.querySelector('.rule-list')!, /^关联风控设置/));
    await pass(800);
    const form = question();
    if (chance(40) && buttonIn(form, /^解除/)) await hand.click(buttonIn(form, /^解除/));
    else await hand.click(buttonIn(form, /^新增关联/));
    await pass(300);
    for (const side of [1, 2]) {
      // The last field of that name belongs to the newest pair. One that already has a value is
      // left alone.
      const field = [...(form?.querySelectorAll<HTMLInputElement>(`[aria-label=关联风控${side}]`) ?? [])].at(-1);
      if (!field || field.value) continue;
      await hand.click(field);
      await pass(400);
      const options = rowsOf('dialog [role=option]');
      if (options.length) await hand.click(pick(options));
      await pass(300);
    }
    const pairs = () => JSON.stringify(rules.relatedPairs());
    const isBeside = chance(30);
    // Happens while the form is open, and before `before` is taken, so the colleague's change
    // isn't put down to the save below.
    if (isBeside) tell(`a colleague leaves no pairs: ${rules.relate([], OFFICER)}`);
    const kind = chance(40) ? pick(['lose', 'late', 'refuse', 'drop', 'twice'] as const) : undefined;
    if (kind) harms.add({ kind, funcid: PB_LBM.RISKINFO_QUERY, ms: 20_000, after: between(0, 1) });
    const before = pairs();
    await pass(800);
    await hand.click(buttonIn(form, /^确定/));
    await pass(45_000);
    harms.clear();
    const text = readable(question());
    tell(`relates${kind ? ` with ${kind}` : ''}: ${text || 'done'}; ${before} > ${pairs()}`);
    // A message that isn't about an unknown outcome is read as a refusal, after which the pairs
    // must be as they were.
    if (text && !UNKNOWN.test(text) && pairs() !== before) faults.push(`${text}: and the pairs are ${pairs()}`);
  }

  for (let step = between(10, 25); step > 0 && !faults.length; step--) {
    if (!idOf() || chance(20)) {
      await choose();
      // The rule has just been read, so earlier changes by a colleague are already in what he
      // sees.
      beside.delete(idOf());
      tell(`is at ${idOf()}: ${shown()}`);
      continue;
    }
    if (chance(20)) {
      await (chance(70) ? addRule() : relate());
      await tidyUp(world, hand);
      // A rule that stayed unsaved is left by choosing another, so that the next step doesn't edit
      // it.
      if (isUnsaved()) await choose();
      beside.clear();
      continue;
    }
    // A disabled form can't be edited, so he moves on to another rule.
    const isFixed = Boolean(panel()?.querySelector('fieldset:disabled'));
    if (isFixed) {
      await choose();
      continue;
    }
    if (chance(25)) changeBeside();
    // 1 and 2 change the name, 3 to 5 a step, 6 the denominator, 7 a switch, and the rest save. A
    // 6 on a rule without a denominator field saves as well.
    const way = between(1, 10);
    if (way <= 2) await fill(hand, fieldIn(panel(), '风控名称'), `规则${between(1, 99)}`);
    else if (way <= 5) await changeStep();
    else if (way === 6 && fieldIn(panel(), '分母指标')) await changeDenominator();
    else if (way === 7) await hand.click(pick(rowsOf('.rule-list [role=switch]')));
    else {
      const kind = chance(30) ? pick(['lose', 'late', 'refuse', 'drop', 'twice'] as const) : undefined;
      // `after` varies, so that the harm can strike at different calls of the same save.
      if (kind) harms.add({ kind, funcid: PB_LBM.RISKINFO_QUERY, ms: pick([500, 20_000]), after: between(0, 3) });
      if (kind) tell(`harm ${kind}`);
      await save();
      harms.clear();
    }
    await pass(between(500, 2500));
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    faults.push(...window.faults());
  }
  await window.close();
  return faults;
});
