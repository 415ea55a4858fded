import { DB } from '@ob/renderer';
import { answerFault, PB_LBM, storeEvent, systemClock, type TradeRow, textOf, throttle } from '@ob/trade';
import { Empty } from '@ob/ui';
import { useEffect, useState } from 'react';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { byStory } from '../common/hedge-strategy';
import './hedge-control.css';

const MOST = 200;
const REFRESH = 1000;

/** The story of a hedge as the firm's log has it: what was done with it, when, and why. It goes on while it is read. */
export function HedgeStory({ uuid, projectid }: { uuid: string; projectid: unknown }) {
  const [told, setTold] = useState<{ rows: readonly TradeRow[]; fault: string }>();
  useEffect(() => {
    let isWanted = true;
    const about = { type: DB.HEDGE_ORDER_TRACE, id: uuid, projectid: textOf(projectid) };
    const load = async () => {
      const { errcode, errmsg, data } = await ask(PB_LBM.OB_LOGDETAIL_QUERY, {
        ...{ ...about, querynum: MOST, querystring: '' },
      });
      if (!isWanted) return;
      setTold((before) => ({
        rows: errcode ? (before?.rows ?? []) : data,
        fault: answerFault({ errcode, errmsg }),
      }));
    };
    void load();
    // what is written down follows what happens to the instructions
    const later = throttle(() => void load(), systemClock, REFRESH);
    const changes = tradeCacheStore.on(storeEvent.PageSnapInstrChangeCache, later);
    return () => {
      isWanted = false;
      changes.dispose();
    };
  }, [uuid, projectid]);
  const rows = [...(told?.rows ?? [])].sort(byStory);
  const [name] = textOf(rows[0]?.['info']).split('【');
  return (
    <div className="hedge-story">
      {name && <p>{name}</p>}
      {told?.fault && <p className="fault">轨迹可能不是最新：{told.fault}</p>}
      {told && !rows.length && <Empty title="没有轨迹" hint="期现单开始执行后，这里显示它的过程。" />}
      <ol aria-label="期现流水">
        {rows.map((row) => (
          <li key={textOf(row['sno'])}>
            <time>{timeOf(row)}</time>
            {/【(.*)】/.exec(textOf(row['info']))?.[1] ?? textOf(row['info'])}
          </li>
        ))}
      </ol>
    </div>
  );
}

/** Its number begins with the time: yyyyMMddhhmmss. */
function timeOf({ sno }: TradeRow): string {
  return textOf(sno)
    .slice(8, 14)
    .replace(/(..)(..)(..)/, '$1:$2:$3');
}
