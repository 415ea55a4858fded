/*
 * Tests endpoints and the hub together, with microtasks in place of real transport. Frames go from
 * an endpoint to the hub and from there to the other places, while ports with a Node end may use a
 * pair of fake sockets instead. The tests post, let everything settle, and then compare what was
 * heard, or which frames passed the hub. They cover ports that move, close or lose their maker, as
 * well as calls and broadcasts.
 */
import { describe, expect, it } from 'vitest';
import { Emitter } from '../../base/core/common/lifecycle';
import type { Socket } from '../../base/core/common/socket';
import { Endpoint } from './endpoint';
import type { Frame } from './frames';
import { Hub } from './hub';
import type { Port } from './types';

/** A hub with places around it; Node places can be reached directly, pages only through the hub. */
function town() {
  const hub = new Hub();
  const nodes = new Map<string, Endpoint>();
  // Filled when an endpoint hands a relay frame to the hub, so it stays empty if a port found a
  // direct way.
  const relayed: Frame[] = [];
  /** What the hub has brought to whom. */
  const carried: { to: number; frame: Frame }[] = [];
  const place = (id: number, isNode: boolean) => {
    const member = {
      id,
      send(frame: Frame) {
        carried.push({ to: id, frame });
        // `endpoint` is declared further down; the microtask and the later `hub.join` put its
        // first use after that.
        queueMicrotask(() => endpoint.receive(wire(frame)));
      },
    };
    const endpoint: Endpoint = new Endpoint({
      id,
      send(frame) {
        if (frame.k === 'relay') relayed.push(frame);
        queueMicrotask(() => hub.receive(member, wire(frame)));
      },
      random: (bytes) => crypto.getRandomValues(new Uint8Array(bytes)),
      openSocket(url) {
        // For 'direct/2/abc.b' this gives host '2' and name 'abc.b': the address from
        // `directAddress`, then the port end that is wanted there.
        const [, host, name] = url.split('/') as [string, string, string];
        const [near, far] = socketPair(url);
        // The far side is handed over a microtask later, so the caller holds the near side and can
        // listen on it before anything arrives.
        queueMicrotask(() => nodes.get(host)?.acceptDirect(name, far));
        return near;
      },
      directAddress: isNode ? async () => `direct/${id}` : undefined,
    });
    // Only Node places are entered, so a socket opened to a page would find nobody.
    if (isNode) nodes.set(String(id), endpoint);
    hub.join(member);
    return { ipc: endpoint, leave: () => hub.leave(member) };
  };
  return { place, relayed, carried };
}

/**
 * A round trip through JSON gives the receiver its own copy and keeps tests from relying on values
 * that a real frame could not carry.
 */
const wire = (frame: Frame) => JSON.parse(JSON.stringify(frame)) as Frame;

/**
 * Two sockets that are open from the start. What side 0 sends fires on `ends[1]` and the reverse,
 * and a close is heard on both sides.
 */
function socketPair(url: string): [Socket, Socket] {
  const ends = [0, 1].map(() => ({ message: new Emitter<string | Uint8Array>(), close: new Emitter<never>() }));
  const socket = (near: number): Socket => ({
    url,
    isOpen: true,
    send: (data) => {
      queueMicrotask(() => ends[1 - near]?.message.fire(data));
      return true;
    },
    close: () => queueMicrotask(() => ends.forEach((end) => void end.close.fire({ code: 1000 } as never))),
    cut: () => {},
    // Has nothing to report, because `isOpen` is already true and `Endpoint` then connects at
    // once.
    onOpen: () => ({ dispose() {} }),
    onMessage: ends[near]?.message.event as Socket['onMessage'],
    onClose: ends[near]?.close.event as Socket['onClose'],
  });
  return [socket(0), socket(1)];
}

/**
 * A timer runs only after the pending microtasks, including those that they queue in turn, so
 * whole chains of frames are done by then.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 5));

/**
 * Data and the close go into one list, so a comparison also shows whether the close came last.
 */
function heard(port: Port): unknown[] {
  const got: unknown[] = [];
  port.onMessage((data) => got.push(data));
  port.onClose(() => got.push('closed'));
  return got;
}

describe('ports', () => {
  // The last column says whether relay frames are expected: only two pages, neither of which has
  // an address of its own, need the hub for their messages.
  it.each([
    ['page to page through the hub', false, false, true],
    ['page to process directly', false, true, false],
    ['process to page directly', true, false, false],
    ['process to process directly', true, true, false],
  ])('%s: nothing lost, in order, whoever speaks first', async (_name, oneIsNode, otherIsNode, isRelayed) => {
    const { place, relayed } = town();
    const [one, other] = [place(1, oneIsNode).ipc, place(2, otherIsNode).ipc];
    let received: Port | undefined;
    other.on('here', (_event, _message) => {
      received = _event.ports[0];
    });
    const [mine, theirs] = one.createPorts();
    mine.postMessage('before it left');
    one.postMessage('here', null, [theirs], 2);
    mine.postMessage({ n: 1 });
    await settle();
    // Listening begins after both messages were sent and had time to arrive, so they must have
    // been kept for this listener.
    const got = heard(received as Port);
    const back = heard(mine);
    // On the relayed way bytes become base64 text and must come out as bytes again; 255 would show
    // a mix-up with UTF-8.
    received?.postMessage(new Uint8Array([1, 2, 255]));
    await settle();
    mine.postMessage('last');
    await settle();
    // The end that closes hears nothing of it: 'closed' stands in `back` but not in `got`.
    received?.close();
    await settle();
    expect(got).toEqual(['before it left', { n: 1 }, 'last']);
    expect(back).toEqual([new Uint8Array([1, 2, 255]), 'closed']);
    expect(relayed.length > 0).toBe(isRelayed);
  });

  it('an end can be handed on through others, and both ends of a pair can stay at home', async () => {
    const { place } = town();
    const [one, two, three] = [place(1, false).ipc, place(2, true).ipc, place(3, false).ipc];
    const got: unknown[] = [];
    three.on('port', (event) => event.ports[0]?.onMessage((data) => got.push(data)));
    // Place 2 sends the end on unused, so 'far away' must wait until place 3 listens.
    two.on('port', (event) => two.postMessage('port', null, event.ports, 3));
    const [near, far] = one.createPorts();
    near.postMessage('far away');
    one.postMessage('port', null, [far], 2);
    const [left, right] = one.createPorts();
    // Neither end leaves place 1, so these two are joined in memory, without socket or relay.
    const home = heard(right);
    left.postMessage('at home');
    await settle();
    left.close();
    await settle();
    expect(got).toEqual(['far away']);
    expect(home).toEqual(['at home', 'closed']);
  });

  it('an end hears that the other died, or was closed before it was ever used', async () => {
    const { place } = town();
    const one = place(1, false);
    const two = place(2, true);
    let unused: Port | undefined;
    one.ipc.on('closed early', (event) => {
      unused = event.ports[0];
    });
    const [early, late] = two.ipc.createPorts();
    two.ipc.postMessage('closed early', null, [late], 1);
    // Closed before anyone listens on `late`; whoever holds that end must still learn of it on
    // listening, even after place 2 has left.
    early.close();
    const [mine, theirs] = one.ipc.createPorts();
    one.ipc.postMessage('never used', null, [theirs], 2);
    const got = heard(mine);
    await settle();
    two.leave();
    await settle();
    expect(got).toEqual(['closed']);
    const gotLate = heard(unused as Port);
    await settle();
    expect(gotLate).toEqual(['closed']);
  });

  it('an end hears that the maker of the pair is gone, who never used the other', async () => {
    const { place } = town();
    const [page, main, worker] = [place(1, false), place(0, true), place(3, true)];
    const got: unknown[][] = [];
    main.ipc.on('worker', ({ ports }) => main.ipc.postMessage('yours', null, ports, 3));
    worker.ipc.on('yours', ({ ports: [port] }) => got.push(heard(port as Port)));
    // Hands over the second end and drops the first, so the page never uses its own side and only
    // its leaving can end the port.
    const hand = () => page.ipc.postMessage('worker', null, [page.ipc.createPorts()[1]]);
    hand();
    await settle();
    expect(got).toEqual([[]]);
    hand();
    // the second one is still on its way
    await Promise.resolve();
    // By now the frame has left the page but has not reached the worker, so the end arrives there
    // after its maker has gone.
    page.leave();
    await settle();
    expect(got).toEqual([['closed'], ['closed']]);
  });
});

describe('calls and broadcasts', () => {
  it('a call is answered, refused with its reason, or told that the other side is gone', async () => {
    const { place } = town();
    const [one, two] = [place(1, false), place(2, true)];
    two.ipc.handle('add', (event, a, b) => ({ sum: (a as number) + (b as number), from: event.senderId }));
    two.ipc.handle('fail', () => {
      throw new Error('不行');
    });
    two.ipc.handle('hang', () => new Promise(() => {}));
    expect(await one.ipc.invokeOn(2, 'add', 1, 2)).toEqual({ sum: 3, from: 1 });
    await expect(one.ipc.invokeOn(2, 'fail')).rejects.toThrow('不行');
    await expect(one.ipc.invokeOn(2, 'nobody')).rejects.toThrow('nobody');
    await expect(one.ipc.invokeOn(9, 'add')).rejects.toThrow();
    const hanging = one.ipc.invokeOn(2, 'hang');
    // Lets the call reach place 2 first, so that it is open there when the place leaves.
    await settle();
    two.leave();
    await expect(hanging).rejects.toThrow('gone');
  });

  it('who has lost the terminal waits for no answer, not of open calls and not of new ones', async () => {
    const { place } = town();
    const [one, two] = [place(1, false), place(2, true)];
    two.ipc.handle('hang', () => new Promise(() => {}));
    const open = one.ipc.invokeOn(2, 'hang');
    // The open call is rejected by `lose` itself, and the next one is refused without sending a
    // frame.
    one.ipc.lose();
    await expect(open).rejects.toThrow('ended');
    await expect(one.ipc.invokeOn(2, 'hang')).rejects.toThrow('ended');
  });

  it('a broadcast reaches everyone but its own sender, until they close', async () => {
    const { place } = town();
    const [one, two] = [place(1, false).ipc, place(2, true).ipc];
    const [a, b, c] = [one.channel('log'), one.channel('log'), two.channel('log')];
    const got: string[] = [];
    for (const [name, channel] of Object.entries({ a, b, c })) channel.onMessage((data) => got.push(`${name}${data}`));
    // The joins must reach the hub before the first post, or `c` would miss it.
    await settle();
    a.postMessage(1);
    await settle();
    c.close();
    await settle();
    b.postMessage(2);
    await settle();
    // 1 from `a` reaches `b` in the same place and then `c` through the hub. After `c` has closed,
    // 2 from `b` reaches only `a`.
    expect(got).toEqual(['b1', 'c1', 'a2']);
  });

  it('a broadcast is not carried to who only speaks on its channel', async () => {
    const { place, carried } = town();
    const [writer, reader, ...others] = [1, 2, 3, 4].map((id) => place(id, true).ipc.channel('log'));
    reader!.onMessage(() => {});
    await settle();
    for (const channel of [writer!, ...others]) channel.postMessage('a line');
    await settle();
    // Three places write and only place 2 listens: three frames, all to it, and none to the other
    // writers.
    expect(carried.map(({ to }) => to)).toEqual([2, 2, 2]);
  });
});
