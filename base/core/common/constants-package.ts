// The package `@ob/constants`, as plugins import it. What it exports is an interface: nothing may be taken away.

const sharedEvents = {
  /** A page's sign that it takes messages now. */
  WEBCONTENTS_READY_FOR_IPC_SIGNAL: 'WEBCONTENTS_READY_FOR_IPC_SIGNAL',
} as const;

export const mainIpcEvents = {} as const;
export const rendererIpcEvents = {} as const;
export const ipcEvents = { ...sharedEvents, ...mainIpcEvents, ...rendererIpcEvents } as const;

/** Where the message port of the view that serves a business id is handed over. */
export function getBizIdIpcEvent(bizId: string | number): { port: string } {
  return { port: `ob:view-process-port-${bizId}` };
}
