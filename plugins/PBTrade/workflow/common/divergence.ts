/*
 * Compares the person whom the workflow names next with the one last recorded for the same node
 * and security, and returns copies of the rows where the two differ. Rows for which no comparison
 * is needed drop out first: no manual workflow, an exempt cancel, a direct flow, or the last node.
 * The host then gives person and node for the same step, and the names of both go into the copy
 * for display.
 */
import {
  PBDicts as F,
  flagAndMarketOf,
  flowType_const,
  isLastFlow,
  nodeOf,
  partsOf,
  personText,
  recordsIn,
  type TradeRow,
  textOf,
  type Workflow,
  WorkflowMode,
} from '@ob/trade';

// Before instructions are handed on: would somebody else get them now than the last time?

export type HandOnKind = 'cancel' | 'additional' | 'algo' | 'approval';

export interface DivergenceHost {
  readonly workflows: {
    getWorkflow(instr: {
      projectid: unknown;
      bsflag?: unknown;
      market?: unknown;
      firstUser?: unknown;
    }): Workflow | undefined;
    getNextId(
      projectid: unknown,
      bsflag?: unknown,
      market?: unknown,
      isFirst?: boolean,
      firstUser?: unknown,
    ): number | undefined;
    getNextTransOrder(
      projectid: unknown,
      bsflag?: unknown,
      market?: unknown,
      isFirst?: boolean,
      firstUser?: unknown,
    ): number | undefined;
    getUserInfo(userid: unknown): TradeRow | undefined;
  };
  uid(): unknown;
  account(projectid: unknown): { readonly fundname?: unknown; readonly projectname?: unknown } | undefined;
}

/** The rows whose next person has changed, with both persons. */
export function divergentRows(host: DivergenceHost, rows: readonly TradeRow[], kind: HandOnKind): TradeRow[] {
  const found = rows.map((row) => divergenceOf(host, row, kind)).filter((row) => row !== undefined);
  const nameOf = (row: TradeRow) => textOf(row[F.FN_FUNDNAME_PROJECTNAME]);
  // Descending by account name, so rows of one account stand together. The sort works on the
  // filtered array and leaves the caller's order alone.
  return found.sort((a, b) => nameOf(b).localeCompare(nameOf(a), 'zh'));
}

function divergenceOf(host: DivergenceHost, row: TradeRow, kind: HandOnKind): TradeRow | undefined {
  const { workflows } = host;
  const projectid = row[F.FN_PROJECTID];
  const [bsflag, market] = flagAndMarketOf(row);
  const workflow = workflows.getWorkflow({ projectid, bsflag, market, firstUser: row[F.FN_DIRECTOPERID] });
  if (!workflow || workflow.mode !== WorkflowMode.manual) return undefined;
  // The exemption counts for cancels alone; other kinds are still compared.
  if (kind === 'cancel' && workflow.isExempt) return undefined;
  if (textOf(row[F.FN_FLOWTYPE]) === flowType_const.FLOWTYPE_DIRECTOR) return undefined;
  // who passes what he may place, too, hands it on from the node where it waits
  const isFirst = kind !== 'approval' && partsOf(workflow.firstuser).includes(textOf(host.uid()));
  // Nobody comes after the last node. Who places the instruction starts at the beginning, so this
  // doesn't stop him.
  if (!isFirst && isLastFlow(row)) return undefined;

  // Both lookups below need the same arguments: with another isFirst the person and the node would
  // belong to different steps.
  const way = [projectid, bsflag, market, isFirst, row[F.FN_DIRECTOPERID]] as const;
  const current = workflows.getUserInfo(workflows.getNextId(...way));
  const node = workflows.getNextTransOrder(...way);
  const list = row[F.FN_TRANSLOCATION_LIST];
  const handed: TradeRow[] = recordsIn(list);
  // The latest entry wins when a node was passed more than once. Other securities of the
  // instruction may have gone to somebody else, so the security has to match too.
  const last = handed.findLast(
    ({ location, stkid }) => nodeOf(location) === node && textOf(stkid) === textOf(row[F.FN_STKID]),
  );
  // Without an earlier person there is nothing to differ from, as when the instruction is handed
  // on for the first time.
  if (!current || !last || textOf(last['userid']) === textOf(current['userid'])) return undefined;
  const account = host.account(projectid);
  return {
    ...row,
    [F.FN_LAST_SELECTED_PROCESSOR]: personText(last['username'], last['userid']),
    [F.FN_CURRENT_SELECTED_PROCESSOR]: personText(current['username'], current['userid']),
    [F.FN_FUNDNAME_PROJECTNAME]: `${textOf(account?.fundname) || '-'}/${textOf(account?.projectname) || '-'}`,
  };
}
