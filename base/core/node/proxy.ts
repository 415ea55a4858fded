import http from 'node:http';
import https from 'node:https';
import { HttpProxyAgent } from 'http-proxy-agent';
import { HttpsProxyAgent } from 'https-proxy-agent';
import { SocksProxyAgent } from 'socks-proxy-agent';
import { processLog } from '../common/process-log';
import { proxyUrl } from '../common/proxy-config';

/**
 * Sends this process's HTTP and HTTPS requests through the stored proxy, when there is one. Requests with an agent of
 * their own and WebSockets go their own way.
 */
export function proxyNodeRequest(config: unknown): void {
  processLog.info('[proxyNodeRequest] proxyConfig:', config);
  const url = proxyUrl(config);
  if (!url) return;
  const isSocks = url.startsWith('socks');
  http.globalAgent = isSocks ? new SocksProxyAgent(url) : new HttpProxyAgent(url);
  https.globalAgent = (isSocks ? new SocksProxyAgent(url) : new HttpsProxyAgent(url)) as https.Agent;
}
