/*
 * Binds the account-right helper to the practice firm shared by these tests.
 */
import { accountRight as accountRightAt } from '../../practice/node/account-right.testing';
import { practice } from './logged-in';

export const accountRight = (uid: number, account: number) => accountRightAt(practice, uid, account);
