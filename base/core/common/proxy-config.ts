/** How outgoing requests leave the machine, as the login window stores it under "LoginProxyConfig". */
export interface ProxyConfig {
  isOpen: boolean;
  protocol: ProxyProtocol;
  host: string;
  port: string | number;
}

export const proxyProtocol = { http: 'http', socks: 'socks' } as const;
export type ProxyProtocol = keyof typeof proxyProtocol;

/** The choices of the login window. */
export const proxyProtocolOptions = [
  { label: 'HTTP', value: proxyProtocol.http },
  { label: 'SOCKS', value: proxyProtocol.socks },
];

/** The proxy's address, or undefined when it is switched off or incomplete. */
export function proxyUrl(config: unknown): string | undefined {
  if (typeof config !== 'object' || config === null) return undefined;
  const { isOpen, protocol, host, port } = config as Partial<ProxyConfig>;
  if (!isOpen || !protocol || !(protocol in proxyProtocol) || !host || !port) return undefined;
  try {
    return new URL(`${protocol}://${host}:${port}`).href;
  } catch {
    // somebody typed a host that is none: requests go out directly, and the log shows what was typed
    return undefined;
  }
}
