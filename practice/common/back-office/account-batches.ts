/*
 * Finds accounts by ids, clients or account numbers, and switches settings on many of them. The
 * given project objects are changed in place, so whoever shares them sees the new values at once.
 * One bad setting refuses the whole batch before anything is touched, while an unknown or inactive
 * account fails only in its own result.
 */
import { splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { assetRow, fundAccountOf } from '../base-info/accounts';
import type { Project } from '../seed-projects';

// Accounts as administrators find them, and settings that many of them get at once. The exchange goes by them with the next order.

const listOf = (value: unknown): readonly string[] => (Array.isArray(value) ? value.map(textOf) : splitList(value));

export function findAccounts(projects: readonly Project[], asked: TradeRow): TradeRow[] {
  // An empty set puts no limit on its column, so asking for nothing finds all accounts; sets that
  // are filled must all match.
  const [ids, clients, accounts] = ['projectids', 'custids', 'fundacct'].map((name) => new Set(listOf(asked[name])));
  return projects
    .map(assetRow)
    .filter(
      (row) =>
        (!ids!.size || ids!.has(textOf(row['projectid']))) &&
        (!clients!.size || clients!.has(textOf(row['custid']))) &&
        (!accounts!.size || accounts!.has(textOf(row['fundacct']))),
    );
}

const settings: Readonly<Record<string, (project: Project, isSet: boolean) => void>> = {
  isFreeze(project, isSet) {
    project.isFrozen = isSet;
  },
  prof_flag(project, isSet) {
    project.isProfessional = isSet;
  },
};

export interface BatchResult {
  readonly errorCode: string;
  readonly errorMsg: string;
}

/** What became of each; nothing at all is done when a setting is wrong. `changed`: terminals have another account now. */
export function changeAccounts(
  projects: readonly Project[],
  { projectids, settings: set }: TradeRow,
  changed: (projectid: number) => void,
): { refusal: string } | { results: (BatchResult & { projectid: string })[] } {
  // Object() makes an empty object of undefined or null, so missing settings end in a refusal and
  // not in an exception.
  const changes = Object.entries(Object(set) as TradeRow);
  const wrong = changes.find(([name, value]) => !settings[name] || !/^[01]$/.test(textOf(value)));
  if (!changes.length) return { refusal: 'settings不能为空' };
  if (wrong) return { refusal: `${wrong[0]}不正确：${textOf(wrong[1])}` };
  // Results keep the order of the ids asked for, and an id given twice is handled twice.
  const results = listOf(projectids).map((projectid) => {
    const project = projects.find((one) => String(one.projectid) === projectid);
    if (!project) return { projectid, errorCode: '-1', errorMsg: `没有此资产单元：${projectid}` };
    if (!project.isActive) return { projectid, errorCode: '-1', errorMsg: `${fundAccountOf(project)}未激活` };
    for (const [name, value] of changes) settings[name]!(project, textOf(value) === '1');
    // Called after all settings of this account are in, so that whoever listens reads its final
    // state.
    changed(project.projectid);
    return { projectid, errorCode: '0', errorMsg: '' };
  });
  return { results };
}
