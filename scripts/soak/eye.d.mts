interface Moment {
  at: number;
}
interface Sent extends Moment {
  since?: number;
  /** So long before it the press may have been. */
  within?: number;
  account?: readonly string[];
  code?: string;
  name?: string;
  sides?: readonly string[];
  qty?: number;
  price?: number;
}
interface Press extends Moment {
  key: string;
  isAstray?: boolean;
}
interface Seen {
  shots: readonly (Moment & { title: string; text: string })[];
  presses: readonly Press[];
}
export function whoSent(seen: Seen, sent: Sent): { press?: Press; isHurried?: boolean; unread?: readonly string[] };
export function findAstray(seen: Seen): readonly Press[];
