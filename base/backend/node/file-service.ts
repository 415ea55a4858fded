import { processLog } from '../../core/common/process-log';
import { reasonOf } from '../../core/common/text';
import { HttpClient } from '../../core/node/http-client';
import { createSigning, type Signature } from './signing';

/**
 * Asks the firm's file service for a file of an organisation, at its time. Answers the content in base64; throws what the
 * service says where there is none.
 */
export async function fetchSigned(address: string, asked: object, orgid: string, serverTime: number): Promise<string> {
  const { ts, sign } = signatureOf(orgid, serverTime);
  const headers = { 'content-type': 'application/json' };
  const asking = HttpClient.getInstance().post(address, { ...asked, orgid, ts, sign }, headers);
  const { response, body, data } = await asking.catch((error: unknown) => {
    throw new Error(`文件服务连接失败：${reasonOf(error)}`);
  });
  if (response.statusCode !== 200) throw new Error(response.statusMessage || `HTTP ${response.statusCode}`);
  if (!(response.headers['content-type'] ?? '').includes('application/json')) return body.toString('base64');
  const { msg } = Object(data) as { msg?: unknown };
  throw new Error(typeof msg === 'string' && msg ? msg : '文件服务没有说明原因');
}

function signatureOf(orgid: string, serverTime: number): Signature {
  try {
    return createSigning().getSign(orgid, serverTime);
  } catch (error) {
    processLog.error('[file service]', error);
    throw new Error('终端未配置文件服务的签名密钥，请联系管理员');
  }
}
