/*
 * Builds the rename and delete actions of a holdings list for the schemes that the ticked rows
 * belong to. Both reduce the rows to distinct schemes, ask the user in a dialog, and send the
 * change through the host's manage call. Leaving the dialog without confirming ends the action
 * before anything is sent.
 */
import { formatDate } from '../../core/common/date';
import { processLog } from '../../core/common/process-log';
import { filterNoFinalStatusScheme } from '../../core/common/trade/instr-filters';
import type { TradeRow } from '../../core/common/trade/row';
import { SchemeManageAction, SchemeStatus } from '../../core/common/vocabulary/codes/instructions';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import type { ListAction } from '../../lists/common/list';
import { notice } from './popup-question';
import { askSchemeName, askToRemove } from './scheme-popups';

// What users do with the schemes that their holdings belong to.

export interface SchemeHost {
  account(projectid: unknown): TradeRow | undefined;
  /** The day's. A scheme that one of them is under way for can't be deleted. */
  instructions(): Promise<Iterable<TradeRow>>;
  manage(action: SchemeManageAction, schemeInfo: TradeRow): Promise<unknown>;
  isShown(): boolean;
}

export function schemeActionsOf(host: SchemeHost): { readonly rename: ListAction; readonly remove: ListAction } {
  const rename: ListAction = {
    ...{ id: 'renameGroup', action: 'rename-scheme', caption: '重命名', isShown: host.isShown },
    log: ['[HoldQueryPanel.renameGroup]', '[持仓-重命名组合]'],
    async run(datas) {
      const [scheme] = schemesIn(datas, '重命名组合', false);
      // Stays undefined both when no single scheme was ticked and when the dialog was cancelled,
      // so the check below covers the two.
      const name = scheme && (await askSchemeName(scheme));
      if (!name) return [];
      // The dialog answers with the text as typed, so outer spaces are cut here: " Alpha " is sent
      // as "Alpha", next to the old name.
      const change = { [F.FN_SCHEMENAME]: name.trim(), [F.FN_SCHEME_ORIGIN_NAME]: scheme[F.FN_SCHEMENAME] };
      await manageScheme(host, SchemeManageAction.MTL_SCHEME_MOD, {
        ...{ [F.FN_PROJECTID]: scheme[F.FN_PROJECTID], [F.FN_SCHEMEID]: Number(scheme[F.FN_SCHEMEID]) },
        ...change,
      });
      return [];
    },
  };

  const remove: ListAction = {
    ...{ id: 'removeGroup', action: 'remove-scheme', caption: '删除组合', isShown: host.isShown },
    log: ['[HoldQueryPanel.removeGroup]', '[持仓-删除组合]'],
    async run(datas) {
      // Holding rows are cut down to the scheme's own fields. Product and unit names come from the
      // account, and stay undefined when the host knows none for that project.
      const named = schemesIn(datas, '删除组合', true).map((scheme) => {
        const account = host.account(scheme[F.FN_PROJECTID]);
        return {
          ...{ [F.FN_PROJECTID]: scheme[F.FN_PROJECTID], [F.FN_SCHEMEID]: scheme[F.FN_SCHEMEID] },
          ...{ [F.FN_SCHEMENAME]: scheme[F.FN_SCHEMENAME], [F.FN_FUNDNAME]: account?.[F.FN_FUNDNAME] },
          [F.FN_PROJECTNAME]: account?.[F.FN_PROJECTNAME],
        };
      });
      // The day's instructions are awaited before the dialog opens, because what it shows and
      // refuses depends on them.
      const schemes = filterNoFinalStatusScheme(named, await host.instructions());
      if (!schemes.length || !(await askToRemove(schemes))) return [];
      const ended = { [F.FN_SCHEME_STATUS]: SchemeStatus.Delete };
      // Deletions go out side by side. A rejected one is logged in manageScheme, so it doesn't cut
      // short the wait for the others.
      await Promise.all(
        schemes.map((scheme) => manageScheme(host, SchemeManageAction.MTL_SCHEME_DEL, { ...scheme, ...ended })),
      );
      return [];
    },
  };
  return { rename, remove };
}

/** The schemes of the ticked holdings, one record each. Says so when they are none, or too many. */
function schemesIn(datas: readonly TradeRow[], title: string, isSeveral: boolean): TradeRow[] {
  // Several holdings may share a scheme, so project and scheme id together make the key: rows 7_1,
  // 7_1 and 7_2 give two schemes, and the last row of a pair is the one kept.
  const schemes = new Map(datas.map((row) => [`${row[F.FN_PROJECTID]}_${row[F.FN_SCHEMEID]}`, row]));
  const fault = !schemes.size ? '请选择一条母单进行' : schemes.size > 1 && !isSeveral ? '一次只能选择一条母单' : '';
  if (fault) notice(title, fault);
  return fault ? [] : [...schemes.values()];
}

function manageScheme(host: SchemeHost, action: SchemeManageAction, scheme: TradeRow): Promise<unknown> {
  const schemeInfo = { ...scheme, [F.FN_SCHEME_MODIFY_DATE]: Number(formatDate('yyyyMMdd', new Date())) };
  // the notice centre tells what became of it
  return host.manage(action, schemeInfo).catch((error: unknown) => processLog.warn('[managerSchemeInfo]', error));
}
