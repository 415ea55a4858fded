import { User } from '@ob/renderer';
import { getAlgoBtnStatus, isAlgoInstr, type TradeRow } from '@ob/trade';
import { algoManager } from '../../data/page/trade-requests';
import { outcomesIn } from '../../rules/common/answers';
import { checkNextPersons } from './divergence';
import { followOutcomes, tellOutcomes } from './tell-outcomes';

export type AlgoOperation = 'stop' | 'restart';
export const algoOperationCaptions: Readonly<Record<AlgoOperation, string>> = { stop: '暂停算法', restart: '重启算法' };

/** An instruction, or a basket that one algorithm carries out. */
const wholeOf = (rows: readonly TradeRow[]): TradeRow =>
  rows.length > 1 ? { ...rows[0], instrDetail: rows } : (rows[0] ?? {});

/** What the user may do with the algorithm of his instruction now. */
export function algoOperationOf(rows: readonly TradeRow[]): AlgoOperation | undefined {
  const whole = wholeOf(rows);
  if (!isAlgoInstr(whole)) return undefined;
  const { stop, disableStop, restart, disabledRestart } = getAlgoBtnStatus(whole, User.PB_USERINFO.uid);
  if (restart && !disabledRestart) return 'restart';
  return stop && !disableStop ? 'stop' : undefined;
}

/** What became of it shows in the firm's pushes; a refusal is told at once. */
export async function operateAlgorithm(rows: readonly TradeRow[], operation: AlgoOperation): Promise<void> {
  if (!(await checkNextPersons(rows, 'algo'))) return;
  const whole = wholeOf(rows);
  const sent = operation === 'stop' ? algoManager.stopAlogo(whole) : algoManager.restartAlogo(whole);
  followOutcomes(algoOperationCaptions[operation], rows.length, sent);
  const [answer] = await sent;
  if (answer) tellOutcomes(algoOperationCaptions[operation], outcomesIn(rows, answer));
}
