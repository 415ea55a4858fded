/*
 * Exercises the functions of the back office over real connections to a started practice server,
 * once as administrator 80012 and once as the ordinary user 100001. Requests go through ask for
 * numbered functions or through a connector call for pictures. The server's state is shared by the
 * tests: the way of account 1001 and the uploaded picture stay changed afterwards. That is why the
 * refusals further down work on account 1009.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { numberOf, type TradeRow, textOf } from '../../base/core/common/trade/row';
import { ADMIN_LBM, ADMIN_PAGE_LBM } from '../../base/core/common/vocabulary/admin-function-ids';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { practice, startPracticeFirst } from './practice.testing';
import { connectApi } from './test-api';

let admin: Awaited<ReturnType<typeof connectApi>>;
let manager: typeof admin;

// Stands ahead of the hook that connects, because connectApi needs practice to be up.
startPracticeFirst({ projects: 24, securities: 1200 });
beforeAll(async () => {
  admin = await connectApi(practice, '80012');
  manager = await connectApi(practice, '100001');
});
afterAll(() => {
  admin.close();
  manager.close();
});

const whole = { tryUpOneDataset: false };
/**
 * An answer without a set gives empty rows, so refusals and results can be read by the same
 * helper.
 */
const ask = async (who: typeof admin, funcid: number, params: object) => {
  const { errcode, errmsg, data } = await who.api.callLBMAsync(funcid, params, whole);
  return { errcode, errmsg, rows: (data[0] ?? []) as TradeRow[] };
};

test('only administrators have the functions of the back office', async () => {
  // Empty parameters are enough: the text expected is the one that run gives before it looks for a
  // handler.
  const answers = [ADMIN_LBM.PRO_WORKFLOW, ADMIN_LBM.QUERY_FORM_DEFINE].map((funcid) => ask(manager, funcid, {}));
  expect((await Promise.all(answers)).map(({ errmsg }) => errmsg)).toEqual([
    '您没有此功能的权限',
    '您没有此功能的权限',
  ]);
});

test('the branches of an account begin with different users: terminals save none that do not', async () => {
  const ways = (await ask(admin, ADMIN_LBM.PRO_WORKFLOW, {})).rows.filter(({ sno }) => numberOf(sno) > 0);
  // One entry for each account and starting user: firstnode "5,6" of account 1001 gives "1001:5"
  // and "1001:6". A user who starts two ways of one account makes the Set smaller than the list.
  const starters = ways.flatMap(({ projectid, firstnode }) =>
    textOf(firstnode)
      .split(',')
      .map((uid) => `${textOf(projectid)}:${uid}`),
  );
  // Without this an empty list would pass the comparison below.
  expect(ways.length).toBeGreaterThan(1);
  expect(new Set(starters).size).toBe(starters.length);
});

test('a way that is changed holds for whoever asks next', async () => {
  const projectid = 1001;
  const [way] = (await ask(admin, ADMIN_LBM.PRO_WORKFLOW, { projectid })).rows;
  const others = { operatetype: '0', flowtype: '2', trader: '100009', transfer_count: 0, transfer_data: '' };
  // The stored way comes first in the spread, so whatever the test doesn't name is sent back as it
  // was.
  const changed = { ...way, ...others, defaultflow: '1', action: 'U' };
  expect(await ask(admin, ADMIN_LBM.PRO_WORKFLOW_SETUP, changed)).toMatchObject({ errcode: 0 });
  const nodes = (await ask(manager, PB_LBM.QUERY_WORK_FLOW_ONLINE, {})).rows.filter(
    (row) => numberOf(row['projectid']) === projectid && numberOf(row['userid']) === 100009,
  );
  // An array in toMatchObject must also fit in length, so the user has to have exactly one node
  // here.
  expect(nodes).toMatchObject([{ flowtype: '2', trans_order: -1 }]);
});

test.each([
  ['a node without anybody', { trader: '' }, '流程内的节点用户至少为一个'],
  ['somebody who is not there', { trader: '7' }, '用户7不存在'],
  [
    'somebody who could never let the instructions of this account pass',
    { trader: '100006' },
    '用户100006没有该资产单元的权限',
  ],
  ['a second default', { action: 'A' }, '该资产单元已有默认工作流'],
])('the firm refuses %s', async (_, wrong, reason) => {
  const [way] = (await ask(admin, ADMIN_LBM.PRO_WORKFLOW, { projectid: 1009 })).rows;
  // The wrong values come last and win over the valid ones, so a case differs from an acceptable
  // change in one field. The case of the second default turns the update into an addition while
  // defaultflow stays '1'.
  const changed = { ...way, transfer_count: 0, transfer_data: '', defaultflow: '1', action: 'U', ...wrong };
  expect(await ask(admin, ADMIN_LBM.PRO_WORKFLOW_SETUP, changed)).toMatchObject({ errmsg: reason });
});

test('a picture that an administrator puts up is on the home pages of all', async () => {
  const call = (who: typeof admin, interface_id: number, params: object) =>
    who.api.callConnectorAsync({ system_id: PB_LBM.STATIC_RESOURCES_SYSTEM, interface_id, method: 'POST', params });
  const file = { filename: '新春.svg', filealias: '新春', remark: '', content: btoa('<svg/>') };
  // The manager's attempt comes first and leaves nothing behind, so the search by name below finds
  // the administrator's file.
  expect(await call(manager, PB_LBM.STATIC_RESOURCES_UPLOAD_INTERFACE, file)).not.toMatchObject({ errorCode: '0' });
  expect(await call(admin, PB_LBM.STATIC_RESOURCES_UPLOAD_INTERFACE, file)).toMatchObject({ errorCode: '0' });
  const found = (await call(admin, PB_LBM.STATIC_RESOURCES_QUERY, { name: '新春' })) as {
    data: { data_list: TradeRow[] };
  };
  // The empty record lets a missing row show up as a failed expectation further down and not as an
  // error in taking it apart.
  const [{ id, uri } = {} as TradeRow] = found.data.data_list;
  const content = { action: 'A', id, org_types: '1', labelid: '0', content: '新春快乐', jump_link: '', remark: '' };
  expect(await ask(admin, ADMIN_PAGE_LBM.CONTENT_MANAGE, content)).toMatchObject({ errcode: 0 });
  const shown = (await call(manager, PB_LBM.HOME_QUERY_BANNERS, { labelid: 0 })) as { data: TradeRow[] };
  expect(shown.data.at(-1)).toMatchObject({ filename: '新春.svg', uri });
  // The picture went up as base64 and has to come back from its address as the plain text.
  expect(await (await fetch(String(uri))).text()).toBe('<svg/>');
  // what is shown isn't taken away
  expect(await call(admin, PB_LBM.STATIC_RESOURCES_DELETE, { ids: String(id) })).toMatchObject({ errorCode: '-1' });
});
