/*
 * Simulates a user who draws up basket templates, deletes them and orders them, while the same
 * templates are redrawn elsewhere. Each deed reads the firm's state, acts through the page, waits
 * for what is said and compares that with what the firm then has. Members are compared as sorted
 * text, so their order doesn't matter. The list of versions links orders with changes made
 * meanwhile: an order may match any state the template had since it was chosen. The main loop
 * draws the deeds by lot and brings the page back to the basket form before each.
 */
import { PB_LBM, textOf } from '@ob/trade';
import { choose, labelled } from './dialogs.testing';
import { fieldIn, fill, named } from './fields.testing';
import { isSeen, question, readable } from './layout.testing';
import { faultsOfAnswer, orderForm, seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Somebody draws up baskets, changes them and orders them from their list, while he changes them elsewhere too, or a colleague those of
// all. What he saves is there as he saw it, and nothing is gone that he hasn't removed; what he orders is what it consists of.

const USER = 100001;
const ACCOUNT = 1001;
const PUBLIC = '蓝筹十只';
const { CREATE_INDEX_INFO, IMPORT_INDEX_STK_DETAIL, QUERY_INDEX_DETAIL_INFO_SIMPLE, CACHE_INDEX_INFO } = PB_LBM;
const calls = [
  ...[CREATE_INDEX_INFO, IMPORT_INDEX_STK_DETAIL, QUERY_INDEX_DETAIL_INFO_SIMPLE, CACHE_INDEX_INFO],
  PB_LBM.INSTR_ORDER_MULTI,
];
/** The terminal waits so long for an answer before it gives up. */
const PATIENCE = 150_000;

/**
 * From a security's code to its quantity in one basket.
 */
type Members = ReadonlyMap<string, number>;
/**
 * Two equal baskets give equal text, such as 600014x300,600015x300. A missing basket and an empty
 * one both give an empty text, so this alone can't tell them apart.
 */
const textIn = (members: Members | undefined) =>
  [...(members ?? [])]
    .map((one) => one.join('x'))
    .sort()
    .join();

simulatePages('template page', async (world) => {
  const { tell, pass, pick, between, chance, firm } = world;
  const { baskets, exchange, securities } = firm.practice;
  const window = await openWindow(world);
  const { hand } = window;
  const form = orderForm(world, hand);
  const faults: string[] = [];
  // Numbers both the new names and the orders, so no new name is given twice and each order asks
  // for another number of baskets.
  let count = 0;

  const templates = () => baskets.of(USER).map(({ indexid, indexname }) => ({ indexid, name: indexname }));
  // The list he sees also holds templates that others have made; only his own are edited or
  // deleted here.
  const own = () => baskets.of(USER).filter(({ createoperid }) => createoperid === USER);
  const membersOf = (indexid: string): Members =>
    new Map((baskets.membersOf(indexid, USER) ?? []).map((row) => [textOf(row['stkcode']), Number(row['qty'])]));
  /** What they consisted of, since he chose them. */
  let versions: string[] = [];
  // Replaces all members with one to eight codes in a row from 600014, all with the same quantity.
  // The codes overlap with those that add picks, so his changes and these can meet in the same
  // security. The new state joins versions, since an order on its way may rightly use it.
  const drawElsewhere = () => {
    const template = pick([...own(), ...baskets.of(USER).filter(({ indexname }) => indexname === PUBLIC)]);
    const codes = Array.from({ length: between(1, 8) }, (_, at) => `${600_014 + at}`);
    const qty = 100 * between(1, 9);
    const members = codes.map((stkcode) => ({ market: '1', stkcode, qty }));
    baskets.setMembers(template.indexid, members, template.createoperid, securities);
    versions.push(textIn(membersOf(template.indexid)));
    tell(`${template.indexname} is drawn anew elsewhere: ${textIn(membersOf(template.indexid))}`);
  };

  // Gives nothing as soon as another question is asked instead, so a missing editor means that it
  // is closed or that something else wants an answer.
  const editor = () => (question()?.matches('.basket-editor') ? question() : undefined);
  // Reads the members as the user sees them. Thousands separators go first, because
  // Number('1,200') would be NaN.
  const rows = (): Members => {
    const all = [...(editor()?.querySelectorAll('.GridRow') ?? [])].filter(isSeen);
    const cell = (row: Element, field: string) => readable(row.querySelector(`.GridCell.${field}`)).replace(/,/g, '');
    return new Map(all.map((row) => [cell(row, 'stkcode'), Number(cell(row, 'qty'))]));
  };
  const showTemplates = async () => {
    await hand.click(named('[role=radiogroup] label', '篮子模板'));
    await pass(300);
  };
  // Names are matched by how the row begins. The closing 号 keeps 甲1号 from matching 甲10号.
  const rowOf = (name: string) =>
    [...(seen('.list-tab')?.querySelectorAll('.GridRow') ?? [])].find((row) => readable(row).startsWith(name));
  // Clicks just the boxes whose state differs from the wanted one: a row ticked from before is
  // unticked, and the right one stays as it is if it is ticked already.
  const tickOnly = async (name: string) => {
    for (const row of seen('.list-tab')?.querySelectorAll('.GridRow') ?? [])
      if ((row === rowOf(name)) !== row.matches('.checked')) await hand.click(row.querySelector('.check_box'));
  };
  const add = async () => {
    const [code, qty] = [`${600_014 + between(0, 20)}`, 100 * between(1, 9)];
    await choose(world, hand, labelled(editor(), '证券代码'), code);
    await fill(hand, labelled(editor(), '数量'), String(qty));
    await hand.press('Enter');
    await pass(200);
  };
  const leaveOut = async () => {
    const row = pick([...(editor()?.querySelectorAll('.GridRow') ?? [])]);
    if (!row) return;
    await hand.click(row.querySelector('.check_box'));
    await hand.click(editor()?.querySelector('[data-action=remove]'));
    // The removal may be asked about first. If the editor is no longer what is asked, Enter agrees
    // to that question.
    await pass(1500);
    if (!editor()) await hand.press('Enter');
    await pass(200);
  };

  const draw = async () => {
    await showTemplates();
    const template = chance(70) && own().length ? pick(own()) : undefined;
    const isHurried = chance(40);
    // An existing template keeps its name in four of five cases; otherwise it is saved under a new
    // one.
    const name = template && chance(80) ? template.indexname : `甲${++count}号`;
    if (template) await tickOnly(template.indexname);
    await hand.click(seen(`[data-action=${template ? 'edit' : 'create'}-basket]`));
    await pass(100);
    // he waits until he sees what is in it
    for (let left = 60; template && !isHurried && left > 0 && !rows().size; left--) await pass(1000);
    if (!editor()) return tell(`no editor: ${readable(question())}`);
    if (name !== template?.indexname) await fill(hand, fieldIn(editor(), '篮子名称'), name);
    // The firm's state before his changes, needed below to see whether a told failure changed
    // anything and whether securities were lost.
    const before = template && membersOf(template.indexid);
    // In a hurry he removes nothing on purpose, so whatever goes missing then is the page's doing.
    const isRemoving = !isHurried && chance(40);
    for (let more = between(1, 3); more > 0; more--) await add();
    if (isRemoving) await leaveOut();
    if (chance(15)) drawElsewhere();
    if (!editor()) return tell(`something else is asked: ${readable(question())}`);
    if (chance(15)) firm.practice.faults.add({ kind: 'refuse', funcid: IMPORT_INDEX_STK_DETAIL, times: 1 });
    if (!template && chance(25)) firm.practice.faults.add({ kind: 'lose', funcid: CREATE_INDEX_INFO });
    // Taken from the screen right before saving: this, and not what he meant to enter, is what has
    // to arrive.
    const wanted = rows();
    tell(`${isHurried ? 'in a hurry ' : ''}saves ${template?.indexname} as ${name}: ${textIn(wanted)}`);
    const asked = editor();
    const save = async () => {
      await hand.click(named('footer button', '确认', asked));
      for (let left = PATIENCE; left > 0; left -= 100) {
        await pass(100);
        if (!question()) return 'done';
        // The editor itself still standing means that the saving goes on. Any other question is
        // the answer, and its text is returned; after 150 seconds without one the text is empty.
        if (question() !== asked) return readable(question());
      }
      return '';
    };
    let said = await save();
    // Set by the first answer and kept through the retries: once a result was unknown, that press
    // may have created the name, so finding it later doesn't refute a message that says unsaved.
    const isUnheard = /结果未知/.test(said);
    // the list that tells of it may not come at once, either
    for (let left = isUnheard && chance(60) ? 3 : 0; left > 0 && /结果未知|已存在/.test(said); left--) {
      // Escape takes away the message, and he presses again only if the same editor is back, with
      // what he had entered.
      tell(`tries again: "${said}"`);
      await pass(1500);
      await hand.press('Escape');
      await pass(500);
      if (question() === asked) said = await save();
    }
    const now = own().find(({ indexname }) => indexname === name);
    const there = now && membersOf(now.indexid);
    tell(`"${said}"; the firm has ${now?.indexname}: ${textIn(there)}`);
    const isThere = textIn(there) === textIn(wanted);
    if (!said) faults.push(`nobody says what became of ${name}`);
    if (said === 'done' && !isThere) faults.push(`${name} was saved as ${textIn(wanted)}, and is ${textIn(there)}`);
    // its name may have been saved without its securities
    const isNamed =
      !isUnheard && name !== template?.indexname && now !== undefined && !/已新建|名称和类型已保存/.test(said);
    // Finding the wanted members proves a false report only if they differ from those before. If
    // nothing was changed, they would be there without any saving.
    if (/未保存/.test(said) && ((isThere && textIn(before) !== textIn(wanted)) || isNamed))
      faults.push(`${name} was told as unsaved, and is there: ${said}`);
    // each is called otherwise: it was made by the press before
    if (/已存在/.test(said)) faults.push(`${name} can't be saved any more: ${said}`);
    // Suppose the basket held 600014 and 600015, and he saved before its rows had come, with only
    // 600020 in sight. The firm then has what was on the screen, yet two securities are gone that
    // he never removed.
    const lost = [...(before?.keys() ?? [])].filter((code) => !membersOf(template!.indexid).has(code));
    if (isThere && !isRemoving && lost.length)
      faults.push(`${name} had ${textIn(before)}, and has lost ${lost}, which nobody has removed`);
  };

  // Needs at least one template of his own to pick from; the main loop sees to that.
  const remove = async () => {
    await showTemplates();
    const { indexid, indexname: name } = pick(own());
    await tickOnly(name);
    await hand.click(seen('[data-action=delete-basket]'));
    await pass(1000);
    if (!readable(question()).includes(`是否将${name}篮子进行删除`)) return tell(`is asked ${readable(question())}`);
    await hand.press('Enter');
    let said = '';
    for (let left = PATIENCE; left > 0 && !said; left -= 100) {
      await pass(100);
      // A question is the answer. Without one, the row's disappearance from the list counts as
      // done.
      said = question() ? readable(question()) : rowOf(name) ? '' : 'done';
    }
    const isThere = own().some((one) => one.indexid === indexid);
    tell(`deletes ${name}: "${said}"; ${isThere ? 'it is there' : 'it has gone'}`);
    if (!said) faults.push(`nobody says what became of the deletion of ${name}`);
    if (said === 'done' && isThere) faults.push(`${name} was told as deleted, and is there`);
    if (/删除失败/.test(said) && !isThere) faults.push(`${name} has gone, and was told as still there: ${said}`);
  };
  const order = async () => {
    await showTemplates();
    const template = pick(templates().filter(({ name }) => name === PUBLIC || name.startsWith('甲')));
    const row = rowOf(template.name)?.querySelector('.indexname');
    if (!row) return tell(`${template.name} isn't in the list`);
    // Starts anew with the state at the moment of choosing; a redrawing from here on adds to it.
    versions = [textIn(membersOf(template.indexid))];
    await form.tick([ACCOUNT]);
    await hand.click(row);
    await hand.click(row);
    await pass(between(100, 3000));
    // a click that came too soon after something else did nothing
    if (document.activeElement !== form.field('num')) return tell('it is not chosen');
    const num = ++count;
    await form.fill('num', String(num));
    if (chance(40)) drawElsewhere();
    await pass(between(100, 3000));
    // A Map keeps the order of insertion, so whatever stands after this many entries has come in
    // since.
    const known = exchange.instrs.size;
    const meant = { accounts: [ACCOUNT], code: `${template.name} ${template.indexid}`, qty: 1 };
    tell(`orders ${num} of ${template.name}: ${versions}`);
    const { said, text } = await form.send(meant, (asked) => tell(`agrees to ${asked.slice(0, 200)}`));
    const came = [...exchange.instrs.values()].slice(known);
    // Divided by the number of baskets to get back to one: 900 ordered for 3 baskets are 300 in
    // each.
    const there = textIn(new Map(came.map(({ stkcode, instrqty }) => [stkcode, instrqty / num])));
    tell(`${said} "${text}"; the firm has ${there}`);
    // How many instructions there are for each code, without repeats: just 1 if all came once, 1
    // and 2 if some came twice. When none came, the list is 0.
    const times = new Set(came.map(({ stkcode }) => came.filter((one) => one.stkcode === stkcode).length));
    faults.push(...faultsOfAnswer(`${num} of ${template.name}`, { said, text }, times.size ? [...times] : [0]));
    if (said === 'done' && !versions.includes(there))
      faults.push(`${num} of ${template.name} are ${versions}, and ${there} were ordered`);
  };

  for (let step = between(6, 14); step > 0; step--) {
    if (chance(40)) world.harm(calls);
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    while (!seen('.order-page .order-form')?.querySelector('[data-field=templetType]')) {
      await window.openMenu('篮子指令');
      await pass(1000);
    }
    // Drawing has three of seven lots, ordering two, deleting and reloading one each. With no
    // template of his own he can only draw.
    const deeds = [draw, draw, draw, order, order, remove, () => window.reload(world.isSudden())];
    // what he wants to click may not be there: a machine that has just woken takes no clicks
    await (own().length ? pick(deeds) : draw)().catch(({ message }) => tell(`gave up: ${message}`));
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  await window.close();
  return faults;
});
