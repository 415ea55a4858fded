/*
 * Draws a table with two switches for each account, one for its money and one for its holdings.
 * Their states are read from one preference at every drawing, and a switch writes its own part of
 * it back.
 */
import { host } from '@ob/renderer';
import { Switch } from '@ob/ui';
import { useReducer } from 'react';
import { AVAILABLE_CHECKS, availableChecks, isChecked } from '../../rules/common/available-checks';

const captions = { money: '资金可用', holdings: '持仓可用' } as const;
/**
 * The order of the rows within an account. The 'money' row carries the account's heading, which
 * spans both rows, so it has to come first.
 */
const kinds = ['money', 'holdings'] as const;

/** What the firm compares the user's instructions with before it takes them. */
export function AvailableCheckSettings() {
  // Preferences are no React state: counting up is what draws the table again after a change.
  const [, draw] = useReducer((count: number) => count + 1, 0);
  const choices = host.prefs.getPref(AVAILABLE_CHECKS);
  return (
    <table className="popup-settings available-checks">
      <caption>关闭后，下达指令时后台不再校验该项可用；可用不足的委托仍可能被柜台拒绝</caption>
      <thead>
        <tr>
          {['账户', '交易校验可用参数', '是否开启'].map((caption) => (
            <th key={caption}>{caption}</th>
          ))}
        </tr>
      </thead>
      <tbody>
        {availableChecks.flatMap((account) =>
          kinds.map((kind) => (
            <tr key={account[kind]}>
              {kind === 'money' && (
                <th scope="rowgroup" rowSpan={kinds.length}>
                  {account.caption}
                </th>
              )}
              <td>{captions[kind]}</td>
              <td>
                <Switch
                  label={`${account.caption}${captions[kind]}`}
                  checked={isChecked(choices, account[kind])}
                  onChange={(isOn) => {
                    // Saved before the drawing, which reads the preference anew. The part is named
                    // by the account's own key for this kind, so the switches of one account are
                    // kept apart.
                    host.prefs.savePart(AVAILABLE_CHECKS, [account[kind]], isOn);
                    draw();
                  }}
                />
              </td>
            </tr>
          )),
        )}
      </tbody>
    </table>
  );
}
