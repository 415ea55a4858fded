import { expect, test, vi } from 'vitest';
import { ManualClock } from '../../../core/common/clock';
import { deciding, onTrue, unlessFalse } from './deciding';
import { named, type PopupRules, PopupState } from './popup-state';

function popup(rules: PopupRules<string>) {
  const clock = new ManualClock();
  const remove = vi.fn();
  const [onFault, onEarly] = [vi.fn(), vi.fn()];
  const state = new PopupState<string>(rules, { clock, remove, onFault, onEarly, content: () => 'content' });
  return { state, clock, remove, onFault, onEarly };
}

test('a popup closes on true or a promise of it, and on nothing else', async () => {
  const answers: [unknown, boolean][] = [
    [true, true],
    [false, false],
    [undefined, false],
    [1, false],
    [Promise.resolve(true), true],
    [Promise.resolve(undefined), false],
  ];
  for (const [answer, closes] of answers) {
    const { state, remove } = popup({ buttons: ['确认'], onBtnClick: () => answer as boolean });
    state.press(0);
    await Promise.resolve();
    await Promise.resolve();
    expect(remove).toHaveBeenCalledTimes(closes ? 1 : 0);
  }
});

test('Enter is the confirming button under another name: once a second, and not while any button is disabled', () => {
  const onBtnClick = vi.fn(() => false);
  const { state, clock, onEarly } = popup({ buttons: ['确认', '取消'], onBtnClick });
  state.pressEnter();
  state.press(0);
  clock.advance(999);
  state.pressEnter();
  state.press(1);
  expect(onBtnClick.mock.calls).toEqual([
    ['enter', 'content'],
    [1, 'content'],
  ]);

  clock.advance(1000);
  // as long as the popup is open the user may set the clock
  clock.setNow(-60_000);
  state.press(0);
  expect(onBtnClick).toHaveBeenCalledTimes(3);
  onBtnClick.mockClear();
  clock.advance(1000);
  state.change({ buttons: named(['确认', { label: '取消', disabled: true }]) });
  state.pressEnter();
  state.change({ buttons: named(['确认', '取消']) });
  state.change({ isOkDisabled: true });
  state.pressEnter();
  state.press(0);
  expect([onBtnClick.mock.calls.length, onEarly.mock.calls.length]).toEqual([0, 0]);
  state.change({ isOkDisabled: false });
  state.press(0);
  expect(onBtnClick).toHaveBeenLastCalledWith(0, 'content');
});

test('an Enter that comes before it can be confirmed does nothing, and its user is told; one after the press is no other', () => {
  const onBtnClick = vi.fn(() => false);
  const { state, onEarly } = popup({ buttons: ['确认'], onBtnClick, isButtonDisabled: true });
  state.pressEnter();
  expect([onBtnClick.mock.calls.length, onEarly.mock.calls.length]).toEqual([0, 1]);
  state.change({ isOkDisabled: false });
  state.pressEnter();
  state.change({ isOkDisabled: true });
  state.pressEnter();
  expect([onBtnClick.mock.calls.length, onEarly.mock.calls.length]).toEqual([1, 1]);
});

test('what is being confirmed is not confirmed again, however long it takes, and a failure leaves the popup open', async () => {
  let fail = (_error: Error) => {};
  const onBtnClick = vi.fn(() => new Promise<boolean>((_resolve, reject) => (fail = reject)));
  const { state, clock, remove, onFault } = popup({ buttons: ['确认', '取消'], onBtnClick });
  state.pressEnter();
  clock.advance(60_000);
  state.press(0);
  state.pressEnter();
  expect([onBtnClick.mock.calls.length, state.look.busy]).toEqual([1, [0]]);

  fail(new Error('no line'));
  await vi.waitFor(() => expect(onFault).toHaveBeenCalled());
  expect([remove.mock.calls.length, state.look.busy]).toEqual([0, []]);
});

test('who closes it is told once, unless it may not close', () => {
  const told: string[] = [];
  let keeps = true;
  const rules = {
    popupClosing: () => keeps,
    popupWillClose: () => told.push('going'),
    onCloseClick: () => told.push('closed'),
    escKeyDown: () => told.push('escape'),
  };
  const { state, remove } = popup(rules);
  state.pressEscape();
  keeps = false;
  state.pressEscape();
  state.leave();
  state.destroy();
  expect([told, remove.mock.calls.length]).toEqual([['escape', 'escape', 'going', 'closed'], 1]);

  const fixed = popup({ ...rules, closable: false });
  fixed.state.pressEscape();
  expect(fixed.remove).not.toHaveBeenCalled();
});

test('Modal closes on anything but false, Popup on true alone', async () => {
  const answers = [true, undefined, 0, false];
  const closes = (rule: typeof onTrue) =>
    Promise.all(
      answers.flatMap((answer) => [
        deciding(() => answer as boolean, rule, vi.fn())(0, ''),
        deciding(() => Promise.resolve(answer as boolean), rule, vi.fn())(0, ''),
      ]),
    );
  expect(await closes(unlessFalse)).toEqual([true, true, true, true, true, true, false, false]);
  expect(await closes(onTrue)).toEqual([true, true, false, false, false, false, false, false]);
  expect(deciding(undefined, onTrue, vi.fn())(0, '')).toBe(true);
});
