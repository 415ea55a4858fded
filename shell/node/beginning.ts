// What of the shell can begin before the rest of it is loaded. Chromium takes longer to come than everything else.
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { Chromium, hasDisplay } from './chromium';
import { Entrance } from './entrance';
import { leaveInstance, takeInstance } from './instance';
import { type Place, placeOn, prepareProfile } from './profile';

/** What one run of this instance leaves for the next. */
export interface ShellMemory {
  port?: number;
  screen?: { width: number; height: number };
}

export interface Beginning {
  /** The number of this run among those with the same user data. */
  instance: number;
  /** From then on the next run may have that number. The shell's own copy of `instance` holds none: another program loads it. */
  leave(): void;
  memory: ShellMemory;
  memoryPath: string;
  entrance: Entrance;
  /** The folder of the browser's own. */
  profile: string;
  /** The browser, which opens this address by itself when there is a display. Nothing where it couldn't be started. */
  begun?: { browser: Chromium; url: string };
}

export interface BeginningOptions {
  userData: string;
  headless: boolean;
  /** The first window that is seen, by the number that it will have. */
  first: Place & { id: number };
}

export async function beginShell({ userData, headless, first }: BeginningOptions): Promise<Beginning> {
  const instance = takeInstance(userData);
  const memoryPath = join(userData, `shell-${instance}.json`);
  const memory = readMemory(memoryPath);
  const entrance = await Entrance.open(memory.port ?? 0);
  const profile = join(userData, instance === 1 ? 'chromium' : `chromium-${instance}`);
  mkdirSync(profile, { recursive: true });
  const beginning: Beginning = { instance, leave: leaveInstance, memory, memoryPath, entrance, profile };
  if (!headless && !hasDisplay()) return beginning;
  const url = windowAddress(entrance.origin, first.id);
  try {
    const browser = startBrowser({ profile, headless }, url, placeOn(headless ? undefined : memory.screen, first));
    return { ...beginning, begun: { browser, url } };
  } catch {
    // it is tried again when the window is there, and told then
    return beginning;
  }
}

/** The rest doesn't come. Another version may begin in this process. */
export async function endBeginning({ begun, entrance }: Beginning): Promise<void> {
  await begun?.browser.close(0);
  entrance.close();
  leaveInstance();
}

/** It opens the address by itself, in that place; one that nobody sees is told everything over the pipe. */
export function startBrowser(
  { profile, headless }: { profile: string; headless: boolean },
  url: string,
  place: Place,
): Chromium {
  prepareProfile(profile, url, place);
  return new Chromium({ profile, headless, app: headless ? undefined : url });
}

export function windowAddress(origin: string, id: number): string {
  return `${origin}/window/${id}`;
}

function readMemory(path: string): ShellMemory {
  try {
    const { port, screen } = JSON.parse(readFileSync(path, 'utf8'));
    const isSize = Number.isInteger(screen?.width) && Number.isInteger(screen?.height);
    return { port: Number.isInteger(port) ? port : 0, screen: isSize ? screen : undefined };
  } catch {
    return {};
  }
}
