import { execFile } from 'node:child_process';

export interface RunningProcess {
  pid: number;
  parent: number;
  /** The program's name, never its arguments: they may hold secrets. */
  name: string;
}

const listing = 'Get-CimInstance Win32_Process | ForEach-Object { "$($_.ProcessId) $($_.ParentProcessId) $($_.Name)" }';

/** What runs on this machine; nothing when the system doesn't tell. */
export function listProcesses(): Promise<RunningProcess[]> {
  const [command, args] =
    process.platform === 'win32'
      ? ['powershell', ['-NoProfile', '-Command', listing]]
      : ['ps', ['-A', '-o', 'pid=,ppid=,comm=']];
  return new Promise((resolve) => {
    execFile(command, args, { windowsHide: true, maxBuffer: 10_000_000 }, (_error, output) => {
      const lines = [...output.matchAll(/^\s*(\d+)\s+(\d+)\s+(.*\S)/gm)];
      resolve(lines.map(([, pid, parent, name = '']) => ({ pid: Number(pid), parent: Number(parent), name })));
    });
  });
}
