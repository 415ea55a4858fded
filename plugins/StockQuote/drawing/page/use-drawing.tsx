/*
 * Ties the palette and the text dialog to the chart on show. A pick goes from the palette to the
 * chart; the chart answers through the callbacks, which empty the tool in hand, open the dialog
 * for a line or report that there are too many. The caller renders the palette and dialog it gets
 * back, and passes the callbacks to the chart's host.
 */
import type { IntradayHost, KlineHost, LineText, UserLine } from '@ob/charts';
import { LangUtil, systemClock } from '@ob/trade';
import { confirm, toast } from '@ob/ui';
import { type ReactNode, useState } from 'react';
import { LineTextDialog } from './line-text';
import { StockDrawLine } from './stock-draw-line';

const { Lang } = LangUtil;

export interface Drawing {
  isOpen: boolean;
  open(isOpen: boolean): void;
  /** Of the chart's host. */
  callbacks: Pick<KlineHost & IntradayHost, 'resetLine' | 'getText' | 'overRange'>;
  palette: ReactNode;
  dialog: ReactNode;
}

/** The palette for a chart, with what its tools ask. */
export function useDrawing(shown: () => KlineHost['chart'] | IntradayHost['chart']): Drawing {
  const [isOpen, setOpen] = useState(false);
  const [tool, setTool] = useState('');
  /** Waits for its text. */
  const [asked, setAsked] = useState<UserLine>();

  const open = (next: boolean) => {
    setOpen(next);
    // The tool in hand isn't emptied here: that happens when the chart calls back resetLine.
    if (!next) shown()?.resetLine();
  };
  const pick = async (id: string) => {
    const chart = shown();
    if (!chart) return;
    // The three ids starting with "6-" act on what is already drawn, so they never become the tool
    // in hand.
    if (id === '6-1') {
      if (chart.hasChooseLine()) chart.choseDrawlineTool(id);
      else toast({ content: '请先在图上点选要删除的画线' });
    } else if (id === '6-2') {
      if (await ask('ClearCurLines')) chart.clearCurLines();
    } else if (id === '6-3') {
      if (await ask('ClearTips')) chart.clearLines();
    } else if (id === tool) chart.resetLine();
    else {
      // The state is set after the chart is told, so a resetLine called during the switch can't
      // wipe out the new tool.
      chart.choseDrawlineTool(id);
      setTool(id);
    }
  };
  const setText = (text: LineText | undefined) => {
    // A closed dialog passes undefined on, so the chart hears of the end either way.
    setAsked(undefined);
    shown()?.setText(text);
  };
  return {
    ...{ isOpen, open },
    callbacks: {
      resetLine: () => setTool(''),
      // the press that asks for it ends with the focus on the chart: what is typed belongs to the dialog
      getText: (line) => void systemClock.after(0, () => setAsked(line)),
      overRange: () => void toast({ content: '画线已达10000条，未画上新的。请先清除不用的画线' }),
    },
    palette: isOpen && <StockDrawLine tool={tool} onPick={(id) => void pick(id)} onClose={() => open(false)} />,
    dialog: asked && <LineTextDialog onDone={setText} />,
  };
}

const ask = (key: string) =>
  confirm({ title: Lang('Hint'), message: Lang(key), confirmText: Lang('Save'), cancelText: Lang('Abort') });
