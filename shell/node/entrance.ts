// Where pages are asked for. It is open before anybody can answer there: who comes early waits.
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net';
import { windowHost } from '../common/hosts';

/** Browsers look for a name below "localhost" at both, and at the second one first. */
export const places = ['127.0.0.1', '::1'];
const withoutThePlace = new Set(['EADDRNOTAVAIL', 'EAFNOSUPPORT']);
const attempts = 20;

export class Entrance {
  private constructor(
    readonly port: number,
    private readonly doors: readonly Server[],
    private readonly early: Socket[],
  ) {}

  /**
   * At the port of the last run when that is free: what pages keep in the browser belongs to their origin. It must be free
   * everywhere, or whoever else listens there would be asked first, and sent the pass.
   */
  static async open(preferred: number): Promise<Entrance> {
    for (let attempt = 0; ; attempt++) {
      const early: Socket[] = [];
      // HTTP servers take their connections with `noDelay`: without it the end of a large file may wait for an answer
      const options = { pauseOnConnect: true, noDelay: true };
      const doors = places.map(() => createServer(options, (socket) => early.push(socket)));
      try {
        let port = attempt ? 0 : preferred;
        for (const [index, door] of doors.entries()) port = await listen(door, places[index] as string, port);
        return new Entrance(port, doors, early);
      } catch (error) {
        for (const door of doors) door.close();
        if (attempt === attempts) throw error;
      }
    }
  }

  /** Of the windows' pages. */
  get origin(): string {
    return `http://${windowHost}:${this.port}`;
  }

  /** From now on these, one for each place, answer whoever comes, and who waits. */
  leadTo(servers: readonly Server[]): void {
    for (const [index, door] of this.doors.entries()) if (door.listening) servers[index]?.listen(door);
    for (const socket of this.early.splice(0)) {
      servers[0]?.emit('connection', socket);
      socket.resume();
    }
  }

  /** Nobody will answer here. */
  close(): void {
    for (const door of this.doors) door.close();
    for (const socket of this.early.splice(0)) socket.destroy();
  }
}

function listen(door: Server, place: string, port: number): Promise<number> {
  return new Promise((resolve, reject) => {
    const fail = (error: NodeJS.ErrnoException) => {
      // nobody can be reached there, and nobody else either
      if (port && withoutThePlace.has(error.code ?? '')) resolve(port);
      else reject(error);
    };
    door.once('error', fail).listen(port, place, () => {
      door.off('error', fail);
      resolve((door.address() as AddressInfo).port);
    });
  });
}
