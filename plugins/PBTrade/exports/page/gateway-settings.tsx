/*
 * Shows whether the local interface is serving and lets the user move it to another port. The
 * button passes the new port with the unchanged ip to moveGateway; the state beside it comes from
 * gatewayFault, which the observer wrapper watches.
 */
import { Button, FormRow, TextField } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { gatewayAddress, gatewayFault, moveGateway } from '../../data/page/trade-data';
import { RunState } from '../../files/page/run-state';

const LAST_PORT = 65_535;

/** Where other programs of this machine read the day. Two terminals can't have the same port. */
export const GatewaySettings = observer(function GatewaySettings() {
  const { ip, port } = gatewayAddress();
  const [typed, setTyped] = useState(() => String(port));
  // Three cases: undefined while starting, an empty text when it serves, else the reason why it
  // doesn't. Empty and undefined are both falsy, so the empty text has to be compared for first.
  const fault = gatewayFault.get();
  // The digits test keeps out 1e3 or 8.5, which Number would take; 0 and 65536 fail the range.
  const isPort = /^\d+$/.test(typed) && Number(typed) > 0 && Number(typed) <= LAST_PORT;
  return (
    <>
      <p>其他程序通过本机接口读取当日数据，终端不写导出文件。</p>
      <FormRow label="接口端口" error={isPort ? '' : '端口号需在此区间内：0<端口号<=65535'}>
        <TextField
          {...{ value: typed, invalid: !isPort, maxLength: 5 }}
          onChange={(event) => setTyped(event.target.value.trim())}
        />
      </FormRow>
      <div className="actions">
        <Button kind="main" disabled={!isPort} onClick={() => moveGateway({ ip, port: Number(typed) })}>
          应用
        </Button>
        <RunState state={fault === '' ? 'on' : fault ? 'held' : 'off'}>
          {fault === '' ? `正在提供数据：${ip}:${port}` : fault ? `未提供数据：${fault}` : '正在启动'}
        </RunState>
      </div>
    </>
  );
});
