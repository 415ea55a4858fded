import { isPacked, Packed, pack, unpack } from './packed';
import type { ContentsId } from './types';

/**
 * What travels on the bus: one JSON text a frame, between an endpoint (a page, process or worker thread) and the hub in
 * the main process. The hub fills in `from`: nobody can speak in another's name.
 */
export type Frame =
  | { k: 'send'; to: ContentsId; from?: ContentsId; ch: string; args: unknown[]; ports?: string[] }
  | { k: 'call'; to: ContentsId; from?: ContentsId; n: number; ch: string; args: unknown[] }
  | { k: 'answer'; to: ContentsId; from?: ContentsId; n: number; value?: unknown; error?: string }
  /** A broadcast to everyone who joined the channel, but the sender. */
  | { k: 'cast'; ch: string; data: unknown }
  | { k: 'join' | 'leave'; ch: string }
  /** An end of a port is in use here; `url` is where the other end can reach it directly. */
  | { k: 'claim'; port: string; url?: string }
  /** Both ends are in use: one connects to `url`, or both speak through the hub. */
  | { k: 'meet'; port: string; how: 'connect' | 'relay'; url?: string }
  | { k: 'relay'; port: string; text: string }
  | { k: 'close'; port: string };

/** The two ends of a port are called "<secret>.a" and "<secret>.b". Who knows the name may use the end. */
export function otherEnd(port: string): string {
  return port.slice(0, -1) + (port.endsWith('a') ? 'b' : 'a');
}

export function newPortName(random: (bytes: number) => Uint8Array): string {
  return Array.from(random(16), (byte) => byte.toString(16).padStart(2, '0')).join('');
}

const withPorts = '\u0001';

/** JSON never begins with the mark, so that messages without ports cost nothing extra. */
export function encodePortMessage(data: unknown, ports: string[]): string | Uint8Array {
  if (data instanceof Packed && !ports.length) return data.bytes;
  // bytes that look like packed data must not be taken for it
  if (data instanceof Uint8Array && !ports.length) return isPacked(data) ? pack(data).bytes : data;
  return ports.length ? withPorts + JSON.stringify([ports, data ?? null]) : (JSON.stringify(data) ?? 'null');
}

export function decodePortMessage(message: string | Uint8Array): { data: unknown; ports: string[] } {
  if (typeof message !== 'string') return { data: isPacked(message) ? unpack(message) : message, ports: [] };
  if (!message.startsWith(withPorts)) return { data: JSON.parse(message), ports: [] };
  const [ports, data] = JSON.parse(message.slice(1)) as [string[], unknown];
  return { data, ports };
}

/** Bytes on a relayed port travel as text. */
export function toRelayText(message: string | Uint8Array): string {
  if (typeof message === 'string') return `t${message}`;
  let binary = '';
  for (let at = 0; at < message.length; at += 0x8000) {
    // spread, they would be taken one by one
    binary += String.fromCharCode.apply(null, message.subarray(at, at + 0x8000) as unknown as number[]);
  }
  return `b${btoa(binary)}`;
}

export function fromRelayText(text: string): string | Uint8Array {
  if (text.startsWith('t')) return text.slice(1);
  const binary = atob(text.slice(1));
  const bytes = new Uint8Array(binary.length);
  for (let at = 0; at < bytes.length; at++) bytes[at] = binary.charCodeAt(at);
  return bytes;
}
