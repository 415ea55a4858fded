import { observer } from 'mobx-react-lite';
import { Button } from '../../ui/page/kit/button';
import { Checkbox } from '../../ui/page/kit/checks';
import type { Refreshing } from '../common/refreshing';

/** Of a list that others change: it asks by itself, or when the user wants to know. */
export const RefreshTools = observer(function RefreshTools(props: { refreshing: Refreshing; hasButton: boolean }) {
  const { refreshing, hasButton } = props;
  return (
    <>
      <Checkbox checked={refreshing.isAutomatic} onChange={(isOn) => refreshing.repeat(isOn)}>
        {refreshing.caption}
      </Checkbox>
      {hasButton && (
        <Button size="s" disabled={refreshing.isLocked} onClick={() => refreshing.refresh()}>
          {refreshing.left ? `${refreshing.left} S` : '刷新'}
        </Button>
      )}
    </>
  );
});
