// A page as the firm delivers them, in a view: it knows the terminal by its packages alone, and orders one security for several accounts.

const { api, CacheStore, openViewPage, User } = await import('@ob/renderer');
const { PB_LBM, TIMED_OUT, toDataset } = await import('@ob/trade');

const ACCOUNTS = 12;
/**
 * An error here is shown in place of the form, which is why the listener below is attached with
 * `?.`.
 */
const error = await openViewPage().viewApi.ready();
const place = document.getElementById('main')!;
const accounts = CacheStore.getAllAsset().slice(0, ACCOUNTS);
place.innerHTML = error
  ? error.errmsg
  : `<form class="delivered"><h1>多账户指令 ${User.PB_USERINFO.uname}</h1>
    ${accounts
      .map(({ projectid, fundname, projectname }) => {
        const name = `${fundname}/${projectname}`;
        return `<p data-account="${projectid}"><label><input type="checkbox"> ${name}</label> <output></output></p>`;
      })
      .join('')}
    ${['code', 'price', 'qty'].map((name) => `<input name="${name}" aria-label="${name}">`).join('')}
    <button type="submit">下单</button></form>`;

/**
 * Read at the moment of the call: `order` reads the fields before its first await, so every row
 * ticked in one submit goes out with the same values.
 */
const typed = (name: string) => place.querySelector<HTMLInputElement>(`[name=${name}]`)!.value;

async function order(row: HTMLElement): Promise<void> {
  const line = {
    ...{ projectid: Number(row.dataset['account']), combid: 0, market: '1', stkcode: typed('code') },
    ...{ bsflag: '0B', pricemode: '2', price: Number(typed('price')), instrqty: Number(typed('qty')), hedgeflag: '0' },
  };
  const output = row.querySelector('output')!;
  // This stands until the answer comes, and the test takes it as a sign that nothing has been said
  // yet.
  output.textContent = '已发送';
  // Column names and values come from the same object, so they can't get out of step.
  const { errcode, errmsg } = await api.callLBMAsync(PB_LBM.INSTR_ORDER_MULTI, {
    ...{ instrflag: 'D', instrtype: '1', instrsubtype: '1', instrsource: '1', risk_precalc: '0' },
    instrstk: toDataset(Object.keys(line), [Object.values(line)]),
  });
  // A timeout is kept apart from a refusal, because the order may have arrived all the same.
  output.textContent = errcode ? `${errcode === TIMED_OUT ? '结果未知' : '被拒'}：${errmsg}` : '成功';
}

place.querySelector('form')?.addEventListener('submit', (event) => {
  event.preventDefault();
  for (const row of place.querySelectorAll('p')) {
    // Orders go out side by side, without waiting for one another. Rows that aren't ticked lose
    // their old answer, which would otherwise look like one to this submit.
    if (row.querySelector('input')!.checked) void order(row);
    else row.querySelector('output')!.textContent = '';
  }
});

export {};
