export const kinds: readonly string[];
interface Pressed {
  said: string;
  text: string;
  isPressed: boolean;
  keptBack?: number;
  business: { members?: number };
}
export function orderFault(order: Pressed, instrs: readonly { stkid: string }[]): { kind: string } | undefined;
export function cancelFault(cancel: { said: string; text: string }, instr: { instrstkstatus: string }): string;
export function chaseFault(
  chase: { said: string; text: string; before: number },
  after: number,
): { kind: string } | undefined;
