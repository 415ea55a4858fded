// What a hidden process logs, for people who look for a fault in it.
import { formatDate } from '../../base/core/common/date';
import { LOG_CHANNEL, type LogEntry } from '../../base/core/common/log/entries';
import type { BridgeGlobals } from '../../shared/page/bridge';

const { OB } = window as unknown as BridgeGlobals;
const name = new URLSearchParams(location.search).get('name') ?? '';
const list = document.querySelector('pre') as HTMLPreElement;
const mostLines = 5000;
document.title = name;

OB.ipc.channel(LOG_CHANNEL).onMessage((entries) => {
  if (!Array.isArray(entries)) return;
  // Measured before lines are added, since appending changes the height; a reader who has scrolled
  // up 40 pixels or more stays where he is.
  const isAtEnd = list.scrollHeight - list.scrollTop - list.clientHeight < 40;
  for (const { type, time, msg } of entries as LogEntry[]) {
    const text = [msg].flat().join(' ');
    // Keeps what was logged under this page's name: for `a`, a text has to begin with `[a]`.
    if (!text.startsWith(`[${name}]`)) continue;
    const line = document.createElement('div');
    line.className = type;
    line.textContent = `${formatDate('hh:mm:ss.S', time)} ${text}`;
    list.append(line);
  }
  // The oldest go first, so the page stays bounded however long it is open.
  while (list.childElementCount > mostLines) list.firstChild?.remove();
  if (isAtEnd) list.scrollTop = list.scrollHeight;
});
