/*
 * Lists the securities under watch and keeps the list fresh. The first drawing, the refresh button
 * and two events from outside ask for it; all go through load, which numbers its questions so that
 * only the latest answer counts. The first two show a loader, while the events replace the rows
 * quietly. A failed answer leaves the old rows in place under a fault line.
 */
import { api, MsgManager, sensorsStat } from '@ob/renderer';
import { PB_LBM, type TradeRow, textOf, toldOf } from '@ob/trade';
import { Button, Empty, Loader } from '@ob/ui';
import { useEffect, useEffectEvent, useRef, useState } from 'react';

const RELOAD = 300;
const { MONITOR_STOCK_QUERY } = PB_LBM;
const report = (Ombrel_subAction: string) => sensorsStat.customEvent('MONITOR_STOCK_RISK', { Ombrel_subAction });

/** By how the firm names the exchange. */
export const MonitorStockRiskExchangeType: Readonly<Record<string, string>> = {
  ...{ 沪: 'sh', 上海: 'sh', '1': 'sh' },
  ...{ 深: 'sz', 深圳: 'sz', '2': 'sz' },
  ...{ 北: 'bj', 北京: 'bj', 京: 'bj' },
};

/** Securities that the exchanges keep an eye on: who trades them is asked why. */
export function MonitoredStockRiskCard() {
  // Undefined until a first good answer, so the text for an empty list appears only when one
  // really came back empty. The fault line also chooses its words by it.
  const [rows, setRows] = useState<readonly TradeRow[]>();
  const [fault, setFault] = useState('');
  const [isLoading, setLoading] = useState(false);
  // Goes up with each press on refresh. The effect below follows it, as an effect event such as
  // load may only be called from effects.
  const [round, setRound] = useState(0);
  const asked = useRef(0);
  const load = useEffectEvent(async (isAsked: boolean) => {
    const turn = ++asked.current;
    if (isAsked) setLoading(true);
    const { errcode, errmsg, data } = toldOf(await api.callLBMAsync(MONITOR_STOCK_QUERY, {}, { isQuery: true }));
    // If question 1 is answered after question 2 was asked, 1 !== 2 and nothing changes. A loader
    // that question 1 started is then taken down by answer 2, even when that was a quiet load.
    if (turn !== asked.current) return;
    setLoading(false);
    setFault(errcode ? errmsg || `查询失败[${errcode}]` : '');
    if (!errcode) setRows(data);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each round asks anew
  useEffect(() => {
    void load(true);
  }, [round]);
  useEffect(() => {
    report('showList');
    let timer: ReturnType<typeof setTimeout> | undefined;
    // Events at 0, 100 and 250 ms share the one question sent at 300. The timer is forgotten
    // before asking, so an event during the question starts another.
    const loadSoon = () => {
      // one answer has all that changes until then
      timer ??= setTimeout(() => {
        timer = undefined;
        void load(false);
      }, RELOAD);
    };
    const { monitorStockUpdate, lineBack } = MsgManager.event;
    const listening = [monitorStockUpdate, lineBack].map((event) => MsgManager.on(event, loadSoon));
    // Without this a waiting timer would still ask after the card is gone.
    return () => {
      for (const one of listening) one.dispose();
      clearTimeout(timer);
    };
  }, []);
  const refresh = () => {
    setRound(round + 1);
    report('refresh');
  };
  return (
    <section className="tm-section home-monitored">
      <header>
        <b>重点监控证券</b>
        <span>{rows?.length}</span>
        <span className="gap" />
        <Button size="s" onClick={refresh}>
          刷新
        </Button>
      </header>
      {fault && <p className="fault">{rows ? `刷新失败，以下为之前的数据：${fault}` : `加载失败：${fault}`}</p>}
      {isLoading ? (
        <Loader tip="加载中..." />
      ) : (
        <ul>
          {rows?.map((row) => (
            <StockNode
              // one security may be watched for several reasons, and exchanges share codes
              key={['exchange_type', 'stock_code', 'key_monitor_stock_type'].map((name) => textOf(row[name])).join()}
              exchangeType={textOf(row['exchange_type'])}
              stkname={textOf(row['stock_name'])}
              stkcode={textOf(row['stock_code'])}
              stklevel={textOf(row['key_monitor_stock_type'])}
              monitorStartDate={textOf(row['monitor_start_date'])}
              monitorEndDate={textOf(row['monitor_end_date'])}
            />
          ))}
        </ul>
      )}
      {!isLoading && rows?.length === 0 && <Empty title="暂无重点监控证券" />}
    </section>
  );
}

interface StockNodeProps {
  exchangeType: string;
  stkname: string;
  stkcode: string;
  stklevel: string;
  monitorStartDate: string;
  monitorEndDate: string;
}

/**
 * An exchange that the table doesn't know is still named, only without a class of its own: '1'
 * gives sh, an unknown name ''.
 */
export function StockNode(props: StockNodeProps) {
  const { exchangeType, stkname, stkcode, stklevel, monitorStartDate, monitorEndDate } = props;
  return (
    <li>
      <div>
        <span className={`exchange ${MonitorStockRiskExchangeType[exchangeType] ?? ''}`}>{exchangeType}</span>
        <span className="name" title={stkname}>
          {stkname}
        </span>
        <span>{stkcode}</span>
        <span className="level" title={stklevel}>
          {stklevel}
        </span>
      </div>
      <div className="days">
        <span>起始日:{monitorStartDate}</span>
        <span>截止日:{monitorEndDate}</span>
      </div>
    </li>
  );
}
