import { HttpClient } from '../../core/node/http-client';
import { createSigning } from './signing';

/**
 * Asks the firm's file service for a file of an organisation, at its time. Answers the content in base64; throws what the
 * service says where there is none.
 */
export async function fetchSigned(address: string, asked: object, orgid: string, serverTime: number): Promise<string> {
  const { ts, sign } = createSigning().getSign(orgid, serverTime);
  const headers = { 'content-type': 'application/json' };
  const { response, body, data } = await HttpClient.getInstance().post(address, { ...asked, orgid, ts, sign }, headers);
  if (response.statusCode !== 200) throw new Error(response.statusMessage || `HTTP ${response.statusCode}`);
  if (!(response.headers['content-type'] ?? '').includes('application/json')) return body.toString('base64');
  const { msg } = Object(data) as { msg?: unknown };
  throw new Error(typeof msg === 'string' && msg ? msg : '文件服务没有说明原因');
}
