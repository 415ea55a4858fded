/*
 * Lists the indicators of one kind beside the description of the chosen one, and lets the user
 * switch which are offered. Changes gather in a copy held as state and reach the storage only on
 * confirmation; closing drops them. In query mode the switches, the reset and the confirmation are
 * left out.
 */
import { IndicatorType, indicatorConf } from '@ob/charts';
import { Button, Dialog, Switch, TabStrip } from '@ob/ui';
import { useState } from 'react';
import { isSameIndex } from '../common/saved';
import { defaultIndex, getIndex, setIndex } from './preferences';
import './indicators.css';

export interface StockIndexMngProps {
  /** "queryDesc": nothing can be changed, and it begins with `IndexTab` and `CurIndex`. */
  FuncType?: string;
  IndexTab?: number;
  CurIndex?: { type: number; label: string };
  onSave?(): void;
  onClose(): void;
}

const tabs = [
  { id: IndicatorType.main, label: '主图指标' },
  { id: IndicatorType.sub, label: '副图指标' },
  { id: IndicatorType.expert, label: '专家系统' },
];

/** All indicators by kind: what each tells, and which of them are offered. */
export function StockIndexMng({ FuncType, IndexTab = 0, CurIndex, onSave, onClose }: StockIndexMngProps) {
  const isQuery = FuncType === 'queryDesc';
  const [list, setList] = useState(getIndex);
  // The tab and the choice from the props count only in query mode; otherwise it begins with the
  // main tab and its first entry.
  const [tab, setTab] = useState<number>(isQuery ? IndexTab : IndicatorType.main);
  const [chosen, setChosen] = useState<StockIndexMngProps['CurIndex'] | undefined>(isQuery ? CurIndex : undefined);
  // Hidden ones stay in this list, or nobody could switch them on again.
  const entries = list.filter(({ type }) => type === tab);
  // Compared by type and label, since a switch replaces the entry with a new object and identity
  // would lose the choice. After a change of tab the choice matches nothing there, so the first
  // entry is shown; back on the old tab it matches again.
  const shown = entries.find((entry) => isSameIndex(entry, chosen)) ?? entries[0];
  const save = () => {
    // Stored before onSave is called, so that a caller who reads the list there gets the new one.
    setIndex(list);
    onSave?.();
    onClose();
  };
  return (
    <Dialog
      title="指标管理"
      width={720}
      height={520}
      onClose={onClose}
      {...(!isQuery && { onConfirm: save })}
      footer={!isQuery && <Button onClick={() => setList([...defaultIndex])}>恢复默认</Button>}
    >
      <div className="index-mng">
        <TabStrip label="指标类别" tabs={tabs} value={tab} onChange={setTab} />
        <ul>
          {entries.map((entry) => (
            <li key={entry.label} aria-current={entry === shown}>
              <button type="button" onClick={() => setChosen(entry)}>
                {entry.label}-{entry.name}
              </button>
              {!isQuery && (
                <Switch
                  label={`显示${entry.label}`}
                  checked={!entry.hide}
                  onChange={(isOn) =>
                    setList(list.map((one) => (isSameIndex(one, entry) ? { ...one, hide: !isOn } : one)))
                  }
                />
              )}
            </li>
          ))}
        </ul>
        {shown && (
          <section>
            <h3>
              {shown.label}-{shown.name}
            </h3>
            <p>{indicatorConf.find((one) => isSameIndex(one, shown))?.desc}</p>
            {tab === IndicatorType.expert && (
              <small>以上提示由历史数据计算得出，仅供参考，不构成投资建议。据此操作，风险自负。</small>
            )}
          </section>
        )}
      </div>
    </Dialog>
  );
}
