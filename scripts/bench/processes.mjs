// What a program and all that it has started take of the machine.
import { readdirSync, readFileSync } from 'node:fs';

const TICKS = 100;

/** In seconds, since each of them began. */
export function processorTime(pid) {
  const ticks = family(pid).map((one) => Number(stat(one)[11] ?? 0) + Number(stat(one)[12] ?? 0));
  return ticks.reduce((sum, one) => sum + one, 0) / TICKS;
}

/** In seconds, by thread, with the program that it belongs to. Threads of Node have no names. */
export function threadTimes(pid) {
  const times = new Map();
  for (const one of family(pid)) {
    const program = programOf(one);
    for (const thread of listOf(`/proc/${one}/task`)) {
      const found = stat(`${one}/task/${thread}`);
      times.set(thread, { program, time: (Number(found[11] ?? 0) + Number(found[12] ?? 0)) / TICKS });
    }
  }
  return times;
}

/** `stop` tells which of them took most, and how many megabytes that were. */
export function watchMemory(pid) {
  let largest = { size: 0, program: '' };
  const look = () => {
    for (const one of family(pid)) {
      const size = Number(/VmRSS:\s+(\d+)/.exec(read(`/proc/${one}/status`))?.[1]) / 1000;
      if (!(size > largest.size)) continue;
      largest = { size, program: programOf(one) };
    }
  };
  const timer = setInterval(look, 1000);
  return {
    stop() {
      clearInterval(timer);
      return largest;
    },
  };
}

/** Each program that runs, with its memory in megabytes and how many files and sockets it has open. */
export function processesOf(pid) {
  return family(pid).map((one) => ({
    pid: one,
    program: programOf(one),
    memory: Number(/VmRSS:\s+(\d+)/.exec(read(`/proc/${one}/status`))?.[1] ?? 0) / 1000,
    handles: listOf(`/proc/${one}/fd`).length,
  }));
}

function programOf(pid) {
  const words = read(`/proc/${pid}/cmdline`).split('\0');
  const program = words.map((word) => /--type=(\w+)|([\w-]+)\.js$/.exec(word)).find(Boolean);
  return program?.[1] ?? program?.[2] ?? words[0];
}

function family(pid) {
  const all = readdirSync('/proc').filter((name) => /^\d+$/.test(name));
  const parents = all.map((name) => [Number(name), Number(stat(name)[1])]);
  const own = new Set([pid]);
  for (let size = 0; size !== own.size; ) {
    size = own.size;
    for (const [child, parent] of parents) if (own.has(parent)) own.add(child);
  }
  return [...own];
}

/** From the process's state on. Nothing of one that has ended. */
function stat(pid) {
  const text = read(`/proc/${pid}/stat`);
  return text.slice(text.lastIndexOf(')') + 2).split(' ');
}

/** Nothing of a process that has ended. */
function listOf(folder) {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}

function read(path) {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return '';
  }
}
