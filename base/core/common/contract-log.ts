import { processLog } from './process-log';
import { MAX_ERROR_INFO_LENGTH } from './vocabulary/codes';
import { PB_LBM } from './vocabulary/function-ids';

export interface Contract {
  id?: string | number;
  title?: string;
  ver?: string;
}

export interface ContractLogServices {
  /** Sends without waiting for the answer. */
  send(funcid: number, params: Record<string, unknown>): void;
  /** The session's id, or a new one. */
  sessionId: string;
  userId: unknown;
}

/** Keeps on the back end that the user signed a contract. One without title and id is only logged here. */
export function writeSignContractLog(contract: Contract | undefined, services: ContractLogServices): void {
  const named = contract?.title || contract?.id;
  const record = named && {
    sessionid: services.sessionId,
    userid: services.userId,
    contract_id: contract.id ?? '',
    contract_ver: contract.ver || '1',
    contract_title: (contract.title ?? '').slice(0, MAX_ERROR_INFO_LENGTH),
  };
  processLog.info('[OBLogUtil.writeSignContractLog]', record || contract);
  if (record) services.send(PB_LBM.SING_CONTRACT_LOG, record);
}
