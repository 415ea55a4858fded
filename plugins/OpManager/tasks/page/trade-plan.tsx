/*
 * Shows the plan of one task period by period and lets it be edited, saved or deleted. The state
 * lives in a TradePlan, which the panel creates once and loads after mounting; the handlers call
 * its methods, and the observer draws again what they change. While the plan is edited the type
 * tabs are inert, and the parent is told through onEditing so that it can lock the rest of the
 * screen.
 */
import { formatQty, type TradeRow, textOf } from '@ob/trade';
import { Button, confirm, NumberField, TabStrip, toast, Veil } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { unitOf } from '../../common/record-rows';
import { screenHost } from '../../page/screen-host';
import { plannedOf, planTypeNames, TradePlan } from '../common/trade-plan';

interface TradePlanPanelProps {
  task: TradeRow;
  /** Nothing else on the screen can be used meanwhile. */
  onEditing(isEditing: boolean): void;
}

/** When how much of a task is to be traded. */
export const TradePlanPanel = observer(function TradePlanPanel({ task, onEditing }: TradePlanPanelProps) {
  // The initialiser runs once per mounted panel, so a later task prop never reaches this plan. The
  // parent has to mount a new panel, by its key, when the task's figures change.
  const [plan] = useState(() => new TradePlan(screenHost, task));
  // What stands in the field that sets all periods at once. It doesn't follow the periods, so it
  // is emptied by hand after saving and on cancelling.
  const [unite, setUnite] = useState('');
  const { type, groups, periods, total, isEditing, isBusy, fault, missing } = plan;
  // void keeps the promise from being returned, since React would take a returned value for the
  // cleanup function.
  useEffect(() => void plan.load(), [plan]);
  useEffect(() => {
    onEditing(isEditing);
    // a colleague may change or delete the task meanwhile: the list mustn't stay locked then
    return () => onEditing(false);
  }, [isEditing, onEditing]);
  const unit = unitOf(screenHost, { market: textOf(task['market']), stkcode: textOf(task['stkcode']) });
  // read builds the periods again from the rows loaded last, so what was typed is dropped without
  // another request.
  const leave = () => {
    setUnite('');
    plan.read();
  };
  async function send(cmd: 'U' | 'D'): Promise<void> {
    if (cmd === 'D' && !(await confirm({ title: '删除交易计划', message: '确定删除该交易计划？' }))) return;
    // If the plan wasn't accepted, the typed quantities and the common value stay, and the footer
    // shows the reason from plan.fault.
    if (!(await plan.send(cmd))) return;
    setUnite('');
    toast({ type: 'success', content: cmd === 'D' ? '删除成功' : '保存成功' });
  }
  // Without a period, plan.set writes the value into all of them: '100' over 5 periods makes a
  // total of 500, and '' clears the lot.
  const fill = (value: string) => {
    setUnite(value);
    plan.set(value);
  };
  return (
    <section className="task-plan" aria-label="交易计划">
      <header>
        <h2>交易计划</h2>
        {isEditing ? (
          <>
            <Button size="s" kind="main" busy={isBusy} onClick={() => void send('U')}>
              保存
            </Button>
            <Button size="s" disabled={isBusy} onClick={() => fill('')}>
              清空
            </Button>
            <Button size="s" disabled={isBusy} onClick={leave}>
              取消
            </Button>
          </>
        ) : (
          <>
            <Button size="s" disabled={Boolean(missing)} onClick={() => void plan.edit()}>
              编辑
            </Button>
            <Button size="s" disabled={!total} busy={isBusy} onClick={() => void send('D')}>
              删除
            </Button>
          </>
        )}
      </header>
      <div inert={isEditing}>
        <TabStrip label="计划类型" tabs={planTypeNames} value={type} onChange={(next) => plan.choose(next)} />
      </div>
      <Veil
        loading={isBusy}
        tip="提交中..."
        stale={
          missing && (
            <>
              {missing}
              <Button size="s" onClick={() => void plan.load()}>
                重试
              </Button>
            </>
          )
        }
      >
        {isEditing && (
          <label>
            <span>统一设置</span>
            <NumberField decimals={2} unit={unit} value={unite} onChange={fill} />
          </label>
        )}
        {groups.map((group) => (
          <fieldset key={group.name}>
            <legend>{group.name}</legend>
            {group.periods.map((period) => (
              <label key={period.startdate}>
                <span title={`${period.startdate} - ${period.enddate}`}>{period.name}</span>
                {isEditing ? (
                  <NumberField
                    {...{ decimals: 2, unit, value: period.value }}
                    onChange={(value) => plan.set(value, period)}
                  />
                ) : (
                  <b>{period.value ? `${formatQty(period.value)}${unit}` : '-'}</b>
                )}
              </label>
            ))}
          </fieldset>
        ))}
      </Veil>
      <footer>
        {periods.length}期合计 {formatQty(total)}
        {unit} / 任务 {formatQty(plannedOf(task))}
        {unit}
        <p role="alert">{fault}</p>
      </footer>
    </section>
  );
});
