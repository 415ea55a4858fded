import type { Practice } from './practice';

const OFFICER = 80012;

/** The back office takes an account from a user while he works, gives him one, or lets him only look at it. Each answers why not. */
export function accountRight({ staff }: Pick<Practice, 'staff'>, uid: number, account: number) {
  const [user, officer] = [staff.user(uid)!, staff.user(OFFICER)!];
  const right = staff
    .productLines(user, officer)
    .find(({ projectid, layer }) => projectid === account && layer === '1')!;
  const set = (change: object) => staff.setProducts(user, [{ ...right, ...change }], officer);
  return {
    take: () => set({ action: 'D' }),
    give: () => set({ qryflag: '1', operflag: '1', traderight: '@', action: 'A' }),
    bar: () => set({ qryflag: '1', operflag: '0', traderight: '@', action: 'A' }),
    /** To some of what can be done with it. */
    limit: (traderight: string) => set({ qryflag: '1', operflag: '1', traderight, action: 'A' }),
  };
}
