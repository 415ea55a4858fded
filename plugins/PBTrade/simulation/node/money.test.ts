/*
 * Runs bank transfers without a page and compares three accounts of them: the requests that go
 * out, the notices the user gets and the moves the practice firm holds. The amount ties the three
 * together. A wrapper around the transfer call reports each request to sending, and notify hands
 * each notice to heard; both keep the tally of requests whose end is still open. The steps start
 * presses without waiting for them, or close the desk and open another on the same store, so a
 * transfer can outlive the page that began it. After recovery the moves must lie between what was
 * told as done and that number plus the doubtful ones.
 */
import {
  type Asset,
  accountBusiFlag,
  BankTransferDirection,
  type Callback,
  PB_LBM,
  sleep,
  type TradeRow,
} from '@ob/trade';
import { encryptLoginSecret } from '../../../../base/backend/node/login-cipher';
import { BankTransfer } from '../../money/common/bank-transfer';
import { type MoneyNotice, Running } from '../../money/common/secret-request';
import { type Desk, doubtsOf, openDesk, staleRecords, userStore } from './desk.testing';
import { simulate } from './world.testing';

// Money from a bank, of an amount at a time that is known by it. None moves twice without its user's word, and what he is told is so.

const USER = 100001;
const PROJECT = 1001;
const BANK = '123456';
const LABEL = `衡江银行/${PROJECT}`;

simulate('money', async (world) => {
  const { firm, chance, pick, between, tell, pass, clock } = world;
  const { practice } = firm;
  const store = userStore(world);
  // Handed to each page of the run, as store is, so a reopened page gets the same map as the one
  // before.
  const settings = new Map<string, unknown>();
  // Notices that still stand. The function that notify returns takes its notice out again, and
  // what is taken out isn't counted at the end.
  const told: MoneyNotice[] = [];
  const faults: string[] = [];
  /** By amount: how many went out of which he hasn't heard the end, and whether he has just said that he means another one. */
  const open = new Map<number, number>();
  // A consent is good for one request: sending uses it up.
  const meant = new Set<number>();
  /** Whose end he never heard, and which he takes for settled. */
  const settled = new Map<number, number>();
  // From a text with 10,003.00元 it takes 10,003.00, drops the comma and gives 10003. A text
  // without such an amount throws.
  const amountIn = (about: string) => Number(/([\d,.]+)元/.exec(about)![1]!.replaceAll(',', ''));
  // Finds the amount by value, whatever the parameter is called. This needs amounts that differ
  // from the other numbers in a request; the account's 1001, for one, is not among them.
  const sending = (params: TradeRow) => {
    const amount = amounts.find((one) => Object.values(params).some((value) => Number(value) === one))!;
    const before = open.get(amount) ?? 0;
    if (before && !meant.has(amount)) faults.push(`${amount} went out unasked, though ${before} before had no answer`);
    meant.delete(amount);
    open.set(amount, before + 1);
    tell(`${amount} goes out`);
  };
  const heard = ({ kind, about }: MoneyNotice) => {
    if (kind === 'warn') return;
    // One notice closes one request. With 2 open, a 'done' leaves none open and moves the other 1
    // to settled, while a notice of another kind leaves 1 open. The floor of zero covers a notice
    // that comes when nothing is open.
    const left = Math.max(0, (open.get(amountIn(about)) ?? 0) - 1);
    // who meant it once more, and has it, has looked after those before
    open.set(amountIn(about), kind === 'done' ? 0 : left);
    if (kind === 'done') settled.set(amountIn(about), (settled.get(amountIn(about)) ?? 0) + left);
  };
  const come = async () => {
    const desk: Desk = await openDesk(world, store);
    const kept = doubtsOf(world, desk, 'Money', settings);
    // Shared by all transfers of one page, though each press makes a new BankTransfer. A reopened
    // page starts with a new one.
    const transfers = new Running();
    const transferOf = () =>
      new BankTransfer(
        {
          clock,
          commonRquest(funcid, options) {
            const ask = desk.requests.commonRquest(funcid, options);
            return (params: TradeRow, callback: Callback) => {
              // Counted before the request is passed on, so it is in the tally even if its answer
              // never comes.
              if (funcid === PB_LBM.FUND_TRANSFER_ACCOUNTS) sending(params);
              ask(params, callback);
            };
          },
          protect: async (password: string) => encryptLoginSecret(password, practice.loginKey),
          patience: () => 5000,
          async mayRepeat(about) {
            // The pause can be longer than the patience of 5000, so other notices and presses may
            // come before he answers.
            await sleep(clock, between(600, 15_000));
            const isMeant = chance(40);
            tell(`asked about ${about} again: ${isMeant ? 'yes' : 'no'}`);
            // Noted before the consent is returned, as sending must find it when the repeated
            // request goes out.
            if (isMeant) meant.add(amountIn(about));
            return isMeant;
          },
          kept,
          accounts: (): readonly Asset[] =>
            desk.cache.getAsset().filter(({ busiflag }) => busiflag !== accountBusiFlag.futures),
          notify(notice) {
            told.push(notice);
            heard(notice);
            tell(`told: ${notice.kind} ${notice.text} ${notice.about}`);
            return () => void told.splice(told.indexOf(notice), 1);
          },
        },
        transfers,
      );
    return { desk, transferOf };
  };
  let page = await come();
  const amounts = [101, 1002, 10_003];
  const press = async () => {
    const own = page;
    const transfer = page.transferOf();
    await transfer.load();
    // The page may have been closed and replaced while the banks were loading. A press that began
    // on the old one ends here.
    if (page !== own) return;
    transfer.turn(BankTransferDirection.toSecurities);
    const bank = transfer.banks.find(({ label }) => label === LABEL);
    if (!bank) return;
    transfer.chooseBank(bank.value);
    const amount = pick(amounts);
    transfer.changeAmount(String(amount));
    transfer.typePassword(BANK);
    tell(`presses for ${amount}`);
    transfer.clickTransfer();
    // A second click at once must not send again: sending would report it as unasked while the
    // first has no answer.
    if (chance(30)) transfer.clickTransfer();
  };
  for (let step = between(6, 16); step > 0; step--) {
    if (chance(60)) world.harm([PB_LBM.FUND_TRANSFER_ACCOUNTS], ['asset'], { uid: USER, accounts: [PROJECT] });
    // Not waited for, so several presses can be under way at once, also for the same amount.
    if (chance(85)) void press();
    else {
      page.desk.close(world.isSudden());
      page = await come();
    }
    await pass(pick([50, 1000, 6000, 20_000, 70_000]));
  }
  await world.recover(3 * 60_000);
  for (const amount of amounts) {
    const moved = practice.money.moves.filter((one) => one.projectid === PROJECT && one.amount === amount).length;
    const done = told.filter(({ kind, about }) => kind === 'done' && amountIn(about) === amount).length;
    // Requests without an end and those taken for settled may or may not have moved. With 1 told
    // as done and 1 left, 1 or 2 moves are right, 0 and 3 are faults.
    const left = (open.get(amount) ?? 0) + (settled.get(amount) ?? 0);
    if (moved < done) faults.push(`${amount} was told as moved ${done} times, and moved ${moved} times`);
    if (moved > done + left)
      faults.push(`${amount} moved ${moved} times, and only ${done} were told, with ${left} in doubt`);
  }
  faults.push(...staleRecords(world, page.desk, USER, [PROJECT]));
  page.desk.close();
  return faults;
});
