/*
 * Keeps a list of nodes in memory and answers queries and changes on it. A node is known by its
 * pair of bpnode and srvgroup, and holds a count for each kind of server and a state for each
 * product. Changes are checked in full before anything is written, so a refused call leaves the
 * nodes as they were. A node has to exist before products are put on it, and has to be emptied of
 * them before it can go.
 */
import { splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';

// The firm's nodes that hold products in memory: which services run on each, and which products it serves.

/** By the kind of server. */
const services: Readonly<Record<string, string>> = { 1: '行情服务', 2: '委托服务', 3: '风控服务', 4: '清算服务' };

interface ServiceNode {
  bpnode: number;
  srvgroup: number;
  status: string;
  remark: string;
  /** "1": for one product alone. */
  grouptype: string;
  /**
   * By servertype. A kind that isn't in the map doesn't run on the node.
   */
  services: Map<string, number>;
  /** By number; "0" is all of them. */
  funds: Map<string, { status: string; remark: string }>;
}

/**
 * Starts with every kind of server: one of each for grouptype '1', otherwise two.
 */
const node = (bpnode: number, srvgroup: number, funds: readonly string[], grouptype = '0'): ServiceNode => ({
  ...{ bpnode, srvgroup, grouptype, status: '1', remark: '' },
  services: new Map(Object.keys(services).map((servertype) => [servertype, grouptype === '1' ? 1 : 2])),
  funds: new Map(funds.map((fundid) => [fundid, { status: '1', remark: '' }])),
});

const isState = (text: string) => text === '0' || text === '1';

export class ServiceGroups {
  private readonly nodes = [node(1, 1, ['0']), node(2, 1, ['501']), node(3, 2, ['502'], '1')];

  /**
   * Asked anew at each change, so products that the firm adds later are known here.
   */
  constructor(private readonly funds: () => readonly number[]) {}

  find({ fundid, grouptype }: TradeRow): TradeRow[] {
    // An empty fund or '0' puts no limit on the products. Any other is looked up by its own entry,
    // so an entry '0' doesn't match it.
    const [fund, types] = [textOf(fundid), splitList(grouptype)];
    return this.nodes
      .filter(
        (one) => (!fund || fund === '0' || one.funds.has(fund)) && (!types.length || types.includes(one.grouptype)),
      )
      .map(({ services: _, funds: __, ...row }) => row);
  }

  /** What runs on a node. Of none: what could. */
  servicesOf({ bpnodeid, servergroup }: TradeRow): TradeRow[] {
    const known = this.node(bpnodeid, servergroup);
    return Object.entries(services).flatMap(([servertype, servername]) => {
      // An unknown node lists each kind with a count of 1. For a known one, a kind without a count
      // is left out.
      const count = known ? known.services.get(servertype) : 1;
      return count
        ? [{ bpnodeid, servergroup, servertype, servername, count, grouptype: known?.grouptype ?? '0' }]
        : [];
    });
  }

  fundsOf({ bpnode, srvgroup, fundid, querytype }: TradeRow): TradeRow[] {
    const wanted = textOf(fundid);
    // Querytype '1' ignores the node that was given. Otherwise the list may hold a single
    // undefined, which gives no rows below.
    const nodes = querytype === '1' ? this.nodes : [this.node(bpnode, srvgroup)];
    return nodes.flatMap((one) =>
      one
        ? [...one.funds].flatMap(([id, state]) =>
            !wanted || wanted === id ? [{ bpnode: one.bpnode, srvgroup: one.srvgroup, fundid: id, ...state }] : [],
          )
        : [],
    );
  }

  changeNode(params: TradeRow): string {
    const { action, bpnodeid, servergroup, srvgrpinfobp } = params;
    const [status, grouptype] = [textOf(params['status']), textOf(params['grouptype']) || '0'];
    const known = this.node(bpnodeid, servergroup);
    // Adding needs a free pair of numbers, everything else a taken one. After this line, known is
    // set for any action but 'A'.
    if (action === 'A' ? known : !known)
      return `节点${textOf(bpnodeid)}-${textOf(servergroup)}${known ? '已' : '不'}存在`;
    if (action === 'D') {
      if (known!.funds.size) return `节点${known!.bpnode}-${known!.srvgroup}还有服务的产品，不能删除`;
      this.nodes.splice(this.nodes.indexOf(known!), 1);
      return '';
    }
    if (!Number(bpnodeid) || !Number(servergroup)) return '节点号、服务组号应为正整数';
    if (!isState(status) || !isState(grouptype)) return 'status、grouptype不正确';
    const rows = (srvgrpinfobp as TradeRow[] | undefined) ?? [];
    const wrong = rows.find((row) => !(textOf(row['servertype']) in services) || !(Number(row['count']) > 0));
    if (wrong) return `服务${textOf(wrong['servertype'])}的数量不正确`;
    // A new node is built aside and joins the list at the end. Its counts start at 2 each and stay
    // so if no rows are sent.
    const one = known ?? node(Number(bpnodeid), Number(servergroup), []);
    Object.assign(one, { status, grouptype, remark: textOf(params['remark']) });
    // The rows replace the whole map: a kind that they leave out stops running here. Without rows
    // the counts stay.
    if (rows.length) one.services = new Map(rows.map((row) => [textOf(row['servertype']), Number(row['count'])]));
    if (!known) this.nodes.push(one);
    return '';
  }

  changeFunds({ action, bpnode, srvgroup, fundid, ...params }: TradeRow): string {
    const [known, ids, status] = [this.node(bpnode, srvgroup), splitList(fundid), textOf(params['status'])];
    if (!known) return `节点${textOf(bpnode)}-${textOf(srvgroup)}不存在，可能已被删除`;
    if (!ids.length) return '请选择产品编号';
    if (action === 'D') {
      for (const id of ids) known.funds.delete(id);
      return '';
    }
    const strange = ids.find((id) => id !== '0' && !this.funds().includes(Number(id)));
    if (strange) return `没有此产品：${strange}`;
    // One comparison serves both cases: for 'A' it finds the first product that some node has
    // already, for other actions the first that no node has.
    const taken = ids.find((id) => this.nodes.some((one) => one.funds.has(id)) === (action === 'A'));
    if (taken) return action === 'A' ? `产品${taken}已分配到其他节点` : `产品${taken}尚未分配`;
    if (!isState(status)) return `状态不正确：${status}`;
    for (const id of ids) known.funds.set(id, { status, remark: textOf(params['remark']) });
    return '';
  }

  private node(bpnode: unknown, srvgroup: unknown): ServiceNode | undefined {
    return this.nodes.find((one) => one.bpnode === Number(bpnode) && one.srvgroup === Number(srvgroup));
  }
}
