import { type TradeRow, textOf } from '@ob/trade';
import { Button, confirm, FormView, ListPanel, toast } from '@ob/ui';
import { action, makeObservable, observableRef, reaction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { latestRecord } from '../../page/latest-record';
import { recordPage } from '../../page/record-list';
import { sendRecord } from '../../page/record-popup';
import { rowButtons } from '../../page/row-buttons';
import { screenHost } from '../../page/screen-host';
import { ALL_MARKETS, indicatorEdit, indicatorList, type MonitorKind, sendIndicator } from '../common/indicators';
import './monitors.css';

type Editor = ReturnType<typeof indicatorEdit>;

/** What is chosen and typed on the screen of one kind of indicators, for as long as the window lives. */
export class MonitorDesk {
  editor: Editor;
  /** What is changed. Nothing for a new one. */
  row: TradeRow | undefined;

  /** For which organisation and markets the user was about to make one. */
  private begun: { orgid: string; markets: readonly string[] } = { orgid: '', markets: [] };

  constructor(readonly kind: MonitorKind) {
    this.editor = indicatorEdit(screenHost, kind, {});
    makeObservable(this, { editor: observableRef, row: observableRef, edit: action });
  }

  get list() {
    const look = {
      ...{ asked: () => this.asked, open: (row: TradeRow) => void this.change(row) },
      operations: (row: TradeRow) =>
        rowButtons([
          { label: '编辑', run: () => void this.change(row) },
          { label: '删除', run: () => void this.remove(row), isDanger: true },
        ]),
    };
    return recordPage(this.kind.name, () => indicatorList(screenHost, this.kind, look));
  }

  /** The list has those of the organisation and the markets for which a new one would be. */
  get asked() {
    const { orgid, markets } = this.row ? this.begun : this.editor.form.values;
    return { orgid, markets: markets.filter((code) => code !== ALL_MARKETS) };
  }

  /** For another organisation or other markets: what was told of those before doesn't stay when nobody answers. */
  askAnew(): void {
    this.list.dispose();
    this.list.rows.replaceAll([]);
    this.list.see(true);
  }

  /** What is on its way stays: its answer belongs to it. */
  edit(row?: TradeRow): void {
    if (this.editor.form.isSubmitting) return;
    const { orgid, markets } = this.editor.form.values;
    if (!this.row) this.begun = { orgid, markets };
    this.editor = indicatorEdit(screenHost, this.kind, row ? {} : this.begun, row);
    this.editor.latest = row && (() => latestRecord(this.list, row, 'kid'));
    this.row = row;
  }

  private async change(shown: TradeRow): Promise<void> {
    const row = await latestRecord(this.list, shown, 'kid');
    if (row) this.edit(row);
  }

  async save(): Promise<void> {
    if (!(await sendRecord(this.editor, this.kind.settings, () => this.list.reload()))) return;
    toast({ type: 'success', content: '监控指标已保存' });
    this.edit();
  }

  private async remove(row: TradeRow): Promise<void> {
    const name = this.kind.types[textOf(row['controltype'])];
    const message = `确认删除${textOf(row['orgname'])}的指标“${name}”？`;
    if (!(await confirm({ title: '删除监控指标', message }))) return;
    const { errcode, errmsg } = await sendIndicator(screenHost, 'D', row);
    if (errcode) void confirm({ title: '提示', message: errmsg, cancelText: '' });
    else {
      toast({ type: 'success', content: '删除成功' });
      if (this.row?.['kid'] === row['kid']) this.edit();
    }
    this.list.reload();
  }
}

/** Sets the indicators of one kind, and shows them. */
export const MonitorScreen = observer(function MonitorScreen({ desk }: { desk: MonitorDesk }) {
  const { editor, row, kind } = desk;
  useEffect(
    () =>
      reaction(
        () => JSON.stringify(desk.asked),
        () => desk.askAnew(),
      ),
    [desk],
  );
  return (
    <div className="monitor-screen">
      <section aria-label={kind.settings}>
        <h2>{kind.settings}</h2>
        <FormView key={textOf(row?.['kid'])} form={editor.form} columns={3}>
          <Button kind="main" busy={editor.form.isSubmitting} onClick={() => void desk.save()}>
            {row ? '保存修改' : '新增指标'}
          </Button>
          {row && (
            <Button disabled={editor.form.isSubmitting} onClick={() => desk.edit()}>
              取消
            </Button>
          )}
        </FormView>
      </section>
      <MonitorQuery kind={kind} page={desk.list} isLocked={editor.form.isSubmitting} />
    </div>
  );
});

interface MonitorQueryProps {
  kind: MonitorKind;
  page: ReturnType<typeof recordPage>;
  /** One of them is being saved. */
  isLocked?: boolean;
}

function MonitorQuery({ kind, page, isLocked }: MonitorQueryProps) {
  const tools = (
    <Button size="s" onClick={() => page.reload()}>
      刷新
    </Button>
  );
  return (
    <section className="rows" aria-label={kind.query} inert={isLocked}>
      <h2>{kind.query}</h2>
      <ListPanel page={page} hasTicks={false} tools={tools} />
    </section>
  );
}

/** What is watched, for who only looks at it. */
export function MonitorOverview({ kind }: { kind: MonitorKind }) {
  const look = { asked: () => ({ orgid: '', markets: [] }) };
  return (
    <div className="monitor-screen">
      <MonitorQuery kind={kind} page={recordPage(`${kind.name}_Query`, () => indicatorList(screenHost, kind, look))} />
    </div>
  );
}
