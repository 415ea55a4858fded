/*
 * Lists server nodes and, for the chosen one, the services enabled on it and the products it
 * serves, with buttons to add, change and delete nodes and products. A query for nodes ends by
 * choosing the first row, and choosing a node loads its two lists together. Node changes lead back
 * to the node query, product changes only to the product list. Two refs keep late answers out: one
 * numbers the node queries, the other holds the node last chosen. Before a record is changed it is
 * read again, because the lists on screen may be old.
 */
import { agCacheStore, type MenuPageProps } from '@ob/renderer';
import { ADMIN_PAGE_LBM as F, type TradeRow, textOf } from '@ob/trade';
import { Button, Checkbox, confirm, FormRow, GridSelected, Select, ShowMessageBox, toast } from '@ob/ui';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { questionFault } from '../../forms/common/universal-query';
import { askUntilTaken } from '../../forms/page/action-popup';
import { PagedGrid, type PagedGridHandle } from '../../forms/page/paged-grid';
import { dictionaries, formDefinitionApi } from '../../page/admin-host';
import { changeRecord } from '../../page/change-record';
import { type Asked, askRows, change } from '../../page/requests';
import { fundFieldsOf, fundStates, groupTypes, grouptypeOf, removalOf, withFundNames } from '../common/service-groups';
import { NodeEditor } from './node-editor';
import './service-groups.css';

const nodeColumns = [
  { title: 'bpnode', label: 'BP节点号', width: 80 },
  { title: 'srvgroup', label: '服务组号', width: 80 },
  { title: 'grouptype', label: '组类型', width: 80 },
  { title: 'status', label: '状态', width: 70 },
  { title: 'remark', label: '备注', width: 220 },
];
const serviceColumns = [
  { title: 'servertype', label: '服务类型', width: 80 },
  { title: 'servername', label: '服务名称', width: 140 },
  { title: 'count', label: '数量', width: 70 },
];
const fundColumns = [
  { title: 'bpnode', label: 'BP节点号', width: 80 },
  { title: 'srvgroup', label: '服务组号', width: 80 },
  { title: 'fundid', label: '产品编号', width: 90 },
  { title: 'fundname', label: '产品名称', width: 220 },
  { title: 'status', label: '状态', width: 70 },
  { title: 'remark', label: '备注', width: 220 },
];
const warningTip = '变更服务组产品后，产品的委托将由新节点处理';
/**
 * Falls back to the code itself where the dictionary has no name for it, so an unknown code still
 * shows up in the grid.
 */
const nameIn = (list: string) => (code: unknown) => dictionaries.getDictSubItemName(list, code) || textOf(code);
/**
 * For display only. The rows held in state keep their codes, which the requests and comparisons
 * here work with.
 */
const viewOf = (row: TradeRow): TradeRow => ({
  ...row,
  status: nameIn(fundStates)(row['status']),
  grouptype: nameIn(groupTypes)(row['grouptype']),
});
/**
 * A node is known by both numbers together: node 3 in group 1 becomes "3-1". The grid's selection
 * and nodeNow both rely on this form.
 */
const keyed = (row: TradeRow): TradeRow => ({ ...row, kid: `${textOf(row['bpnode'])}-${textOf(row['srvgroup'])}` });

const nothing: Asked = { rows: [], fault: '' };
const staleOf = ({ fault }: Asked) => fault && `查询失败：${fault}`;

/** Which node of the firm's servers holds which products. */
export default function MemSrvGroupManager({ isShown }: MenuPageProps) {
  const [filterFundid, setFund] = useState('');
  const [isSingle, setSingle] = useState(false);
  const [isNormal, setNormal] = useState(false);
  const [srvNode, setNodes] = useState<readonly TradeRow[]>([]);
  // The node whose lists are on screen. It trails the picked ref while lists are loading, and the
  // two being different is how getCurFundList notices that another node was chosen.
  const [curSrvNode, setCurrent] = useState<TradeRow>();
  const [enabledSrvList, setServices] = useState(nothing);
  const [srvFundGroup, setFunds] = useState(nothing);
  const [isLoading, setLoading] = useState(false);
  const [fault, setFault] = useState('');
  // One object for the life of the page, handed to the product grid and changed in place. It has
  // to be cleared by hand when the products beneath it change.
  const [ticks] = useState(() => new GridSelected());
  const nodes = useRef<PagedGridHandle>(null);
  const funds = useRef<PagedGridHandle>(null);
  const asked = useRef(0);
  /** The node whose lists are shown, or on their way. */
  const picked = useRef<TradeRow>(undefined);

  async function getData(): Promise<void> {
    const turn = ++asked.current;
    setLoading(true);
    const params = { bpnode: 0, srvgroup: 0, fundid: filterFundid, grouptype: grouptypeOf(isSingle, isNormal) };
    const answer = await formDefinitionApi.callLBMAsync(F.SRV_GROUP_NODE_QUERY, params, { isQuery: true });
    // A newer query has taken over and will end the loading state itself.
    if (turn !== asked.current) return;
    const refusal = questionFault(answer);
    setFault(refusal);
    const rows = (answer.data as TradeRow[]).map(keyed);
    if (!refusal) {
      setNodes(rows);
      // Moves the selection to the first row after each successful query. With no rows this is
      // choose(undefined), which empties both lists. After a refusal neither happens: the old
      // nodes stay, under the notice that they may be out of date.
      await choose(rows[0]);
    }
    // Checked again because another query may have begun while the lists of the first node were
    // loading.
    if (turn === asked.current) setLoading(false);
  }

  /** Shows the lists of another node. */
  async function choose(node: TradeRow | undefined): Promise<void> {
    // Set before the first wait, so that a later choice overrides this one. Choose A, then B: when
    // A's lists arrive, picked is B and they are dropped. The comparison is by object, not by kid,
    // so a node from a newer query counts as another one.
    picked.current = node;
    const [services, own] = node ? [await servicesOf(node), await fundsOf(node, filterFundid)] : [nothing, nothing];
    if (picked.current !== node) return;
    ticks.clear();
    // Mark and lists change together, only once both answers are in. Until then the screen goes on
    // showing the previous node with its own lists.
    setCurrent(node);
    setServices(services);
    setFunds(own);
  }
  const getCurFundList = async () => {
    if (!curSrvNode) return;
    const own = await fundsOf(curSrvNode, filterFundid);
    // another node was chosen meanwhile
    if (picked.current !== curSrvNode) return;
    // A failed refresh keeps the rows that were there and adds the fault. A successful one
    // replaces both, which also clears an earlier fault.
    setFunds((before) => (own.fault ? { ...before, fault: own.fault } : own));
  };

  // Lets the effect below use the current filters without depending on them. Otherwise each change
  // of a filter would start a query before the button is pressed.
  const begin = useEffectEvent(getData);
  useEffect(() => {
    // Product names and the filter's options are looked up in this dictionary without waiting, so
    // it is loaded before the first query.
    if (isShown) void agCacheStore.getCacheConfigData(['@fund']).then(() => begin());
  }, [isShown]);

  const nothingChosen = () => void ShowMessageBox('提示', '至少选择一行数据');

  async function onClkDelCurNode(): Promise<void> {
    const row = nodes.current?.getFocusRow()?.row;
    if (!row) return nothingChosen();
    const named = `${textOf(row['bpnode'])}（服务组${textOf(row['srvgroup'])}）`;
    if (!(await confirm({ title: '询问', message: `确认删除服务组节点信息？${named}` }))) return;
    // The request that changes a node calls the two numbers bpnodeid and servergroup, where the
    // query calls them bpnode and srvgroup.
    const { bpnode: bpnodeid, srvgroup: servergroup, status, remark } = row;
    await tell(F.SRV_GROUP_NODE_CRUD, { action: 'D', bpnodeid, servergroup, status, remark });
    await getData();
  }

  async function onClkAddOrMoidfyCurNode(isModify: boolean): Promise<void> {
    const chosen = nodes.current?.getFocusRow()?.row;
    if (isModify && !chosen) return nothingChosen();
    // a second click meanwhile would open it twice
    setLoading(true);
    // A change starts from the node read afresh. An addition takes the focused row, if there is
    // one, as a template: its numbers, status and remark are filled in beforehand, and without a
    // row they are empty.
    const now = isModify ? await nodeNow(chosen!) : { rows: [chosen], fault: '' };
    setLoading(false);
    if (now.fault) return void ShowMessageBox('提示', now.fault);
    const row = now.rows[0];
    const initial = {
      ...{ action: isModify ? 'U' : 'A', bpnodeid: row?.['bpnode'] ?? '', servergroup: row?.['srvgroup'] ?? '' },
      ...{ status: row?.['status'] ?? '', remark: row?.['remark'] ?? '', grouptype: row?.['grouptype'] ?? '0' },
    };
    const title = `${isModify ? '修改' : '新增'}服务组节点明细`;
    // For an addition row may be missing, which the assertion hides. That holds as long as
    // NodeEditor calls read only when it modifies.
    if (await askUntilTaken(title, <NodeEditor {...{ initial, isModify }} read={() => nodeNow(row!)} />))
      await getData();
  }

  async function onClkDelCurFund(): Promise<void> {
    const keys = new Set(ticks.keys);
    // Ticks count only where their row is in the list on screen, so a key left over from elsewhere
    // can't get into the removal.
    const rows = srvFundGroup.rows.filter(({ kid }) => keys.has(textOf(kid)));
    if (!rows.length) return void ShowMessageBox('提示', '请选择操作项');
    if (!(await confirm({ title: '询问', message: `${warningTip}。确认删除服务组产品信息？${namesOf(rows)}` }))) return;
    await tell(F.SRV_GROUP_FUND_CRUD, removalOf(rows));
    await getCurFundList();
    // Comes after the reload, and after a refusal as well, so the next removal starts from an
    // empty choice.
    ticks.clear();
  }

  async function onClkAddOrMoidfyCurFund(isModify: boolean): Promise<void> {
    if (!curSrvNode) return void ShowMessageBox('提示', '需先选中一条内存服务节点');
    const { bpnode, srvgroup } = curSrvNode;
    const chosen = isModify ? funds.current?.getFocusRow()?.row : undefined;
    if (isModify && !chosen) return nothingChosen();
    // a second click meanwhile would open it twice
    setLoading(true);
    // The products of this node are asked for without the page's filter, so the row to change is
    // found even if the filter has moved on. An addition has no row to find and uses the empty
    // answer, which carries no fault.
    const [assigned, own] = await Promise.all([
      askRows(F.SRV_GROUP_FUND_QUERY, { querytype: '1' }),
      chosen ? fundsOf(curSrvNode, '') : nothing,
    ]);
    setLoading(false);
    // who doesn't know what is taken could offer it again
    const missing = assigned.fault || own.fault;
    if (missing) return void ShowMessageBox('提示', missing);
    // it is saved whole, and the list may be hours old
    const row = own.rows.find(({ kid }) => kid === chosen?.['kid']);
    // The chosen product is gone from this node. Saving would rest on a row that no longer exists,
    // so the list is refreshed instead.
    if (chosen && !row) {
      ShowMessageBox('提示', '该产品已不由此节点服务');
      return getCurFundList();
    }
    await changeRecord({
      title: `${isModify ? '修改' : '新增'}服务组产品`,
      funcid: isModify ? F.SRV_GROUP_FUND_MODIFY : F.SRV_GROUP_FUND_CRUD,
      action: isModify ? 'U' : 'A',
      fields: fundFieldsOf(assigned.rows, !isModify, row?.['fundid']),
      params: { bpnode, srvgroup, status: row?.['status'] ?? '1' },
      row,
      hint: warningTip,
    });
    await getCurFundList();
  }

  return (
    <div className="universal-query">
      <div className="universal-page service-groups">
        <div className="bar">
          <FormRow label="产品">
            <Select
              value={filterFundid}
              options={[{ value: '', label: '全部' }, ...dictionaries.getSelectOptions('@fund')]}
              onChange={setFund}
            />
          </FormRow>
          <Checkbox checked={isSingle} onChange={setSingle}>
            单一组
          </Checkbox>
          <Checkbox checked={isNormal} onChange={setNormal}>
            普通组
          </Checkbox>
          <Button kind="main" disabled={isLoading} onClick={() => void getData()}>
            查询
          </Button>
          <Button className="bg-green" disabled={isLoading} onClick={() => void onClkAddOrMoidfyCurNode(false)}>
            新增节点
          </Button>
          <Button className="bg-blue" disabled={isLoading} onClick={() => void onClkAddOrMoidfyCurNode(true)}>
            修改节点
          </Button>
          <Button className="bg-red" disabled={isLoading} onClick={() => void onClkDelCurNode()}>
            删除节点
          </Button>
        </div>
        <div className="side-by-side">
          <PagedGrid
            ref={nodes}
            keyId="SrvGroupNodes"
            headers={nodeColumns}
            data={srvNode}
            autoHidePagination
            isLoading={isLoading}
            stale={fault && `查询失败，内容可能已过时：${fault}`}
            gridConfig={{ dataForRow: viewOf }}
            gridProps={{
              // what is marked is what the lists and buttons are about
              selectKid: textOf(curSrvNode?.['kid']),
              // The grid was given rows with names in place of codes, so the row is looked up by
              // kid in srvNode to get the codes back.
              onSelect: (_at, { kid }) => void choose(srvNode.find((one) => one['kid'] === kid)),
            }}
          />
          <PagedGrid
            keyId="SrvGroupServices"
            headers={serviceColumns}
            data={enabledSrvList.rows}
            stale={staleOf(enabledSrvList)}
            autoHidePagination
            emptyTip="节点没有启用的服务"
            gridConfig={{ useRaw: true }}
          />
        </div>
        <div className="bar">
          <b>
            {curSrvNode
              ? `节点${textOf(curSrvNode['bpnode'])}（服务组${textOf(curSrvNode['srvgroup'])}）服务的产品`
              : '服务的产品'}
          </b>
          <Button className="bg-green" disabled={isLoading} onClick={() => void onClkAddOrMoidfyCurFund(false)}>
            新增产品
          </Button>
          <Button className="bg-blue" disabled={isLoading} onClick={() => void onClkAddOrMoidfyCurFund(true)}>
            修改产品
          </Button>
          <Button className="bg-red" disabled={isLoading} onClick={() => void onClkDelCurFund()}>
            删除产品
          </Button>
        </div>
        <PagedGrid
          ref={funds}
          keyId="SrvGroupFunds"
          headers={fundColumns}
          data={srvFundGroup.rows}
          stale={staleOf(srvFundGroup)}
          autoHidePagination
          currentPageSize={10_000}
          emptyTip="节点没有服务的产品"
          gridConfig={{ dataForRow: viewOf }}
          gridProps={{ checkable: true, map: { selected: ticks } }}
        />
      </div>
    </div>
  );
}

/** A change of which nobody knows whether it was made isn't called refused. */
async function tell(funcid: number, params: TradeRow): Promise<void> {
  const { refusal, errmsg } = await change(funcid, params);
  if (refusal) ShowMessageBox('提示', refusal);
  else toast({ type: 'success', content: errmsg });
}

/** The first of them, and how many there are. */
function namesOf(rows: readonly TradeRow[]): string {
  const names = rows.map(({ fundid, fundname }) => `${textOf(fundid)} ${textOf(fundname)}`.trim());
  // Seven products give the first five names followed by "等7个产品". Five or fewer are named in full
  // without a count.
  return `${names.slice(0, 5).join('、')}${names.length > 5 ? `等${names.length}个产品` : ''}`;
}

/** A node as the firm has it: it is saved whole, and the list may be hours old. */
async function nodeNow({ bpnode, srvgroup }: TradeRow): Promise<Asked> {
  const all = await askRows(F.SRV_GROUP_NODE_QUERY, { bpnode: 0, srvgroup: 0, fundid: '', grouptype: '' });
  // The node is picked out of the whole list by kid, built the same way on both sides.
  const rows = all.rows.map(keyed).filter(({ kid }) => kid === keyed({ bpnode, srvgroup })['kid']);
  // The query's own fault comes first: an empty list after a failure doesn't mean that the node is
  // gone.
  return { rows, fault: all.fault || (rows.length ? '' : '该节点已不存在') };
}

const servicesOf = ({ bpnode: bpnodeid, srvgroup: servergroup }: TradeRow): Promise<Asked> =>
  askRows(F.SRV_GROUP_NODE_ENABLED_QUERY, { bpnodeid, servergroup });

async function fundsOf({ bpnode, srvgroup }: TradeRow, fundid: string): Promise<Asked> {
  const { rows, fault } = await askRows(F.SRV_GROUP_FUND_QUERY, { bpnode, srvgroup, fundid });
  // The names come from the dictionary loaded when the page is shown, not from the request.
  return { rows: withFundNames(rows, (id) => dictionaries.getDictSubItemName('@fund', id)), fault };
}
