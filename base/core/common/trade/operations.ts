// What is done with instructions and holdings, as requests name it.

/** Reads both ways. */
export enum ApproveResult {
  PASS = 0,
  REJECT = 1,
  PART_EXEC = 2,
}

export const HoldingOperationType = { CLEAN: '0', MOVE: '1', MAKE_TARGET: '2' } as const;

/** Holdings of futures are moved by closing and opening, and their codes differ. */
export const FtHoldingOperationType = { MOVE_CLOSE: '0', MOVE_OPEN: '1', MAKE_TARGET: '2', CLEAN: '3' } as const;
