/*
 * Answers two questions about options for the derivative accounts among the user's projects. Both
 * handlers get their accounts from optionAccounts; the limits give one row for each account and
 * underlying, the quotas one row for each account. What is held comes from the account's holdings
 * at the time of the call, while the ceilings are constants here, so nothing is stored and the two
 * calls need no order.
 */
import { add, div, sub } from '../../../base/core/common/decimal';
import { numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { isStockOptionStkType } from '../../../base/core/common/trade/security-kinds';
import { accountBusiFlag, marketType, StockOptionHoldDirection } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import type { Account } from '../../common/exchange/account';
import { underlyings } from '../../common/securities';
import { projectIds } from '../../common/seed-projects';
import type { Handlers } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';

// How many options an account may have, how much it may spend on them, and how near its margin is to what it has.

const MOST = { right: 5000, total: 10_000, bought: 10_000 };
/**
 * Applies to sh and sz separately: an account that has spent 3,000,000 in sh has 17,000,000 left
 * there and still the full 20,000,000 in sz.
 */
const QUOTA = 20_000_000;
const { right, duty } = StockOptionHoldDirection;

export const optionHandlers: Handlers = {
  [PB_LBM.STOCKOPTION_LIMITHOLD]: ({ session }, firm) => ({
    sets: [optionAccounts(session, firm).flatMap((account) => limitsOf(account, firm))],
  }),
  [PB_LBM.STOCKOPTION_QUOTA]: ({ session }, firm) => ({
    sets: [optionAccounts(session, firm).map((account) => quotaOf(account))],
  }),
};

function optionAccounts({ user }: Session, { exchange }: Firm): Account[] {
  const accounts = projectIds(user.projects).flatMap((id) => exchange.accounts.get(id) ?? []);
  return accounts.filter(({ project }) => project.busiflag === accountBusiFlag.derivative);
}

/**
 * The kind is tested on the raw holding, before holdingRow makes the row whose market and
 * direction the callers filter by.
 */
function optionsIn(account: Account): TradeRow[] {
  const held = [...account.holdings.values()].filter(({ stktype }) => isStockOptionStkType(textOf(stktype)));
  return held.map((holding) => account.holdingRow(holding));
}

/**
 * A value that numberOf makes NaN counts as 0, so one unreadable field doesn't spoil the whole
 * sum.
 */
const sum = (rows: readonly TradeRow[], field: string) =>
  rows.reduce((all, row) => add(all, numberOf(row[field]) || 0), 0);

/** By the fund below the contracts. */
function limitsOf(account: Account, { securities }: Firm): TradeRow[] {
  const { projectid, fundid } = account.project;
  return Object.entries(underlyings).map(([market, stkcode]) => {
    const held = optionsIn(account).filter((row) => row.market === market);
    // The right and buyopen figures count this side alone; the total counts holdings of every
    // direction.
    const rights = held.filter(({ direction }) => direction === right);
    return {
      ...{ projectid, fundid, market, stkcode, stkname: securities.get(market, stkcode)?.name },
      ...{ right_limit_qty: MOST.right, right_hold_qty: sum(rights, 'stkholdqty') },
      ...{ total_limit_qty: MOST.total, total_hold_qty: sum(held, 'stkholdqty') },
      ...{ buyopen_limit_qty: MOST.bought, buyopen_qty: sum(rights, 'buyqty') },
    };
  });
}

function quotaOf(account: Account): TradeRow {
  const { projectid, fundid } = account.project;
  const held = optionsIn(account);
  const spent = (market: string) =>
    sum(
      held.filter((row) => row.market === market && row.direction === right),
      'stkmktvalue',
    );
  const margin = sum(
    held.filter(({ direction }) => direction === duty),
    'margin',
  );
  // Margin as a part of margin and available money together: 300 with 700 available gives 0.3.
  // When both are 0 the divisor becomes 1, and the risk is 0 instead of a division by zero.
  const risk = div(margin, add(account.available, margin) || 1);
  const quotas = (['sh', 'sz'] as const).flatMap((name) => {
    const used = spent(marketType[name]);
    return [
      [`enable_pur_quota_${name}`, sub(QUOTA, used)],
      [`used_pur_quota_${name}`, used],
    ];
  });
  // A bound belongs to the band above it: a risk of exactly 0.8 gives '1', exactly 0.9 gives '2'.
  return {
    ...{ projectid, fundid, ...Object.fromEntries(quotas), optrisk_type: risk < 0.8 ? '0' : risk < 0.9 ? '1' : '2' },
    ...{ risk_degree: risk, real_risk_degree: risk, hedge_risk_degree: risk, split_risk_degree: risk },
  };
}
