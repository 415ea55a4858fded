/*
 * Runs the service against fake processes, a test bus and a clock moved by hand, and follows one
 * course of events: order, readiness, rows, restart, repeated failure, exit with code 0. The steps
 * build on each other, since the clock and the list of forked services carry on throughout.
 * `settle` lets messages between the places arrive before the next step looks at them.
 */
import { expect, it, vi } from 'vitest';
import { ManualClock } from '../../base/core/common/clock';
import { GATEWAY_STATUS, IPC_EVENTS, RECEIVE_EVENTS } from '../../base/core/common/ipc-events';
import { Emitter } from '../../base/core/common/lifecycle';
import { LocalGateway } from '../../base/renderer/common/local-gateway';
import { settle, testBus } from '../../shared/common/bus.testing';
import { runGatewayService } from './gateway-service';

for (const level of ['error', 'log'] as const) vi.spyOn(console, level).mockImplementation(() => {});

it('serves again what was asked for after the service fell over, and tells both windows', async () => {
  const bus = testBus();
  const [main, trade, receive] = [bus.place(0).ipc, bus.place(1).ipc, bus.place(2).ipc];
  // The ids match the places on the bus, with 3 for the gateway.
  main.handle(IPC_EVENTS.invoke.getTradeWinId, () => 1);
  main.handle(IPC_EVENTS.invoke.getReceiveWinId, () => 2);
  main.handle(IPC_EVENTS.invoke.getGatewayWinId, () => 3);
  const told: unknown[] = [];
  trade.on(GATEWAY_STATUS, (_event, message) => told.push(message));
  receive.on(RECEIVE_EVENTS.notifyPushStream, (_event, message) => told.push(message));

  const clock = new ManualClock();
  const services: { sent: unknown[]; hear: Emitter<unknown>; close: Emitter<number | null> }[] = [];
  const fork = () => {
    const service = { sent: [] as unknown[], hear: new Emitter<unknown>(), close: new Emitter<number | null>() };
    services.push(service);
    const { sent, hear, close } = service;
    return {
      send: (message: unknown) => void sent.push(message),
      onMessage: hear.event,
      onError: new Emitter<Error>().event,
      onClose: close.event,
    };
  };
  runGatewayService({ ipc: bus.place(3).ipc, clock, dbDirPath: '/db', fork });
  const order = { type: 'createWs', IPSetting: { port: 12011 } };
  const rows = { topic: 'miniOrder', type: 'dbUpdate', data: [] };
  // Sent before the service is ready, so it is held until status 0 comes.
  trade.sendTo(3, IPC_EVENTS.winIpc.tradeSendToGatewayMsg, order);
  await settle();
  services[0]?.hear.fire({ status: '0' });
  services[0]?.hear.fire({ status: '1' });
  receive.sendTo(3, RECEIVE_EVENTS.pushStreamData, rows);
  await settle();
  const init = { type: 'init', dbDirPath: '/db' };
  expect(services[0]?.sent).toEqual([init, order, rows]);
  // The receive window comes first, because the service waits for that message to be handed over
  // before it tells the trading window.
  expect(told).toEqual([{ isEnableIncrExport: true }, { status: '1' }]);

  // a receive process that took the place of another hears by the answer that its rows are wanted
  const gateway = new LocalGateway(trade);
  gateway.onRestart(() => void gateway.send(order));
  for (const state of ['close', 'reconnect']) main.sendTo(1, IPC_EVENTS.pb.sendWsConnectionStatus, state);
  await settle();
  expect(services[0]?.sent.slice(3)).toEqual([order]);

  // A life of 60 seconds is no quick end, so the restart is due at once and `advance(0)` runs it.
  clock.advance(60_000);
  services[0]?.close.fire(null);
  clock.advance(0);
  services[1]?.hear.fire({ status: '0' });
  expect(services[1]?.sent).toEqual([init, order]);
  // one that can't live is not started in a loop
  for (let n = 1; n < 4; n++) {
    // The first quick end restarts at once, the second waits 500 * 2 ** 2 = 2000 ms. At n = 3
    // there is no service yet, and `?.` skips it.
    services[n]?.close.fire(1);
    clock.advance(0);
  }
  expect(services).toHaveLength(3);
  clock.advance(60_000);
  // Exit code 0 is final: even a minute later no other is started.
  services[3]?.close.fire(0);
  clock.advance(60_000);
  expect(services).toHaveLength(4);
});
