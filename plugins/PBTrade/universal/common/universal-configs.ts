import { processLog, reasonOf, type TradeRow, textOf } from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';

// Which businesses have a form that the firm describes. It may describe them anew while the terminal runs.

export interface UniversalConfig {
  readonly bsflag: string;
  readonly markets: readonly string[];
  /** The description of the form, as JSON text. */
  readonly config_info: string;
}

export type ConfigMap = ReadonlyMap<string, UniversalConfig>;

export class UniversalConfigs {
  /** By business flag, as the firm told them last. Nothing until it has. */
  configMap: ConfigMap | undefined = undefined;
  /** Why the last question has no answer. */
  fault = '';
  private asked = 0;

  constructor(private readonly query: (kind: string) => Promise<readonly TradeRow[]>) {
    makeObservable(this, { configMap: observableRef, fault: observableRef });
  }

  /** The latest question counts for the forms. Who asked gets his own answer, or nothing. */
  async load(): Promise<ConfigMap | undefined> {
    const asked = ++this.asked;
    try {
      const rows = await this.query('DEBUG');
      const configMap = new Map(rows.map((row) => [textOf(row['bsflag']), configOf(row)]));
      if (asked === this.asked) runInAction(() => Object.assign(this, { configMap, fault: '' }));
      return configMap;
    } catch (error) {
      processLog.error('[UniversalConfigs]', error);
      if (asked === this.asked) runInAction(() => (this.fault = reasonOf(error)));
      return undefined;
    }
  }
}

const configOf = ({ bsflag, markets, config_info }: TradeRow): UniversalConfig => ({
  ...{ bsflag: textOf(bsflag), config_info: textOf(config_info) },
  markets: textOf(markets).split(','),
});
