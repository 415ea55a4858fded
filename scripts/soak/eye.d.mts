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
export function whoSent(
  seen: {
    shots: readonly (Moment & { title: string; text: string })[];
    presses: readonly (Moment & { key: string })[];
  },
  sent: Sent,
): { press?: Moment & { key: string }; isHurried?: boolean; unread?: readonly string[] };
