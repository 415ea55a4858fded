/*
 * Shows a table of the credit contracts whose numbers stand in an instruction. An effect reads the
 * numbers, `contractsOf` fetches the candidates from the counter or from the pushed cache, and the
 * matching rows go into state for rendering. Until rows have matched, nothing is drawn.
 */
import {
  asset_path_type,
  bsFlagConst as flag,
  formatQty,
  PBDicts,
  processLog,
  queryATPContracts,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { useEffect, useState } from 'react';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { designatedNumbers } from '../../rules/common/credit-calc';
import { contractCaptions, contractTexts } from '../common/designated-contracts';

/** The credit contracts that an instruction names. Nothing where it names none. */
export function DesignatedContracts({ instr }: { instr: TradeRow }) {
  const [contracts, setContracts] = useState<readonly TradeRow[]>([]);
  // The effect depends on this text, so a new record object with the same text doesn't start
  // another query.
  const told = textOf(instr['compact_id_str']);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same record may be another object
  useEffect(() => {
    // Answers may arrive after the text has changed or the component has gone. The cleanup clears
    // this flag, and `take` then ignores the late rows instead of overwriting newer ones.
    let isWanted = true;
    const numbers = new Set(designatedNumbers(instr));
    const take = (rows: Iterable<TradeRow>) =>
      isWanted && setContracts([...rows].filter((row) => numbers.has(textOf(row[PBDicts.FN_CONTRACT_SNO]))));
    // No numbers, no query. A failed query is only logged, and the table stays as it was.
    if (numbers.size) {
      contractsOf(instr).then(take, (error: unknown) => processLog.error('[DesignatedContracts]', error));
    }
    return () => {
      isWanted = false;
    };
  }, [told]);
  if (!contracts.length) return null;
  return (
    <table className="designated-contracts" aria-label="指定合约的明细信息">
      <thead>
        <tr>
          {contractCaptions.map((caption) => (
            <th key={caption}>{caption}</th>
          ))}
        </tr>
      </thead>
      <tbody>
        {contracts.map((row) => (
          <tr key={textOf(row[PBDicts.FN_KID])}>
            {contractTexts(row, nameOf).map((text, at) => (
              <td key={contractCaptions[at]}>{typeof text === 'number' ? formatQty(text) : text}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/**
 * The name comes from the cached stock, and is empty while that stock isn't known.
 */
const nameOf = (row: TradeRow) =>
  tradeCacheStore.stock(textOf(row[PBDicts.FN_MARKET]), textOf(row[PBDicts.FN_STKCODE]))?.stkname ?? '';

/** They give back securities, the others money. */
const returns = new Set<string>([flag.MQHQ, flag.ZXMQHQ, flag.XQHQ, flag.ZXXQHQ]);

/** One counter is asked, the others have pushed them. */
async function contractsOf(instr: TradeRow): Promise<Iterable<TradeRow>> {
  // An account that isn't in the cache is treated like those with pushed contracts.
  const account = tradeCacheStore.asset(instr[PBDicts.FN_PROJECTID]);
  if (account?.pathtype !== asset_path_type.ATP) {
    // numbers begin anew each day: another account's contract may have the same
    const isOwn = (row: TradeRow) => textOf(row[PBDicts.FN_PROJECTID]) === textOf(instr[PBDicts.FN_PROJECTID]);
    return [...tradeCacheStore.getCreditContract().values()].filter(isOwn);
  }
  // The direction decides which kind of contract is queried: true for the four flags in `returns`,
  // false for any other.
  return queryATPContracts(ask, account, returns.has(textOf(instr[PBDicts.FN_BSFLAG])));
}
