/*
 * Lets the user tick which combinations an asset unit has and which are its defaults, and saves
 * the difference. `before` holds what the server last said and `rows` what is ticked now; the
 * changes to send are worked out from the two. Unsaved ticks also go into `drafts`, which the
 * caller owns, so they outlast a switch to another account. Saving asks the server again first,
 * then sends the changes, and ends with a fresh query.
 */
import { ADMIN_PAGE_LBM, type TradeRow, textOf } from '@ob/trade';
import { Button, Checkbox, Empty, ShowMessageBox, toast, Veil } from '@ob/ui';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { questionFault } from '../../forms/common/universal-query';
import { askSets } from '../../page/admin-host';
import { change } from '../../page/requests';
import {
  type AssetCombination,
  changesFault,
  combinationRows,
  type DefaultFlag,
  isEqualRowItem,
  reBuildTableData,
  relate,
  relationChanges,
} from '../common/combinations';

const { QUREY_ASSET_COMB_RELATION, SET_ASSET_COMB_RELATION } = ADMIN_PAGE_LBM;
/**
 * Both the headings and the cells run through this list, which keeps them in the same order.
 */
const flags: readonly (readonly [DefaultFlag, string])[] = [
  ['defaultflag', '默认组合'],
  ['arbidefaultflag', '默认套利组合'],
];

/** What was ticked and isn't saved yet, by account: it is still there when the user comes back to one. */
export type CombinationDrafts = Map<
  string,
  { readonly before: readonly AssetCombination[]; readonly rows: readonly AssetCombination[] }
>;

/**
 * Compares by combination; the lengths are checked too, as a combination that only `other` has
 * would go unseen.
 */
const isSame = (one: readonly AssetCombination[], other: readonly AssetCombination[]) =>
  one.length === other.length && one.every(({ combid }) => isEqualRowItem(one, other, combid));

/** The combinations of an account: which it has, and which of them are there unless an order says otherwise. */
export function CombinationTable({ node, drafts }: { node: TradeRow; drafts: CombinationDrafts }) {
  const [before, setBefore] = useState<readonly AssetCombination[]>([]);
  const [rows, setRows] = useState<readonly AssetCombination[]>([]);
  const [state, setState] = useState<{ isLoading?: boolean; isSaving?: boolean; fault?: string }>({ isLoading: true });
  const asked = useRef(0);
  const account = textOf(node['projectid']);
  // Every tick passes through here, so that table and draft agree. Ticking a box and unticking it
  // again leaves no draft. `before` is stored along with the rows to tell later whether the
  // server's state has moved on.
  function edit(next: readonly AssetCombination[]): void {
    setRows(next);
    if (isSame(before, next)) drafts.delete(account);
    else drafts.set(account, { before, rows: next });
  }

  // The answer holds two sets: the combinations there are, then the relations known. On a fault
  // `found` is empty, which looks like an organisation without combinations, so callers must look
  // at `fault` too.
  async function ask(): Promise<{ fault: string; found: AssetCombination[] }> {
    const answer = await askSets(QUREY_ASSET_COMB_RELATION, { status: '', projectid: node['projectid'] });
    const fault = questionFault(answer);
    const [all = [], known = []] = answer.data;
    return { fault, found: fault ? [] : combinationRows(all, known, node) };
  }

  const queryAssetAndComb = useEffectEvent(async () => {
    const turn = ++asked.current;
    setState({ isLoading: true });
    const { fault, found } = await ask();
    // Another account was chosen, or a newer query begun, while this one waited: its answer must
    // not land in the wrong table.
    if (turn !== asked.current) return;
    const draft = drafts.get(account);
    // A draft holds only on the state it was made from. If that state is still what the server
    // says, its rows are shown again; otherwise the ticks could undo someone else's change.
    const isKept = draft !== undefined && isSame(draft.before, found);
    // After a failed query the draft is left alone, so a successful retry can still bring it back.
    if (draft && !isKept && !fault) {
      drafts.delete(account);
      toast({ type: 'warning', content: '组合关系已被他人修改，未保存的勾选已放弃，请重新设置' });
    }
    setBefore(found);
    setRows(isKept ? draft.rows : found);
    setState({ fault });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another account has others, and drafts that were given up are gone
  useEffect(() => void queryAssetAndComb(), [account, drafts]);

  /** The new default first: the old one can't be taken away before. */
  async function submitUpdateComb(): Promise<void> {
    // With nothing changed, or with the default taken away and not replaced, changesFault gives a
    // text and nothing is sent.
    const changes = relationChanges(before, rows, node);
    const fault = changesFault(before, changes);
    if (fault) return void ShowMessageBox('提示', fault);
    setState({ isSaving: true });
    // Asked once more just before sending, since the table may have been open for long. If this
    // fails, the ticks and the draft stay as they are.
    const now = await ask();
    if (now.fault) {
      setState({});
      return void ShowMessageBox('设置关系', `未保存：${now.fault}`);
    }
    // what a colleague has set since would be set back
    if (now.found.some(({ combid }) => !isEqualRowItem(before, now.found, combid))) {
      ShowMessageBox('设置关系', '组合关系已被他人修改，未保存。请核对最新的关系后重新设置');
      // Dropped before the query, which would otherwise find a draft on an outdated state and warn
      // a second time.
      drafts.delete(account);
      return queryAssetAndComb();
    }
    // From here on the server's word counts: the query at the end must show what was taken, not
    // what was ticked.
    drafts.delete(account);
    const send = async (one: TradeRow) => (await change(SET_ASSET_COMB_RELATION, one)).refusal;
    const [first, ...others] = changes;
    // Goes alone, because the rest may depend on it: with 'A31,U20' combination 2 can give up the
    // default only after 3 has it. There is a first change, as an empty list was turned away
    // above.
    const refusals = [await send(first!)];
    // Sent together, but only if the first was taken. Promise.all keeps their order, so each
    // refusal has the same index as its change.
    if (!refusals[0]) refusals.push(...(await Promise.all(others.map(send))));
    // the others were taken: the list shows them
    const refused = refusals.flatMap((refusal, at) => (refusal ? `组合${changes[at]!.combid}：${refusal}` : []));
    if (!refused.length) toast({ type: 'success', content: '设置关系成功' });
    else {
      // If the first of three changes is refused, one answer stands against three changes and 2
      // are told as not sent. If it was taken, all were sent and this is 0.
      const missed = changes.length - refusals.length;
      ShowMessageBox('设置关系', `${refused.join('；')}${missed ? `；其余${missed}项未提交` : ''}`);
    }
    // Runs after refusals as well, since some of the changes may have been taken; it also ends the
    // saving state.
    await queryAssetAndComb();
  }

  const { isLoading = false, isSaving = false, fault = '' } = state;
  // Enables the undo button, which puts `before` back through `edit` and so removes the draft as
  // well.
  const isChanged = rows.some(({ combid }) => !isEqualRowItem(before, rows, combid));
  return (
    <Veil
      className="combination-table"
      loading={isLoading || isSaving}
      tip={isSaving ? '保存中...' : '加载中...'}
      stale={
        fault && (
          <>
            {fault}
            <Button size="s" onClick={() => void queryAssetAndComb()}>
              重试
            </Button>
          </>
        )
      }
    >
      {!rows.length && !isLoading && !fault ? (
        <Empty title="该机构没有组合" />
      ) : (
        <table>
          <thead>
            <tr>
              <th>组合</th>
              <th>关联</th>
              {flags.map(([flag, caption]) => (
                <th key={flag}>{caption}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.map((row) => {
              // Also part of each checkbox's label, which tells the boxes of one row from those of
              // the next.
              const name = `${textOf(row.combid)} ${textOf(row['combname'])}`;
              return (
                <tr key={textOf(row.combid)} className={isEqualRowItem(before, rows, row.combid) ? '' : 'changed'}>
                  <td>{name}</td>
                  <td>
                    <Checkbox
                      label={`关联${name}`}
                      checked={row.hasMatch === '1'}
                      onChange={() => edit(relate(rows, row.combid))}
                    />
                  </td>
                  {flags.map(([flag, caption]) => (
                    <td key={flag}>
                      <Checkbox
                        label={`${name}为${caption}`}
                        checked={row[flag] === '1'}
                        onChange={() => edit(reBuildTableData(rows, row.combid, flag))}
                      />
                    </td>
                  ))}
                </tr>
              );
            })}
          </tbody>
        </table>
      )}
      <div className="page-actions">
        <Button kind="main" disabled={isLoading || isSaving || Boolean(fault)} onClick={() => void submitUpdateComb()}>
          保存
        </Button>
        <Button disabled={!isChanged || isSaving} onClick={() => edit(before)}>
          撤销修改
        </Button>
      </div>
    </Veil>
  );
}
