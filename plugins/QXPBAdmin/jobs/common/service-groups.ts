import { type TradeRow, textOf } from '@ob/trade';
import type { LbminField, SelectOption } from '../../forms/common/definitions';
import { fieldOf } from '../../forms/common/written-field';

// Nodes that hold products in memory: which services run on them, and which products each one serves.

export const fundStates = '0|无效;1|正常';
export const groupTypes = '0|普通组;1|单一组';
export const ALL_FUNDS = '0';
const EVERY_FUND = '全部产品';

/** "1,0" for both, "" for none of them. */
export const grouptypeOf = (isSingle: boolean, isNormal: boolean): string =>
  [isSingle && '1', isNormal && '0'].filter(Boolean).join();

export function withFundNames(rows: readonly TradeRow[], nameOf: (fundid: string) => string): TradeRow[] {
  return rows.map((row) => {
    const fundid = textOf(row['fundid']);
    const fundname = textOf(row['fundname']) || (fundid === ALL_FUNDS ? EVERY_FUND : nameOf(fundid));
    return { ...row, fundname, kid: fundid };
  });
}

/** Several go at once; what else is said is that of the first. */
export function removalOf(rows: readonly TradeRow[]): TradeRow {
  const { bpnode, srvgroup, status, remark } = rows[0]!;
  const fundid = rows.map((row) => textOf(row['fundid'])).join();
  return { action: 'D', bpnode, srvgroup, status, remark, fundid };
}

/** Products that no node has yet can be added; those that one has can be changed. `current`: the one that is. */
export function fundFieldsOf(assigned: readonly TradeRow[], isAdding: boolean, current?: unknown): LbminField[] {
  const taken = new Set(assigned.map((row) => textOf(row['fundid'])));
  const required = { allownull: '0' };
  const all = textOf(current) === ALL_FUNDS ? [{ value: ALL_FUNDS, label: `${ALL_FUNDS} - ${EVERY_FUND}` }] : [];
  const getSelectOptions = (options: readonly SelectOption[]) => [
    ...all,
    ...options.filter(({ value }) => taken.has(value) !== isAdding),
  ];
  return [
    fieldOf('bpnode', 'BP节点号', { ...required, ctrlstyle: 'readonly=true' }),
    fieldOf('fundid', '产品编号', {
      ...{
        ...required,
        dictitem: '@fund',
        ctrltype: isAdding ? '5' : '3',
        placeholder: '请选择产品编号',
        getSelectOptions,
      },
    }),
    fieldOf('srvgroup', '服务组号', { ...required, ctrlstyle: 'readonly=true' }),
    fieldOf('status', '状态', { ...required, dictitem: fundStates }),
    fieldOf('remark', '备注', { ctrltype: 'm', datalen: 255 }),
  ];
}

/** A kind of service on a node, and how many of it. */
export interface NodeService {
  readonly servertype: string;
  readonly count: string;
}

export interface Candidate extends NodeService {
  readonly servername: string;
  readonly isChosen: boolean;
}

/** All that can run on a node, and what runs there though it isn't offered any more: a node is saved with all of its services. */
export function candidatesOf(offered: readonly TradeRow[], running: readonly TradeRow[]): Candidate[] {
  const typeOf = (row: TradeRow) => textOf(row['servertype']);
  const counts = new Map(running.map((row) => [typeOf(row), textOf(row['count'])]));
  const known = new Set(offered.map(typeOf));
  return [...offered, ...running.filter((row) => !known.has(typeOf(row)))].map((row) => {
    const servertype = typeOf(row);
    const count = counts.get(servertype) ?? '1';
    return { servertype, servername: textOf(row['servername']), count, isChosen: counts.has(servertype) };
  });
}

const serviceKeys = ['flag', 'bpnodeid', 'servergroup', 'servertype', 'count', 'grouptype'];

/** What is sent of a node: its fields, and the services that were chosen. */
export function nodeParams(form: TradeRow, chosen: readonly NodeService[]): TradeRow {
  const { bpnodeid, servergroup, grouptype } = form;
  const rows = chosen.map(({ servertype, count }) => ['T', bpnodeid, servergroup, servertype, count, grouptype]);
  return { ...form, srvgrpinfobp: { keys: serviceKeys, rows } };
}

type RunningNode = readonly [node: TradeRow, services: readonly TradeRow[]];

/** Whether a node is as it was opened, with what runs on it. */
export function isSameNode(...nodes: readonly [RunningNode, RunningNode]): boolean {
  const [before, after] = nodes.map(([{ status, remark, grouptype }, running]) =>
    JSON.stringify([
      [status, remark, textOf(grouptype) || '0'].map(textOf),
      running.map(({ servertype, count }) => `${textOf(servertype)}:${textOf(count)}`).sort(),
    ]),
  );
  return before === after;
}
