import { marketType, PB_LBM, type TradeRow, textOf } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { answerRules, answerTo } from '../common/answers';
import { agreementBusinesses } from '../common/businesses';
import type { AgreementType } from '../common/contracts';
import { OperationForm } from '../common/operation-form';
import type { AnswerDesk, Declared } from '../common/partners-terms';
import {
  calendar,
  clock,
  contracts,
  firm,
  repoCalc,
  startAgreementFirm,
  today,
  told,
  window,
} from './agreements.testing';

// What a partner has declared becomes what he said when the user takes it, and nothing when he refuses.

const ACCOUNT = 1002;
startAgreementFirm();

const desk = (): AnswerDesk => ({
  ...{ today, contracts, calc: repoCalc() },
  account: (projectid) => window.cache.asset(projectid) as TradeRow | undefined,
  stkname: (market, stkcode) => window.cache.stock(market, stkcode)?.stkname ?? '',
});

const quotes: Record<AgreementType, () => Promise<TradeRow[]>> = {
  async sh_repurchase() {
    const asked = { oppo_trader_id: 'W001', stkcode: '175301' };
    const [single, several] = await Promise.all(
      [1, 8].map((quote_type) => told(PB_LBM.QUERY_SHREPURCHASE_QUOTE, { ...asked, quote_type })),
    );
    const others = await told(PB_LBM.QUERY_SHREPURCHASE_QUOTE, { ...asked, quote_type: 1, stkcode: '175302' });
    return [...single!, ...several!, ...others];
  },
  sz_repurchase: () => told(PB_LBM.QUERY_SHREPURCHASE_QUOTE, { market: marketType.sz, projectid: ACCOUNT }),
  sz_bond_lending: () => told(PB_LBM.QUERY_SZBONDLENDING_QUOTE, { projectid: ACCOUNT }),
};

/** All declarations of a business to the account, each with its rows. */
async function declarations(type: AgreementType): Promise<Declared[]> {
  const rows = (await quotes[type]()).filter((row) => Number(row['projectid']) === ACCOUNT);
  const ids = new Set(rows.map((row) => row['cbpconfer_id']));
  return [...ids].map((id) => ({ type, rows: rows.filter((row) => row['cbpconfer_id'] === id) }));
}

async function answer(declared: Declared, choice: 'yes' | 'no') {
  const [row] = declared.rows as [TradeRow];
  const pledge =
    declared.type === 'sz_bond_lending'
      ? await told(PB_LBM.QUERY_ENTRUST_PLEDGE_BOND_INFO, { sno: row['exec_id'] })
      : [];
  const given = { ...declared, pledge };
  const { calc } = desk();
  const model = new OperationForm(
    agreementBusinesses[declared.type],
    answerTo(given, desk()),
    { contract: row, calc, calendar, today: today(), unit: '张' },
    {
      ...{ clock, rules: answerRules(given, window.bond), bond: () => undefined },
      ...{ ask: async () => true, vaildNextFlow: async () => true },
    },
  );
  model.form.$('answer').edit(choice);
  await model.form.submit();
  return model;
}

/** Who refuses leaves everything as it is. Of two alike one is taken. */
const isRefused = (row: TradeRow, others: readonly TradeRow[]) => others.some((one) => kindOf(one) === kindOf(row));
const kindOf = (row: TradeRow) => `${row['entrust_prop']}${row['bsflag']}`;

/** What becomes of a contract, by what was declared: as the form said it. */
function outcome(row: TradeRow, terms: TradeRow, changed: readonly TradeRow[]): unknown[] {
  const { settleAmt, buybackMatchdate, price, matchamt } = terms;
  const isLoan = settleAmt === undefined;
  const last = changed.at(-1);
  const kind = textOf(row['entrust_prop']);
  if (['BPB', 'BPN', 'BPC', 'BPT', 'BLA', 'BLE'].includes(kind)) {
    const begun = { brp_contract_status: '1', matchprice: price, bb_matchdate: Number(buybackMatchdate) };
    return [last, isLoan ? begun : { ...begun, matchamt, clearamt: settleAmt }];
  }
  if (['BPU', 'BLC', 'BLD'].includes(kind)) {
    return [last, { brp_contract_status: '2', ...(!isLoan && { bb_matchclearamt: settleAmt }) }];
  }
  if (['BPW', 'BLF'].includes(kind)) return [last, { brp_contract_status: '9' }];
  return [last, isLoan ? { total_ticketprice: expect.any(Number) } : { matchqty: terms['trans_in_stkqty'] }];
}

test.each<AgreementType>(['sh_repurchase', 'sz_repurchase', 'sz_bond_lending'])(
  'of %s everything that a partner wants can be taken or refused',
  async (type) => {
    const done: TradeRow[] = [];
    for (const declared of await declarations(type)) {
      const [row] = declared.rows as [TradeRow];
      const refuses = isRefused(row, done);
      const before = new Map(contracts().map((one) => [one['kid'], JSON.stringify(one)]));
      const changed = () => contracts().filter((one) => before.get(one['kid']) !== JSON.stringify(one));
      const model = await answer(declared, refuses ? 'no' : 'yes');
      expect([kindOf(row), model.form.errorMsg, model.outcome?.state]).toEqual([kindOf(row), '', 'done']);
      const { declarations: all } = firm.practice.exchange.agreements;
      await vi.waitFor(() => expect(all.get(textOf(row['exec_id']))?.state).toBe(refuses ? 'refused' : 'taken'), 5000);
      if (refuses) expect(changed()).toEqual([]);
      else {
        await vi.waitFor(() => {
          const [found, expected] = outcome(row, model.terms, changed());
          expect([kindOf(row), found]).toEqual([kindOf(row), expect.objectContaining(expected as object)]);
        }, 5000);
      }
      // nobody answers twice
      const again = await answer(declared, 'yes');
      expect(again.form.errorMsg).toContain('已应答');
      done.push(row);
    }
    expect(done.length).toBeGreaterThan(6);
  },
  60_000,
);
