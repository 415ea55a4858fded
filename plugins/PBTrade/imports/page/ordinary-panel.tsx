/*
 * Shows the import of instructions together with the choices that hold for all its rows: account,
 * price mode, price type and algorithm. Account and price are only written into the rows when
 * their button is pressed and the user confirms. The algorithm works at once, as a change of it
 * renews the rows. The rows and the algorithm choice live in the desk's module, so they outlast
 * the panel, while the selected options are local to it.
 */
import { BusinessType, Dict, LangUtil, PriceMode, processLog, textOf } from '@ob/trade';
import { Button, confirm, ImportPanel, Select } from '@ob/ui';
import { reaction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { AlgorithmField } from '../../algorithms/page/algorithm-field';
import { mayUseAnyPrice, partialNote } from '../common/ordinary';
import { ordinaryTips } from '../common/ordinary-tips';
import { importAccounts, importAlgorithm, importChoice, ordinary, ordinaryDesk } from './ordinary-desk';
import './imports.css';

const { Lang } = LangUtil;
const { FOLLOW_PRICE, ANY_PRICE } = PriceMode;
const types = Object.entries(Dict.instr_import_price_type_select).map(([value, label]) => ({ value, label }));

/** A sheet of instructions on its way to the firm. */
export function OrdinaryPanel() {
  return (
    <ImportPanel
      spec={ordinary}
      supportType={['xls', 'xlsx']}
      templateName={ordinaryTips.templateName}
      tipsConfig={ordinaryTips}
    >
      <Terms />
    </ImportPanel>
  );
}

/** What the user chooses for all rows. */
const Terms = observer(function Terms() {
  const { rows } = ordinary;
  const selection = importAlgorithm();
  // The counter's value is never read. Raising it makes the component draw again when the rows
  // report a change, so that count, modes and note follow them.
  const [, redraw] = useState(0);
  const [account, setAccount] = useState('');
  const [chosen, setMode] = useState<string>(FOLLOW_PRICE);
  const [type, setType] = useState('M');
  // The subscriptions belong to the panel, but the rows outlive it. Without the clean-up, each
  // opening of the panel would leave another listener and another reaction behind.
  useEffect(() => {
    selection.setTradeSubType(BusinessType.file_instr_import);
    const changes = rows.onChange(() => redraw((count) => count + 1));
    // what the rows come to, and what speaks against them, depends on who carries them out
    const stop = reaction(importChoice, () => rows.renew());
    return () => {
      changes.dispose();
      stop();
    };
  }, [selection]);
  const modes = [FOLLOW_PRICE, ...(mayUseAnyPrice(ordinaryDesk, rows.rows) ? [ANY_PRICE] : [])];
  // Falls back while the rows don't allow any price, without touching the stored choice: when rows
  // that allow it come in, the user's earlier choice holds again.
  const mode = modes.includes(chosen as typeof FOLLOW_PRICE) ? chosen : FOLLOW_PRICE;
  const accounts = importAccounts().map((asset) => ({
    value: textOf(asset['exfundacct']),
    label: `${textOf(asset['exfundacct'])} ${textOf(asset['fundname'])}/${textOf(asset['projectname'])}`,
  }));
  const count = rows.rows.length;
  const note = partialNote(importChoice(), rows.rows);
  const modeText = textOf(Dict.price_mode[mode as keyof typeof Dict.price_mode]);
  // Any price has no type, so the text is empty and replacePrice clears the type of the rows with
  // it.
  const typeText = mode === ANY_PRICE ? '' : (types.find(({ value }) => value === type)?.label ?? '');

  async function replaceAccount(): Promise<void> {
    const label = accounts.find(({ value }) => value === account)?.label;
    // Also ends here when the chosen account is no longer among those offered, since then no label
    // is found.
    if (!count || !label) return processLog.info('[projectid][size]', `${account} - ${count}`);
    const message = `确认是否将所有${count}条指令明细的产品/账户替换成 ${label}？`;
    if (await confirm({ title: '替换账户确认', message })) rows.change(rows.rows, { exfundacct: account });
  }
  async function replacePrice(): Promise<void> {
    if (!count) return;
    // another file may take their place meanwhile
    const asked = rows.rows;
    const what = mode === ANY_PRICE ? '价格模式替换成 任意价？' : `价格模式、价格类型替换成 跟盘价——${typeText}？`;
    const message = `确认是否将所有${count}条指令明细的${what}`;
    if (!(await confirm({ title: '替换价格确认', message }))) return;
    // Waited for before the rows change, so that the quotes have been asked for when the new mode
    // takes hold.
    await ordinaryDesk.loadQuotes(asked);
    // The rows get the texts from the dictionary, not the codes that the two selects work with.
    // They are the rows named in the question, which were taken before it was put.
    rows.change(asked, { mode: modeText, type: typeText });
  }
  return (
    <div className="import-terms">
      <Select
        className="accounts"
        aria-label="产品/账户"
        placeholder="请选择产品/账户"
        options={accounts}
        value={account}
        onChange={setAccount}
      />
      <Button size="s" disabled={!count || !account} onClick={() => void replaceAccount()}>
        替换账户
      </Button>
      <Select
        aria-label="价格模式"
        options={modes.map((value) => ({ value: value as string, label: textOf(Dict.price_mode[value]) }))}
        value={mode}
        onChange={setMode}
      />
      {mode !== ANY_PRICE && <Select aria-label="价格类型" options={types} value={type} onChange={setType} />}
      <Button size="s" disabled={!count} onClick={() => void replacePrice()}>
        {Lang('替换价格')}
      </Button>
      <AlgorithmField selection={selection} />
      {note && <p className="note">{note}</p>}
    </div>
  );
});
