/*
 * Loads a plugin and draws the component it offers under the given name, with a loader until then
 * and a retry button if that fails. The effect does the loading, and the state it sets decides
 * which of the three is drawn.
 */
import { type ComponentType, useEffect, useState } from 'react';
import { processLog } from '../../core/common/process-log';
import { pluginIdOf } from '../../host/common/plugin-registry';
import { host } from '../../host/page/host';
import { Button } from '../../ui/page/kit/button';
import { Empty } from '../../ui/page/kit/states';
import { Loader } from '../../ui/page/kit/veil';

export interface PluginPartProps {
  /** "StockQuote:StockTickFive". */
  part: string;
  /** What that part is given. */
  [property: string]: unknown;
}

/** What another plugin offers by name. That plugin is loaded for it. */
export function PluginPart({ part, ...given }: PluginPartProps) {
  const [{ Part, hasFailed = false, turn }, setFound] = useState<{
    Part?: ComponentType;
    hasFailed?: boolean;
    turn: number;
  }>({
    turn: 0,
  });
  useEffect(() => {
    // Set on unmount and when part or turn changes, so a late answer can't overwrite what a newer
    // load has found.
    let isLeft = false;
    const find = async () => {
      await host.pluginStore.loadPlugin(pluginIdOf(part));
      const found = host.pluginStore.getImpl(part) as ComponentType | undefined;
      if (!found) throw new Error('it has no such part');
      if (!isLeft) setFound({ Part: found, turn });
    };
    find().catch((error: unknown) => {
      processLog.error('[PluginPart] not there:', part, error);
      if (!isLeft) setFound({ hasFailed: true, turn });
    });
    return () => {
      isLeft = true;
    };
  }, [part, turn]);
  if (Part) return <Part {...given} />;
  if (!hasFailed) return <Loader tip="加载中..." />;
  // A higher turn runs the effect again, and leaving out hasFailed brings the loader back
  // meanwhile.
  return (
    <Empty title="功能未能加载">
      <Button onClick={() => setFound({ turn: turn + 1 })}>重新加载</Button>
    </Empty>
  );
}
