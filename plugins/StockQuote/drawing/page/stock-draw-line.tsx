/*
 * Draws the groups of the palette as fieldsets of icon buttons and reports the id of the one
 * clicked. It keeps no state: the tool in hand comes in as a prop, so a click changes the look
 * only once the caller passes another tool.
 */
import { drawingTools } from '@ob/charts';
import { LangUtil } from '@ob/trade';
import { classes } from '@ob/ui';
import type { MouseEvent } from 'react';
import { clearings, paletteGroups, toolIcons } from '../common/palette';
import './drawing.css';

const { Lang } = LangUtil;

export interface StockDrawLineProps {
  /** In the user's hand. */
  tool: string;
  /**
   * Called for clearings too, and again for the tool already in hand; the caller tells these cases
   * apart.
   */
  onPick(id: string): void;
  onClose(): void;
}

/** Whoever clicks a tool goes on with the keys of the chart. */
const keepFocus = (event: MouseEvent) => event.preventDefault();

/** The palette of drawing tools. It stands beside the chart, and covers nothing of it. */
export function StockDrawLine({ tool, onPick, onClose }: StockDrawLineProps) {
  // Cancelling mousedown leaves the focus where it was, while the click still follows. It bubbles,
  // so one handler here serves all the buttons.
  return (
    <aside className="draw-palette" aria-label={Lang('DrawLineTool')} onMouseDown={keepFocus}>
      <header>
        <span>{Lang('DrawLineTool')}</span>
        <button type="button" className="tm-icon-button" aria-label="关闭画线工具" onClick={onClose}>
          ×
        </button>
      </header>
      {paletteGroups.map(({ title, ids }) => (
        <fieldset key={title}>
          <legend>{Lang(title)}</legend>
          {ids.map((id) => {
            const name = drawingTools[id]?.name ?? clearings[id];
            // A clearing is never held in the hand, so its aria-pressed is left out instead of
            // being false.
            return (
              <button
                key={id}
                type="button"
                title={name}
                aria-label={name}
                aria-pressed={clearings[id] ? undefined : id === tool}
                className={classes(id === tool && 'chose')}
                onClick={() => onPick(id)}
              >
                <svg viewBox="0 0 20 20" aria-hidden="true">
                  <path d={toolIcons[id]} />
                </svg>
              </button>
            );
          })}
        </fieldset>
      ))}
    </aside>
  );
}
