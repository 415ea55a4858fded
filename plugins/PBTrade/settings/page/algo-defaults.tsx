/*
 * Draws the choice of an algorithm and, below it, the parameters of the chosen one, or a hint
 * while there is none. Both parts work on the store of the selection named 'systemSetting'. The
 * algorithms are asked for when the choice gets the focus.
 */
import { Empty, FormRow, Select } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { algoSelection, loadAlgorithms } from '../../algorithms/page/algo-selections';
import { AlgorithmParams } from '../../algorithms/page/algorithm-field';

/** What order forms begin with when their orders are left to an algorithm. Kept as it is typed. */
export const AlgoDefaults = observer(function AlgoDefaults() {
  const selection = algoSelection('systemSetting');
  const { algorithms: store } = selection;
  // Nothing is offered before permissionInit is set. Entries with an empty key are left out,
  // because an empty algoType means below that nothing is chosen.
  const offered = store.permissionInit ? store.algoTypeArr.filter(({ key }) => key) : [];
  return (
    <div className="setting-rows algorithm">
      <FormRow label="算法">
        <Select
          aria-label="算法"
          options={offered.map(({ key, text }) => ({ value: key, label: text }))}
          value={store.algoType}
          onChange={(id) => selection.choose(id)}
          onFocus={loadAlgorithms}
        />
      </FormRow>
      {store.algoType ? <AlgorithmParams store={store} /> : <Empty title="选择算法，设置其默认参数" />}
    </div>
  );
});
