// What stood on the screen when, and whether anybody can have read what was sent.

/** Nobody has read what has stood there for less. The eye looks so often that it may miss some of it. */
const READING = 450;
/** So long after a press something may leave: the firm is asked before. */
const SENDING = 15_000;
/** What follows from a press is there by then. */
const FOLLOWING = 400;

/** Runs in the page, from then on. */
export function openEye() {
  const [shots, presses, errors] = [[], [], []];
  window.eye = { take: () => [shots, presses, errors].map((all) => all.splice(0)) };
  const forms = `.order-form, .fast-side, .fast-desk :is(.account, :has(> [aria-label=交易账户])), .open-orders,
    .simple-top, .intention-panel, .money-panel, .exec-form, .instr-detail, .quick-trade-page header,
    .accounts-panel .GridRow.checked`;
  const textOf = (one) => {
    const typed = [...one.querySelectorAll('input:not([type=checkbox], [type=radio]), textarea')].map(
      ({ value }) => value,
    );
    // biome-ignore lint/performance/useDomNodeTextContent: what isn't drawn can't be read
    const text = [one.getAttribute('aria-label'), one.innerText, ...typed].join(' ');
    return text.replace(/\s+/g, ' ').replace(/(\d),(?=\d{3})/g, '$1');
  };
  const look = () => {
    const asked = [...document.querySelectorAll('dialog:is([open], :popover-open)')];
    const below = [...document.querySelectorAll(forms)].filter(
      (one) => one.checkVisibility() && !one.closest('dialog'),
    );
    const text = [...asked, ...below].map(textOf).join(' | ');
    const [uppermost] = asked.slice(-1);
    const title = uppermost ? (uppermost.ariaLabel ?? uppermost.querySelector('h2')?.textContent ?? '?') : '';
    if (text !== shots.last) shots.push({ at: Date.now(), title, text });
    shots.last = text;
  };
  setInterval(look, 40);
  const note = ({ type, key = type, ctrlKey, altKey, target }) => {
    look();
    const what = (target.textContent || target.getAttribute?.('aria-label') || target.tagName || '').slice(0, 30);
    const keys = [ctrlKey && 'Control', altKey && 'Alt', key].filter(Boolean).join('+');
    presses.push({ at: Date.now(), key: keys, what: what.replace(/\s+/g, ' ') });
  };
  // a click is meant for the dialog that was there when the pointer came
  const dialogAt = ({ clientX, clientY }) => document.elementFromPoint(clientX, clientY)?.closest('dialog');
  let [aim, isAstray] = [{}, false];
  const follow = (event) => {
    const { clientX: x, clientY: y } = event;
    if (x !== aim.x || y !== aim.y) aim = { x, y, dialog: dialogAt(event) };
  };
  addEventListener('mousemove', follow, true);
  const press = (event) => {
    follow(event);
    isAstray = Boolean(aim.dialog) && dialogAt(event) !== aim.dialog;
    aim.dialog = dialogAt(event);
  };
  addEventListener('pointerdown', press, true);
  // what the terminal leaves doesn't come so far
  const click = ({ detail }) => detail && Object.assign(presses.at(-1) ?? {}, { isAstray });
  document.addEventListener('click', click, true);
  // who fills a field at once presses no keys
  for (const type of ['keydown', 'pointerdown', 'input']) addEventListener(type, note, true);
  // the browser tells by an error that it draws something a moment later
  const isTold = (message) => !message.startsWith('ResizeObserver');
  addEventListener('error', ({ message, error }) => isTold(message) && errors.push(String(error?.stack ?? message)));
  addEventListener('unhandledrejection', ({ reason }) => errors.push(String(reason?.stack ?? reason)));
}

/** Also with zeros behind it, or as a percentage. */
function hasNumber(text, wanted) {
  return [wanted, wanted * 100].some((one) => {
    const [whole, part = ''] = String(Number(one.toFixed(6))).split('.');
    return new RegExp(`(?<![\\d.])${whole}${part ? `\\.${part}0*` : '(\\.0+)?'}(?![\\d]|\\.\\d)`).test(text);
  });
}

/** What of an order isn't there. */
function missingIn(text, { account = [], code, name, sides = [], qty, price }) {
  const has = (one) => text.includes(one);
  return [
    !account.every(has) && 'account',
    code && !has(code) && !has(name) && 'security',
    sides.length > 0 && !sides.some(has) && 'side',
    qty && !hasNumber(text, qty) && 'quantity',
    price && !hasNumber(text, price) && 'price',
  ].filter(Boolean);
}

/** One key takes back all that an account has, and others order what their user has set for them. */
function setBefore({ key }) {
  if (key === 'F4') return { code: '', sides: [], qty: 0, price: 0 };
  return /^Control\+\d$/.test(key) && { sides: [], qty: 0, price: 0 };
}

const isSending = ({ key }) => /^(Enter| |F\d+|.+\+.+|pointerdown)$/.test(key);

/**
 * The press that has sent this, with all of it on the screen for as long as one reads; or what nobody can have read. `isHurried`:
 * the user has brought it there himself, and was quicker. `since` then the same was sent before.
 */
export function whoSent({ shots, presses }, { at, since = 0, within = SENDING, ...order }) {
  const sending = presses.filter((one) => one.at <= at && one.at > Math.max(since, at - within) && isSending(one));
  let unread = ['press'];
  for (const press of sending.reverse()) {
    const last = shots.findLastIndex((one) => one.at <= press.at);
    const wanted = { ...order, ...setBefore(press) };
    const missing = last < 0 ? unread : missingIn(shots[last].text, wanted);
    if (missing.length) {
      if (unread[0] === 'press') unread = missing;
      continue;
    }
    const { title } = shots[last];
    const isOther = (one) => missingIn(one.text, wanted).length > 0 || (title !== '' && one.title !== title);
    const first = Math.max(
      0,
      shots.findLastIndex((one) => one.at <= press.at - READING),
    );
    const before = shots.slice(first, last).findLast(isOther);
    if (!before) return { press };
    const change = shots[shots.indexOf(before) + 1];
    const causes = presses.filter((one) => one.at <= change.at && change.at - one.at < FOLLOWING);
    // a question that comes while he types has come by itself
    const isOwn = change.title === before.title ? causes.length > 0 : causes.some(isSending);
    if (isOwn) return { press, isHurried: true };
    // he may have pressed something else since, as a menu
    unread = ['what has just come'];
  }
  return { unread };
}

/** Clicks that were meant for a dialog that had just closed by itself, and did something below it. */
export function findAstray({ shots, presses }) {
  return presses.filter(({ at, isAstray }) => {
    const change = shots.findLast((one, index) => one.at <= at && one.title !== shots[index - 1]?.title);
    if (!isAstray || !change || at - change.at >= READING) return false;
    return !presses.some((one) => one.at <= change.at && change.at - one.at < FOLLOWING);
  });
}
