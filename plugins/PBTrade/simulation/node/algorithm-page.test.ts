/*
 * Places three algorithmic orders straight at the exchange, then has a user change the limit price
 * or the end time through the page, while a colleague now and then changes the same order from
 * outside. Each order carries `ends` and `prices`, the values it may rightly have at the moment. A
 * change through the page widens one of these lists before it is sent and narrows it again once
 * its result is told. After each step the exchange's own values are looked up in the lists, and
 * the first step with a fault ends the run.
 */
import { formatDate, OriParamValue, PB_LBM, PriceMode, QXAlgoType, textOf } from '@ob/trade';
import { buttonIn, labelled, readQuestion, titleOf } from './dialogs.testing';
import { fill } from './fields.testing';
import { isSeen, question, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Somebody tells algorithms something else while they are at work, and so do his colleagues: each works by what was wanted last.

const PATIENCE = 150_000;
const CODES = ['600020', '600021', '600022'];

const readTyped = (form: Element) => {
  const times = ['时', '分', '秒'].map((part) => labelled(form, `结束时间${part}`)?.value);
  return `${times.join(':')} ${labelled(form, '价格')?.value}`;
};

simulatePages('algorithm page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange, day } = firm.practice;
  const window = await openWindow(world);
  const { hand, told } = window;
  const faults: string[] = [];
  // Gives the practice day's time as `yyyyMMdd-hh:mm:ss`; callers that want the time alone cut off
  // the nine characters up to and including the dash.
  const at = (minutes: number) => formatDate('yyyyMMdd-hh:mm:ss', new Date(day.now() + minutes * 60_000));
  const working = CODES.map((stkcode) => {
    const end = at(300);
    const StkAlgoParam = { strategy_id: QXAlgoType.JN_TWAP, StartTime: at(0), EndTime: end };
    const more = {
      ...{ instrsubtype: 'a', strategy_id: Number(QXAlgoType.JN_TWAP), pricemode: PriceMode.LIMIT_PRICE },
      paramvaluestk: JSON.stringify({ StkAlgoParam }),
    };
    const { close } = exchange.security({ market: '1', stkcode })!;
    const price = Number((close * 0.95).toFixed(2));
    const line = { projectid: 1001, market: '1', stkcode, bsflag: '0B', qty: 9000, amount: 0, more };
    const [outcome] = exchange.place([{ ...line, pricemode: PriceMode.LIMIT_PRICE, price }], {
      uid: 100001,
      name: 'x',
    });
    // Kept as the exchange's own object, because later reads of its price and parameters have to
    // show what changed since.
    const instr = exchange.findInstr(Number(outcome!['instrsno']), '1', stkcode)!;
    /** What it may have been told last. */
    return { stkcode, close, instr, ends: [end.slice(9)], prices: [price] };
  });
  // Values whose change ended as unknown. They may still take effect after a later change has
  // succeeded, so a success doesn't strike them from the lists.
  const late = new Set<unknown>();
  const paramsOf = (one: (typeof working)[number]) =>
    OriParamValue.getVal(one.instr['paramvaluestk'], OriParamValue.Module.StkAlgoParam);
  const row = (stkcode: string) =>
    [...(seen('.list-tab')?.querySelectorAll('.GridRow') ?? [])].find(
      (one) => isSeen(one) && readable(one).includes(stkcode),
    );
  const priceFor = ({ close }: { close: number }) => Number((close * (between(910, 980) / 1000)).toFixed(2));

  let others = 0;
  const colleague = (one: (typeof working)[number]) => {
    others++;
    const params = { ...paramsOf(one) };
    let price = Number(one.instr.instrprice);
    if (chance(50)) {
      // A colleague's change goes to the exchange at once and not through the page, so the wanted
      // list shrinks to this one value.
      price = priceFor(one);
      one.prices = [price];
    } else {
      params['EndTime'] = at(between(100, 250));
      one.ends = [textOf(params['EndTime']).slice(9)];
    }
    const { errmsg } = exchange.algorithms.change(one.instr, params, price);
    tell(`a colleague tells ${one.stkcode} until ${textOf(params['EndTime'])} at ${price} ${errmsg}`);
  };
  const change = async () => {
    const one = pick(working);
    const button = buttonIn(row(one.stkcode), /^改参/);
    if (!button) return;
    await hand.click(button);
    const form = question();
    if (titleOf(form) !== '修改算法参数') return;
    if (chance(30)) {
      // Up to 4 seconds ahead, against a wait of up to 5, so the colleague may come in while the
      // form is open or after the user has sent his own.
      world.clock.after(between(0, 4000), () => colleague(one));
      await pass(between(0, 5000));
    }
    const wish = chance(50) ? { price: priceFor(one) } : { end: at(between(100, 250)).slice(9) };
    tell(`tells ${one.stkcode} ${JSON.stringify(wish)}`);
    if (wish.price) await fill(hand, labelled(form, '价格'), String(wish.price));
    for (const [place, part] of (wish.end?.split(':') ?? []).entries())
      await fill(hand, labelled(form, `结束时间${'时分秒'[place]}`), part);
    // right after the machine has slept nothing is heard
    const typed = readTyped(form!);
    // Unless the form still holds the wish when it comes to sending, nothing is sent and the lists
    // stay as they were.
    if (!(await readQuestion(world)) || !typed.includes(String(wish.price ?? wish.end))) return;
    const [before, known] = [told.length, others];
    const earlier = new Set<unknown>([...one.prices, ...one.ends]);
    // Until the result is told both old and new are right: prices [9.5] with a wish of 9.6 become
    // [9.5, 9.6]. With nothing else under way, success leaves [9.6], failure [9.5], and unknown
    // keeps both.
    if (wish.price) one.prices = [...one.prices, wish.price];
    if (wish.end) one.ends = [...one.ends, wish.end];
    await hand.press('Enter');
    for (let left = PATIENCE; left > 0; left -= 500) {
      await pass(500);
      // of one that nobody knows of he is asked, and means it
      if (/确定仍要修改/.test(readable(question())) && (await readQuestion(world))) await hand.press('Enter');
      // what is heard meanwhile is of one before
      if ([...document.querySelectorAll('.tm-message')].some((one) => /正在等待/.test(readable(one)))) continue;
      const news = told.slice(before).filter((one) => !/正在等待/.test(one));
      const text = news.at(-1) ?? '';
      // An alert in the form is taken as the result after 3 seconds, if no message has come by
      // then.
      const fault = readable(form!.querySelector('footer [role=alert]'));
      // his own may be on its way while a colleague's comes
      if (!text && (!fault || left > PATIENCE - 3000)) continue;
      tell(`"${text}" ${fault}; works until ${textOf(paramsOf(one)['EndTime'])} at ${one.instr.instrprice}`);
      if (/未知/.test(text)) return void late.add(wish.price ?? wish.end);
      const isDone = /成功/.test(text);
      // one that he was told to be unknown may come after this one, and so may his colleague's
      const stays = (other: unknown) =>
        isDone ? late.has(other) || others > known : earlier.has(other) || other !== (wish.price ?? wish.end);
      // If a colleague changed something since `known` was read, a success keeps the older values
      // too, as it can't be told which of the two came last. A failure strikes out the wish,
      // unless it was wanted before.
      if (wish.price) one.prices = [...one.prices.filter(stays), ...(isDone ? [wish.price] : [])];
      if (wish.end) one.ends = [...one.ends.filter(stays), ...(isDone ? [wish.end] : [])];
      return;
    }
    faults.push(`nobody says what became of ${one.stkcode}`);
  };

  for (let step = between(5, 15); step > 0; step--) {
    if (chance(30)) world.harm([PB_LBM.MODIFY_ALGO_OPERATE]);
    // Something may still be closing, so the first try is followed by 2 seconds of waiting and the
    // second decides whether it is a fault.
    if (await tidyUp(world, hand)) await pass(2000);
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    if (!seen('.order-form')) await window.openMenu('单券指令');
    if (chance(85)) await change();
    else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
    for (const one of working) {
      const end = textOf(paramsOf(one)['EndTime']).slice(9);
      const { instrprice } = one.instr;
      if (!one.ends.includes(end)) faults.push(`${one.stkcode} works until ${end}, and ${one.ends} was wanted`);
      if (!one.prices.includes(Number(instrprice)))
        faults.push(`${one.stkcode} works at ${instrprice}, and ${one.prices} was wanted`);
    }
    if (faults.length) break;
  }
  await window.close();
  return faults;
});
