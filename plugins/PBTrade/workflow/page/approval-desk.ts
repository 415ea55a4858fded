import { host, User } from '@ob/renderer';
import { storeEvent, systemClock, type TradeRow } from '@ob/trade';
import { useLayoutEffect, useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { perUser } from '../../data/page/user';
import { createCatalog } from '../../lists/page/filter-host';
import { ApprovalBoard } from '../common/approval-board';
import type { ApprovalKind } from '../common/approval-kinds';
import { approverHandsOf, type Hand } from '../common/hands';

const BY_DEFAULT = 'defaultChecked';
const settings = () => host.configs.getInstance(`instApprove_${User.PB_USERINFO.uid}`);

/** What an approver has before him, for as long as he is logged in. */
export const approvalDesk = perUser(
  () => {
    const handOf = approverHandsOf(User.PB_USERINFO.uid);
    const catalogOf = (hand: Hand) => createCatalog({ tabIndex: `instr.approve.${hand}` });
    return {
      handOf,
      board: new ApprovalBoard(handOf, isTickedByDefault(), systemClock),
      /** All lists of a hand are filtered alike: what is filtered out is out of an answer, wherever it stands. */
      catalogs: { waiting: catalogOf('waiting'), passed: catalogOf('passed'), refused: catalogOf('refused') },
      opened: new Set<ApprovalKind>(),
    };
  },
  ({ board }) => board.dispose(),
);

export function isTickedByDefault(): boolean {
  return settings().get(BY_DEFAULT) !== false;
}

export function tickByDefault(isTicked: boolean): void {
  settings().set(BY_DEFAULT, isTicked, true);
  const { board, opened } = approvalDesk();
  board.tickByDefault(isTicked, opened);
}

/** Keeps the board as the firm's pushes are, while the page is seen. Lists take their rows after it. */
export function useBoardRecords(isShown: boolean): void {
  const { board } = approvalDesk();
  useLayoutEffect(() => {
    if (!isShown) return;
    const all = () => board.reset(tradeCacheStore.ownRecords(tradeCacheStore.getInstr().values()));
    all();
    const listening = [
      tradeCacheStore.on<ReadonlyMap<string, TradeRow>>(storeEvent.CalcInstrChange, (changed) =>
        board.take(tradeCacheStore.ownRecords(changed.values())),
      ),
      tradeCacheStore.on(storeEvent.LoadingProgress, all),
      // what is no longer shown isn't answered either
      tradeCacheStore.onOwnRecords(all),
    ];
    return () => {
      for (const one of listening) one.dispose();
    };
  }, [board, isShown]);
}

/** Draws its component anew with every change of the board. */
export function useBoard(): ReturnType<typeof approvalDesk> {
  const desk = approvalDesk();
  const [, setVersion] = useState(0);
  useLayoutEffect(() => {
    const again = () => setVersion((version) => version + 1);
    const { event } = desk.catalogs.waiting;
    const listening = [desk.board.onChange(again), event.on('update', again)];
    again();
    return () => {
      for (const one of listening) one.dispose();
    };
  }, [desk]);
  return desk;
}
