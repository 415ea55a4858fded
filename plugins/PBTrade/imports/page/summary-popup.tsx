/*
 * Shows what each account needs against what it has, and turns the user's answer into a promise of
 * yes or no. The promise settles only when the popup closes, whichever way that happens.
 */
import { formatMoneyDefault, LangUtil } from '@ob/trade';
import { Popup } from '@ob/ui';
import type { AccountSummary } from '../common/amounts';
import './imports.css';

/**
 * Head and cells are both drawn from these pairs, so a label can't drift away from its figure.
 */
const columns = [
  ['普通净买入', 'normal'],
  ['可用资金', 'money'],
  ['资金缺口', 'normalGap'],
  ['两融净买入', 'margin'],
  ['融资额度', 'quota'],
  ['额度缺口', 'marginGap'],
] as const;

/** What the accounts need, before anything is sent. A shortage doesn't keep the order back. */
export function agreesToSummary(summary: readonly AccountSummary[]): Promise<boolean> {
  // With nothing to show there is no popup, and the answer is no.
  if (!summary.length) return Promise.resolve(false);
  return new Promise((resolve) => {
    // Stays false when the popup is closed without a button, so that counts as a refusal.
    let isAgreed = false;
    Popup.show({
      ...{ title: '汇总提示', modal: true, className: 'import-summary', style: { width: 980 } },
      buttons: [LangUtil.Lang('Save'), LangUtil.Lang('Abort')],
      content: <Summary rows={summary} />,
      onBtnClick(press) {
        // Buttons count from 0 in the order above: 0 agrees, 1 refuses.
        isAgreed = press !== 1;
        return true;
      },
      popupWillClose: () => resolve(isAgreed),
    });
  });
}

function Summary({ rows }: { rows: readonly AccountSummary[] }) {
  // Remarks of "", "short", "" put the second account first; within both groups the given order
  // stays.
  const short = rows.filter(({ remark }) => remark);
  // who has to do something reads it first
  const sorted = [...short, ...rows.filter(({ remark }) => !remark)];
  return (
    <table className="tm-table">
      <thead>
        <tr>
          <th>产品/账户</th>
          {columns.map(([label]) => (
            <th key={label} className="data">
              {label}
            </th>
          ))}
          <th>备注</th>
        </tr>
      </thead>
      <tbody>
        {sorted.map((row) => (
          <tr key={String(row.projectid)}>
            <td>{row.account}</td>
            {columns.map(([label, field]) => (
              <td key={label} className="data">
                {formatMoneyDefault(row[field])}
              </td>
            ))}
            <td className="fault">{row.remark}</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
