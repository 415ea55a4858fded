import { practice } from './logged-in';

/** The back office takes an account from a user while he works, or gives him one. Each answers why not. */
export function accountRight(uid: number, account: number) {
  const { staff } = practice;
  const [user, officer] = [staff.user(uid)!, staff.user(80012)!];
  const right = staff
    .productLines(user, officer)
    .find(({ projectid, layer }) => projectid === account && layer === '1')!;
  const set = (change: object) => staff.setProducts(user, [{ ...right, ...change }], officer);
  return {
    take: () => set({ action: 'D' }),
    give: () => set({ qryflag: '1', operflag: '1', traderight: '@', action: 'A' }),
  };
}
