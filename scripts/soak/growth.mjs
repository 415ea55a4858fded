// What the terminal's processes take after each day. One that grows day after day is never done growing.
import { processesOf } from '../bench/processes.mjs';

/** In megabytes, and in open files and sockets: less is the breath of a collector of garbage. */
const STEPS = { memory: 15, handles: 10 };

export class Growth {
  #days = [];

  note(traders) {
    const day = new Map();
    for (const { uid, terminal } of traders) {
      for (const { program, memory, handles } of processesOf(terminal.process.pid)) {
        const key = `${uid} ${program}`;
        const known = day.get(key) ?? { memory: 0, handles: 0 };
        day.set(key, { memory: known.memory + memory, handles: known.handles + handles });
      }
    }
    this.#days.push(day);
    return [...day].map(([program, { memory, handles }]) => `${program} ${Math.round(memory)} MB, ${handles} handles`);
  }

  /** The first day warms up. It takes three more to tell growth from chance. */
  faults() {
    const [, ...days] = this.#days;
    if (days.length < 4) return [];
    return [...days[0].keys()].flatMap((program) =>
      Object.entries(STEPS).flatMap(([what, step]) => {
        const sizes = days.map((day) => day.get(program)?.[what] ?? 0);
        const isGrowing = sizes.slice(1).every((size, at) => size > sizes[at] + step);
        return isGrowing ? [`${program} grows for ever: ${what} ${sizes.map(Math.round).join(', ')}`] : [];
      }),
    );
  }
}
