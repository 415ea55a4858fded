/**
 * Compares what a screen said with what the firm has; undefined or an empty string means no fault
 * was found.
 */
export const kinds: readonly string[];
interface Pressed {
  said: string;
  text: string;
  isPressed: boolean;
  /**
   * Taken off the expected count: of 11 members with 2 kept back, "done" needs 9.
   */
  keptBack?: number;
  business: { members?: number; isWhole?: boolean };
}
export function orderFault(order: Pressed, instrs: readonly { stkid: string }[]): { kind: string } | undefined;
export function changeFault(change: { said: string; text: string }, isThere: boolean, isFirst?: boolean): string;
export function repeatFault(
  repeat: { said: string; text: string; before: number },
  after: number,
): { kind: string } | undefined;
export function answerFault(
  answer: { said: string; text: string },
  waiting: readonly number[],
  answered: readonly number[],
): string;
