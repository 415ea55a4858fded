// Everything that happens in a run, in its order: what users pressed and were told, and what harm was done.
import { createWriteStream } from 'node:fs';

/** Failures are told with what happened so long before and after the key that they begin with. */
const [BEFORE, AFTER] = [20_000, 40_000];

export class Story {
  #lines = [];
  #file;
  #begin = Date.now();

  constructor(path) {
    this.path = path;
    this.#file = createWriteStream(path);
  }

  tell(who, text) {
    const line = { at: Date.now(), who, text };
    this.#lines.push(line);
    this.#file.write(`${this.#textOf(line)}\n`);
    return line;
  }

  /** What led to something that a user did: his own doings, and what harm was done meanwhile. */
  around(who, at) {
    const near = this.#lines.filter((line) => line.at > at - BEFORE && line.at < at + AFTER);
    return near.filter((line) => line.who === who || line.who === 'harm').map((line) => this.#textOf(line));
  }

  #textOf({ at, who, text }) {
    return `${((at - this.#begin) / 1000).toFixed(1).padStart(7)} ${who}: ${text}`;
  }
}
