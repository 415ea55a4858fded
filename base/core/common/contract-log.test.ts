/*
 * Checks that an empty contract sends nothing and an overlong title is cut to 4000 characters.
 */
import { expect, test, vi } from 'vitest';
import { writeSignContractLog } from './contract-log';

// Vitest lifts this above the imports, so the log is already replaced when they load.
vi.mock('./process-log', () => ({ processLog: { info: () => {} } }));

test('a signed contract is kept with a title that fits', () => {
  const send = vi.fn();
  writeSignContractLog({}, { send, sessionId: 's1', userId: 7 });
  expect(send).not.toHaveBeenCalled();
  writeSignContractLog({ title: '长'.repeat(5000) }, { send, sessionId: 's1', userId: 7 });
  const record = { sessionid: 's1', userid: 7, contract_id: '', contract_ver: '1', contract_title: '长'.repeat(4000) };
  expect(send).toHaveBeenCalledWith(922019, record);
});
