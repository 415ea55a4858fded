import { type Frame, otherEnd } from './frames';
import type { ContentsId } from './types';

/** A connected page, process or worker thread, as the hub sees it. */
export interface Member {
  readonly id: ContentsId;
  send(frame: Frame): void;
}

interface Claim {
  member: Member;
  url?: string;
  /** Relayed ports stay known after their ends met. */
  met?: boolean;
}

const maxOrphans = 10_000;

/** Routes what endpoints say to each other. Lives in the main process; knows no sockets and no windows. */
export class Hub {
  private readonly members = new Map<ContentsId, Member>();
  private readonly channels = new Map<string, Set<Member>>();
  private readonly claims = new Map<string, Claim>();
  /** Who has an end that nobody uses yet, so that the other end hears when that one dies. */
  private readonly holders = new Map<string, Member>();
  /** Ends whose other end closed before anyone claimed them: the claim is answered with that. */
  private readonly orphans = new Set<string>();
  /** Calls on their way, by the member that must answer. */
  private readonly calls = new Map<Member, Set<Extract<Frame, { k: 'call' }>>>();
  private lastId = 0;

  newId(): ContentsId {
    return ++this.lastId;
  }

  has(id: ContentsId): boolean {
    return this.members.has(id);
  }

  /** A page that was loaded anew takes its old place; what the old document held is released first. */
  join(member: Member): void {
    const old = this.members.get(member.id);
    if (old) this.leave(old);
    this.members.set(member.id, member);
  }

  leave(member: Member): void {
    if (this.members.get(member.id) !== member) return;
    this.members.delete(member.id);
    for (const channel of this.channels.values()) channel.delete(member);
    for (const [port, claim] of this.claims) if (claim.member === member) this.close(port);
    for (const [port, holder] of this.holders) if (holder === member) this.close(port);
    for (const call of this.calls.get(member) ?? []) this.refuse(call, 'is gone');
    this.calls.delete(member);
  }

  receive(member: Member, frame: Frame): void {
    switch (frame.k) {
      case 'send': {
        const target = this.members.get(frame.to);
        for (const port of frame.ports ?? []) {
          if (!target) this.close(port);
          else {
            this.holders.set(port, target);
            // its maker keeps the other end, perhaps without ever speaking through it
            const far = otherEnd(port);
            if (!this.holders.has(far) && !this.claims.has(far)) this.holders.set(far, member);
          }
        }
        target?.send({ ...frame, from: member.id });
        break;
      }
      case 'call':
        this.call({ ...frame, from: member.id });
        break;
      case 'answer': {
        const open = this.calls.get(member);
        for (const call of open ?? []) if (call.n === frame.n && call.from === frame.to) open?.delete(call);
        this.members.get(frame.to)?.send({ ...frame, from: member.id });
        break;
      }
      case 'join':
        this.membersOf(frame.ch).add(member);
        break;
      case 'leave':
        this.membersOf(frame.ch).delete(member);
        break;
      case 'cast':
        for (const other of this.membersOf(frame.ch)) if (other !== member) other.send(frame);
        break;
      case 'claim':
        this.claim(frame.port, { member, url: frame.url });
        break;
      case 'relay':
        this.claims.get(frame.port)?.member.send(frame);
        break;
      case 'close':
        this.close(frame.port);
        break;
    }
  }

  private call(frame: Extract<Frame, { k: 'call' }>): void {
    const target = this.members.get(frame.to);
    if (!target) return this.refuse(frame, 'is not there');
    const open = this.calls.get(target) ?? new Set();
    this.calls.set(target, open.add(frame));
    target.send(frame);
  }

  private refuse(call: Extract<Frame, { k: 'call' }>, why: string): void {
    const error = `"${call.ch}" was not answered: ${call.to} ${why}`;
    this.members.get(call.from ?? 0)?.send({ k: 'answer', to: call.from ?? 0, n: call.n, error });
  }

  private membersOf(channel: string): Set<Member> {
    const members = this.channels.get(channel) ?? new Set();
    this.channels.set(channel, members);
    return members;
  }

  private claim(port: string, claim: Claim): void {
    this.holders.delete(port);
    if (this.orphans.delete(port)) return claim.member.send({ k: 'close', port });
    this.claims.set(port, claim);
    const far = otherEnd(port);
    const other = this.claims.get(far);
    if (!other) return;
    if (!claim.url && !other.url) {
      claim.met = true;
      other.met = true;
      claim.member.send({ k: 'meet', port, how: 'relay' });
      other.member.send({ k: 'meet', port: far, how: 'relay' });
      return;
    }
    // ends with a socket of their own need the hub no more
    this.claims.delete(port);
    this.claims.delete(far);
    if (other.url) claim.member.send({ k: 'meet', port, how: 'connect', url: other.url });
    else other.member.send({ k: 'meet', port: far, how: 'connect', url: claim.url });
  }

  close(port: string): void {
    const far = otherEnd(port);
    const other = this.claims.get(far)?.member;
    // an end still on its way, or one that nobody uses yet, hears of it when it is claimed
    if (!other && !this.claims.get(port)?.met) this.orphan(far);
    for (const name of [port, far]) {
      this.claims.delete(name);
      this.holders.delete(name);
    }
    other?.send({ k: 'close', port: far });
  }

  private orphan(port: string): void {
    this.orphans.add(port);
    if (this.orphans.size > maxOrphans) for (const oldest of this.orphans) return void this.orphans.delete(oldest);
  }
}
