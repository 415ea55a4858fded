/*
 * Shows the accounts with the state of their statements and offers download and export for the
 * ticked rows. Rows and files come from different places: the list asks for accounts, while the
 * desk keeps the files. So while the page is shown it looks at the desk at intervals and draws the
 * same rows anew when the desk reports a change.
 */
import type { MenuPageProps } from '@ob/renderer';
import type { ListAction, ListPage } from '@ob/trade';
import { FolderTool, ListPanel } from '@ob/ui';
import { useEffect } from 'react';
import { queryHost, queryPage } from '../../page/query-host';
import { statementAccounts } from '../common/statement-accounts';
import { actionNames, type StatementAction } from '../common/statement-files';
import { onStatementAction } from './statement-actions';
import { askStatements, desk, STATEMENT_FOLDER } from './statement-host';
import './statements.css';

/** Milliseconds between two looks at files that are being made. */
const LOOKING = 3000;

const actionOf = (action: StatementAction, tip: string): ListAction => ({
  ...{ id: `${action}Statements`, action: `${action}Statements`, caption: actionNames[action], tip, isCounted: true },
  log: ['[AccountStatements]', `[对账单-${actionNames[action]}]`],
  async run(rows) {
    await onStatementAction(rows, action);
    return undefined;
  },
});

/**
 * Called with every render. The effect below depends on the page, so it has to be the same object
 * each time, or the timer would start over.
 */
const statements = (): ListPage =>
  queryPage('accountStatements', () =>
    statementAccounts({ ...queryHost, askStatements, files: () => desk.files }, [
      actionOf('download', '下载PDF(盖章版)'),
      actionOf('export', '导出Excel(无盖章版)'),
    ]),
  );

/** Statements of accounts for a day or a month, as files. */
export default function StatementsPage({ isShown }: MenuPageProps) {
  const page = statements();
  useEffect(() => {
    if (!isShown) return;
    // The rows stay as they are; pushing them again makes the list work out its cells from the
    // desk's present files.
    const redraw = () => page.rows.push(page.rows.value);
    const listening = desk.onChange(redraw);
    let told = '';
    const look = async () => {
      const fault = await desk.refresh();
      // once, not with every look
      if (fault && fault !== told) queryHost.hint(`对账单生成状态查询失败，列表可能不是最新：${fault}`);
      // Remembering the last result also resets it: after a look without fault, the same fault is
      // told anew.
      told = fault;
    };
    const looking = setInterval(() => void look(), LOOKING);
    // While the page was hidden nobody listened, so changes from that time are caught up here.
    redraw();
    return () => {
      listening.dispose();
      clearInterval(looking);
    };
  }, [isShown, page]);
  return <ListPanel page={page} tools={<FolderTool group={STATEMENT_FOLDER} />} />;
}
