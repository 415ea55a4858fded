import { askReader, type Clock, numberOf, PB_LBM, raceTimeout, type TradeRow, textOf } from '@ob/trade';
import { reaction } from 'mobx';
import type { DayStore } from '../../data/common/kept-orders';
import type { InstanceRun } from './instance-run';
import { isEditable, isFinished } from './instances';
import type { PlatformHost } from './platform';

/** The platform may be silent: its user doesn't wait longer, in ms. */
const LOOK = 3000;

/** What has to be known of an instance before the next one of its strategy. */
type LastRun = Pick<InstanceRun, 'instanceSno' | 'isUnheard'> & {
  readonly options: { readonly strategySno: number; readonly form: { readonly name: string } };
};

const KEY = 'Trade::StartedInstance::';

/**
 * By strategy: what was told to run last. It takes up to two minutes, and the page may go meanwhile: the next one knows it as long as
 * nobody has heard whether it runs.
 */
export class LastRuns {
  private readonly all = new Map<number, LastRun>();

  constructor(private readonly kept: Pick<DayStore, 'keep' | 'kept' | 'remove'>) {}

  follow(run: InstanceRun): void {
    const { strategySno, form } = run.options;
    // without a number it was never told to run
    const isOpen = () => (run.state === 'going' || run.isUnheard) && run.instanceSno > 0;
    reaction(isOpen, (isOpen) => {
      // another one was told to run since
      if (!isOpen && this.all.get(strategySno) !== run) return;
      this.all.set(strategySno, run);
      if (isOpen) this.kept.keep(KEY + strategySno, { name: form.name, instanceSno: run.instanceSno });
      else this.kept.remove(KEY + strategySno);
    });
  }

  of(strategySno: number): LastRun | undefined {
    const known = this.all.get(strategySno);
    const left = known ? undefined : this.kept.kept(KEY + strategySno);
    if (!left) return known;
    const options = { strategySno, form: { name: textOf(left['name']) } };
    return { isUnheard: true, instanceSno: numberOf(left['instanceSno']), options };
  }
}

/**
 * Whether another instance of a strategy may start. Who takes the last one, of which nobody has heard, for failed has it trade twice:
 * the platform alone knows, and is asked again after his yes.
 */
export async function mayRunAnother(
  { ask, show, clock }: Pick<PlatformHost, 'ask' | 'show'> & { readonly clock: Clock },
  last: LastRun | undefined,
  isMeant: (question: string) => Promise<boolean>,
): Promise<boolean> {
  if (!last?.isUnheard) return true;
  const { strategySno: strategy_sno, form } = last.options;
  const look = async (): Promise<TradeRow> => {
    // without a number the platform tells of all
    if (!last.instanceSno) return {};
    const asking = ask(PB_LBM.STRATEGY_INSTANCE_QUERY, { strategy_sno, instance_sno: last.instanceSno });
    return (await raceTimeout(asking, LOOK, undefined, clock))?.data[0] ?? {};
  };
  const before = await look();
  if (isFinished(before)) return true;
  const isKnown = isEditable(before);
  const question = `实例“${form.name}”${isKnown ? '已在运行' : '是否已在运行未知'}，再运行一个可能重复交易，请先在实例列表中核对。是否仍要运行？`;
  if (!(await askReader(() => isMeant(question), clock))) return false;
  if (isKnown || !isEditable(await look())) return true;
  show('提示', `实例“${form.name}”已在运行，本次未再运行，请在实例列表中核对`);
  return false;
}
