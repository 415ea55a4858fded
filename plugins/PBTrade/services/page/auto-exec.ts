/*
 * Connects the shared auto-exec service to this page's stores, rights, rules and login, and keeps
 * it running while a user with the instruction menu is logged in. The switches travel from
 * autoSwitches() into start() at login and into change() when one is flipped, and both paths log
 * their state through trace(). What must be signed comes from checks that are imported on demand
 * and kept in one module variable. Until they are there and the workflow store has settled,
 * isReady answers false.
 */
import { api, host, recordLoads, User, WorkflowStore } from '@ob/renderer';
import {
  bsFlagConst,
  Constants,
  createOBLogSno,
  PBDicts as F,
  marketType,
  newMessageId,
  PB_MENU,
  processLog,
  storeEvent,
  summaryOf,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { tellTrouble } from '../../data/page/tell-trouble';
import { fundRights, tradeCacheStore } from '../../data/page/trade-data';
import { orderAdapter, orderRulesRegistry } from '../../rules/page/order-rules';
import { needsSomebody, type PassCheck } from '../../workflow/common/pass-checks';
import { AutoExecInstrService, type AutoSwitches } from '../common/auto-exec';
import { autoSwitches, onAutoSwitch } from './auto-switches';

const { JJSG, JJSH } = bsFlagConst;
const { obLogType } = Constants;
const userId = () => User.PB_USERINFO.uid;

/** Who places LOFs and carries them out himself signs for their risks in between. */
const ownLofs: Pick<PassCheck, 'needed'> = {
  // Flag and market are tested before the workflow store is asked, so rows that are no LOF by this
  // test cost no lookup.
  needed: (rows) =>
    rows.filter((row) => {
      const [bsflag, market] = [row[F.FN_BSFLAG], row[F.FN_MARKET]];
      const isLof = (bsflag === JJSG || bsflag === JJSH) && market !== marketType.CW;
      return (
        isLof && WorkflowStore.vaildIsFirstIALastNode(row[F.FN_PROJECTID], bsflag, market, 0, row[F.FN_DIRECTOPERID])
      );
    }),
};
/** They come with the screens in which users sign. */
let checks: readonly Pick<PassCheck, 'needed'>[] | undefined;
/**
 * Answers false instead of throwing. As checks stays undefined after a failure, the next call
 * tries the import again, while a success is kept.
 */
async function loadChecks(): Promise<boolean> {
  if (checks) return true;
  try {
    const { passChecks } = await import('../../workflow/page/pass-checks');
    checks = [...passChecks, ownLofs];
    return true;
  } catch (error) {
    processLog.error('[AutoExecInstr] nothing goes on by itself, as it is not known what has to be signed', error);
    return false;
  }
}

export const autoExecInstrService = new AutoExecInstrService({
  ...{ clock: systemClock, cache: tradeCacheStore, rules: orderRulesRegistry.stock, adapter: orderAdapter, userId },
  // The assertion holds only once loadChecks() has succeeded, so isReady must have answered true
  // before this is called.
  needsSomebody: (rows) => needsSomebody(checks!, rows),
  checkFundAutoApproveAuth: (fundid) => fundRights.checkFundAutoApproveAuth(fundid),
  // The order matters: if the checks can't be loaded, the answer is false at once and the workflow
  // store isn't waited for.
  isReady: async () => (await loadChecks()) && (await WorkflowStore.settled()),
  // Comparing with true makes a missing recordLoads count as not current.
  isCurrent: () => recordLoads?.isCurrent === true,
  onCurrent: (listener) => recordLoads!.onCurrent(listener),
  onInstrChange: (listener) =>
    tradeCacheStore.on<ReadonlyMap<string, TradeRow>>(storeEvent.CalcInstrChange, (changed) => listener(changed)),
  posts: () => User.posts(),
  tellRefused: (outcomes) => tellTrouble(`${summaryOf('自动处理指令', outcomes)?.text}。请在指令管理中处理。`),
  tellDoubtful: (count) =>
    tellTrouble(`${count}条指令已自动发送，尚未见结果，不会自动重发。请核对后在指令管理中处理。`),
});

const traced: Readonly<Record<keyof AutoSwitches, string>> = {
  instAutoApprove: obLogType.AUTO_APPROVE,
  instAutoExec: obLogType.AUTO_EXECUTE,
};
/**
 * Writes one log row per name, with the state read now. Switching instAutoExec off gives type
 * AUTO_EXECUTE, info 'false' and diy1 '1'; a switch found on at login gives info 'true' and diy1
 * '0'.
 */
function trace(names: readonly (keyof AutoSwitches)[], isChanged: boolean): void {
  const switches = autoSwitches();
  const rows = names.map((name) => ({
    ...{ type: traced[name], id: newMessageId(), projectid: '0', sno: createOBLogSno(new Date(systemClock.now())) },
    ...{ info: String(switches[name]), diy1: isChanged ? '1' : '0', diy2: textOf(userId()) },
  }));
  // At login with both switches off there are no rows and nothing is posted, but the two lines
  // below are still written.
  if (rows.length) api.writeOBLog(rows);
  processLog.info('[AutoApproveInstr] [Check] instAutoApproveCheck:', switches.instAutoApprove);
  processLog.info('[AutoExecInstr] [Check] instAutoExecCheck:', switches.instAutoExec);
}

/** Runs as long as a user is logged in who manages instructions. */
export function startAutoExec(): void {
  const follow = () => {
    // The same instance is started again at the next login, so start() has to work after
    // dispose().
    if (!host.loginInfo.getTradeLoginId()) return autoExecInstrService.dispose();
    if (!User.hasMenu(PB_MENU.INSTR_MANAGE)) return;
    const switches = autoSwitches();
    trace(
      (Object.keys(traced) as (keyof AutoSwitches)[]).filter((name) => switches[name]),
      false,
    );
    autoExecInstrService.start(switches);
  };
  const owned = host.pluginStore.ownedBy('PBTrade');
  owned.add(autoExecInstrService);
  owned.add(host.loginInfo.onTradeLoginChange(follow));
  owned.add(
    onAutoSwitch((names) => {
      trace(names, true);
      autoExecInstrService.change(autoSwitches());
    }),
  );
  // Covers a user who is already logged in by now, without waiting for a login change.
  follow();
}
