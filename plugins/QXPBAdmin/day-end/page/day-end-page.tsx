import { firmClock, type MenuPageProps } from '@ob/renderer';
import { formartDate, formatDate, type TradeRow, textOf } from '@ob/trade';
import { Button, classes, confirm, Empty, Icon, Loader, Progress } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { archiveRunner } from '../common/archive';
import { DataBackupStep } from '../common/backups';
import { timeOfDay } from '../common/day-end';
import { canDoStep, type DayEndStepBase, dayEndStepLegend, isStepDone, type StepInfo } from '../common/steps';
import { HandlerForSubStep } from '../common/sub-steps';
import { dayEnd } from './host';
import { ArchiveView, BackupStepView, SubStepView } from './step-views';
import './day-end.css';

/** So often a page that is seen looks whether somebody else has gone on. */
const LOOK = 3000;

/** The day's end: what is done, what runs and what is still to come, and the step that is chosen. */
const DayEndPage = observer(function DayEndPage({ isShown }: MenuPageProps) {
  useEffect(() => {
    if (!isShown) return undefined;
    if (!dayEnd.isRunning) void dayEnd.refresh();
    const looking = firmClock.every(LOOK, () => void dayEnd.follow());
    return () => looking.dispose();
  }, [isShown]);
  const { shown, steps, stale, isLoading } = dayEnd;
  if (!steps.length) {
    return isLoading || !stale ? (
      <Loader tip="数据加载中..." />
    ) : (
      <Empty title="日终步骤查询失败" hint={stale}>
        <Button onClick={() => void dayEnd.refresh()}>重试</Button>
      </Empty>
    );
  }
  return (
    <div className="day-end">
      <StepList />
      {shown && <ShownStep key={`${shown.batchno}-${shown.stepno}`} info={shown} />}
    </div>
  );
});
export default DayEndPage;

const dayOf = (run: TradeRow, name: string) => (run[name] ? formartDate(textOf(run[name]), '-') : '');

const StepList = observer(function StepList() {
  const { run, steps, stale, shown, isRunning, isLoading } = dayEnd;
  const done = steps.filter(isStepDone).length;
  const begun = steps.filter((step) => isStepDone(step) || canDoStep(step));
  const left = steps.filter((step) => !begun.includes(step));
  const row = (step: StepInfo) => (
    <StepRow key={step.stepno} step={step} isShown={step.stepno === shown?.stepno} isNext={left.includes(step)} />
  );
  return (
    <section className="admin-panel step-list">
      <header>
        <b>日终清算</b>
        <span>{dayOf(run, 'businessdate')}</span>
        <span className="room" />
        <Button size="s" disabled={isRunning || isLoading} onClick={() => void dayEnd.refresh()}>
          刷新
        </Button>
      </header>
      {/* with the last step all logins end, and nothing can be asked or change any more */}
      {stale && dayEnd.current && (
        <p className="stale" role="alert">
          {stale}
        </p>
      )}
      <div className="run">
        <strong>
          {done} / {steps.length}
          <small>步已完成</small>
        </strong>
        <dl>
          <dt>启动人</dt>
          <dd>{run['userid'] ? `${textOf(run['username'])} ${textOf(run['userid'])}` : '—'}</dd>
          <dt>启动时间</dt>
          <dd>{timeOfDay(run['begintime']) || '—'}</dd>
          <dt>已用时</dt>
          <dd>
            <Elapsed begintime={run['begintime']} />
          </dd>
          <dt>批次号</dt>
          <dd>{textOf(run['batchno'])}</dd>
        </dl>
      </div>
      <div className="steps">
        {begun.map(row)}
        {left.length > 0 && (
          <div className="cap">
            <span>接下来</span>
            <span>{left.length} 步</span>
          </div>
        )}
        {left.map(row)}
      </div>
      <ul className="legend">
        {dayEndStepLegend.map(({ statusActive, text, colour }) => (
          <li key={statusActive} className={colour}>
            {text}
          </li>
        ))}
      </ul>
    </section>
  );
});

/** Ticks while the day ends. */
function Elapsed({ begintime }: { begintime: unknown }) {
  const [now, setNow] = useState(() => firmClock.now());
  useEffect(() => {
    const ticking = firmClock.every(1000, () => setNow(firmClock.now()));
    return () => ticking.dispose();
  }, []);
  if (!Number(begintime)) return '—';
  const secondsOf = (time: string) =>
    Number(time.slice(0, 2)) * 3600 + Number(time.slice(2, 4)) * 60 + Number(time.slice(4));
  const passed = secondsOf(formatDate('hhmmss', new Date(now))) - secondsOf(textOf(begintime).padStart(6, '0'));
  const seconds = (passed + 86_400) % 86_400;
  const two = (value: number) => String(Math.floor(value)).padStart(2, '0');
  return `${two(seconds / 3600)}:${two((seconds / 60) % 60)}:${two(seconds % 60)}`;
}

function StepRow({ step, isShown, isNext }: { step: StepInfo; isShown: boolean; isNext: boolean }) {
  const { stepno, stepname, statusActive, detail, begintime, endtime, donecount, subcount } = step;
  const { text, colour } = dayEndStepLegend.find((one) => one.statusActive === statusActive) ?? dayEndStepLegend[0];
  const isUnderWay = !isStepDone(step) && Number(begintime) > 0;
  const times = [timeOfDay(begintime), timeOfDay(endtime)].filter(Boolean).join(' – ');
  return (
    <button
      type="button"
      className={classes('bare step', colour, isShown && 'on', isNext && 'next')}
      aria-current={isShown ? 'step' : undefined}
      onClick={() => dayEnd.show(stepno)}
    >
      <i />
      <span>{stepno}</span>
      <b>{stepname}</b>
      <em>{text}</em>
      {isUnderWay && <Progress value={Number(donecount) / (Number(subcount) || 1)} label={`${stepname}进度`} />}
      <small>
        {isUnderWay
          ? `子步骤 ${textOf(donecount)} / ${textOf(subcount)}　${timeOfDay(begintime)} 开始`
          : [times, textOf(detail)].filter(Boolean).join('　')}
      </small>
    </button>
  );
}

const ShownStep = observer(function ShownStep({ info }: { info: StepInfo }) {
  const step = dayEnd.componentOf(info)!;
  const head = <StepHead info={info} step={step} />;
  if (step instanceof DataBackupStep) return <BackupStepView step={step} head={head} />;
  if (step instanceof archiveRunner) return <ArchiveView step={step} head={head} />;
  return step instanceof HandlerForSubStep ? <SubStepView step={step} head={head} /> : null;
});

/** What begins with it, in the user's words: the last step lets nobody go on as before. */
async function start(info: StepInfo): Promise<void> {
  const { steps, run } = dayEnd;
  const following = isStepDone(info) ? [info] : steps.filter((step) => !isStepDone(step));
  const names = following.map(({ stepname }) => stepname).join('、');
  const isLast = following.at(-1) === steps.at(-1);
  const end = isLast ? `完成后进入下一交易日 ${dayOf(run, 'nextdate')}，所有用户需重新登录。` : '';
  const message = `将依次执行：${names}。${end}`;
  if (await confirm({ title: '日终清算', message, confirmText: '开始' })) await dayEnd.start(info);
}

const StepHead = observer(function StepHead({ info, step }: { info: StepInfo; step: DayEndStepBase }) {
  const { isRunning, isStopping, isBusyElsewhere } = dayEnd;
  const isOpen = canDoStep(info) && !isBusyElsewhere && !step.isLoading;
  // a colleague may have done it meanwhile
  const fault = isStepDone(info) ? undefined : step.fault;
  return (
    <>
      <header>
        <b>{info.stepname}</b>
        <span>步骤 {info.stepno}</span>
        <span className="room" />
        {isBusyElsewhere && <span className="is-running">正在执行，完成后可继续</span>}
        {isRunning && (
          <Button size="s" kind="danger" disabled={isStopping} onClick={() => dayEnd.stop()}>
            {isStopping ? '等待终止' : '停止'}
          </Button>
        )}
        {!isRunning && !fault && (
          <Button size="s" kind="main" disabled={!isOpen} onClick={() => void start(info)}>
            {isStepDone(info) && canDoStep(info) ? '重新执行' : '开始'}
          </Button>
        )}
      </header>
      {fault && !step.isTaskRun && (
        <div className="step-fault" role="alert">
          <Icon name="error" size={14} />
          <b>{fault.title}</b>
          <span>{fault.reason}</span>
          <span className="room" />
          <Button size="s" kind="main" disabled={isRunning || !isOpen} onClick={() => void start(info)}>
            重新执行
          </Button>
        </div>
      )}
    </>
  );
});
