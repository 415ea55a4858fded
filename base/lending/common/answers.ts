import { isRecord, textOf } from '../../core/common/trade/row';

/** What the platform refuses comes in an error of the call, with its words inside. */
export function reasonIn(errmsg: string): string {
  try {
    const told: unknown = JSON.parse(errmsg);
    return isRecord(told) ? textOf(told['message']) : errmsg;
  } catch {
    return errmsg;
  }
}
