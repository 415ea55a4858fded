/*
 * Draws the area of the panels: the tags are there in either case, and below them stands a hint on
 * how to begin, or the head, constituent table and deal area.
 */
import './panels.css';
import { Icon } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { etfTagStore } from '../../page/stores';
import { ConstituentTable } from './constituent-table';
import { DealArea } from './deal-area';
import { PanelHead } from './panel-head';
import { PanelTags } from './panel-tags';

/** The panels, of which one is in front. */
export const ArbitragePanels = observer(function ArbitragePanels() {
  // Read within the observer, so the first tag opened and the last one closed switch the view.
  const isEmpty = !etfTagStore.tagList.length;
  return (
    <section className="panel panels" aria-label="套利面板">
      <PanelTags />
      {isEmpty ? (
        <p className="no-panel">
          <Icon name="box" size={40} />
          <span>
            点击左上角 <Icon name="plus" /> 或双击ETF列表开始套利
          </span>
        </p>
      ) : (
        <>
          <PanelHead />
          <ConstituentTable />
          <DealArea />
        </>
      )}
    </section>
  );
});
