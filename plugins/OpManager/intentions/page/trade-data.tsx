/*
 * Shows trade requests above and the intentions of the focused one below, with buttons to view,
 * change, stop and delete. Both lists come from agentList and share the same actions; an AgentLook
 * tells those actions which kind they serve, who may change a row, and what to reload afterwards.
 * The page of requests is reached by name through pageOf, while each chosen request gets a page of
 * intentions of its own, disposed when another is chosen.
 */
import { PBDicts as F, type ListPage, PB_LBM, type TradeRow, textOf } from '@ob/trade';
import { Button, confirm, Empty, ListPanel, newList, pageOf, ResizePanel, toast } from '@ob/ui';
import { useEffect, useState } from 'react';
import { latestRecord } from '../../page/latest-record';
import { openRecord } from '../../page/record-popup';
import { rowButtons } from '../../page/row-buttons';
import { knowSecurity } from '../../page/screen-host';
import { agentEdit } from '../common/agent-form';
import {
  type AdviceType,
  adviceType,
  agentCatalog,
  agentList,
  isOverTime,
  isStopped,
  mayChangeIntentions,
  mayChangeRequest,
} from '../common/trade-agent';
import { agentHost } from './agent-host';
import { askToStop, sendAdvice, showIntention, showRequest } from './agent-popups';
import '../../page/records.css';
import './trade-data.css';

interface AgentLook {
  readonly type: AdviceType;
  /**
   * Concerns the user's right alone; whether the row is stopped is checked apart.
   */
  readonly mayChange: (row: TradeRow) => boolean;
  readonly show: (row: TradeRow) => void;
  /** What changed is to be seen at once. */
  readonly changed: () => void;
  /** Where it stands. */
  readonly page: () => ListPage;
}
/**
 * What an edit needs of a look, so that the add buttons can do without rights and a popup.
 */
type Editing = Pick<AgentLook, 'type' | 'changed' | 'page'>;

const titles = { [adviceType.request]: '交易请求', [adviceType.intention]: '交易意向' } as const;

/**
 * With a row it changes that row; without one it enters a new record, under "request" if that is
 * given.
 */
async function edit({ type, changed, page }: Editing, row?: TradeRow, request?: TradeRow) {
  const about = row ?? request;
  // Awaited before the form is built, because agentHost looks securities and their decimals up in
  // the cache without waiting. A new request has nothing to look up.
  if (about) await knowSecurity(about);
  const title = row ? `${titles[type]}修改` : `${titles[type]}录入`;
  openRecord({
    title,
    edit: agentEdit(agentHost, { type, row, request }),
    saved: changed,
    ...(row && { latest: () => latestRecord(page(), row, F.FN_ADVICESNO) }),
  });
}

async function remove({ type, changed }: AgentLook, row: TradeRow): Promise<void> {
  // An intention count such as "3" becomes 3 and ends it here. A missing count becomes NaN, which
  // is not above 0, so the question is still asked.
  if (Number(row['advicecount']) > 0) {
    void confirm({ title: '删除', message: '交易意向下存在交易指令明细，不允许进行删除', cancelText: '' });
    return;
  }
  // Deleting a request takes its intentions along, and the user is told so beforehand.
  const own = type === adviceType.request ? '及其全部意向' : '';
  const message = `确定删除${titles[type]}“${textOf(row[F.FN_ADVICENAME])}”${own}？`;
  if (!(await confirm({ title: '删除', message }))) return;
  const { errcode, errmsg } = await sendAdvice(PB_LBM.REMOVE_AGENT_TRADE, type, row);
  if (errcode) void confirm({ title: '删除', message: errmsg, cancelText: '' });
  else toast({ type: 'success', content: `${titles[type]}“${textOf(row[F.FN_ADVICENAME])}”已删除` });
  // Reloads after a refusal as well, since the row may have changed in the meantime.
  changed();
}

/** What can be done with a row, as buttons in it. */
function actionsOf(look: AgentLook) {
  const { type, mayChange, show, changed } = look;
  // Checked again here because opening a row calls this directly, past the buttons and their
  // disabled state.
  const change = (row: TradeRow) => {
    if (mayChange(row) && !isStopped(row)) void edit(look, row);
  };
  const operations = (row: TradeRow) => {
    // Being over time disables stopping but not changing; a stopped row allows neither.
    const isOver = isStopped(row) || isOverTime(row, agentHost.businessDate());
    const changes = [
      { label: '修改', run: () => change(row), disabled: isStopped(row) },
      { label: '停止', run: () => askToStop(type, row, changed), disabled: isOver },
      { label: '删除', run: () => void remove(look, row), isDanger: true },
    ];
    // Without the right to change it, a row offers just the view button.
    return rowButtons([{ label: '查看', run: () => show(row) }, ...(mayChange(row) ? changes : [])]);
  };
  return { operations, open: change };
}

const requests = () =>
  pageOf(
    'TradeRequest',
    () => {
      // The look names "requests" inside arrows that run later, when the page already exists, so
      // the circle does no harm.
      const look: AgentLook = {
        ...{ type: adviceType.request, mayChange: (row) => mayChangeRequest(agentHost, row), show: showRequest },
        ...{ changed: () => requests().reload(), page: requests },
      };
      return agentList(agentHost, actionsOf(look));
    },
    () => agentCatalog('请求'),
  );

/** What the user has chosen there counts for the intentions of every request. */
const intentionCatalog = agentCatalog('意向');

/**
 * The parent keys this by request number, so another request mounts it afresh with a new page
 * instead of reusing the old one.
 */
function TradeIntentionList({ request }: { request: TradeRow }) {
  // An intention's change may show in its request too, so both lists reload.
  const changed = () => {
    page.reload();
    requests().reload();
  };
  // "page" is read inside the arrows only after useState has returned it; reading it while the
  // look is being built would throw.
  const [page] = useState(() => {
    const look: AgentLook = {
      ...{ type: adviceType.intention, mayChange: () => mayChangeIntentions(agentHost, request), show: showIntention },
      ...{ changed, page: () => page },
    };
    return newList(agentList(agentHost, actionsOf(look), request), intentionCatalog);
  });
  useEffect(() => () => page.dispose(), [page]);
  // No row but a request: this enters a new intention under it.
  const add = () => void edit({ type: adviceType.intention, changed, page: () => page }, undefined, request);
  const tools = mayChangeIntentions(agentHost, request) && (
    <Button size="s" kind="main" disabled={isStopped(request)} onClick={add}>
      新增意向
    </Button>
  );
  return <ListPanel page={page} hasTicks={false} tools={tools} />;
}

/** Trade requests, and below them the intentions of the one that has the focus. */
export default function TradeData() {
  const [request, select] = useState<TradeRow>();
  const add = () => void edit({ type: adviceType.request, changed: () => requests().reload(), page: requests });
  const tools = (
    <Button size="s" kind="main" onClick={add}>
      新增请求
    </Button>
  );
  return (
    <div className="trade-data">
      <ResizePanel position="bottom" height="50%" minHeight={160}>
        <section aria-label="交易请求">
          <h2>交易请求</h2>
          <ListPanel page={requests()} hasTicks={false} hasCurrent onFocus={select} tools={tools} />
        </section>
      </ResizePanel>
      <section aria-label="交易意向">
        <h2>
          交易意向 <small>{request && textOf(request[F.FN_ADVICENAME])}</small>
        </h2>
        {request ? (
          <TradeIntentionList key={textOf(request[F.FN_ADVICESNO])} request={request} />
        ) : (
          <Empty title="请先选择交易请求" />
        )}
      </section>
    </div>
  );
}
