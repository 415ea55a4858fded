// @vitest-environment happy-dom
import { bsFlagConst, entrustProp, PBDicts as F, type TradeRow } from '@ob/trade';
import { act, createElement } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { InstrExecForm } from '../common/exec-form';
import { OtherSide } from './other-side';

// Empty modules do here, because the test draws OtherSide alone: counterparty is called in
// askOtherSide, when its popup is confirmed.
vi.mock('../../platforms/page/counterparty', () => ({}));
vi.mock('../../platforms/page/change', () => ({}));
// Whatever is asked, the answer is this one trader of dealer 9001. He carries the keys of both
// sources, so typing and picking from the book meet the same man.
vi.mock('../../data/page/trade-data', () => ({
  ask: async () => ({
    errcode: 0,
    data: [
      {
        ...{ tradercode: 'W001', tradername: '周岚', memberid: '9001', membername: '江海证券自营' },
        // as the address book has him
        ...{ trader_id: 'W001', agency_no: '9001', partyName: '江海证券自营' },
      },
    ],
  }),
}));

test.each([
  ['', ['W001', '9001', '江海证券自营']],
  ['9001', ['W001', '9001', '江海证券自营']],
  ['9002', ['W001', '9002', '']],
])('a trader who is picked takes the trade to no other dealer than its manager has named: %j', async (named, told) => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const row: TradeRow = {
    ...{ [F.FN_KID]: '1', [F.FN_MARKET]: '1', [F.FN_BSFLAG]: bsFlagConst.XYZHG },
    ...{ [F.FN_REPUR_TRADEDECLARE_TYPE]: entrustProp.XYHGCJSB, trdrivalcompany: named },
  };
  // Popovers are opened by these two methods, which the simulated DOM may not have; doing nothing
  // is enough here.
  Object.assign(HTMLElement.prototype, { showPopover() {}, hidePopover() {} });
  const form = new InstrExecForm();
  form.look(row);
  const place = document.body.appendChild(document.createElement('div'));
  const root = createRoot(place);
  await act(async () => root.render(createElement(OtherSide, { form, row, isOpen: true })));
  const type = async (text: string) => {
    const field = place.querySelector('input')!;
    // React keeps its own track of a field's value. Setting it through the prototype's setter goes
    // round that, so the input event counts as a change and onChange runs.
    await act(async () => {
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, text);
      field.dispatchEvent(new Event('input', { bubbles: true }));
    });
  };
  const values = () => [...place.querySelectorAll('input')].map(({ value }) => value);
  await type('W00');
  await type('W001');
  expect(values()).toEqual(told);
  // Looking at another kid and back drops what was filled in. With 9002 named, the fields go from
  // W001, 9002 and nothing to 9002 alone, so the pick below has to fill them anew.
  await act(async () => form.look({ ...row, [F.FN_KID]: '2' }));
  await act(async () => form.look(row));
  expect(values()).toEqual(['', named, '']);
  await act(async () => place.querySelector<HTMLElement>('[title="从通讯录选择"]')!.click());
  await act(async () => document.querySelector<HTMLElement>('[role="menuitem"]')!.click());
  expect(values()).toEqual(told);
  await act(async () => root.unmount());
});
